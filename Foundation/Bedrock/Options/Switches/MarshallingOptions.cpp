/*
 * Derives three storage modes from the switches of the private section. At the start of the
 * managers the receiver calls onInitManagers(), whose steps build on each other: the switches are
 * loaded, combined into a mask, turned into modes and then logged. Before that the getters return
 * the initial values, which mean compact caching everywhere.
 */
#include "Bedrock/Options/Switches/MarshallingOptions.h"

#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Managers/Life/Broadcasts.h"

#include <algorithm>
#include <iterator>

MarshallingOptions& marshallingOptions() { return sharedInstance<MarshallingOptions>(); }

ResponseType MarshallingOptions::onInitManagers() {
    preloadFromProfile();
    computeOverallMask();
    computeModes();
    doLogging();
    return 1;
}

void MarshallingOptions::computeOverallMask() {
    const auto bit = [this](const IniLong& setting, Bits value) {
        // Any value but 0 counts as set.
        return getIniLongValue(setting) ? unsigned(value) : 0;
    };
    const unsigned mask = bit(m_expandAll, ExpandAll) | bit(m_recompressAllElements, RecompressAllElements) |
                          bit(m_expandAllElements, ExpandAllElements) |
                          bit(m_expandContentDocElements, ExpandContentDocElements) |
                          bit(m_expandAllContentDocs, ExpandAllContentDocs);
    const auto has = [mask](unsigned bits) { return (mask & bits) != 0; };
    // ExpandAll already includes the narrower expansions, and recompressing needs elements that
    // were expanded first. So 2 with 32 and 4 alone both give mask 0, while 4 with 8 stays 12.
    const bool isContradictory =
        (has(ExpandAll) && has(ExpandAllElements | ExpandContentDocElements | ExpandAllContentDocs)) ||
        (has(ExpandAllElements) && has(ExpandContentDocElements)) ||
        (has(RecompressAllElements) && !has(ExpandAll | ExpandAllElements));
    m_overallMask = isContradictory ? 0 : mask;
}

void MarshallingOptions::computeModes() {
    using enum MarshallingMode;
    const auto has = [this](unsigned bits) { return (m_overallMask & bits) != 0; };
    m_contentDocsMode = has(ExpandAll | ExpandAllContentDocs) ? ExpandOnly : CompactCache;
    // Recompressing is tested first because a valid mask has it only together with an expanding
    // switch, which would otherwise win: 12 must give ExpandThenCompactCache.
    m_hostDocElementsMode = has(RecompressAllElements)           ? ExpandThenCompactCache
                            : has(ExpandAll | ExpandAllElements) ? ExpandOnly
                                                                 : CompactCache;
    // The maximum relies on the order of the enumerators, so that the switch can raise the mode of
    // the host's elements but not lower it.
    m_contentDocElementsMode =
        has(ExpandContentDocElements) ? std::max(m_hostDocElementsMode, ExpandOnly) : m_hostDocElementsMode;
    // Caching is off only when all three modes are ExpandOnly, as for mask 2 or for 40, which is 8
    // with 32. With 8 alone the content documents still use the cache.
    m_engagesCompactCaching = m_contentDocsMode != ExpandOnly || m_hostDocElementsMode != ExpandOnly ||
                              m_contentDocElementsMode != ExpandOnly;
}

void MarshallingOptions::doLogging() const {
    // The value is the index into `names`, so the arrays below must keep the order of the
    // enumerators and of false and true.
    const auto report = [](LogSummary::ItemAccessor& item, auto value, const auto& names) {
        item.setString(getValueString(unsigned(value), names, std::size(names)));
    };
    static constexpr const TCHAR* validity[] = {u"Valid", u"Invalid"};
    static constexpr const TCHAR* caching[] = {u"Disabled", u"Enabled"};
    static constexpr const TCHAR* modes[] = {u"CompactCache", u"ExpandOnly", u"ExpandThenCompactCache"};
    report(accessCompactCaching(), m_engagesCompactCaching, caching);
    if (!m_overallMask) return;
    report(accessOptionsCombo(), 0, validity); // contradictory switches count as none
    report(accessHostDocElementsMode(), m_hostDocElementsMode, modes);
    report(accessContentDocsMode(), m_contentDocsMode, modes);
    report(accessContentDocElementsMode(), m_contentDocElementsMode, modes);
}

void ReceiverForMarshalling::establishPrecursors() {
    BroadcastType::addReceiver<&ReceiverForMarshalling::processBroadcastManagerStateChange>();
}

unsigned ReceiverForMarshalling::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    switch (broadcast.state()) {
    case ManagerState::InitManagers:
        return marshallingOptions().onInitManagers();
    case ManagerState::ExitManagers:
        return marshallingOptions().onExitManagers();
    default:
        return 0;
    }
}
