// USGS digital elevation models: files with the extension dem (DemFormat.h), read and written.
#pragma once

#include "Pictor/Codecs/Dem/DemReader.h"
#include "Pictor/Codecs/Dem/DemWriter.h"
#include "Pictor/Codecs/Framework/CodecBase.h"

namespace Pictor {

class DemFormatCodec : public FileCodec<DemReadFile, DemWriteFile> {
public:
    DemFormatCodec();
    bool canWrite(const DataModel& model, const Size2i& size) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
