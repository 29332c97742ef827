#pragma once

#include "Pictor/Codecs/Bmp/BmpFormat.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

// What the headers of a bitmap say, once they have proved to fit the file.
struct BmpHeader : FrameDescription {
    // Anything but FileReadable means that the file must not be opened.
    FileTest read(const BoundedReader& file);

    std::uint64_t stride() const { return Bmp::stride(width, bitCount); }
    bool isRunLengthEncoded() const {
        return compression == Bmp::Compression::Rle8 || compression == Bmp::Compression::Rle4;
    }
    // What turns a stored index into the delivered byte.
    int indexScale() const { return bitCount == 4 && modelKind == ModelKind::Gray ? 17 : 1; }

    bool isTopDown = false;
    int bitCount = 0;
    Bmp::Compression compression = Bmp::Compression::None;
    std::uint32_t dataOffset = 0;
    Bmp::Masks masks = Bmp::masks888;
    double densityX = 0, densityY = 0; // per metre, 0 when the file has none
    bool isInverted = false;           // bits have to be complemented

private:
    FileTest readCoreHeader(const BoundedReader& file);
    FileTest readInfoHeader(const BoundedReader& file, std::uint32_t headerSize);
    bool isEncodingSupported() const;
    void readPalette(const BoundedReader& file, std::uint64_t offset, int entryBytes,
                     std::uint32_t colorsUsed);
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
    BmpReadFileFrame(const ReadSource& source, const BmpHeader& header, BoundedReader file)
        : ReadFrameBase(source, header), m_header(header), m_file(std::move(file)) {}

    bool supportsAccess(FrameAccess access) const override;
    std::unique_ptr<RowIteratorInterface> createRowIterator() override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const BmpHeader m_header;
    const BoundedReader m_file;
};

} // namespace Pictor
