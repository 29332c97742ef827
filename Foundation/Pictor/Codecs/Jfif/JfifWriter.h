#pragma once

#include "Pictor/Codecs/Framework/WriteFileBase.h"

namespace Pictor {

class JfifWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;

    // Makes the file at once; throws PICTORException* when it exists or cannot be made.
    bool setFileSpecifier(const FileSpecifier& file) override;
    // Rows beyond the frame's height are left out; too few rows throw FormatCodecException*.
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override;

    std::unique_ptr<WriteTarget> m_target;
};

// Gray of 8 bits, or color, whose alpha is dropped.
class JfifWriteFileFrame : public WriteFrameBase {
public:
    // Forgets the properties that were set before.
    void setModelKind(ModelKind kind) override;
    void setPixelSizeBits(int bits) override;
    void setBitsPerPixel(int bits) override;
    void setPaletteSize(int count) override;
    void setPalette(const unsigned char* colors) override;
    bool isComplete() const override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;
    bool accepts(const FormatCodecPropertyInterface& property) const override;
    void checkDepth(bool fitsGray, bool fitsColor) const;
};

} // namespace Pictor
