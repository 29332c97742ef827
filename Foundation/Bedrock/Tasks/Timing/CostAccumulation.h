// What tasks cost. Each kind of task has a `CostAccumulator`, which is charged with how often they ran, on
// which threads, and for how long. Threads measure on their own and the main thread adds up; when the
// managers exit, the journal gets a line for each kind.
//
//     CostAccumulator& ReadPage::getCostAccumulator() const { return costAccumulator<"fReadPage">(); }
#pragma once

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"

#include <algorithm>

class CostAccumulator;

// The counters of one accumulator, or of one run that it is charged with. Times are in ticks of
// QueryPerformanceCounter.
class CostDataType {
public:
    CostDataType& engage(CostAccumulator& accumulator) {
        m_accumulator = &accumulator;
        return *this;
    }
    CostAccumulator* costAccumulator() const { return m_accumulator; }

    void accountSelfTicks(Int64 ticks) { m_selfTicks += ticks; }
    void accountRollupTicks(Int64 ticks) { m_rollupTicks += ticks; }
    void accountExecution(unsigned isParallel) {
        ++(isParallel == 1 ? m_parallelExecutions : m_serialExecutions);
    }
    void accountUnhandledExceptions() { ++m_unhandledExceptions; }
    CostDataType& operator+=(const CostDataType& other);

    Int64 selfTicks() const { return m_selfTicks; }     // without the tasks that ran inside
    Int64 rollupTicks() const { return m_rollupTicks; } // with them
    unsigned parallelExecutions() const { return m_parallelExecutions; }
    unsigned serialExecutions() const { return m_serialExecutions; }
    unsigned unhandledExceptions() const { return m_unhandledExceptions; }

private:
    CostAccumulator* m_accumulator = nullptr;
    Int64 m_selfTicks = 0;
    Int64 m_rollupTicks = 0;
    unsigned m_serialExecutions = 0;
    unsigned m_parallelExecutions = 0;
    unsigned m_unhandledExceptions = 0;
};

class CostAccumulator {
public:
    // The first character of the name says what is reported: 'b' counts alone, any other also times.
    explicit CostAccumulator(const char* name);
    CostAccumulator(const CostAccumulator&) = delete;
    CostAccumulator& operator=(const CostAccumulator&) = delete;
    ~CostAccumulator();

    const char* getTaskName() const { return m_name + 1; }
    CostAccumulator& operator+=(const CostDataType& cost);
    AString getExecutionSummary() const; // empty when no task ran

    // Writes the summaries of all accumulators into the journal, by name.
    static void reportAll();

private:
    const char* m_name;
    CostDataType m_total;
};

template <std::size_t size> struct CostAccumulatorName {
    constexpr CostAccumulatorName(const char (&text)[size]) { std::copy_n(text, size, characters); }
    char characters[size];
};

// The accumulator of that name, made on first use.
template <CostAccumulatorName name> CostAccumulator& costAccumulator() {
    struct Named {
        CostAccumulator accumulator{name.characters};
    };
    return sharedInstance<Named>().accumulator;
}

// A task on the calling thread: while the scope lasts, its time is charged to the accumulator. A scope number
// says whether the task counts as parallel (not 0) or serial (0); without one, it is parallel off the main
// thread.
class ThreadTaskScope : public Tasking::TaskScope {
public:
    explicit ThreadTaskScope(CostAccumulator& accumulator, unsigned scopeNumber = 0xFFFFFFFF);
    ~ThreadTaskScope() override;

private:
    TemporaryValueSetter<CostAccumulator*> m_current;
};
