#include "Bedrock/Storage/Fonts/OldFontUtil.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Fonts/FontMeasuringDC.h"
#include "Bedrock/Storage/Fonts/FontUtil.h"
#include "Bedrock/Storage/Fonts/StockFont.h"

#include <cmath>

namespace {

constexpr double nearlyZero = 1e-9;
constexpr LONG layoutHeight = 100;

struct CapMHeightToAscentRatios {
    vmk::Map<AString, double> byFont;
};

LONG characterHeightOf(const TEXTMETRICW& metrics) { return metrics.tmHeight - metrics.tmInternalLeading; }

double getCharacterHeightToAscentRatio(const AString& fontName) {
    FontMeasuringDC dc;
    const bool isSelected = dc.selectFont(fontName, layoutHeight);
    OUTLINETEXTMETRICW outline = {};
    if (isSelected) GetOutlineTextMetricsW(dc, &outline);
    LONG height = characterHeightOf(outline.otmTextMetrics), ascent = outline.otmAscent;
    if (height == 0 || ascent == 0) {
        dbgWarn("getOutlineTextMetrics failed to find height or ascent");
        TEXTMETRICW text = {};
        if (!isSelected || !GetTextMetricsW(dc, &text)) dbgWarn("GetTextMetrics failed");
        height = characterHeightOf(text);
        ascent = text.tmAscent;
    }
    if (height != 0 && ascent != 0) return double(height) / ascent;
    dbgWarn(AString().format("Could not get getCharacterHeightToAscentRatio for font %s", fontName));
    constexpr double usualRatio = 1.36923;
    return usualRatio;
}

} // namespace

double OldFontUtil::getCapMHeightToAscentRatio(const AString& fontName) {
    vmk::Map<AString, double>& known = sharedInstance<CapMHeightToAscentRatios>().byFont;
    if (const auto found = known.find(fontName); found != known.end()) return found->second;
    const FontRatio& font = FontUtil::getFontRatio(fontName);
    double ratio = font.m_capMHeight / font.getDivisor(FontRatio::Divisor::CharacterHeight);
    ratio *= getCharacterHeightToAscentRatio(fontName);
    if (std::abs(ratio) <= nearlyZero) {
        dbgWarn("getCapMHeightToAscentRatio = 0");
        ratio = 1;
    }
    return known[fontName] = ratio;
}

Err OldFontUtil::calculateFontHeightToAscentRatio(const AString& fontName, double textSize, bool bold,
                                                  bool italic, bool underline, bool symbol, double* ratio) {
    if (!ratio) {
        dbgWarn("Missing pRatio output argument");
        return Err::Failure;
    }
    LOGFONTW description;
    populateLogFontStructure(fontName, bold, italic, underline, textSize, description);
    if (symbol) description.lfCharSet = SYMBOL_CHARSET;
    FontMeasuringDC screen;
    screen.selectFont(description);
    TEXTMETRICW metrics;
    SIZE extent;
    if (!GetTextMetricsW(screen, &metrics) || !GetTextExtentPoint32W(screen, u"E", 1, &extent) ||
        extent.cy != metrics.tmHeight)
        return Err::Failure;
    const CDC dc(screen);
    LONG ascent = 0, internalLeading = 0;
    calculateTextMetricValues(&dc, metrics, &ascent, nullptr, &internalLeading, nullptr);
    if (ascent <= 0) return Err::Failure;
    *ratio = double(metrics.tmHeight - internalLeading) / ascent;
    return Err::Success;
}

void OldFontUtil::calculateTextMetricValues(const CDC* dc, const TEXTMETRICW& metrics, LONG* ascent,
                                            LONG* descent, LONG* internalLeading, LONG* externalLeading) {
    TEXTMETRICW best = metrics;
    if (OUTLINETEXTMETRICW outline; dc && GetOutlineTextMetricsW(dc->m_hDC, &outline)) {
        best = outline.otmTextMetrics;
        if (outline.otmAscent != 0) best.tmAscent = outline.otmAscent;
        if (outline.otmDescent != 0) best.tmDescent = std::abs(outline.otmDescent);
    }
    if (ascent) *ascent = best.tmAscent;
    if (descent) *descent = best.tmDescent;
    if (internalLeading) *internalLeading = best.tmInternalLeading;
    if (externalLeading) *externalLeading = best.tmExternalLeading;
}

double OldFontUtil::getSheetToPageScaleForTextMetricsCalculations(double textSize) {
    return textSize > nearlyZero ? std::ceil(layoutHeight / textSize) : 2000;
}

void OldFontUtil::setLogFontToDefault(LOGFONTW* description, const AString& faceName, bool nonAntialiased) {
    *description = {};
    description->lfCharSet = DEFAULT_CHARSET;
    if (nonAntialiased) description->lfQuality = NONANTIALIASED_QUALITY;
    AString name = faceName;
    if (name.getLength() >= LF_FACESIZE) {
        dbgWarn("Invalid Font Name");
        name = StockFont::getStockFontFaceName(FontRole_Drawing);
    }
    if (name.getLength() < LF_FACESIZE) wcscpy_s(description->lfFaceName, LF_FACESIZE, name);
}

void OldFontUtil::populateLogFontStructure(const AString& faceName, bool bold, bool italic, bool underline,
                                           double textSize, LOGFONTW& description) {
    setLogFontToDefault(&description, faceName, /*nonAntialiased=*/false);
    const double height = getSheetToPageScaleForTextMetricsCalculations(textSize) * textSize + 0.5;
    description.lfHeight = limit_cast<LONG>(height, "OldFontUtil", __LINE__);
    description.lfWeight = bold ? FW_BOLD : FW_NORMAL;
    description.lfItalic = italic;
    description.lfUnderline = underline;
}
