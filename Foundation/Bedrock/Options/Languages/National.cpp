/*
 * Decides which language the product speaks and derives font, units and Asian behaviour from it.
 * lineUpXXXs collects the wanted codes in one shared list, and setActualXXX later puts the
 * language really loaded in front. The first entry is the product's language, and the shared
 * NationalInfo is rebuilt whenever it changes. While the list is empty, American English applies.
 * Questions about the user's region bypass the list and go to the platform.
 */
#include "Bedrock/Options/Languages/National.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Languages/ManagePreferredLanguage.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Options/UserData/UserDataCache.h"
#include "Bedrock/Storage/System/EnvironmentVariable.h"
#include "Platform/System/Locales.h"

#include <algorithm>
#include <string_view>

namespace {

// In the order of LanguageType.
constexpr const TCHAR* languageCodes[] = {u"ENU", u"DEU", u"ESP", u"FRA", u"ITA", u"NLD", u"CHS", u"CHT",
                                          u"JPN", u"KOR", u"RUS", u"CSY", u"PLK", u"HUN", u"PTB", u"ENG"};
constexpr const TCHAR* fallbackCode = u"ENU";
// Both the default and the stored word for "no language chosen", so neither case adds a code to
// the list.
constexpr const TCHAR* noSelection = u"current";

struct LanguageDefaults {
    std::u16string_view codePrefix; // the longest one that fits counts
    const TCHAR* font;
    const TCHAR* localizedFont = u"";
    // True unless a row says otherwise, so a new row for a European language has to switch it off.
    bool isAsian = true;
    UnitSystem::Enum units = UnitSystem::Metric;
};

constexpr LanguageDefaults languageDefaults[] = {
    {.codePrefix = u"", .font = u"Arial", .isAsian = false},
    {.codePrefix = u"ENU", .font = u"Arial", .isAsian = false, .units = UnitSystem::Imperial},
    {.codePrefix = u"CH", .font = u"MingLiU", .localizedFont = u"\u65B0\u7D30\u660E\u9AD4"},
    {.codePrefix = u"CHT", .font = u"MingLiU", .localizedFont = u"\u65B0\u7D30\u660E\u9AD4"},
    {.codePrefix = u"CHS", .font = u"SimSun", .localizedFont = u"\u5B8B\u4F53"},
    {.codePrefix = u"JP", .font = u"MS UI Gothic"},
    {.codePrefix = u"KO", .font = u"Gulim", .localizedFont = u"\uAD74\uB9BC"},
    {.codePrefix = u"ML", .font = u"MS UI Gothic"},
    {.codePrefix = u"MO", .font = u"MS UI Gothic"},
    {.codePrefix = u"TH", .font = u"MS UI Gothic"},
    {.codePrefix = u"VI", .font = u"MS UI Gothic"},
    {.codePrefix = u"ZH", .font = u"MS UI Gothic"},
};

struct NationalInfo {
    explicit NationalInfo(const AString& code) {
        for (const LanguageDefaults& row : languageDefaults) {
            const std::size_t length = row.codePrefix.size();
            // Only a longer prefix replaces the row found so far, so the order of the table does
            // not matter. "CHT" takes "CH" and then "CHT"; "DEU" and "ENG" fit no other row and
            // keep the first, with Arial and metric units.
            if (length > defaults->codePrefix.size() && astrnicmp(code, row.codePrefix.data(), length) == 0)
                defaults = &row;
        }
        drawingFontFaceName = Latch<AString>(defaults->font);
        units = Latch<UnitSystem::Enum>(defaults->units);
    }

