// The National Imagery Transmission Format, versions 2.0 and 2.1: files with the extension ntf, which are
// only read. Images may be uncompressed, JPEG, JPEG 2000 or vector-quantized; NITFDataSet makes frames of
// them.
//
// Pixels of a block that a mask leaves out, or that a damaged file lacks, have the image's pad value, or 0.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Nitf/NITFBlockReader.h"
#include "Pictor/Codecs/Nitf/NITFJ2K.h"

namespace Pictor {

// Its tiles are the image's blocks.
class NITFReadFileFrame : public SearchingAllProperties<ReadFrameBase>, public DirectTileReadInterface {
public:
    // The data set must outlive the frame. Throws PICTORException* when it has no such frame.
    NITFReadFileFrame(const ReadSource& source, const NITFDataSet& dataSet, int index);

    bool supportsAccess(FrameAccess access) const override;
    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    bool isTiled(int, const int*) const override { return tileSize() > 0; }

    int tileSize() const override {
        return m_image.blockWidth == m_image.blockHeight ? m_image.blockWidth : 0;
    }
    // Writes a whole block, square or not. Rows of bits follow each other without padding.
    bool readTile(int tileRow, int tileColumn, unsigned char* buffer) override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;
    std::unique_ptr<NITFBlockReader> createReader() const;
    bool readJpeg2000Tile(int x, int y, std::uint8_t* pixels);

    const NITFDataSet& m_dataSet;
    const NITFImageHeader& m_image;
    std::unique_ptr<NITFBlockReader> m_tileReader;
    std::optional<NITFJ2K> m_jpeg2000;
};

class NITFReadFile : public ReadFileBase {
public:
    explicit NITFReadFile(const ReadSource& source) : ReadFileBase(source), m_dataSet(source.open()) {}

    int frameCount() const override { return m_dataSet.frameCount(); }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    const NITFDataSet m_dataSet;
};

class NITFFormatCodec : public FileCodec<NITFReadFile> {
public:
    NITFFormatCodec();

    // No file is ever created. This returns whether it is a NITF file with an image, readable or not.
    bool canCreateFile(const FileSpecifier& file) const override;
    bool supportsProperty(int id, const StringBuffer* name) const override;
    // The name of the property with that NITFCode; false for a code without one.
    bool getAuxiliaryText(int code, StringBuffer& text) const;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;

    WaveletKit m_kit;
};

} // namespace Pictor
