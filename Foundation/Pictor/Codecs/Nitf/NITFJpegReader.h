// JPEG blocks (MIL-STD-188-198A). Each is a stream of its own: of one band when the bands are sequential,
// else of all. A stream may leave out its tables; the image's compression rate then names default ones.
#pragma once

#include "Pictor/Codecs/Nitf/NITFBlockReader.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

namespace Pictor {

class NITFJpegReader : public NITFBlockReader {
public:
    NITFJpegReader(const NITFDataSet& dataSet, int frame);

private:
    bool readPart(std::uint64_t block, const NITFWindow& part) override;
    bool readStream(int band, std::uint64_t block, const NITFWindow& part);
    bool decode(const BoundedReader& stream, int band, const NITFWindow& part) const;
    // Empty when the data has fewer streams.
    BoundedReader findStream(std::uint64_t index);

    bool isSequential() const { return m_image.interleave == NITFInterleave::Sequential; }

    // Without a mask the data is searched, but no further than the blocks that are asked for.
    ByteCursor m_search;
    std::vector<std::uint64_t> m_streamStarts;
};

} // namespace Pictor
