// The one frame of a DOQ file and its rows.
#pragma once

#include "Pictor/Codecs/Doq/DoqHeader.h"
#include "Pictor/Codecs/Framework/RawRowIterator.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"

namespace Pictor {

using DoqRowIteratorGray = RawRowIterator;

// Delivers four bytes a pixel, although `rowBytes` counts the three that are stored.
class DoqRowIteratorRgbPixelInterleaved : public RawRowIterator {
public:
    DoqRowIteratorRgbPixelInterleaved(const FrameDescription& frame, BoundedReader data)
        : RawRowIterator(frame, std::move(data), /*storedPixelBytes=*/3) {}

private:
    bool readRow(int y, std::uint8_t* pixels) override;

    std::vector<std::uint8_t> m_stored;
};

// A frame whose bands are neither one gray band nor pixel-interleaved color has properties, but no row
// iterator.
class DoqReadFileFrame : public SearchingAllProperties<ReadFrameBase> {
public:
    DoqReadFileFrame(const ReadSource& source, DoqHeader header, const BoundedReader& file);

    // Whether an image can have the frame's size, and the file holds that many pixels.
    bool fitsItsFile() const;

    bool supportsAccess(FrameAccess access) const override {
        return access == FrameAccess::Rows || access == FrameAccess::Regions;
    }
    std::unique_ptr<RowIteratorInterface> createRowIterator() override;

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override;

    const DoqHeader m_header;
    const BoundedReader m_data;
    FrameDescription m_rows; // as the iterators deliver them: a sample is one byte, whatever the header says
};

class DoqReadFile : public ReadFileBase {
public:
    // Throws PICTORException* if the file cannot be opened.
    explicit DoqReadFile(const ReadSource& source);

    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override;

private:
    BoundedReader m_file;
};

} // namespace Pictor
