#pragma once

#include "Pictor/Codecs/Framework/WriteFileBase.h"
#include "Pictor/Codecs/Tiff/TiffHandle.h"

namespace Pictor {

class TiffProperty;

// Takes any number of frames. The file is whole after each, and a frame that fails leaves the earlier ones
// readable. Without a written frame no file stays behind.
class TiffWriteFile : public WriteFileBase {
public:
    // The codec must be a TiffFormatCodec.
    using WriteFileBase::WriteFileBase;

    // Makes the file at once; returns false when it exists or cannot be made.
    bool setFileSpecifier(const FileSpecifier& file) override;
    // Returns the number of frames in the file, or 0 when this one is refused or stopped. Throws
    // FormatCodecException* when libtiff cannot store the pixels in the chosen compression.
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override;
    bool takesSeveralFrames() const override { return true; }

    std::unique_ptr<WriteTarget> m_target;
    bool m_hasDirectory = false; // in this target
};

// Takes the properties of TiffProperties.h. Of placements, a GeoTiffCorrelation is stored in the file, if it
// is in metres, feet or degrees; any other placement goes into a side-car.
class TiffWriteFileFrame : public WriteFrameBase {
public:
    explicit TiffWriteFileFrame(bool allowsLzw) : m_allowsLzw(allowsLzw) {}

    void setSampleFormat(SampleFormat format) override { m_sampleFormat = format; }
    bool setProperty(const FormatCodecPropertyInterface& property) override;

private:
    friend class TiffWriteFile;

    void addProperties(FormatCodecPropertySetIterator& list) const override;
    bool accepts(const FormatCodecPropertyInterface& property) const override;
    bool isConsistent() const override;

    // The bits that a pixel of the caller's rows occupies, and those of a sample in the file.
    int storageBits() const;
    int sampleBits() const;
    // Sets all tags of a new directory. Returns false when the placement could not be stored.
    bool setTags(TIFF* tiff) const;
    bool isSetByModel(const TiffProperty& property) const;
    void setModelTags(TIFF* tiff) const;
    void setSampleRange(TIFF* tiff) const;
    void setColorMap(TIFF* tiff) const;

    const bool m_allowsLzw;
    SampleFormat m_sampleFormat = SampleFormat::Unknown;
};

} // namespace Pictor
