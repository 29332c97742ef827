/*
 * Times nested blocks per thread and works out how much of a block's time its children explain. A
 * derived class calls start() and then open(), which links the block into its thread's chain;
 * report() stamps the end, ends inner blocks left open, unlinks the block and only then tells the
 * result. The mutex of OpenBlocks guards the chain and the totals that children add to their
 * parents, since a block may end on another thread.
 */
#include "Bedrock/Tasks/Timing/BlockTimer.h"

#include "Bedrock/Diagnostics/Measures/Samples.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>
#include <exception>
#include <vector>
#include <zlib.h>

constinit std::atomic<bool> BlockTimerCtrl::s_bEnabled = true;

AString BlockTimer::formatTime(double seconds) {
    return seconds < 999.9999995 ? AString().format("%10.6f", seconds) : AString().format("%10f", seconds);
}

AString BlockTimer::formatTicks(Int64 ticks) { return formatTime(ticksToSeconds(ticks)); }

AString BlockTimer::formatPercentTime(double fraction) { return AString().format("%.0f%%", fraction * 100); }

void BlockTimer::start(const AString& name) {
    // The debug modes override the caller's option; if both are set, enabling wins.
    if (DebugModes::BlockTimer_EnableAll.isSet())
        m_options.enabled = true;
    else if (DebugModes::BlockTimer_DisableAll.isSet())
        m_options.enabled = false;
    if (m_options.threshold < 0) m_options.threshold = 0.1;
    m_threadId = GetCurrentThreadId();
    m_traceString = name;
    // With the last child time set to the start, the first child's gap is measured from the
    // beginning of this block.
    m_start = m_end = m_lastChildTime = platform::steadyTime();
}

void BlockTimer::open(const std::shared_ptr<OpenBlocks>& thread) {
    if (!getMainThreadInfo().isInMainThread())
        m_traceString = AString().format("[%08x]", m_threadId) + m_traceString;
    // The gap is gathered under the lock but told after it, so no output is written while the
    // mutex is held.
    int outerLevel = 0;
    AString outerName;
    Int64 gap = 0;
    {
        const std::lock_guard lock(thread->mutex);
        m_thread = thread;
        m_parent = std::exchange(thread->innermost, this);
        m_level = m_parent ? m_parent->m_level + 1 : 1;
        // Computed only now because the level is part of the sum.
        m_checksum = computeChecksum();
        if (m_parent) ++m_parent->m_childCount;
        if (BlockTimer* const parent = enabledParent()) {
            outerLevel = parent->m_level;
            outerName = parent->m_traceString;
            // If the parent last saw a child begin or end at 10.0 s and this block starts at 11.5
            // s, the gap is 1.5 s and gets reported.
            gap = m_start - std::exchange(parent->m_lastChildTime, m_start);
        }
    }
    checkBigGap(outerLevel, outerName, gap);
}

void BlockTimer::checkBigGap(int level, const AString& name, Int64 ticks) {
    if (ticks >= platform::ticksPerSecond) tellBigGap(level, name, ticks);
}

BlockTimer* BlockTimer::enabledParent() const {
    if (!m_options.enabled) return nullptr;
    BlockTimer* parent = m_parent;
    while (parent && !parent->m_options.enabled) parent = parent->m_parent;
    return parent;
}

void BlockTimer::reportAtEndOfScope() noexcept {
    // Any block that ends during stack unwinding counts as interrupted.
    report(std::uncaught_exceptions() ? BlockTimerCondition::Interrupted : BlockTimerCondition::Ended);
}

void BlockTimer::report(BlockTimerCondition condition) noexcept {
    // close() empties m_thread, so the destructor that follows an early report() tells nothing
    // twice.
    if (!m_thread) return;
    // A report that fails must not stop what was timed.
    ignoreFailure([&] {
        m_end = platform::steadyTime();
        warnIfCorrupt();
        // On a foreign thread the inner blocks stay open, and close() takes this one out of the
        // middle of the chain.
        if (GetCurrentThreadId() == m_threadId) endInnerBlocks();
        close();
        if (m_options.enabled && BlockTimerCtrl::isEnabled() && !isQuick()) tell(condition);
    });
}

void BlockTimer::warnIfCorrupt() const {
    const DWORD checksum = computeChecksum(), thread = GetCurrentThreadId();
    if (checksum == m_checksum && thread == m_threadId) return;
    AString text = "Corrupt BlockTimer:";
    if (checksum != m_checksum) text += AString().format(" checksum is %d not %d;", checksum, m_checksum);
    if (thread != m_threadId)
        text += AString().format(" destructed in thread 0x%x 0x%x;", thread, m_threadId);
    dbgWarn(text + m_traceString);
}

void BlockTimer::endInnerBlocks() const {
    std::vector<BlockTimer*> inner;
    {
        // Collected first, because report() locks the same non-recursive mutex again in close().
        // The order is innermost first, so each block finds nothing open inside itself.
        const std::lock_guard lock(m_thread->mutex);
        for (BlockTimer* block = m_thread->innermost; block != this; block = block->m_parent)
            inner.push_back(block);
    }
    if (inner.empty()) return;
    dbgWarn("Bad BlockTimer nesting.  -- recovering");
    for (BlockTimer* const block : inner) block->report(BlockTimerCondition::Interrupted);
}

void BlockTimer::close() noexcept {
    // The local pointer marks the block as closed and keeps the mutex alive until the lock,
    // declared after it, is released.
    const std::shared_ptr<OpenBlocks> thread = std::move(m_thread);
    const std::lock_guard lock(thread->mutex);
    BlockTimer* child = nullptr; // still open when this block ends on another thread
    for (BlockTimer* block = thread->innermost; block != this; block = block->m_parent) child = block;
    (child ? child->m_parent : thread->innermost) = m_parent;
    if (BlockTimer* const parent = enabledParent()) parent->m_lastChildTime = m_end;
    account();
}

DWORD BlockTimer::computeChecksum() const {
    const DWORD words[] = {DWORD(std::uintptr_t(this)), m_threadId, DWORD(m_level)};
    return DWORD(adler32(1, reinterpret_cast<const Bytef*>(words), sizeof words));
}

void BlockTimer::account() {
    // The part of the block that no child explains, held at zero or above.
    const Int64 own = std::max(elapsed() - m_childrenTime, Int64(0));
    if (m_options.enabled && !isQuick()) {
        // A reported block explains its whole time to the parent, gaps included.
        if (m_parent) m_parent->m_childrenTime += elapsed();
        return;
    }
    const auto untold = m_options.enabled ? &BlockTimer::m_thresholdTime : &BlockTimer::m_turnOffTime;
    // Assigned, not added, since the block's own part already contains what its untold children
    // put there. A disabled block of 10 ticks with 4 in reported children gives its parent 6
    // turned-off ticks and 4 children ticks.
    this->*untold = own;
    if (!m_parent) return;
    m_parent->*untold += own;
    m_parent->m_childrenTime += m_childrenTime;
}

Int64 BlockTimer::notableGaps() const {
    const Int64 gaps = std::max(elapsed() - m_childrenTime, Int64(0));
    // A block of 32 s has notable gaps from 2 s on; from 64 s the limit stays at 4 s.
    const Int64 least = std::min(4 * platform::ticksPerSecond, elapsed() / 16);
    return m_childCount && gaps >= least ? gaps : 0;
}
