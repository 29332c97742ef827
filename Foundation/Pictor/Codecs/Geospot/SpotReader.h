// The frames of a band-interleaved raster. Samples of 8 bits give a picture as frame 0, gray, palette or
// color; behind it stand the raw bands, the data planes, unless they would only repeat it. Wider samples give
// a data plane for each band.
#pragma once

#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Geospot/SpotHeader.h"

namespace Pictor {

class SpotFrame : public ReadFrameBase {
public:
    bool supportsAccess(FrameAccess access) const override {
        return access == FrameAccess::Rows || access == FrameAccess::Regions;
    }

protected:
    // The header must outlive the frame.
    SpotFrame(const ReadSource& source, const SpotHeader& header, ModelKind kind);
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const SpotHeader& m_header;
    const BoundedReader m_file;
};

// The picture.
class SpotReadFileFrame : public SpotFrame {
public:
    SpotReadFileFrame(const ReadSource& source, const SpotHeader& header);

    std::unique_ptr<RowIteratorInterface> createRowIterator() override;
    using SpotFrame::property;
    // Knows one name, in every language: "Spot correlation".
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override;
};

class SpotReadDataPlane : public SpotFrame {
public:
    SpotReadDataPlane(const ReadSource& source, const SpotHeader& header, int frameIndex, int band);

    std::unique_ptr<RowIteratorInterface> createRowIterator() override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const int m_band;
};

// Its main file is the data file, whichever was named. It counts the header as a second file, whose specifier
// is unset.
class SpotReadFile : public ReadFileBase {
public:
    explicit SpotReadFile(const ReadSource& source);

    const FileSpecifier& fileSpecifier() const override { return m_header.dataFile; }
    int fileCount() const override { return m_isValid ? 2 : 0; }
    FileSpecifier& fileSpecifier(FileSpecifier& file, int index) const override;
    int frameCount() const override;
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    bool hasPicture() const { return m_header.bitsPerSample == 8; }

    SpotHeader m_header;
    const bool m_isValid;
};

} // namespace Pictor
