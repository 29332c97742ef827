// The search of `National` for the file of a language.
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/System/Modules.h"

#include <algorithm>

namespace {

// The order of the enumerators is part of the ranking: rankOf() returns pairs that are compared
// with <, so at the same place in the list WholeLocale comes before LanguageOnly.
enum class Match { WholeLocale, LanguageOnly, None };

// The smaller the better: the place of the path's language in the list, then how well it fits.
std::pair<int, Match> rankOf(const AString& path, const National::Codes& codes) {
    // The language is taken from the last folder of the path: "Help\de-AT\a.txt" is judged by
    // "de-AT".
    const AString locale = National::extractYYYYFromPath(path);
    for (int place = 0; place < codes.size(); ++place) {
        const AString& wanted = codes[place].second;
        if (locale.compareNoCase(wanted) == 0) return {place, Match::WholeLocale};
        // With the codes de-DE and en-US, a file in de-AT gets {0, LanguageOnly} and one in en-US
        // gets {1, WholeLocale}. The place is compared first, so the Austrian file wins.
        if (locale.left(2).compareNoCase(wanted.left(2)) == 0) return {place, Match::LanguageOnly};
    }
    // One past the last place, so a file in an unlisted language ranks behind all matches but can
    // still be chosen.
    return {codes.size(), Match::None};
}

using Exists = bool (*)(const AString& path);

// Tries the folder of the first language directly and searches the whole tree only if that fails.
// If the search finds nothing either, the result is the ideal path, so a caller can get a path
// that does not exist. Without codes the ideal path has no language folder.
AString selectBest(const AString& folder, const AString& name, const National::Codes& codes, Exists exists) {
    const AString ideal = folder + u"\\" + (codes.empty() ? AString() : codes[0].second + u"\\") + name;
    if (exists(ideal)) return ideal;
    Arr<AString> candidates;
    FileUtil::listFilesRecursively(folder, name, candidates);
    if (candidates.empty()) return ideal;
    // The list is not empty here, which the dereference needs. Among candidates of equal rank the
    // first one listed wins.
    return *std::ranges::min_element(candidates, {},
                                     [&codes](const AString& path) { return rankOf(path, codes); });
}

} // namespace

AString National::selectLanguageCodeFile(const AString& folder, const AString& name,
                                         const AString& extension) {
    return selectLanguageCodeFile(folder, name, extension, preferredCodes());
}

AString National::selectLanguageCodeFile(const AString& folder, const AString& name, const AString& extension,
                                         LanguageType::Enum language) {
    // The list has one entry, yet a file in another language is still returned if there is no
    // better one.
    return selectLanguageCodeFile(folder, name, extension,
                                  Codes{withLocaleName(convertLanguageTypeToXXX(language))});
}

AString National::selectLanguageCodeFile(const AString& folder, const AString& name, const AString& extension,
                                         const Codes& codes) {
    // Both "txt" and ".txt" turn "a" into "a.txt"; an empty extension adds no dot.
    const bool needsDot = !extension.isEmpty() && extension.find(u'.') < 0;
    return selectBest(folder, name + (needsDot ? u"." : u"") + extension, codes,
                      [](const AString& path) { return FileUtil::fileExists(path); });
}

AString National::selectLanguageCodeDirectory(const AString& folder, const AString& name) {
    return selectBest(folder, name, preferredCodes(), FileUtil::dirExists);
}

AString National::extractYYYYFromPath(const AString& path) {
    const FileUtil::Split parts(path);
    return parts.folders.empty() ? AString() : parts.folders.last();
}

AString National::getXXXFromPath(const AString& path) {
    const AString folder = extractYYYYFromPath(path);
    // Only a whole locale counts here. A file that was selected by its two letters alone can
    // therefore yield an empty code.
    for (const auto& [code, locale] : preferredCodes())
        if (locale.compareNoCase(folder) == 0) return code;
    return {};
}

// The code is set before the library is loaded, so the caller learns the language even if loading
// fails.
HMODULE National::loadOstinXXX(AString& code) {
    const AString path = selectLanguageCodeFile(AutoName::installedDirectory(), u"Ostin", u"DLL");
    code = getXXXFromPath(path);
    // The only one that is installed may be none of those that the user wants.
    for (int type = 0; code.isEmpty() && type <= LanguageType::English_GB; ++type) {
        const auto [own, locale] = withLocaleName(convertLanguageTypeToXXX(LanguageType::Enum(type)));
        if (locale.compareNoCase(extractYYYYFromPath(path)) == 0) code = own;
    }
    // LoadLibraryW would look for a relative path along its own search order, so only a full path
    // is passed on.
    if (!FileUtil::Split(path).isRelative()) return LoadLibraryW(path);
    dbgAssertionFailed();
    return nullptr;
}
