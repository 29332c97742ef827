// Writes one frame of 8-bit gray or RGB as a JP2 file; alpha is dropped. A placement goes into the file,
// unless it is a side-car. Of several properties of one kind the last counts.
#pragma once

#include "Pictor/Codecs/Framework/WriteFileBase.h"
#include "Pictor/Codecs/Wavelet/CNCSJP2FileView.h"

namespace Pictor {

class Jpeg2000WriteFileFrame : public WriteFrameBase {
public:
    void setModelKind(ModelKind kind) override;
    void setPixelSizeBits(int bits) override;
    void setBitsPerPixel(int bits) override;
    // Both always throw.
    void setPaletteSize(int count) override;
    void setPalette(const unsigned char* colors) override;
    using WriteFrameBase::property;
    // Finds nothing.
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer&) const override {
        return nullptr;
    }
    // Returns true also for what it ignores.
    bool setProperty(const FormatCodecPropertyInterface& property) override;

    WaveletCompression compression() const;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;
    bool accepts(const FormatCodecPropertyInterface& property) const override;
    bool isConsistent() const override {
        return m_modelKind == ModelKind::Gray || m_modelKind == ModelKind::Rgb;
    }
};

class Jpeg2000WriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;

    // Returns 0, and leaves no new file, when the arguments do not fit or the image cannot be written. Only
    // the rows and the side-cars may throw.
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override {
        return std::make_unique<Jpeg2000WriteFileFrame>();
    }
};

} // namespace Pictor
