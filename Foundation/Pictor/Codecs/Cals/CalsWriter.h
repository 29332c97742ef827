#pragma once

#include "Pictor/Codecs/Cals/CalsHeader.h"
#include "Pictor/Codecs/Framework/WriteFileBase.h"

namespace Pictor {

class CalsWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override;
};

// The file has no colors: a set bit is black.
class CalsWriteFileFrame : public WriteFrameBase {
public:
    void setSize(int height, int width) override;
    void setModelKind(ModelKind kind) override;
    void setPixelSizeBits(int bits) override { setBitsPerPixel(bits); }
    void setBitsPerPixel(int bits) override;
    using WriteFrameBase::property;
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
    // Takes the classes of CalsProperties.h, and placements.
    bool setProperty(const FormatCodecPropertyInterface& property) override;
    // The density becomes 200, whereas a new frame has 300.
    void resetProperties() override;

    const CalsHeader& header() const { return m_header; }

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    CalsHeader m_header;
    bool m_isCompatible = false;
};

} // namespace Pictor
