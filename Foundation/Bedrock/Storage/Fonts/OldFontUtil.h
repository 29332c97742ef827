// Ratios and font descriptions for text that is laid out by the ascent of its font; newer code uses
// `FontRatio`. For the main thread only.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/Err.h"
#include "Platform/Fonts/Font.h"

class OldFontUtil {
public:
    static double getCapMHeightToAscentRatio(const AString& fontName);
    // The height of the characters over the ascent.
    static Err calculateFontHeightToAscentRatio(const AString& fontName, double textSize, bool bold,
                                                bool italic, bool underline, bool symbol, double* ratio);
    // Prefers the outline metrics of the context's font to `metrics`. Each output may be null.
    static void calculateTextMetricValues(const CDC* dc, const TEXTMETRICW& metrics, LONG* ascent,
                                          LONG* descent, LONG* internalLeading, LONG* externalLeading);
    // The whole factor that makes a text about 100 logical units high.
    static double getSheetToPageScaleForTextMetricsCalculations(double textSize);

    // A face name that is too long is replaced by the drawing font's, with a warning.
    static void setLogFontToDefault(LOGFONTW* description, const AString& faceName, bool nonAntialiased);
    static void populateLogFontStructure(const AString& faceName, bool bold, bool italic, bool underline,
                                         double textSize, LOGFONTW& description);
};
