// Targa files: palette, gray and true-color images. Run-length encoded ones are only read.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Targa/TargaReader.h"
#include "Pictor/Codecs/Targa/TargaWriter.h"

namespace Pictor {

class TargaFormatCodec : public StreamingCodec<TargaReadFile, TargaWriteFile> {
public:
    TargaFormatCodec();
    bool canWrite(const DataModel& model, const Size2i& size) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
