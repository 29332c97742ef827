#pragma once

#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

class DDSDataSet;

// Each level is a frame, with its faces or slices below each other. A face that the file does not have is
// transparent black. The rows of a level that is cut off throw FormatCodecException* at `begin`.
class DDSReadFile : public ReadFileBase {
public:
    explicit DDSReadFile(const ReadSource& source);
    int frameCount() const override;
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    std::shared_ptr<const DDSDataSet> m_data; // null when the file cannot be read
};

} // namespace Pictor
