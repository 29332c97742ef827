#pragma once

#include "Pictor/Codecs/Framework/SimpleCodec.h"
#include "Pictor/Codecs/Gif/GifDecoder.h"

namespace Pictor {

// The first image of a file, at its own size; its place on the screen is ignored.
struct GifHeader : FrameDescription {
    // Throws FileDescriptorException* when the file has no image, or one whose codes are too wide.
    FileTest read(const BoundedReader& file);
    void addProperties(FormatCodecPropertySetIterator& list) const;

    std::optional<std::uint8_t> transparentIndex;
    bool isInterlaced = false;
    int rootBits = 0;
    std::uint64_t dataOffset = 0;

private:
    void readColorTable(ByteCursor& input, int flags);
    void readExtension(ByteCursor& input);
};

// Pixels that the data lacks have index 255. An interlaced image is decoded whole by `begin`.
class GifRowIterator : public SequentialRowIterator {
public:
    GifRowIterator(const GifHeader& header, const BoundedReader& file);
    void end() override;

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;

    const GifHeader& m_header;
    GifDecoder m_decoder;
    PixelBlock m_storedRows;
    std::size_t m_storedPixels = 0;
};

using GifReadFile = OneFrameReadFile<GifHeader, GifRowIterator>;

} // namespace Pictor
