// Portable network graphics, read and written through libpng.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Png/PngReader.h"
#include "Pictor/Codecs/Png/PngWriter.h"

namespace Pictor {

class PngFormatCodec : public StreamingCodec<PngReadFile, PngWriteFile> {
public:
    PngFormatCodec();
    void creditsText(StringBuffer& text) const override;
    bool canWrite(const DataModel& model, const Size2i& size) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
