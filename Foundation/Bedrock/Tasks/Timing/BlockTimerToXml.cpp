/*
 * Writes each enabled block to the log file as an element that opens when the block begins and
 * closes after its figures. Tags come from the lifetime of AnchorNode objects, so nested scopes
 * become nested elements. begin() opens the block's element and names it; tell() adds gaps, memory
 * and times before it ends that element.
 */
#include "Bedrock/Tasks/Timing/BlockTimerToXml.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"
#include "Bedrock/Journal/Writing/JournalArchive.h"
#include "Bedrock/Tasks/Timing/JournalStats.h"

#include <mutex>

AnchorNode::AnchorNode(const AString& name) : m_name(name) { stdOutToXml(u"<" + m_name + u">"); }
AnchorNode::~AnchorNode() { stdOutToXml(u"</" + m_name + u">"); }

void AnchorNode::stdOutToXml(const AString& text) {
    static constinit std::mutex s_mutex;
    // Held for one line only: lines stay whole, but those of several threads may alternate.
    const std::lock_guard lock(s_mutex);
    writeIfPossible([&text] { dbgOut(ADumpContext::LogFile).printf("%s\n", text); });
}

void BlockTimerToXml::begin(const AString& name) {
    start(name);
    open(ThreadLocal<BlockTimerToThreadState<BlockTimerToXml>>::ofThisThread().blocks);
    // Already linked at this point, so a disabled block still shows up in its parent's turned-off
    // time.
    if (!m_options.enabled) return;
    m_anchor = makeOwner<AnchorNode>("BlockTimer");
    logString("Name", m_traceString);
}

void BlockTimerToXml::tell(BlockTimerCondition) {
    if (const Int64 gaps = notableGaps()) {
        const AnchorNode all("ALL_GAPS");
        if (m_turnOffTime) {
            const AnchorNode turnOff("TurnOff_GAP");
            logString("Time", formatTicks(m_turnOffTime));
        }
        logString("Time", formatTicks(gaps));
    }
    if (m_options.scale <= 1 && m_options.reportMemory) logString("Memory", processMemoryInfo());
    logString("Time", formatTicks(m_options.scale > 1 ? elapsed() / m_options.scale : elapsed()));
    if (m_options.accumulator) logString("Accumulated Time", formatTicks(Int64(*m_options.accumulator)));
    // After an early report() the element ends here and not with the object.
    m_anchor.destroy();
}

void BlockTimerToXml::tellBigGap(int, const AString&, Int64 ticks) {
    logString("BIG_GAP ", formatTicks(ticks));
}

void BlockTimerToXml::logString(const AString& tag, const AString& value) {
    AString text = value;
    // The ampersand goes first, or "<" would end up as "&amp;lt;".
    text.replace(u"&", u"&amp;");
    text.replace(u"<", u"&lt;");
    text.replace(u">", u"&gt;");
    const AnchorNode element(tag);
    AnchorNode::stdOutToXml(text);
}
