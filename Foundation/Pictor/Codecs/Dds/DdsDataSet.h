#pragma once

#include "Pictor/Codecs/Dds/DdsFormat.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Session/FileTest.h"

namespace Pictor {

// An open DDS file: its format, and where each slice of each level lies. A slice is a face of a cube map, a
// layer of a volume, or all of a plain texture. Levels count from 0 and lie below `mipLevelCount`.
class DDSDataSet {
public:
    // The other functions may be called only after this one has returned FileReadable.
    FileTest open(BoundedReader file);

    const BoundedReader& file() const { return m_file; }
    const Dds::Header& header() const { return m_header; }
    const Dds::FormatFacts& format() const { return *m_format; }
    Dds::Format formatCode() const { return m_format->format; }
    Dds::ImageType imageType() const;

    int mipLevelCount() const;
    int width(int level) const;
    int height(int level) const;
    int sliceCount(int level) const;
    // A cube map may lack faces.
    bool hasSlice(int slice) const;

    // Of a stored row, which in a compressed format is a row of blocks: its bytes, and those to the next row.
    std::uint64_t storedRowBytes(int level) const;
    std::uint64_t rowStride(int level) const;
    // Stored bytes of one slice.
    std::uint64_t levelSize(int level) const;
    std::uint64_t levelOffset(int slice, int level) const;
    // Whether the file holds all of the level.
    bool holdsLevel(int level) const;
    // The slices that are there, as stored. Throws FormatCodecException* unless the file holds them.
    std::vector<std::uint8_t> readLevel(int level) const;

private:
    // Of the levels before this one: of one face, or of all slices of a volume.
    std::uint64_t mipChainSize(int level) const;

    BoundedReader m_file;
    Dds::Header m_header;
    const Dds::FormatFacts* m_format = nullptr;
    std::uint64_t m_dataOffset = 0;
};

// For a level that the file does not hold.
[[noreturn]] void throwMissingDdsData();

} // namespace Pictor
