/*
 * Sets the debug modes from the private profiles and the environment, and later tells how the
 * active modes differ from the list saved in the options. `processChangedModes` does the
 * comparison and leaves the message, the present list and the verdict in members.
 * `getMessageIfModesChanged` runs it, so it must be called before `getPresentModesIfChanged` and
 * `setModesChangedOptions`, and after `setModesChangedFormats`.
 */
#include "Bedrock/Managers/Settings/ManageDebugModeInitialization.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Options/Settings/Options.h"

#include <algorithm>

using DebugModes::DebugModeManager;

namespace {

constexpr int longestVariable = 255;
// For the lists in the message. The list to be saved is built without this limit, since it is
// compared name by name next time.
constexpr int longestReportedList = 72;

// The parts of an environment variable, between blanks and semicolons. A variable that is too long counts as
// none.
Arr<AString> itemsOfVariable(const TCHAR* name) {
    AString value;
    Arr<AString> items;
    if (!value.getEnvironmentVariable(name) || value.getLength() > longestVariable) return items;
    // With blanks turned into semicolons one split does for both: "A=1 B" becomes "A=1;B".
    value.replace(u' ', u';');
    StringUtil::extractStringsToArray(value, items, u';');
    return items;
}

bool contains(const Arr<AString>& names, const AString& name) {
    return names.find([&](const AString& other) { return other == name; }) >= 0;
}

} // namespace

// `loadDebugModes` reads from the profiles, so their manager has to exist first.
void ManageDebugModeInitialization::establishPrecursors() { managePrivateProfiles(); }

void ManageDebugModeInitialization::loadDebugModes() {
    DebugModeManager& modes = DebugModeManager::getInstance();
    const ManagePrivateProfiles& profiles = managePrivateProfiles();
    // Silences come before any mode is set. Only the names in this section count, their values are
    // ignored.
    for (const auto& [name, value] : profiles.getIniSection(u"QuietDebugModes")) modes.silenceMode(name);
    for (const AString& name : itemsOfVariable(u"OstinDMQuietList")) modes.silenceMode(name);
    // Comes before the profile, so for a mode named in both places the profile is applied last.
    for (const AString& statement : itemsOfVariable(u"OstinDebugModes"))
        modes.setModeFromStatement(statement);
    // "1" sets a mode, while "0" and text that is no number clear it.
    for (const auto& [name, value] : profiles.getIniSection(u"DebugModes"))
        modes.setMode(name, _wtoi(value) != 0);
    BroadcastDebugModesInitialized().broadcast();
}

void ManageDebugModeInitialization::onApplicationOpen() { DebugModeManager::getInstance().doWarnings(); }

// Sorts the names into what is reported. With former modes A, B and present modes B, C, `modes`
// gets B and +C, and `removed` gets -A.
void ManageDebugModeInitialization::processLists(Arr<AString>* former, Arr<AString>* present,
                                                 Arr<AString>* modes, Arr<AString>* removed,
                                                 Arr<AString>* unrecognized) {
    for (const auto& [name, mode] : DebugModeManager::getInstance().getAllModes())
        if (mode->isSet()) present->appendOne(name);
    // The search in `contains` needs no order; sorting gives the reported and saved lists a fixed
    // one.
    std::sort(former->begin(), former->end());
    std::sort(present->begin(), present->end());
    for (const AString& name : *present) modes->appendOne(contains(*former, name) ? name : u"+" + name);
    for (const AString& name : *former)
        if (!contains(*present, name)) removed->appendOne(u"-" + name);
    for (const AString& name : DebugModeManager::getInstance().getWarnableModes())
        unrecognized->appendOne(name);
}

void ManageDebugModeInitialization::setModesChangedFormats(AConstResourceId present, AConstResourceId removed,
                                                           AConstResourceId unrecognized) {
    m_presentFormat = present;
    m_removedFormat = removed;
    m_unrecognizedFormat = unrecognized;
}

void ManageDebugModeInitialization::processChangedModes() {
    Arr<AString> former, present, modes, removed, unrecognized;
    const AString formerModes = getOptions()->getLastModeList();
    StringUtil::extractStringsToArray(formerModes, former, u',');
    processLists(&former, &present, &modes, &removed, &unrecognized);

    m_message = AString();
    m_presentModes = StringUtil::stringArrToCommaSep(present, 0);
    // Relies on the plus sign that `processLists` puts before new names.
    const bool hasNew = modes.find([](const AString& name) { return name[0] == u'+'; }) >= 0;
    // Unrecognized names count as a change too, even if the modes are the same as before.
    m_modesChanged = hasNew || !removed.empty() || !unrecognized.empty();
    if (!m_modesChanged) return;

    FYI::fyiComment(u"former modes=" + formerModes);
    FYI::fyiComment(u"present modes=" + m_presentModes);
    // A new change lifts an earlier suppression, so the user hears of it again.
    if (getOptions()->getSuppressModeReport()) getOptionsForWrite()->setSuppressModeReport(false);
    const auto addLine = [this](const ResourceId& format, const Arr<AString>& names) {
        StringUtil::addTextLineIfNotEmpty(&m_message, format,
                                          StringUtil::stringArrToCommaSep(names, longestReportedList));
    };
    addLine(m_presentFormat, modes);
    addLine(m_removedFormat, removed);
    addLine(m_unrecognizedFormat, unrecognized);
}

// Compares afresh at each call. Without a change the message is empty.
bool ManageDebugModeInitialization::getMessageIfModesChanged(AString* message) {
    processChangedModes();
    *message = m_message;
    return m_modesChanged;
}

// Hands out the list in either case; the result tells whether it differs from the saved one.
bool ManageDebugModeInitialization::getPresentModesIfChanged(AString* modes) const {
    *modes = m_presentModes;
    return m_modesChanged;
}

// The present list becomes the new basis only if the report is suppressed at this point, which
// `processChangedModes` has undone for a new change. Otherwise the old list stays, and the same
// differences are reported next time.
void ManageDebugModeInitialization::setModesChangedOptions() {
    if (m_modesChanged && getOptions()->getSuppressModeReport())
        getOptionsForWrite()->setLastModeList(m_presentModes);
}
