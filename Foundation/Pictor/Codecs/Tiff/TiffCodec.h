// TIFF and GeoTIFF files, through libtiff. Each directory is a frame; a gray one with several samples gives a
// frame for each. Directories whose pixels cannot be delivered are skipped. Streams are read, but not
// written.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Tiff/TiffReader.h"
#include "Pictor/Codecs/Tiff/TiffWriter.h"

namespace Pictor {

class TiffFormatCodec : public StreamingCodec<TiffReadFile, TiffWriteFile> {
public:
    explicit TiffFormatCodec(LzwSupport lzw = LzwSupport::ReadingAndWriting);

    using StreamingCodec::createWriteFile;
    using StreamingCodec::openRead;
    // Throws PICTORException* for a stream that cannot seek.
    std::unique_ptr<ReadImageFileInterface> openRead(DataStreamInterface* stream) const override;
    std::unique_ptr<WriteImageFileInterface> createWriteFile(DataStreamInterface*) const override {
        return nullptr;
    }
    bool canWrite(const DataModel& model, const Size2i& size) const override;

    // Takes a TiffPropertyIndex. Returns true for one that has no name too, and leaves the text alone then.
    bool propertyName(unsigned index, StringBuffer& text) const;
    LzwSupport lzwSupport() const { return m_lzw; }

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;

    const LzwSupport m_lzw;
};

} // namespace Pictor
