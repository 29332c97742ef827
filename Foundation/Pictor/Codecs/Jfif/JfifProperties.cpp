/*
 * Gives the JPEG properties their names and starting values in the constructors, and converts
 * densities to the 16-bit numbers of the file.
 */
#include "Pictor/Codecs/Jfif/JfifProperties.h"

#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

JfifComment::JfifComment(const StringBuffer& text, int maxLength) : ClonedProperty(text, maxLength) {
    giveName(*this, {.name = nameText});
}

JfifCompression::JfifCompression()
    : ClonedProperty(/*minimum=*/0, /*maximum=*/100, /*value=*/100, PropertyId::Compression) {
    giveName(*this, {.name = 7110, .usage = PropertyUsage::Encoding});
}

JfifDensity::JfifDensity() : ClonedProperty(1, 1, DensityUnits::None) { giveName(*this, {.name = 7104}); }

bool JfifDensity::setDensity(double x, double y) {
    // 71.6 becomes 72, and 70000 becomes 70000 - 65536 = 4464. A value that has no conversion to
    // 32 bits is stored as 0.
    const auto stored = [](double value) { return std::uint16_t(truncatedToInt32(value + 0.5).value_or(0)); };
    return setJfifDensity(stored(x), stored(y));
}

JfifProgressiveOutput::JfifProgressiveOutput() : ClonedProperty(/*value=*/false) {
    giveName(*this, {.name = nameText, .usage = PropertyUsage::Encoding});
}

} // namespace Pictor
