// Layered PSD documents, as their composite image. They are only read.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

class PsdReadFile : public ReadFileBase {
public:
    using ReadFileBase::ReadFileBase;
    // A frame of ModelKind::Plain has a size, but no rows.
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;
};

class PsdFormatCodec : public FileCodec<PsdReadFile> {
public:
    PsdFormatCodec();

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
