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
    CString abbreviatedCountry;  // "AUT"
    CString language;            // "de", by ISO 639
    CString country;             // "AT", by ISO 3166
};

// The locale that LC_ALL, LC_MESSAGES or LANG names, else American English.
Locale userLocale();

// These know the common locales, and the user's.
std::optional<Locale> findLocale(LANGID id);
std::optional<Locale> findLocale(const TCHAR* abbreviatedLanguage); // in any letter case

} // namespace platform
