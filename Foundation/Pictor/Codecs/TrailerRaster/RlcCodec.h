// RLC files: a bitonal image as lists of black runs. They are only read.
//
// All numbers of the image are big-endian in 2 bytes: height and width, both below 32768, then for each row
// the number of its runs, and the start and the end of each. These rise, and count from the right edge. A
// trailer (Trailer.h) may follow; through it a file can refer to other RLC files, which become further
// frames.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/TrailerRaster/Trailer.h"

namespace Pictor {

// Has a frame for each image header and each reference of the trailer, or one without a trailer; file i holds
// the pixels of frame i. A reference is looked for by its last name in the file's own folder, then through
// the read argument, and is left out when it is not found.
class RlcReadFile : public ReadFileBase {
public:
    explicit RlcReadFile(const ReadSource& source);

    int frameCount() const override { return fileCount(); }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    std::optional<FileSpecifier> findReference(const TrailerEntry& entry) const;

    const BoundedReader m_file;
    Trailer m_trailer;
    std::vector<TrailerEntry> m_frameEntries; // empty without a trailer
};

// It opens streams, but does not announce StreamingFeature.
class RlcFormatCodec : public StreamingCodec<RlcReadFile> {
public:
    RlcFormatCodec();

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
