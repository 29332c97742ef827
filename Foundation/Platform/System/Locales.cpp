/*
 * Converts between language ids, abbreviations and names such as "de_AT". A fixed table is
 * searched first; ICU supplies what the table lacks, but only for the locale named by the
 * environment. Both findLocale functions fall back on userLocale, so a locale outside the table is
 * found only when it is the user's. The environment is read anew on each such call.
 */
#include "Platform/System/Locales.h"

#include <cstdlib>
#include <cstring>
#include <initializer_list>
#include <string>
#include <unicode/uloc.h>

namespace platform {
namespace {

// The names are compared exactly with what the environment says, and the first entry of the table
// is the fallback of userLocale, so American English must stay first.
struct KnownLocale {
    LANGID id;
    const TCHAR* abbreviation;
    const char* name;
};

// clang-format off
constexpr KnownLocale knownLocales[] = {
    {1033, u"ENU", "en_US"}, {2057, u"ENG", "en_GB"}, {3081, u"ENA", "en_AU"}, {4105, u"ENC", "en_CA"},
    {5129, u"ENZ", "en_NZ"}, {6153, u"ENI", "en_IE"}, {16393, u"ENN", "en_IN"}, {18441, u"ENE", "en_SG"},
    {1031, u"DEU", "de_DE"}, {2055, u"DES", "de_CH"}, {3079, u"DEA", "de_AT"},
    {1034, u"ESP", "es_ES"}, {2058, u"ESM", "es_MX"},
    {1036, u"FRA", "fr_FR"}, {2060, u"FRB", "fr_BE"}, {3084, u"FRC", "fr_CA"}, {4108, u"FRS", "fr_CH"},
    {1040, u"ITA", "it_IT"}, {2064, u"ITS", "it_CH"},
    {1043, u"NLD", "nl_NL"}, {2067, u"NLB", "nl_BE"},
    {1046, u"PTB", "pt_BR"}, {2070, u"PTG", "pt_PT"},
    {2052, u"CHS", "zh_CN"}, {1028, u"CHT", "zh_TW"}, {3076, u"ZHH", "zh_HK"}, {4100, u"ZHI", "zh_SG"},
    {1041, u"JPN", "ja_JP"}, {1042, u"KOR", "ko_KR"}, {1054, u"THA", "th_TH"}, {1066, u"VIT", "vi_VN"},
    {1049, u"RUS", "ru_RU"}, {1029, u"CSY", "cs_CZ"}, {1045, u"PLK", "pl_PL"}, {1038, u"HUN", "hu_HU"},
};
// clang-format on

// `name` has the form "de_AT".
Locale describe(LANGID id, const CString& abbreviation, const std::string& name) {
    // The name must contain the underscore. Without one, npos + 1 wraps to 0 and the whole name
    // would become the country too.
    const std::size_t separator = name.find('_');
    return {id, abbreviation, CString(name.substr(0, separator).c_str()),
            CString(name.substr(separator + 1).c_str())};
}

Locale describe(const KnownLocale& known) { return describe(known.id, known.abbreviation, known.name); }

// Returns what the first of the variables that is set says, without the encoding.
std::string localeName(std::initializer_list<const char*> variables) {
    // A variable that is set but empty is passed over like an unset one. The cut at "." or "@"
    // turns "de_AT.UTF-8" into "de_AT".
    for (const char* const variable : variables)
        if (const char* const value = getenv(variable); value && *value)
            return std::string(value, std::strcspn(value, ".@"));
    return {};
}

} // namespace

Locale userLocale() {
    const std::string name = localeName({"LC_ALL", "LC_MESSAGES", "LANG"});
    for (const KnownLocale& known : knownLocales)
        if (name == known.name) return describe(known);

    // Names without a country, such as "C", and those for which ICU has no id end as the first
    // entry of the table.
    const LANGID id = name.find('_') == name.npos ? 0 : LANGID(uloc_getLCID(name.c_str()));
    if (id == 0) return describe(knownLocales[0]);
    // Outside the table the abbreviation is the ISO code of the language in capitals: "sv_SE"
    // gives "SWE".
    CString abbreviation(uloc_getISO3Language(name.c_str()));
    abbreviation.MakeUpper();
    return describe(id, abbreviation, name);
}

CString userCountry() {
    const std::string name = localeName({"LC_ALL", "LC_MEASUREMENT", "LANG"});
    // ICU gives three letters, "AUT" for "de_AT", and an empty text for a name without a known
    // country.
    const CString country(uloc_getISO3Country(name.c_str()));
    return country.IsEmpty() ? CString(u"USA") : country;
}

std::optional<Locale> findLocale(LANGID id) {
    for (const KnownLocale& known : knownLocales)
        if (known.id == id) return describe(known);
    const Locale user = userLocale();
    return user.id == id ? std::optional(user) : std::nullopt;
}

std::optional<Locale> findLocale(const TCHAR* abbreviatedLanguage) {
    for (const KnownLocale& known : knownLocales)
        if (_wcsicmp(known.abbreviation, abbreviatedLanguage) == 0) return describe(known);
    const Locale user = userLocale();
    return user.abbreviatedLanguage.CompareNoCase(abbreviatedLanguage) == 0 ? std::optional(user)
                                                                            : std::nullopt;
}

} // namespace platform
