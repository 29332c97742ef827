#pragma once

#include "Pictor/Codecs/Framework/SimpleCodec.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

namespace Pictor {

struct TargaHeader : FrameDescription {
    // Anything but FileReadable means that the file must not be opened.
    FileTest read(const BoundedReader& file);
    void addProperties(FormatCodecPropertySetIterator& list) const;

    bool isRunLengthEncoded = false;
    std::size_t pixelBytes = 0; // as stored
    std::uint64_t dataOffset = 0;

private:
    bool readColorMap(const BoundedReader& file, std::uint64_t offset, int entries, int entryBits);
};

// Delivers the rows in the order of the file. Pixels that it lacks are zeros.
class TargaRowIterator : public SequentialRowIterator {
public:
    TargaRowIterator(const TargaHeader& header, BoundedReader file);

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;
    // Both fill `m_stored` and return the number of pixels that were there.
    std::size_t readPixels(std::size_t first, std::size_t count);
    std::size_t readPackets();

    const TargaHeader& m_header;
    ByteCursor m_input;
    std::vector<std::uint8_t> m_stored;

    struct Packet {
        std::size_t pixelsLeft = 0;
        bool isRun = false;
        std::uint8_t pixel[4] = {};
    } m_packet;
};

using TargaReadFile = OneFrameReadFile<TargaHeader, TargaRowIterator>;

} // namespace Pictor
