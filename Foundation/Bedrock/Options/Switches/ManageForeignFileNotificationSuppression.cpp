/*
 * Keeps the suppressed names as one comma-separated entry of the ini file. Nothing is cached: each
 * question reads and splits the entry anew, and adding a name rewrites it whole.
 */
#include "Bedrock/Options/Switches/ManageForeignFileNotificationSuppression.h"

#include "Bedrock/Core/Text/AStringLists.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Options/Settings/Options.h"

namespace {

constexpr const TCHAR* section = u"FileNotificationSuppression";
constexpr const TCHAR* key = u"Filenames";

// Blanks around names and empty pieces are dropped, so "a.ozn , , b.ozn" gives two names.
std::set<AString, AStringLessWithCase> suppressedNames() {
    std::set<AString, AStringLessWithCase> names;
    for (AString& name : splitString(Options::getProfileString(section, key, u""), u','))
        if (!name.trim().isEmpty()) names.insert(name);
    return names;
}

} // namespace

void ManageForeignFileNotificationSuppression::establishPrecursors() {
    managePrivateProfiles();
    BroadcastType::addReceiver<
        &ManageForeignFileNotificationSuppression::processBroadcastManagerStateChange>();
}

bool ManageForeignFileNotificationSuppression::isSuppressed(const AString& fileName) const {
    return suppressedNames().contains(fileName);
}

void ManageForeignFileNotificationSuppression::suppress(const AString& fileName) {
    // A comma would turn the name into two on the next reading, and outer blanks would be trimmed
    // away, so such a name would never match again.
    if (fileName.isEmpty() || fileName.find(u',') >= 0 || AString(fileName).trim() != fileName) return;
    auto names = suppressedNames();
    // A name already in the list causes no write.
    if (!names.insert(fileName).second) return;
    AString list;
    StringUtil::combineSetToStrings(names, list);
    Options::writeProfileString(section, key, list);
}
