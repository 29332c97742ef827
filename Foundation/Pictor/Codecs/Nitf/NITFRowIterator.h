// The rows of a frame that is stored in blocks. They are read a strip at a time, so that a block is not
// sought, or decoded, once for each of its rows.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Nitf/NITFBlockReader.h"

namespace Pictor {

class NITFRowIterator : public RegionRowIterator {
public:
    // Returns null when a strip would take more than 2 GiB. The description and the image must outlive it.
    static std::unique_ptr<NITFRowIterator> create(const FrameDescription& frame,
                                                   const NITFImageHeader& image,
                                                   std::unique_ptr<NITFBlockReader> reader);

    void begin() override;
    void end() override;
    bool isDamaged() const override { return m_lacksPixels || RegionRowIterator::isDamaged(); }

private:
    NITFRowIterator(const FrameDescription& frame, const NITFImageHeader& image,
                    std::unique_ptr<NITFBlockReader> reader)
        : RegionRowIterator(frame), m_image(image), m_reader(std::move(reader)) {}

    bool readRow(int y, std::uint8_t* pixels) override;
    void readStrip(int y);

    const NITFImageHeader& m_image;
    const std::unique_ptr<NITFBlockReader> m_reader;
    std::vector<std::uint8_t> m_pixels;
    NITFWindow m_strip = {};
    bool m_lacksPixels = false;
};

} // namespace Pictor
