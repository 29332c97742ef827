// Languages as they are spoken in a country, with the ids and abbreviations that settings and files use for
// them.
#pragma once

#include "Platform/Base/Text.h"

#include <optional>

using LANGID = WORD;

namespace platform {

struct Locale {
    LANGID id;
    CString abbreviatedLanguage; // "DEA"
    CString language;            // "de", by ISO 639
    CString country;             // "AT", by ISO 3166
};

// The locale that LC_ALL, LC_MESSAGES or LANG names, else American English.
Locale userLocale();
// The abbreviated country of the user's formats, which LC_ALL, LC_MEASUREMENT or LANG names, else "USA".
CString userCountry();

// These know the common locales, and the user's.
std::optional<Locale> findLocale(LANGID id);
std::optional<Locale> findLocale(const TCHAR* abbreviatedLanguage); // in any letter case

} // namespace platform
