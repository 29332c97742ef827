// Windows bitmaps: files with the extensions bmp and dib, of 1 to 32 bits a pixel, also run-length encoded.
#pragma once

#include "Pictor/Codecs/Bmp/BmpReader.h"
#include "Pictor/Codecs/Bmp/BmpWriter.h"

namespace Pictor {

class BmpFormatCodec : public StreamingCodec<BmpReadFile, BmpWriteFile> {
public:
    BmpFormatCodec();
    FileTest testFile(const FileSpecifier& file, ReadArgument* argument) const override;
    bool canWrite(const DataModel& model, const Size2i& size) const override;
};

} // namespace Pictor
