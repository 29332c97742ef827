// CALS raster files of type 1: a bitonal image in Group 4 fax code behind a header of text.
#pragma once

#include "Pictor/Codecs/Cals/CalsReader.h"
#include "Pictor/Codecs/Cals/CalsWriter.h"
#include "Pictor/Codecs/Framework/CodecBase.h"

namespace Pictor {

class CalsFormatCodec : public StreamingCodec<CalsReadFile, CalsWriteFile> {
public:
    CalsFormatCodec();
    bool canWrite(const DataModel& model, const Size2i& size) const override;
    // The codec's own properties are named by the keywords of the header, in any encoding.
    bool supportsProperty(int id, const StringBuffer* name) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
