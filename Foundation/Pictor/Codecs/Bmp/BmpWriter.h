#pragma once

#include "Pictor/Codecs/CodecBase.h"

#include <array>
#include <cstdint>

namespace Pictor {

class BmpWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    std::unique_ptr<WriteImageFileFrameInterface> createFrame() override;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;
};

// RGB is always stored in 24 bits, and pixels of 2 bits in 4, since hardly a program reads them otherwise.
class BmpWriteFileFrame : public WriteFrameBase {
public:
    using WriteFrameBase::property;
    void setSize(int height, int width) override { m_height = height, m_width = width; }
    void setModelKind(std::uint32_t kind) override;
    void setPixelSizeBits(int) override {}
    void setBitsPerPixel(int bits) override;
    void setPaletteSize(int count) override;
    void setPalette(const unsigned char* colors) override;
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const override;
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    void resetProperties() override { m_perMetreX = m_perMetreY = 0; }
    bool isComplete() const override { return true; }

private:
    friend class BmpWriteFile;

    bool isConsistent() const;
    void setGrayPalette();
    int storedBits() const { return m_bitCount == 2 ? 4 : m_bitCount; }
    void packRow(const std::uint8_t* pixels, std::uint8_t* stored) const;

    int m_width = 0;
    int m_height = 0;
    std::uint32_t m_modelKind = 0;
    int m_bitCount = 0;
    int m_paletteSize = 0;
    std::array<std::uint8_t, 4 * 256> m_palette = {}; // blue, green, red and a spare byte
    std::int32_t m_perMetreX = 0;
    std::int32_t m_perMetreY = 0;
};

} // namespace Pictor
