#pragma once

#include "Pictor/Codecs/Framework/WriteFileBase.h"

namespace Pictor {

// Stores the rows uncompressed and from the bottom up, so a stream has to be seekable.
class TargaWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override;
};

// RGB of 32 bits keeps its alpha only when a transparency of kind AlphaChannel is set as well.
class TargaWriteFileFrame : public WriteFrameBase {
public:
    // A side or a count outside the format's range is ignored.
    void setSize(int height, int width) override;
    void setPaletteSize(int count) override;
    void setModelKind(ModelKind kind) override;
    void setPixelSizeBits(int bits) override;
    void setBitsPerPixel(int bits) override;
    // Makes any frame but an RGB one a palette image.
    void setPalette(const unsigned char* colors) override;

private:
    friend class TargaWriteFile;

    void addProperties(FormatCodecPropertySetIterator& list) const override;
    bool accepts(const FormatCodecPropertyInterface& property) const override;
    bool isConsistent() const override { return m_modelKind != ModelKind::Plain; }

    bool wantsAlpha() const { return m_modelKind == ModelKind::Rgb && m_bitsPerPixel == 32; }
    bool storesAlpha() const { return wantsAlpha() && acceptedProperties().count() > 0; }
    std::size_t pixelBytes() const;
    std::vector<std::uint8_t> headerAndColorMap() const;
    void packRow(const std::uint8_t* pixels, std::uint8_t* stored) const;
    std::vector<std::uint8_t> extensionAndFooter(std::uint64_t offset) const;
};

} // namespace Pictor
