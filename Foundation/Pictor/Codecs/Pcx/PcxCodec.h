// PCX files: images of 1 to 24 bits are read; bitonal, gray and palette images are written.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Pcx/PcxReader.h"
#include "Pictor/Codecs/Pcx/PcxWriter.h"

namespace Pictor {

class PcxFormatCodec : public StreamingCodec<PcxReadFile, PcxWriteFile> {
public:
    PcxFormatCodec();
    bool canWrite(const DataModel& model, const Size2i& size) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
