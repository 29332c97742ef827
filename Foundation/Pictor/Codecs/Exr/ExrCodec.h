// OpenEXR images, which are only read. The color channels make frame 0; every other channel is a frame of its
// own.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

struct ExrFile;

class EXRReadFile : public ReadFileBase {
public:
    explicit EXRReadFile(const ReadSource& source);
    int frameCount() const override;
    // A composite of integers has ModelKind::Plain and no rows.
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    std::shared_ptr<const ExrFile> m_file; // null when it cannot be read
};

class EXRFormatCodec : public FileCodec<EXRReadFile> {
public:
    EXRFormatCodec();
    // Returns null for the read file of another format.
    std::unique_ptr<ReadImageFileInterface> reopenRead(const ReadImageFileInterface& other,
                                                       ReadArgument* argument) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
