#pragma once

#include "Pictor/Codecs/CodecBase.h"

#include <array>

namespace Pictor {

class BoundedReader;

// What the headers of a bitmap say, once they have proved to fit the file.
struct BmpHeader : FrameDescription {
    // Anything but FileReadable means that the file must not be opened.
    FileTest read(BoundedReader& file);

    // Bytes of a stored row.
    std::int64_t stride() const { return (std::int64_t(width) * bitCount + 31) / 32 * 4; }
    bool isRunLengthEncoded() const { return compression == 1 || compression == 2; }

    bool isTopDown = false;
    int bitCount = 0;
    std::uint32_t compression = 0;
    std::uint32_t dataOffset = 0;
    std::array<std::uint32_t, 3> masks = {0xFF0000, 0xFF00, 0xFF}; // red, green, blue
    double densityX = 0, densityY = 0;                             // per metre, 0 when the file has none
    bool isInverted = false;                                       // bits have to be complemented

private:
    FileTest readCoreHeader(BoundedReader& file);
    FileTest readInfoHeader(BoundedReader& file, std::uint32_t headerSize);
    void readPalette(BoundedReader& file, std::uint64_t offset, int entryBytes, std::uint32_t colorsUsed);
    FileTest chooseModel();
    bool isGrayRamp(int step) const;
};

class BmpReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;
};

class BmpReadFileFrame : public ReadFrameBase {
public:
    BmpReadFileFrame(const BmpHeader& header, std::shared_ptr<SeekableDataStreamInterface> stream)
        : ReadFrameBase(header), m_header(header), m_stream(std::move(stream)) {}

    bool supportsAccess(FrameAccess access) const override;
    int frameIndex() const override { return 1; }
    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const override;

private:
    const BmpHeader m_header;
    const std::shared_ptr<SeekableDataStreamInterface> m_stream;
};

} // namespace Pictor
