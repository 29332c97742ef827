// A Radiance picture is text up to its pixels; each line ends with a line feed:
//
//     #?RADIANCE                 the signature; only "#?" counts
//     FORMAT=32-bit_rle_rgbe     any number of lines of up to 511 bytes
//                                an empty line
//     -Y 480 +X 640              rows and columns; other axis orders and directions are not read
//
// A pixel has four bytes: the mantissas of red, green and blue, and their exponent. Each row has one of two
// codings:
//
// - Pixel after pixel, where (1, 1, 1, n) repeats the previous pixel n times. A marker that follows another
//   holds the next higher byte of the count.
// - In rows of 8 to 32767 pixels, (2, 2, below 128, any) and then each of the four components by itself:
//   a count above 128 and one value that stands count - 128 times, or a count and that many values.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Session/FileTest.h"

namespace Pictor {

struct HDRDataSet : FrameDescription {
    FileTest read(const BoundedReader& file);
    void addProperties(FormatCodecPropertySetIterator& list) const;

    std::int32_t pixelAspect = 1; // without its fraction
    std::uint64_t dataOffset = 0;

private:
    bool readHeader(ByteCursor& input);
    bool readResolution(std::string_view line);
};

// Delivers opaque float pixels. From the first damaged row on they are zeros.
class HDRRowIterator : public SequentialRowIterator {
public:
    HDRRowIterator(const HDRDataSet& data, BoundedReader file)
        : SequentialRowIterator(data), m_dataOffset(data.dataOffset), m_input(std::move(file)) {}

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;
    // These fill `m_stored`.
    bool readScanline();
    bool readFlatScanline();
    bool readComponent(std::size_t component);

    const std::uint64_t m_dataOffset;
    ByteCursor m_input;
    std::vector<std::uint8_t> m_stored;
};

} // namespace Pictor
