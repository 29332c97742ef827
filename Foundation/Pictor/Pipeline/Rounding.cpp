#include "Pictor/Pipeline/Rounding.h"

#include "Pictor/Pixels/DataModel.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <climits>
#include <cmath>

namespace Pictor {

int truncateToInt(double value) {
    if (!(value > INT_MIN)) return INT_MIN;
    return value < INT_MAX ? static_cast<int>(value) : INT_MAX;
}

int ceilToInt(double value) { return truncateToInt(std::ceil(value)); }

int roundToInt(double value) { return truncateToInt(std::floor(value + 0.5)); }

Size2i checkedOutputSize(double width, double height, const DataModel& model) {
    constexpr double largest = INT_MAX - 8; // rows are padded to 8 bytes
    const bool fits = width * std::max(model.bitsPerPixel() / 8, 1) <= largest && height <= largest;
    if (!fits) throw new PICTORException(u"Output size too large");
    return {static_cast<int>(width), static_cast<int>(height)};
}

} // namespace Pictor
