// Band-interleaved rasters: raw samples in a file with the extension bil, bip or bsq, described by a header
// beside it (SpotHeader.h). They are only read.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Geospot/SpotReader.h"

namespace Pictor {

class GeospotFormatCodec : public FileCodec<SpotReadFile> {
public:
    GeospotFormatCodec();

    bool supportsProperty(int id, const StringBuffer* name) const override;
    // The named file need not exist: the data file and the header are found by its name.
    FileTest testFile(const FileSpecifier& file, ReadArgument* argument) const override {
        return testContent({}, ReadSource(*this, file, argument));
    }

private:
    FileTest testContent(const BoundedReader&, const ReadSource& source) const override {
        return SpotHeader().read(source);
    }
};

} // namespace Pictor
