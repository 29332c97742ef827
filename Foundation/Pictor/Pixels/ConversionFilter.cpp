#include "Pictor/Pixels/ConversionFilter.h"

#include "Pictor/Session/Exceptions.h"

namespace Pictor {

ConversionFilter::ConversionFilter(RowProviderPtr input, const DataModel& output, PixelTypes accepted)
    : ConversionFilter(std::move(input), output, accepted, output.dataType()) {}

ConversionFilter::ConversionFilter(RowProviderPtr input, const DataModel& output, PixelTypes accepted,
                                   std::uint32_t resultType)
    : m_rowsLeft(input->rowsLeft()), m_accepted(accepted), m_resultType(resultType) {
    m_line.resize(static_cast<int>(input->rowBytes()));
    init(input->size(), output);
    connectInput(std::move(input));
}

void ConversionFilter::nextRow(DataBuffer& row) {
    input().nextRow(m_line);
    convertRow(m_line.constData(), row.data(), size().width);
    --m_rowsLeft;
}

void ConversionFilter::convertPixel(ImagePixel& pixel) const {
    ImageFilter::convertPixel(pixel);
    if (m_accepted.has(pixel.dataType)) convertOwnPixel(pixel);
}

// A pixel is a row of width 1. A bitonal one has its value in a byte, a row of bits has it in the highest
// bit.
void ConversionFilter::convertOwnPixel(ImagePixel& pixel) const {
    std::byte source[sizeof pixel.value];
    std::byte target[sizeof pixel.value] = {};
    std::memcpy(source, pixel.value, sizeof source);
    if (input().dataModel()->hasPixelSizeCode(PixelSize::Bits1))
        source[0] = std::byte(pixel.value[0] ? 0x80 : 0);
    convertRow(source, target, 1);
    if (dataModel()->hasPixelSizeCode(PixelSize::Bits1)) target[0] >>= 7;
    std::memcpy(pixel.value, target, sizeof target);
    pixel.dataType = m_resultType;
}

RowProviderPtr withModel(RowProviderPtr input, const DataModel& required) {
    if (!insertConversion(input, required)) throw new ImageFilterException("No valid inputs", 1);
    return input;
}

void graysOfHalves(const std::byte* pixels, std::byte* grays, int count, bool blueFirst) {
    std::byte samples[sizeof(Quad<float>) * pieceLength];
    std::byte sums[sizeof(float) * pieceLength];
    halvesToFloats(pixels, samples, 4 * count);
    eachPixelInOrder<Quad<float>, float>(blueFirst, grayOfFloats)(samples, sums, count);
    floatsToHalves(sums, grays, count);
}

} // namespace Pictor
