/*
 * Declares the frame that collects the settings of a bitmap and the file that writes it; the file
 * works through the frame's private functions, which fix the layout.
 */
#pragma once

#include "Pictor/Codecs/Framework/WriteFileBase.h"

namespace Pictor {

class BmpWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override;
};

// RGB is always stored in 24 bits, and pixels of 2 bits in 4, since hardly a program reads them otherwise.
class BmpWriteFileFrame : public WriteFrameBase {
public:
    void setModelKind(ModelKind kind) override;
    void setBitsPerPixel(int bits) override;
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    void resetProperties() override;

private:
    friend class BmpWriteFile;

    void addProperties(FormatCodecPropertySetIterator& list) const override;
    bool accepts(const FormatCodecPropertyInterface& property) const override;
    bool isConsistent() const override;
    void setGrayPalette();
    // Sizes and headers must use this rather than m_bitsPerPixel, or rows of 2-bit pixels would be
    // too short for what packRow puts there.
    int storedBits() const { return m_bitsPerPixel == 2 ? 4 : m_bitsPerPixel; }
    std::uint64_t stride() const;
    std::uint64_t dataOffset() const;
    // Has 64 bits so that writeFrame can compare it with the 32-bit limit before anything is cut
    // down.
    std::uint64_t fileBytes() const { return dataOffset() + stride() * std::uint64_t(m_height); }
    void writeHeaders(WriteTarget& target) const;
    void packRow(const std::uint8_t* pixels, std::uint8_t* stored) const;

    // As the header stores it, 0 when not known.
    std::int32_t m_perMetreX = 0;
    std::int32_t m_perMetreY = 0;
};

} // namespace Pictor
