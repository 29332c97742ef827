// GIF files, versions 87a and 89a: the first image is read, as a palette image. Nothing is written.
#pragma once

#include "Pictor/Codecs/Gif/GifReader.h"

namespace Pictor {

class GifFormatCodec : public StreamingCodec<GifReadFile> {
public:
    GifFormatCodec();

    // As `openRead`, but throws PICTORException* unless the stream can seek.
    std::unique_ptr<ReadImageFileInterface> openSeekableStream(DataStreamInterface* stream) const;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
