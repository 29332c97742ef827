#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Png/PngReader.h"

namespace Pictor {

// Decodes one row after the other, and an interlaced image whole. Each pass over the rows reads the file
// anew. Rows that the file lacks are zero.
class PngRowIterator : public SequentialRowIterator {
public:
    // `isInverted`: bits have to be complemented.
    PngRowIterator(const FrameDescription& frame, const ReadSource& source, bool isInverted)
        : SequentialRowIterator(frame), m_source(source), m_isInverted(isInverted) {}

    void end() override;
    bool isDamaged() const override { return m_lacksPasses || SequentialRowIterator::isDamaged(); }

private:
    bool restart() override;
    bool decodeRow(int y, std::uint8_t* pixels) override;
    void chooseTransformations();
    void decodeWhole(int passes);

    const ReadSource m_source;
    const bool m_isInverted;
    std::unique_ptr<PngReader> m_reader;
    PixelBlock m_whole; // of an interlaced image
    bool m_lacksPasses = false;
};

} // namespace Pictor
