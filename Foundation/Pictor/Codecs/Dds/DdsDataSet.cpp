/*
 * Reads the header of a DDS file and computes from it where the slices of each level lie. `open`
 * also prepares what the other functions rely on: the format row, the start of the pixels, and a
 * depth that is 1 unless the file is a volume. Row sizes lead to level sizes, these to the size of
 * a chain of levels, and that to offsets. Pixels are read only by `readLevel` or through `file`.
 */
#include "Pictor/Codecs/Dds/DdsDataSet.h"

#include "Pictor/Session/Exceptions.h"

namespace Pictor {

using namespace Dds;

namespace {

constexpr std::uint32_t mostLevels = 32;

// A side never shrinks below 1: a width of 5 gives 5, 2, 1, 1 on levels 0 to 3.
int reduced(std::uint32_t side, int level) { return int(std::max(side >> level, 1u)); }

} // namespace

void throwMissingDdsData() { throw new FormatCodecException("NULL data", CodecFailure::CorruptFile); }

FileTest DDSDataSet::open(BoundedReader file) {
    m_file = std::move(file);
    const Header expected;
    const PixelFormat& stored = m_header.pixelFormat;
    if (m_file.size() <= sizeof m_header || !m_file.read(0, sizeof m_header, &m_header) ||
        m_header.magic != expected.magic || m_header.size != expected.size ||
        m_header.pixelFormatSize != expected.pixelFormatSize || (stored.flags & PixelFlag::Bump))
        return FileOfOtherFormat;

    m_dataOffset = sizeof m_header;
    // Stays zero without the "DX10" code, and `describeFormat` then does not look at it.
    std::uint8_t extension[extensionBytes] = {};
    if ((stored.flags & PixelFlag::FourCC) && stored.fourCC == fourCC("DX10")) {
        if (!m_file.read(m_dataOffset, sizeof extension, extension)) return FileOfOtherFormat;
        m_dataOffset += sizeof extension;
    }
    m_format = describeFormat(stored, littleEndian<std::uint32_t>(extension));
    // Offsets and slice counts use the depth without asking for the image type, so a stray value
    // in a plain texture or cube map must not remain.
    if (!(m_header.flags & HeaderFlag::Depth) || imageType() != ImageType::Volume) m_header.depth = 1;
    const bool lacksFaces = imageType() == ImageType::CubeMap && !(m_header.caps2 & Caps2::AllFaces);
    // The depth is tested first, because `sliceCount` narrows it to int. The height is that of all
    // slices together, as the reader stacks them in one frame.
    const bool hasValidSize =
        m_header.depth <= maxImageSide &&
        imageBytes(m_header.width, std::int64_t(m_header.height) * sliceCount(0), 1) > 0;
    return m_format && hasValidSize && !lacksFaces ? FileReadable : FileEncodingUnsupported;
}

ImageType DDSDataSet::imageType() const {
    if (m_header.caps2 & Caps2::CubeMap) return ImageType::CubeMap;
    return m_header.caps2 & Caps2::Volume ? ImageType::Volume : ImageType::Texture;
}

// A flagged count of 0 gives one level, and one above 32 gives 32. Levels then end at 31, which
// keeps the 32-bit shifts in `reduced` defined.
int DDSDataSet::mipLevelCount() const {
    return m_header.flags & HeaderFlag::MipCount ? int(std::clamp(m_header.mipCount, 1u, mostLevels)) : 1;
}

int DDSDataSet::width(int level) const { return reduced(m_header.width, level); }

int DDSDataSet::height(int level) const { return reduced(m_header.height, level); }

int DDSDataSet::sliceCount(int level) const {
    return imageType() == ImageType::CubeMap ? cubeFaces : reduced(m_header.depth, level);
}

bool DDSDataSet::hasSlice(int slice) const {
    return imageType() != ImageType::CubeMap || (m_header.caps2 & Caps2::FirstFace << slice);
}

// Partial blocks count as whole ones: 10 pixels of DXT1 are 3 blocks of 8 bytes, so 24 bytes.
std::uint64_t DDSDataSet::storedRowBytes(int level) const {
    const auto pixels = std::uint64_t(width(level));
    return m_format->isCompressed() ? (pixels + 3) / 4 * m_format->blockBytes() : pixels * m_format->bits / 8;
}

// The header has the pitch of level 0 only. Rows that are tight there, or padded to four bytes, are so on
// every level.
std::uint64_t DDSDataSet::rowStride(int level) const {
    const auto padded = [this](int of) { return (storedRowBytes(of) + 3) / 4 * 4; };
    const std::uint64_t pitch = m_header.pitchOrLinearSize;
    if (m_format->isCompressed() || !(m_header.flags & HeaderFlag::Pitch) || pitch <= storedRowBytes(0))
        return storedRowBytes(level);
    // For 5 pixels of 24 bits a row has 15 bytes. A pitch of 16 means padding, so level 1 with 2
    // pixels takes 8 bytes for its 6. A larger pitch, say 32, is halved for each level, but never
    // below the bytes of the row.
    return pitch == padded(0) ? padded(level) : std::max(pitch >> level, storedRowBytes(level));
}

std::uint64_t DDSDataSet::levelSize(int level) const {
    return rowStride(level) *
           std::uint64_t(m_format->isCompressed() ? (height(level) + 3) / 4 : height(level));
}

// The depth shrinks with the level too: in a volume of depth 4, the chain before level 2 is 4
// slices of level 0 and 2 of level 1. For a cube map the depth is 1, which leaves the chain of one
// face.
std::uint64_t DDSDataSet::mipChainSize(int level) const {
    std::uint64_t bytes = 0;
    for (int before = 0; before < level; ++before)
        bytes += levelSize(before) * std::uint64_t(reduced(m_header.depth, before));
    return bytes;
}

std::uint64_t DDSDataSet::levelOffset(int slice, int level) const {
    const std::uint64_t first = m_dataOffset + mipChainSize(level);
    if (imageType() != ImageType::CubeMap) return first + std::uint64_t(slice) * levelSize(level);
    // Absent faces take no room in the file. With only faces 0 and 2 there, the bits below face 2
    // leave 0x400, so one whole chain comes before it.
    const int facesBefore =
        std::popcount(m_header.caps2 & Caps2::AllFaces & ((Caps2::FirstFace << slice) - 1));
    return first + std::uint64_t(facesBefore) * mipChainSize(mipLevelCount());
}

bool DDSDataSet::holdsLevel(int level) const {
    // The last slice present ends furthest into the file, so testing it covers the others. The
    // loop ends because `open` refuses a cube map without any face.
    int last = sliceCount(level) - 1;
    while (!hasSlice(last)) --last;
    return m_file.holds(levelOffset(last, level), levelSize(level));
}

std::vector<std::uint8_t> DDSDataSet::readLevel(int level) const {
    // Tested before any memory is taken, so a header that promises more than the file has costs no
    // large buffer.
    if (!holdsLevel(level)) throwMissingDdsData();
    const std::uint64_t size = levelSize(level);
    std::vector<std::uint8_t> bytes;
    for (int slice = 0; slice < sliceCount(level); ++slice) {
        if (!hasSlice(slice)) continue;
        bytes.resize(bytes.size() + size);
        if (!m_file.read(levelOffset(slice, level), size, &bytes[bytes.size() - size])) throwMissingDdsData();
    }
    return bytes;
}

} // namespace Pictor
