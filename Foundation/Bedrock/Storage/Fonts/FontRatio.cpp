#include "Bedrock/Storage/Fonts/FontRatio.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Fonts/FontMeasuringDC.h"

namespace {

int capMHeightOf(const FontMeasuringDC& dc, int ascent) {
    GLYPHMETRICS glyph = {};
    if (!GetGlyphOutlineW(dc, u'M', &glyph)) dbgWarn("Failed to get glyph outline");
    if (glyph.gmptGlyphOrigin.y > 0) return glyph.gmptGlyphOrigin.y;
    dbgWarn(AString().format("Could not get glyph height for font %s", dc.faceName()));
    return ascent;
}

} // namespace

FontRatio FontRatio::measure(const AString& fontName) {
    FontMeasuringDC dc;
    OUTLINETEXTMETRICW outline;
    if (!dc.selectFont(fontName) || !GetOutlineTextMetricsW(dc, &outline)) return {};
    const TEXTMETRICW& text = outline.otmTextMetrics;
    return {.m_usesDefaults = false,
            .m_capMHeight = capMHeightOf(dc, text.tmAscent),
            .m_ascent = text.tmAscent,
            .m_descent = text.tmDescent,
            .m_internalLeading = text.tmInternalLeading,
            .m_superscriptHeight = outline.otmptSuperscriptSize.y,
            .m_superscriptOffset = outline.otmptSuperscriptOffset.y,
            .m_subscriptHeight = outline.otmptSubscriptSize.y,
            .m_subscriptOffset = outline.otmptSubscriptOffset.y};
}

double FontRatio::getDivisor(Divisor divisor) const {
    double height = 0;
    switch (divisor) {
    case Divisor::CharacterHeight:
        height = double(m_ascent) + m_descent - m_internalLeading;
        break;
    case Divisor::CellHeight:
        height = double(m_ascent) + m_descent;
        break;
    case Divisor::CapMHeight:
        height = m_capMHeight;
        break;
    case Divisor::Ascent:
        height = m_ascent;
        break;
    }
    if (height >= 1) return height;
    dbgWarn("zero heights?");
    return FontMeasuringDC::MeasuringHeight;
}
