#pragma once

#include "Pictor/Codecs/Ccitt/CcittDecoder.h"
#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"

namespace Pictor {

// Whether that much fax code can stand for the drawing. What promises far more is taken for a trap.
bool isPlausibleDrawing(const FrameDescription& drawing, std::uint64_t codeBytes);

// The rows of a bitonal frame that is stored in strips of Group 4 code. Those behind the end of their strip's
// code are white. Damage turns the rest of its strip white; nothing is thrown.
class Group4RowIterator : public SequentialRowIterator {
public:
    // The strips cover the frame's height.
    Group4RowIterator(const FrameDescription& frame, CcittBitOrder bitOrder,
                      std::vector<BoundedReader> strips, int rowsPerStrip);

private:
    bool restart() override { return true; }
    bool decodeRow(int y, std::uint8_t* pixels) override;
    bool decodeNextRow(std::uint8_t* pixels);

    const std::vector<BoundedReader> m_strips;
    const int m_rowsPerStrip;
    const std::unique_ptr<CCITTDecoder> m_decoder = createCCITTDecoder();
    bool m_isStripSound = true;
};

} // namespace Pictor
