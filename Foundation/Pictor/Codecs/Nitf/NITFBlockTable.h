// Where the blocks of an image and their samples lie. Positions and steps count bits, since samples may have
// 1 or 12; positions count from the start of the file. Rows are not padded, but each block begins on a whole
// byte, as does each band of a block that holds them one after the other.
//
// The data of a masked image begins with a table, big-endian.  size
//     IMDATOFF, from the start of this table to the blocks         4
//     BMRLNTH, 4 when there is a block mask                        2
//     TMRLNTH, 4 when there is a pad pixel mask                    2
//     TPXCDLNTH, the bits of the pad value                         2
//     TPXCD, the pad value                               whole bytes
//     block mask: the offset of each block, or 0xFFFFFFFF     4 each
//     pad pixel mask; not used                                4 each
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace Pictor {

class BoundedReader;
class ByteCursor;
struct NITFFileHeader;
struct NITFImageHeader;

class NITFBlockTable {
public:
    static constexpr std::uint64_t vqBlockBytes = 6144;

    // Returns nothing when the mask table is cut off, or the image promises far more than its data can hold.
    static std::optional<NITFBlockTable> read(const NITFFileHeader& fileHeader, const NITFImageHeader& image,
                                              const BoundedReader& file);

    // The first sample of the band in a block; nothing for a block that the mask leaves out. Blocks are
    // numbered row by row. Without a mask JPEG blocks have to be searched for, from `firstByte` on.
    std::optional<std::uint64_t> blockStart(int band, std::uint64_t block) const;
    std::uint64_t firstByte() const { return m_firstByte; }
    bool hasMask() const { return !m_mask.empty(); }

    // From a sample to the next one of its band, and to the one below it.
    std::uint64_t pixelStep() const { return m_pixelStep; }
    std::uint64_t lineStep() const { return m_lineStep; }

    // The sample that marks a pixel as having no data. Without one both are 0.
    int padBits() const { return m_padBits; }
    std::uint64_t padValue() const { return m_padValue; }

private:
    bool layOut(const NITFImageHeader& image);
    bool readMaskTable(const NITFFileHeader& fileHeader, const NITFImageHeader& image, ByteCursor& cursor);
    void readPadValue(ByteCursor& cursor);

    std::uint64_t m_firstByte = 0;
    std::uint64_t m_blockCount = 0; // of one band
    std::uint64_t m_pixelStep = 0, m_lineStep = 0, m_blockStep = 0, m_bandStep = 0;
    std::vector<std::uint32_t> m_mask; // for the first band, or for one band after the other
    int m_padBits = 0;
    std::uint64_t m_padValue = 0;
};

} // namespace Pictor
