#pragma once

#include "Pictor/Codecs/Framework/WriteFileBase.h"
#include "Pictor/Codecs/Pcx/PcxFormat.h"

#include <array>

namespace Pictor {

// Writes version 5 with one plane, run-length encoded. Lines are not padded to an even length.
class PcxWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override;
};

// A palette image needs all 256 entries. A bitonal one is stored in black and white.
class PcxWriteFileFrame : public WriteFrameBase {
public:
    PcxWriteFileFrame();

    void setSize(int height, int width) override;
    void setModelKind(ModelKind kind) override;
    void setBitsPerPixel(int bits) override;
    // A count outside 1 to 256 is ignored.
    void setPaletteSize(int count) override;
    // Takes a PcxDensityProperty, but no other density, and placements.
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    void resetProperties() override;

private:
    friend class PcxWriteFile;

    void addProperties(FormatCodecPropertySetIterator& list) const override;
    bool isConsistent() const override;
    std::size_t lineBytes() const { return std::size_t(m_width * m_bitsPerPixel + 7) / 8; }
    std::array<std::uint8_t, Pcx::headerBytes> header() const;
    std::vector<std::uint8_t> trailer() const;

    std::uint16_t m_dpiX = 0, m_dpiY = 0;
};

} // namespace Pictor
