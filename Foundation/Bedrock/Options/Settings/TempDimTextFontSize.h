// The size, in points, of the text of temporary dimensions.
#pragma once

class TempDimTextFontSize {
public:
    static int getTempDimTextDefaultFontSizeInPoints() { return 8; }
    static int adjustTempDimTextFontSizeInPoints(int size); // clamps it to the valid sizes, 8 to 20
    static bool isValidTempDimTextFontSizeInPoints(int size) {
        return adjustTempDimTextFontSizeInPoints(size) == size;
    }

    // The size to draw with: the user's option, unless a journal is played that is older than the option.
    static double getTempDimTextFontSizeInPoints();
};
