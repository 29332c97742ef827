// Windows bitmaps: files with the extensions bmp and dib, of 1 to 32 bits a pixel, also run-length encoded.
#pragma once

#include "Pictor/Codecs/Bmp/BmpReader.h"
#include "Pictor/Codecs/Bmp/BmpWriter.h"
#include "Pictor/Codecs/Framework/CodecBase.h"

namespace Pictor {

class BmpFormatCodec : public StreamingCodec<BmpReadFile, BmpWriteFile> {
public:
    BmpFormatCodec();
    bool canWrite(const DataModel& model, const Size2i& size) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
