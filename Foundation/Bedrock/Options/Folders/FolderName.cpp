/*
 * Cleans a name character by character, then tests the whole for names that cannot stand alone; a
 * path takes the same step level by level.
 */
#include "Bedrock/Options/Folders/FolderName.h"

#include "Bedrock/Core/Text/AStringLists.h"

#include <string_view>

AString asFolderName(AString text) {
    for (const TCHAR unit : std::u16string_view(u"\\/:*?\"<>|")) text.replace(unit, u'_');
    for (TCHAR control = 0; control < u' '; ++control) text.replace(control, u'_');
    // The trimmed copy serves the test only: blanks alone become "_", but " a " is returned with
    // its blanks.
    const AString name = AString(text).trim();
    return name.isEmpty() || name == u"." || name == u".." ? AString(u"_") : text;
}

AString asSubfolderPath(AString text) {
    text.replace(u'/', u'\\');
    Arr<AString> levels;
    // Empty levels are dropped, so "a//../b" becomes "a\_\b".
    for (const AString& level : splitString(text, u'\\'))
        if (!level.isEmpty()) levels.appendOne(asFolderName(level));
    return joinStrings(u'\\', levels);
}
