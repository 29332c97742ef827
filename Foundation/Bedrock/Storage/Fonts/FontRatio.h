// The proportions of a font, measured at a cell height of 16383. `FontUtil::getFontRatio` keeps one for each
// font.
#pragma once

class AString;

struct FontRatio {
    enum class Divisor : int {
        CharacterHeight = 0, // the cell without its internal leading
        CellHeight = 1,
        CapMHeight = 2,
        Ascent = 3,
    };

    static FontRatio measure(const AString& fontName); // the defaults for a font that cannot be measured
    // Never below 1: for a height that is, it warns and returns the cell height.
    double getDivisor(Divisor divisor) const;

    bool m_usesDefaults = true;
    int m_capMHeight = 10497;
    int m_ascent = 13275;
    int m_descent = 3108;
    int m_internalLeading = 1719;
    int m_superscriptHeight = 9530;
    int m_superscriptOffset = 6995;
    int m_subscriptHeight = 9530;
    int m_subscriptOffset = 2026;
};
