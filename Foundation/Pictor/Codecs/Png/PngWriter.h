#pragma once

#include "Pictor/Codecs/CodecBase.h"
#include "Pictor/Codecs/CodecProperties.h"

#include <array>
#include <cstdint>

struct png_info_def;
struct png_struct_def;

namespace Pictor {

class PngWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    std::unique_ptr<WriteImageFileFrameInterface> createFrame() override;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;
};

// An image with alpha keeps it only when it is given a transparency of kind AlphaChannel.
class PngWriteFileFrame : public WriteFrameBase {
public:
    using WriteFrameBase::property;
    void setSize(int height, int width) override { m_height = height, m_width = width; }
    // Drops all properties.
    void setModelKind(std::uint32_t kind) override;
    void setPixelSizeBits(int bits) override { m_pixelSizeBits = bits; }
    void setBitsPerPixel(int bits) override;
    void setPaletteSize(int count) override;
    void setPalette(const unsigned char* colors) override;
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const override;
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    void resetProperties() override { m_properties = {}; }
    bool isComplete() const override;

private:
    friend class PngWriteFile;

    bool keepsAlpha() const;
    int rowBytes() const;
    void writeHeader(png_struct_def* png, png_info_def* info) const;

    int m_width = 0;
    int m_height = 0;
    int m_pixelSizeBits = 0;
    int m_bitsPerPixel = 32;
    int m_colorType = -1;
    int m_paletteSize = 0;
    std::array<std::uint8_t, 3 * 256> m_palette = {}; // red, green, blue
    PropertyArray m_properties;
};

} // namespace Pictor
