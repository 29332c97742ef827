#pragma once

#include "Pictor/Codecs/Framework/WriteFileBase.h"

namespace Pictor {

// Writes one level: the rows uncompressed, or the blocks of a DDSEncodedDataProperty. Takes the properties of
// DdsProperties.h, and writes no side-cars.
class DDSWriteFile : public WriteFileBase {
public:
    using WriteFileBase::WriteFileBase;
    int writeFrame(WriteImageFileFrameInterface* frame, RowIteratorInterface* rows) override;

    // Pixels are stored as they come, so their layout must be one that the format has.
    static bool canStore(const DataModel& model);

private:
    std::unique_ptr<WriteFrameBase> makeFrame() override;
};

} // namespace Pictor
