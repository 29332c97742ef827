#include "Bedrock/Core/Values/Limits.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <cmath>

void limit_cast_warning(double value, bool upper, const char* typeName, const char* file, int line) {
    dbgWarn(line, file,
            formatText("LIMIT_CAST: %s limit exceeded when trying to convert %.0f into a %s at %s line %d.\n",
                       upper ? "Upper" : "Lower", value, typeName, file, line));
}

// Ends closer than 1e-7 count as one, which avoids a division by almost zero. Nothing is clamped:
// scaleTo01(0, 10, 15) is 1.5.
double scaleTo01(double a, double b, double x) { return std::fabs(b - a) < 1e-7 ? 1 : (x - a) / (b - a); }
double scaleFrom01(double a, double b, double t) { return (b - a) * t + a; }
double linearScale(double a, double b, double c, double d, double x) {
    return scaleFrom01(c, d, scaleTo01(a, b, x));
}
