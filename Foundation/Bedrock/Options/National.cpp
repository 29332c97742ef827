/*
 * Turns three-letter language codes into LanguageType and holds the drawing font names in one
 * shared instance. A code's position in the table is its enum value, so table and enum must change
 * together.
 */
#include "Bedrock/Options/National.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {

// In the order of LanguageType.
constexpr const TCHAR* languageCodes[] = {u"ENU", u"DEU", u"ESP", u"FRA", u"ITA", u"NLD", u"CHS", u"CHT",
                                          u"JPN", u"KOR", u"RUS", u"CSY", u"PLK", u"HUN", u"PTB", u"ENG"};

struct NationalInfo {
    Latch<AString> drawingFontFaceName{u"Arial"};
    AString localizedDrawingFontFaceName;
};

} // namespace

LanguageType::Enum National::convertLanguageXXXToType(const AString& code) {
    // "deu" matches the entry at index 1 and so becomes LanguageType(1).
    for (std::size_t i = 0; i < std::size(languageCodes); ++i)
        if (code.compareNoCase(languageCodes[i]) == 0) return LanguageType::Enum(i);
    dbgWarn("Unknown language code in convertLanguageXXXToType");
    return LanguageType::Unknown;
}

Latch<AString>& National::getDrawingFontFaceName() {
    // Returned by reference, so a font that a caller latches is seen by all.
    return sharedInstance<NationalInfo>().drawingFontFaceName;
}

AString National::getLocalizedDrawingFontFaceName() {
    return sharedInstance<NationalInfo>().localizedDrawingFontFaceName;
}
