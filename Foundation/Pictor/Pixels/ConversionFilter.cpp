/*
 * Rows are pulled from the input into a line buffer and handed to the convertRow of the derived
 * class, which writes the caller's row. Single pixels, such as a background colour, take the same
 * path as rows of width 1, so both get the same arithmetic. The helpers below prepare inputs for
 * conversions and work out grays. The float and half versions share one weighted sum.
 */
#include "Pictor/Pixels/ConversionFilter.h"

#include "Pictor/Session/Exceptions.h"

namespace Pictor {

ConversionFilter::ConversionFilter(RowProviderPtr input, const DataModel& output, PixelTypes accepted)
    : ConversionFilter(std::move(input), output, accepted, output.dataType()) {}

ConversionFilter::ConversionFilter(RowProviderPtr input, const DataModel& output, PixelTypes accepted,
                                   PixelType resultType)
    : m_rowsLeft(input->rowsLeft()), m_accepted(accepted), m_resultType(resultType) {
    // The input is still needed for its row size and dimensions, so it is moved away last.
    m_line.resize(static_cast<int>(input->rowBytes()));
    init(input->size(), output);
    connectInput(std::move(input));
}

void ConversionFilter::nextRow(DataBuffer& row) {
    // The line buffer is reused for each row. If the input throws, the count of rows left is
    // unchanged.
    input().nextRow(m_line);
    convertRow(m_line.constData(), row.data(), size().width);
    --m_rowsLeft;
}

void ConversionFilter::convertPixel(ImagePixel& pixel) const {
    ImageFilter::convertPixel(pixel);
    // The type is tested after the base class has had its turn, since that call may change it. A
    // pixel of a type not accepted stays as it is then.
    if (m_accepted.has(pixel.dataType)) convertOwnPixel(pixel);
}

// A pixel is a row of width 1. A bitonal one has its value in a byte, a row of bits has it in the highest
// bit.
void ConversionFilter::convertOwnPixel(ImagePixel& pixel) const {
    std::byte source[sizeof pixel.value];
    // Zeros make the bytes that convertRow leaves alone defined, as the whole value is copied
    // back.
    std::byte target[sizeof pixel.value] = {};
    std::memcpy(source, pixel.value, sizeof source);
    // Any value but 0 counts as a set bit and becomes 0x80, the first pixel of a row of bits.
    if (input().dataModel()->hasPixelSizeCode(PixelSize::Bits1))
        source[0] = std::byte(pixel.value[0] ? 0x80 : 0);
    convertRow(source, target, 1);
    // The way back: 0x80 becomes 1, and the seven bits after the first pixel are dropped.
    if (dataModel()->hasPixelSizeCode(PixelSize::Bits1)) target[0] >>= 7;
    std::memcpy(pixel.value, target, sizeof target);
    pixel.dataType = m_resultType;
}

std::array<std::uint32_t, 2> coloursOf(const BitonalModel& bitonal) {
    // The factor moves the opacity into the top byte: 128 for a set bit gives 0x80FFFFFF.
    std::array colours = {bitonal.tableEntry(0) * 0x1000000U, bitonal.tableEntry(1) * 0x1000000U | 0xFFFFFF};
    // The model's own colours replace both words, opacities included.
    if (bitonal.colourCount() == 2) bitonal.getColours(2, colours.data());
    return colours;
}

std::array<std::uint8_t, 2> levelsOf(const BitonalModel& bitonal) {
    const auto [clear, set] = coloursOf(bitonal);
    // Opacity does not enter the gray; plain black and white give 0 and 255.
    return {grayOf(clear), grayOf(set)};
}

RowProviderPtr withModel(RowProviderPtr input, const DataModel& required) {
    if (!insertConversion(input, required))
        throw new ImageFilterException("No valid inputs", FilterFailure::NoInput);
    return input;
}

RowProviderPtr withPixelSize(RowProviderPtr input, PixelSize required) {
    // The size alone is compared, so 32-bit gray passes where 32-bit RGBA does.
    if (!input->dataModel()->hasPixelSizeCode(required))
        throw new ImageFilterException("No valid inputs", FilterFailure::NoInput);
    return input;
}

// Four pixels at a time, turned so that each colour stands in a vector of its own.
PICTOR_VECTORISED void graysOfFloats(const std::byte* __restrict pixels, std::byte* __restrict grays,
                                     int count, bool blueFirst) {
    using Floats = float __attribute__((vector_size(16)));
    using Doubles = double __attribute__((vector_size(32)));
    int done = 0;
    for (; done + 4 <= count; done += 4) {
        const auto a = loadPixel<Floats>(pixels, done), b = loadPixel<Floats>(pixels, done + 1),
                   c = loadPixel<Floats>(pixels, done + 2), d = loadPixel<Floats>(pixels, done + 3);
        // This gives a0 b0 a2 b2, and the next line the same of c and d. Joining the halves leaves
        // a0 b0 c0 d0 in first and a2 b2 c2 d2 in third.
        const Floats ab = __builtin_shufflevector(a, b, 0, 4, 2, 6);
        const Floats cd = __builtin_shufflevector(c, d, 0, 4, 2, 6);
        const Floats first = __builtin_shufflevector(ab, cd, 0, 1, 4, 5);
        const Floats third = __builtin_shufflevector(ab, cd, 2, 3, 6, 7);
        const Doubles red = __builtin_convertvector(blueFirst ? third : first, Doubles);
        const Doubles green = {a[1], b[1], c[1], d[1]};
        const Doubles blue = __builtin_convertvector(blueFirst ? first : third, Doubles);
        // The terms are added in the order that weigh uses, in double as there, to match the
        // pixels of the loop below.
        const Doubles sums = (0.587 * green + 0.299 * red) + 0.114 * blue;
        // The position is given in bytes because an index would count whole vectors: pixel 4
        // starts at byte 16.
        storePixel(grays + sizeof(float) * done, 0, __builtin_convertvector(sums, Floats));
    }
    // The up to three pixels left over: of 10, the vectors do 8 and this loop 2.
    for (; done < count; ++done) {
        auto pixel = loadPixel<Quad<float>>(pixels, done);
        if (blueFirst) std::swap(pixel.first, pixel.third);
        storePixel(grays, done, static_cast<float>(weigh(pixel.first, pixel.second, pixel.third)));
    }
}

void graysOfHalves(const std::byte* pixels, std::byte* grays, int count, bool blueFirst) {
    std::byte samples[sizeof(Quad<float>) * pieceLength];
    std::byte sums[sizeof(float) * pieceLength];
    // Four samples a pixel are widened, but one gray a pixel is narrowed again. The buffers hold
    // pieceLength pixels, so count must not exceed that.
    halvesToFloats(pixels, samples, 4 * count);
    graysOfFloats(samples, sums, count, blueFirst);
    floatsToHalves(sums, grays, count);
}

} // namespace Pictor