    // Points into the constant table, so copies of this object may share it.
    const LanguageDefaults* defaults = &languageDefaults[0];
    Latch<AString> drawingFontFaceName;
    Latch<UnitSystem::Enum> units;
};

struct Languages {
    National::Codes codes;
    NationalInfo info{fallbackCode}; // of the first
};

// The product's codes for a language, whatever country speaks it: "DEU" for "DEA". One of its own comes
// first: "ENG" and "ENU" for "ENG".
Arr<AString> relatedCodes(const AString& code) {
    Arr<AString> related;
    const std::optional<platform::Locale> spoken = platform::findLocale(code);
    // Gives the table's spelling, whatever the letter case of `code`. For "ENG", ENU is appended
    // first and ENG then put before it. A code that neither the table nor the system knows yields
    // an empty list.
    for (const TCHAR* const own : languageCodes) {
        if (code.compareNoCase(own) == 0)
            related.insertOne(0, own);
        else if (spoken && platform::findLocale(own)->language == spoken->language)
            related.appendOne(own);
    }
    // Traditional Chinese, the second of the two, comes first where it is written.
    if (spoken && spoken->language == u"zh" && (spoken->country == u"HK" || spoken->country == u"MO"))
        std::ranges::reverse(related);
    return related;
}

Languages& languages() { return sharedInstance<Languages>(); }

void dumpCodes(const National::Codes& codes) {
    FYI::fyiComment(u"Preferred language codes:\n");
    for (const auto& [code, locale] : codes)
        FYI::fyiComment(AString().format("XXX=%s, YY-YY=%s\n", code, locale));
    FYI::fyiComment(u"end\n");
}

} // namespace

AString National::convertLanguageTypeToXXX(LanguageType::Enum language) {
    // The cast turns a negative value into a huge one, so a single comparison rejects both ends.
    if (std::size_t(language) < std::size(languageCodes)) return languageCodes[language];
    dbgWarn("Unknown language in convertLanguageTypeToXXX");
    return {};
}

LanguageType::Enum National::convertLanguageXXXToType(const AString& code) {
    for (std::size_t i = 0; i < std::size(languageCodes); ++i)
        if (code.compareNoCase(languageCodes[i]) == 0) return LanguageType::Enum(i);
    dbgWarn("Unknown language code in convertLanguageXXXToType");
    return LanguageType::Unknown;
}

void National::lineUpXXXs() {
    // A list begun by setActualXXX also counts, so calling this afterwards changes nothing.
    if (!languages().codes.empty()) return;
    Codes codes;
    // Skips empty codes but not repeated ones: with no other settings, a user with ENU gets ENU
    // twice, from the locale and as the fallback.
    const auto add = [&codes](const AString& code) {
        if (!code.isEmpty()) codes.appendOne(withLocaleName(code));
    };
    const LanguageType::Enum preferred = managePreferredLanguage()->getPreferredLanguage();
    if (preferred != LanguageType::Unknown) add(convertLanguageTypeToXXX(preferred));
    const AString selected = Options::getProfileString(u"Language", u"Select", noSelection);
    if (selected.compareNoCase(noSelection) != 0) add(selected);
    Arr<AString> related = relatedCodes(getUserXXX());
    if (!related.empty() && related[0] == getUserXXX()) related.clear(); // no other country
    // In Hong Kong and Macau. The files in simplified Chinese fit the user's own code just as well.
    if (!related.empty() && related[0] == u"CHT") add(related[0]);
    // With nothing else set, "DEA" gives DEA, DEU, ENU. A user in Hong Kong gets CHT, the own
    // code, CHT again, CHS, ENU.
    add(getUserXXX());
    for (const AString& code : related) add(code);
    // "0" stands for no earlier run. The language of the last run ranks below those of the user's
    // locale.
    const AString last = Options::getProfileString(u"Language", u"Last", u"0");
    if (last != u"0") add(last);
    add(fallbackCode);

    // The fallback was added without condition, so there is a first code.
    languages() = {codes, NationalInfo(codes[0].first)};
    if (DebugModes::FYILanguageCodes.isSet()) dumpCodes(codes);
}

void National::setActualXXX(const AString& code, int remember) {
    // The code is put in front and its earlier entry stays, so the other preferences remain for
    // the search for files.
    languages().codes.insertOne(0, withLocaleName(code));
    // Assigned in place, because callers hold references to the two latches inside; a font or unit
    // latched for the former language is lost.
    languages().info = NationalInfo(code);
    if (remember) Options::writeProfileString(u"Language", u"Last", code);
    if (DebugModes::FYILanguageCodes.isSet())
        FYI::fyiComment(AString().format("Actual language code=%s\n", code));
    // Goes to the front of the search path, so that libraries of this language are found before
    // others of the same name.
    SysUtil::EnvironmentVariable(u"path").addPath(AutoName::getLanguageResourceDirectory(), /*append=*/false);
}

