// A block timer times the rest of its scope and reports when that ends: `BlockTimerToJournal` as a comment of
// the journal, `BlockTimerToXml` as elements in the log file. Each has a header of its own.
//
//     const BlockTimerToJournal timer("Load links", {.threshold = 0.5});
//
// Blocks nest. A report also shows how much of a block's time its timed children do not account for.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Core/Text/AString.h"

#include <atomic>
#include <memory>
#include <mutex>

// Switches all block timers. One that begins while they are off costs next to nothing and never reports.
class BlockTimerCtrl {
public:
    static bool isEnabled() { return s_bEnabled.load(std::memory_order_relaxed); }
    // Turns timers off (or on) until the returned guard is destroyed.
    [[nodiscard]] static TemporaryValueSetter<bool, std::atomic<bool>> disable(bool off) {
        return {s_bEnabled, !off};
    }

private:
    static std::atomic<bool> s_bEnabled;
};

struct BlockTimerOptions {
    bool enabled = true; // a disabled block is reported as a gap in the enclosing blocks
    Int64 scale = -1;    // units processed; above 1 the time per unit is reported too
    std::atomic<UInt64>* accumulator = nullptr; // sums up the ticks of several blocks
    bool reportWhenNested = true;
    double threshold = -1; // seconds; faster blocks are not reported. Negative: 0.1
    bool reportMemory = false;
    bool isStatic = false; // reports when it is reset; see resetAndReport()
};

// Fills the indentation of a report.
enum class BlockTimerCondition : char16_t {
    Ended = u'-',
    Interrupted = u'=', // by an exception, or by the end of a block around it
};

// The open blocks of one thread.
struct OpenBlocks {
    std::mutex mutex; // a block may end on a thread that is not its own
    class BlockTimer* innermost = nullptr;
};

// What a thread keeps for one class of timers.
template <class Timer> struct BlockTimerToThreadState {
    const std::shared_ptr<OpenBlocks> blocks = std::make_shared<OpenBlocks>();
};

class BlockTimer {
public:
    BEDROCK_CLASS_ALLOCATION

    BlockTimer(const BlockTimer&) = delete;
    BlockTimer& operator=(const BlockTimer&) = delete;
    virtual ~BlockTimer() {
        if (m_thread) close();
    }

    // Adds the caller's own detail to the report.
    virtual void logString(const AString& tag, const AString& value) = 0;
    // Ends the block before its scope does.
    void report(BlockTimerCondition condition) noexcept;
    Int64 getStartTime() const { return m_start; }
    void changeScaleFactor(Int64 scale) { m_options.scale = scale; }

    static AString formatTime(double seconds);
    static AString formatTicks(Int64 ticks);
    static AString formatPercentTime(double fraction);

protected:
    explicit BlockTimer(const BlockTimerOptions& options) : m_options(options) {}

    void start(const AString& name);
    void open(const std::shared_ptr<OpenBlocks>& thread); // the calling one
    bool isOpen() const { return m_thread != nullptr; }
    void reportAtEndOfScope() noexcept; // for the destructor of the reporting class

    virtual void tell(BlockTimerCondition condition) = 0;
    // A gap of a second or more between blocks inside the one of that level and name.
    virtual void tellBigGap(int level, const AString& name, Int64 ticks) = 0;
    void checkBigGap(int level, const AString& name, Int64 ticks);
    // Whether the block took too little time to be reported.
    virtual bool isQuick() const { return false; }
    // Adds the block's time to its parent. The thread's blocks are locked.
    virtual void account();
    // Of what does not change while the block is open.
    virtual DWORD computeChecksum() const;

    Int64 elapsed() const { return m_end - m_start; }
    // Returns the ticks that no timed child accounts for, if they are worth reporting.
    Int64 notableGaps() const;

    BlockTimerOptions m_options;
    AString m_traceString;
    Int64 m_start = 0;
    Int64 m_end = 0;
    Int64 m_lastChildTime = 0; // when the latest child began or ended
    Int64 m_childrenTime = 0;
    Int64 m_turnOffTime = 0;   // in children that are disabled
    Int64 m_thresholdTime = 0; // in children that were too quick
    int m_childCount = 0;
    int m_level = 0; // 1 for an outermost block
    BlockTimer* m_parent = nullptr;

private:
    BlockTimer* enabledParent() const; // the nearest one; none for a disabled block
    void endInnerBlocks() const;
    void close() noexcept;
    void warnIfCorrupt() const;

    std::shared_ptr<OpenBlocks> m_thread; // null when the block is not open
    DWORD m_threadId = 0;
    DWORD m_checksum = 0;
};
