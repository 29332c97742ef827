// JPEG files, through libjpeg: gray, color and CMYK are read; gray and color are written.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Jfif/JfifReader.h"
#include "Pictor/Codecs/Jfif/JfifWriter.h"

namespace Pictor {

class JfifFormatCodec : public StreamingCodec<JfifReadFile, JfifWriteFile> {
public:
    JfifFormatCodec();
    // The progressive flag is listed by `propertyName`, but has no effect and is not claimed here.
    bool supportsProperty(int id, const StringBuffer* name) const override;
    bool canWrite(const DataModel& model, const Size2i& size) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
