// FLI and FLC animations, of which the first frame is read as a palette image.
#pragma once

#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

class FlicReadFile : public ReadFileBase {
public:
    explicit FlicReadFile(const ReadSource& source);
    // That of the animation, though only frame 0 can be had.
    int frameCount() const override { return m_frameCount; }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    const int m_frameCount;
};

class FlicFormatCodec : public FileCodec<FlicReadFile> {
public:
    FlicFormatCodec();
    // True for pixels of 8 bits, though there is no write file.
    bool canWrite(const DataModel& model, const Size2i& size) const override;

private:
    FileTest testContent(const BoundedReader& file, const ReadSource& source) const override;
};

} // namespace Pictor
