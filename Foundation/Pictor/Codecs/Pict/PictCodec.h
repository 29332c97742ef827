// QuickDraw pictures, as far as they consist of rasters. They are only read.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

class PictReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;
};

class PictFormatCodec : public FileCodec<PictReadFile> {
public:
    PictFormatCodec();

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
