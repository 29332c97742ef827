// The headers of one NITF file, and the frames that its images give. It does not change once it is made.
#pragma once

#include "Pictor/Codecs/Nitf/NITFImageHeader.h"

namespace Pictor {

// A text segment.  offset      size
//                       2   7 or 10   TEXTID; the longer one before version 2.1
//                      26        80   TXTITL
//                     267         6   the downgrade field of version 2.0
//                     274         3   TXTFMT
struct NITFText {
    enum class Format { Unknown, Mtf, Ut1, U8s, Jtc, Other };

    // Returns nothing unless the segment is a text with a whole subheader.
    static std::optional<NITFText> read(const NITFFileHeader& fileHeader, const BoundedReader& file,
                                        const NITFSegmentInfo& segment);

    std::string id, title;
    Format format = Format::Unknown;
    std::uint64_t dataOffset = 0, dataLength = 0;
};

class NITFDataSet {
public:
    // The bands of the frame that shows three bands as one color picture, and of a frame that does not exist.
    static constexpr int compositeBand = -1, noBand = -2;

    // Does not throw for a file that cannot be read: there is no file header then. An image that cannot be
    // read gives no frames; the others still do.
    explicit NITFDataSet(BoundedReader file);

    const BoundedReader& file() const { return m_file; }
    // Null unless the file is a NITF file.
    const NITFFileHeader* fileHeader() const { return m_fileHeader ? &*m_fileHeader : nullptr; }

    // A color image gives one frame, any other one a frame for each band.
    int frameCount() const { return int(m_frames.size()); }
    // Null when there is no such frame.
    const NITFImageHeader* getFrameImageHeader(int frame) const;
    int getFrameBand(int frame) const;
    // The segment's first frame; 0 when it has none.
    int findFrameOfSegment(int segmentIndex) const;

    // In file order; none in a file without frames.
    const std::vector<NITFText>& listTextSegments() const { return m_texts; }
    // Returns nothing when the text is cut off.
    std::optional<std::string> readTextData(const NITFText& text) const;

private:
    struct Frame {
        std::size_t image; // index of m_images
        int band;
    };

    void addImage(int segmentIndex);

    BoundedReader m_file;
    std::optional<NITFFileHeader> m_fileHeader;
    std::vector<NITFImageHeader> m_images;
    std::vector<Frame> m_frames;
    std::vector<NITFText> m_texts;
};

} // namespace Pictor
