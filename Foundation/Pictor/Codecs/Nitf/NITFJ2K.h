// JPEG 2000 images. The segment's data is one codestream, whose tiles need not be the image's blocks.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Nitf/NITFImageHeader.h"
#include "Pictor/Codecs/Wavelet/CNCSFile.h"

namespace Pictor {

// The lines of one frame. A copy is cheap and has a window of its own.
class NITFJ2K {
public:
    // Of a band, or of NITFDataSet::compositeBand. Returns nothing unless the codestream opens and has the
    // image's size, or that of its blocks, and at least its bands.
    static std::optional<NITFJ2K> openSegment(const BoundedReader& file, const NITFImageHeader& image,
                                              int band);

    bool hasCheapWindows() const { return m_view.hasCheapWindows(); }
    // Goes to the first line of a window inside the image. After a failure no line can be read.
    bool setWindow(const Rectangle2i& window);
    // Reads the next line in the frame's model. After a failure the pixels are as they were.
    bool readLine(std::uint8_t* pixels);

private:
    CNCSFile m_view;
    std::vector<int> m_bands;
};

class NITFJ2KRowIterator : public RegionRowIterator {
public:
    NITFJ2KRowIterator(const FrameDescription& frame, const NITFJ2K& reader)
        : RegionRowIterator(frame), m_reader(reader) {}

    void begin() override;

private:
    bool readRow(int y, std::uint8_t* pixels) override;

    NITFJ2K m_reader;
    // What the reader's window has left, from the line last read on; nothing before the first.
    std::optional<Rectangle2i> m_rest;
    std::vector<std::uint8_t> m_line;
    bool m_hasLine = false;
};

} // namespace Pictor
