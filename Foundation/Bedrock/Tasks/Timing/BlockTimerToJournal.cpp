/*
 * Writes timed blocks as indented comment lines when they end, using the totals that the base
 * class has gathered. begin() links a block into the chain of its thread, which also yields the
 * nesting level. Static timers stay out of that chain: they are only started, and resetAndReport()
 * compares their elapsed time with the sums in g_sinceReset, which blocks of all threads feed
 * through account() as they close.
 */
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Timing/JournalStats.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>

namespace {

using ThreadState = ThreadLocal<BlockTimerToThreadState<BlockTimerToJournal>>;

// What the blocks of all threads have told since the last reset.
struct SinceReset {
    // Tick count of the last reset, and 0 before the first one, so that blocks opened until then
    // count as well.
    std::atomic<Int64> start = 0;
    std::atomic<Int64> childrenTime = 0, turnOffTime = 0, thresholdTime = 0;
};
constinit SinceReset g_sinceReset;

void write(const AString& time, int level, TCHAR fill, const TCHAR* marker, const AString& text) {
    // Level 0 gives one fill character; level 40 and anything deeper give 41, which bounds the
    // width.
    const AString indentation(fill, std::clamp(level, 0, 40) + 1);
    FYI::fyiComment(AString().format("%10s%s%2d:%s%s", time, indentation, level, marker, text), false, true);
}

// Names the gaps when disabled or quick blocks make up a hundredth of them.
AString describeGaps(const AString& name, Int64 gaps, Int64 turnOffTime, Int64 thresholdTime) {
    const auto part = [&](const TCHAR* label, Int64 time) {
        // With gaps of 100 s, 25 s are shown as 25% and 0.5 s are left out. Gaps of zero or less
        // yield no share, which also avoids the division.
        const double share = gaps > 0 ? double(time) / double(gaps) : 0;
        return share >= 0.01 ? label + BlockTimer::formatPercentTime(share) : AString();
    };
    const AString parts = part(u"/TurnOff_GAPs ", turnOffTime) + part(u"/Threshold_GAPs ", thresholdTime);
    return parts.isEmpty() ? name : name + u"/ALL_GAPS " + BlockTimer::formatTicks(gaps) + parts;
}

} // namespace

void BlockTimerToJournal::begin(const AString& name, bool outermostOnly) {
    // A static timer is never opened, so it becomes no block's parent and keeps level 0.
    if (!m_options.isStatic) {
        // Asked before open() links this block, so a level above 0 means that another one encloses
        // it.
        const bool isNested = innermostOfThisThread().level > 0;
        // The block stays unopened, and its destructor therefore reports nothing.
        if (isNested && outermostOnly) return;
        // A nested block that shall not be reported is still timed if it feeds an accumulator.
        if (isNested && !m_options.reportWhenNested && !m_options.accumulator)
            return FYI::fyiComment(u"INVISIBLE timing block " + name);
        start(name);
        open(ThreadState::ofThisThread().blocks);
    } else
        start(name);
    if (m_options.enabled && DebugModes::BlockTimer_JournalStart.isSet())
        write({}, m_level, u' ', u">>", m_traceString + u" ");
}

void BlockTimerToJournal::tell(BlockTimerCondition condition) {
    if (m_childCount == 1 && m_childrenTime == elapsed()) return; // the child has told it all
    const bool isLeaf = m_childCount == 0;
    if (m_options.reportWhenNested || m_level == 1) {
        // open() tells the gaps before each child; the one after the last child has no successor
        // to reveal it and is checked here.
        if (m_childrenTime && m_lastChildTime != m_start)
            checkBigGap(m_level, m_traceString, m_end - m_lastChildTime);
        AString text = m_traceString;
        if (m_childrenTime) text = describeGaps(text, notableGaps(), m_turnOffTime, m_thresholdTime);
        // A scale of 1000 and 2 s elapsed add " = 1000 x 0.002000".
        if (m_options.scale > 1)
            text += AString().format(" = %I64d x %.6f", m_options.scale,
                                     ticksToSeconds(elapsed()) / m_options.scale);
        else if (m_options.reportMemory)
            text += processMemoryInfo();
        write(formatTicks(elapsed()), m_level, TCHAR(condition), isLeaf ? u"<<<" : u"<<", text);
    }
    if (m_options.accumulator) {
        // The atomic addition returns the new sum, so the total includes this block even if other
        // threads add at the same moment.
        const Int64 total = Int64(*m_options.accumulator += UInt64(elapsed()));
        write(formatTicks(total), m_level, TCHAR(condition), isLeaf ? u"---" : u"--",
              m_traceString + u" accumulated");
    }
}

