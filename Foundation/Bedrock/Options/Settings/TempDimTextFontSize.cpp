/*
 * Limits the font size to its valid range and picks the size to draw with, which is fixed while a
 * journal older than 1.908 is played.
 */
#include "Bedrock/Options/Settings/TempDimTextFontSize.h"

#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Options/Settings/Options.h"

#include <algorithm>

namespace {

constexpr int smallestSize = 8;
constexpr int largestSize = 20;
constexpr double sizeInOldJournals = 8.5;

} // namespace

// 21 becomes 20, and 5 becomes 8.
int TempDimTextFontSize::adjustTempDimTextFontSizeInPoints(int size) {
    return std::clamp(size, smallestSize, largestSize);
}

double TempDimTextFontSize::getTempDimTextFontSizeInPoints() {
    if (FYI::filePlaying() && FYI::filePlayingIsOlderThan("1.908")) return sizeInOldJournals;
    return getOptions()->getTempDimFontSizeInPoints();
}
