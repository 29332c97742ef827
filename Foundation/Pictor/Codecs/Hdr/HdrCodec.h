// Radiance pictures of high dynamic range. They are only read.
#pragma once

#include "Pictor/Codecs/Framework/SimpleCodec.h"
#include "Pictor/Codecs/Hdr/HdrReader.h"

namespace Pictor {

using HDRReadFile = OneFrameReadFile<HDRDataSet, HDRRowIterator>;

class HDRFormatCodec : public FileCodec<HDRReadFile> {
public:
    HDRFormatCodec();

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
