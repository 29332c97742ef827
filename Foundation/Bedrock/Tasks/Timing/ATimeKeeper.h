// Named stopwatches for manual profiling. Code starts a watch for a scope, which costs almost nothing while
// no time keeper exists.
//
//     ATimeKeeper keeper;
//     const int joins = keeper.createTimer("joins");
//     keeper.beginKeeping();
//     regenerate();          // { const ATimeKeeperAdder adder(joins); ... } somewhere inside
//     keeper.endKeeping();
//     keeper.getTimeInfo(joins);
//
// Not thread-safe: one thread creates, starts and stops the watches.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

// One stop watch. Starts nest: the outermost counts.
class ATimeInfo {
public:
    BEDROCK_CLASS_ALLOCATION

    explicit ATimeInfo(const AString& name = {}) : m_name(name) {}

    void startTimer();
    void stopTimer();
    void resetTimer();

    Int64 getFullTime() const { return m_fullTime; } // in ticks
    Int64 getNumCalls() const { return m_numCalls; } // of starts and stops
    const AString& getName() const { return m_name; }

private:
    Int64 m_fullTime = 0;
    Int64 m_start = 0;
    Int64 m_numCalls = 0;
    AString m_name;
    unsigned m_nesting = 0;
};

class ATimeKeeper {
public:
    BEDROCK_CLASS_ALLOCATION

    ATimeKeeper(); // there may be one at a time
    ATimeKeeper(const ATimeKeeper&) = delete;
    ATimeKeeper& operator=(const ATimeKeeper&) = delete;
    ~ATimeKeeper();
    static ATimeKeeper* getTimeKeeper() { return m_pCommonTimeKeeper; }

    int createTimer(const AString& name); // the id of the new one
    void startTimer(int id);
    void stopTimer(int id);
    void resetTimer(int id);

    // The percentages refer to the time between these two calls.
    void beginKeeping();
    void endKeeping();

    // "joins: 1.250(20.5%)17": seconds, percentage and how often it ran. For a single run "1.250 seconds", if
    // that will do.
    AString getTimeInfo(int id, bool secondsOnly = false) const;
    Arr<AString> getAllTimeInfo() const; // of those that ran

private:
    ATimeInfo* find(int id);
    static void showWarn(int id);

    static ATimeKeeper* m_pCommonTimeKeeper;

    Arr<ATimeInfo> m_timers;
    Int64 m_begin = 0;
    Int64 m_end = 0;
    double m_overhead = 0; // seconds that a start or a stop takes
};

class ATimeKeeperAdder {
public:
    BEDROCK_CLASS_ALLOCATION

    explicit ATimeKeeperAdder(int id) : m_id(id) {
        if (ATimeKeeper* const keeper = ATimeKeeper::getTimeKeeper()) keeper->startTimer(m_id);
    }
    ATimeKeeperAdder(const ATimeKeeperAdder&) = delete;
    ATimeKeeperAdder& operator=(const ATimeKeeperAdder&) = delete;
    ~ATimeKeeperAdder() {
        if (ATimeKeeper* const keeper = ATimeKeeper::getTimeKeeper()) keeper->stopTimer(m_id);
    }

private:
    int m_id;
};
