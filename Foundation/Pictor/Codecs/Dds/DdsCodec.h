// DirectDraw Surface files: textures, cube maps and volumes with their reduced levels.
#pragma once

#include "Pictor/Codecs/Dds/DdsReader.h"
#include "Pictor/Codecs/Dds/DdsWriter.h"
#include "Pictor/Codecs/Framework/CodecBase.h"

namespace Pictor {

class DDSFormatCodec : public FileCodec<DDSReadFile, DDSWriteFile> {
public:
    DDSFormatCodec();
    bool canWrite(const DataModel& model, const Size2i&) const override {
        return DDSWriteFile::canStore(model);
    }

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