National::Codes National::preferredCodes() {
    const Codes& codes = languages().codes;
    // The substitute is not stored: a filled list would make lineUpXXXs return at once.
    return codes.empty() ? Codes{withLocaleName(fallbackCode)} : codes;
}

std::pair<AString, AString> National::withLocaleName(const AString& code) {
    return {code, getOstinLanguageName(code)};
}

AString National::getOstinXXX() {
    const Codes& codes = languages().codes;
    return codes.empty() ? AString(fallbackCode) : codes[0].first;
}

// Tries the language itself, then English, then its relatives, then all others in the order of the
// table, and returns the first that has user data. For "DEA" that is DEU, ENU, ENG and so on. A
// code chosen outright is returned without a look at what is installed.
AString National::resolveSelectedXXX(const AString& selected) {
    if (selected.compareNoCase(noSelection) != 0) return selected;
    const bool isLinedUp = !languages().codes.empty();
    const AString code = isLinedUp ? getOstinXXX() : getUserXXX();
    const Arr<AString> related = relatedCodes(code);
    Arr<AString> candidates = related;
    // Only a code foreign to the product is replaced by its relatives here. For CHT the list holds
    // just CHT, so English comes before CHS.
    if (related.empty() || related[0] == code) candidates = {code};
    // The answer if no candidate has data: English as long as the list is empty, afterwards the
    // best candidate.
    const AString otherwise = isLinedUp ? candidates[0] : AString(fallbackCode);
    // If the user's language is not installed, English or what else there is takes its place.
    candidates.inject(candidates.size(), relatedCodes(fallbackCode));
    candidates.inject(candidates.size(), related);
    for (const TCHAR* const own : languageCodes) candidates.appendOne(own);
    for (const AString& candidate : candidates)
        if (UserDataCache::hasLanguage(candidate)) return candidate;
    return otherwise;
}

unsigned short National::getOstinNNNN() { return getOstinNNNN(getOstinXXX()); }

unsigned short National::getOstinNNNN(const AString& code) {
    const std::optional<platform::Locale> locale = platform::findLocale(code);
    // Because of this fallback, an unknown code is paired with the user's own locale name in the
    // list.
    return locale ? locale->id : getUserNNNN();
}

AString National::getOstinLanguageName() { return getOstinLanguageName(getOstinXXX()); }
AString National::getOstinLanguageName(const AString& code) { return getLanguageName(getOstinNNNN(code)); }

AString National::getLanguageName(unsigned short langId) {
    const std::optional<platform::Locale> locale = platform::findLocale(langId);
    return locale ? AString().format("%s-%s", locale->language, locale->country) : AString();
}

// Compares two letters only, so the English of other countries counts as well.
bool National::isLanguageEnglish() { return getOstinXXX().left(2).compareNoCase(u"EN") == 0; }

Latch<AString>& National::getDrawingFontFaceName() { return languages().info.drawingFontFaceName; }
AString National::getLocalizedDrawingFontFaceName() { return languages().info.defaults->localizedFont; }
bool National::useAsianBehavior() { return languages().info.defaults->isAsian; }
Latch<UnitSystem::Enum>& National::getUnits() { return languages().info.units; }

AString National::getUserXXX() { return platform::userLocale().abbreviatedLanguage; }
unsigned short National::getUserNNNN() { return platform::userLocale().id; }
AString National::getCountryXXX() { return platform::userCountry(); }

// The user's country decides, not the product's language: a British user of the German product
// gets BS1192.
AString National::getLayerMappingStandard() {
    if (isUserAmerican() || isUserCanadian()) return u"AIA";
    if (isUserSingaporean()) return u"CP83";
    if (isUserBritish()) return u"BS1192";
    return u"ISO13567";
}