void BlockTimerToJournal::tellBigGap(int level, const AString& name, Int64 ticks) {
    // One level below the block that holds the gap, where the lines of its children stand.
    write(formatTicks(ticks), level + 1, u'!', u"!!!", u"BIG_GAP " + name);
}

bool BlockTimerToJournal::isQuick() const {
    // A time equal to the threshold is still quick, so a threshold of 0 drops only blocks of 0
    // ticks.
    return ticksToSeconds(elapsed()) <= m_options.threshold &&
           !DebugModes::BlockTimer_DisableThreshold.isSet();
}

void BlockTimerToJournal::account() {
    // Goes first because it sets the turned-off or threshold time of an untold block, which is
    // summed below.
    BlockTimer::account();
    // Counted are the outermost blocks of the time since the reset.
    const Int64 reset = g_sinceReset.start;
    // A parent that began at or after the reset will pass on the time of its children, so they are
    // skipped here. With a reset at 100, a parent from 90 and its child from 110, the child is
    // counted and the parent is not.
    if (m_parent ? m_parent->getStartTime() >= reset : m_start <= reset) return;
    g_sinceReset.childrenTime += m_childrenTime;
    g_sinceReset.turnOffTime += m_turnOffTime;
    g_sinceReset.thresholdTime += m_thresholdTime;
}

void BlockTimerToJournal::logString(const AString&, const AString& value) {
    write({}, m_level, u' ', u"--", value);
}

void BlockTimerToJournal::resetAndReport(BlockTimerCondition condition) {
    if (!m_options.isStatic)
        return FYI::fyiComment("Warning: Method 'resetAndReport' should not be called by non-static block "
                               "timer instance.",
                               false, true);
    if (!m_options.enabled || !FYI::filePlaying()) return;
    m_end = platform::steadyTime();
    // Neither the start nor the sums change on this way out, so the time goes into the next
    // report.
    if (isQuick()) return;
    const Innermost innermost = innermostOfThisThread();
    // An open block hands over its totals only when it closes, so a reset inside it would miss
    // them.
    if (innermost.isEnabled && !(innermost.name == u"JournalTimer"))
        return FYI::fyiComment(u"Warning: Event timer reset skipped - " + innermost.name, false, true);
    const Int64 gaps = elapsed() - g_sinceReset.childrenTime;
    write(formatTicks(elapsed()), m_level, TCHAR(condition), u"<<",
          describeGaps(m_traceString, gaps, g_sinceReset.turnOffTime, g_sinceReset.thresholdTime));
    // The end of this period is the start of the next, which leaves no time between two reports.
    m_start = g_sinceReset.start = m_end;
    g_sinceReset.childrenTime = g_sinceReset.turnOffTime = g_sinceReset.thresholdTime = 0;
}

BlockTimerToJournal::Innermost BlockTimerToJournal::innermostOfThisThread() {
    const auto thread = ThreadState::ofThisThreadIfExists();
    if (!thread) return {};
    const std::lock_guard lock(thread->blocks->mutex);
    // The cast holds because this thread state belongs to this class alone, and only begin() opens
    // blocks in it. The name is copied out under the lock, as the block may end on another thread
    // afterwards.
    const auto timer = static_cast<const BlockTimerToJournal*>(thread->blocks->innermost);
    return timer ? Innermost{timer->m_level, timer->m_options.enabled, timer->m_traceString} : Innermost();
}

int BlockTimerToJournal::nestingLevel() {
    const Innermost innermost = innermostOfThisThread();
    if (innermost.level >= 256)
        FYI::fyiComment(
            AString().format("suspiciously large BlockTimer nestingLevel %d in %s thread 0x%x: %s",
                             innermost.level, getMainThreadInfo().isInMainThread() ? "main" : "non-main",
                             GetCurrentThreadId(), innermost.name),
            true, true);
    return innermost.level;
}

AString BlockTimerToJournal::formatNestingLevel() { return AString().format("%2d:<", nestingLevel()); }
