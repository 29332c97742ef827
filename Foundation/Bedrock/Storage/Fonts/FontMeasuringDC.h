// A device context of the screen in which one font at a time is selected to be measured.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Fonts/Font.h"

class FontMeasuringDC {
public:
    // The cell height at which fonts are measured precisely.
    static constexpr LONG MeasuringHeight = 16383;

    FontMeasuringDC();
    ~FontMeasuringDC();
    FontMeasuringDC(const FontMeasuringDC&) = delete;
    FontMeasuringDC& operator=(const FontMeasuringDC&) = delete;

    // Warns when the system substitutes another font, which is then measured. Returns false, with no font of
    // its own selected, for a name that is too long to be a font's.
    bool selectFont(const AString& faceName, LONG height = MeasuringHeight, bool bold = false,
                    bool italic = false, bool underline = false);
    void selectFont(const LOGFONTW& description);
    void restore(); // selects the original font again

    AString faceName() const; // of the selected font; "<NotFound>" when there is none
    operator HDC() const { return m_dc; }

private:
    HDC m_dc;
    HFONT m_original;
    CFont m_font;
};
