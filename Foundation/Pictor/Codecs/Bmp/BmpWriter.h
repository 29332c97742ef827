#pragma once

#include "Pictor/Codecs/CodecBase.h"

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
    void setModelKind(ModelKind kind) override;
    void setBitsPerPixel(int bits) override;
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const override;
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    void resetProperties() override { m_perMetreX = m_perMetreY = 0; }
    bool isComplete() const override { return true; }

private:
    friend class BmpWriteFile;

    bool isConsistent() const override;
    void setGrayPalette();
    int storedBits() const { return m_bitCount == 2 ? 4 : m_bitCount; }
    void packRow(const std::uint8_t* pixels, std::uint8_t* stored) const;

    ModelKind m_modelKind = ModelKind::Plain;
    int m_bitCount = 0;
    std::int32_t m_perMetreX = 0;
    std::int32_t m_perMetreY = 0;
};

} // namespace Pictor
