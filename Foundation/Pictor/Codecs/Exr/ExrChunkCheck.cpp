#include "Pictor/Codecs/Exr/ExrChunkCheck.h"

#include "Pictor/Codecs/Exr/ExrFile.h"
#include "Pictor/Codecs/Framework/RowIterators.h"

#include <ImfChannelList.h>
#include <zlib.h>

namespace Pictor {

namespace {

constexpr int linesInZipChunk = 16;

// A negative count is followed by that many bytes, any other by a byte that stands count + 1 times.
std::uint64_t runLengthBytes(BoundedReader packed) {
    std::uint64_t bytes = 0;
    for (ByteCursor input(std::move(packed)); input.bytesLeft() > 0;) {
        const int count = input.little<std::int8_t>();
        if (!input.skip(count < 0 ? std::uint64_t(-count) : 1) || input.hasFailed()) return 0;
        bytes += std::uint64_t(count < 0 ? -count : count + 1);
    }
    return bytes;
}

bool unzipsTo(std::uint64_t expected, const BoundedReader& packed) {
    const auto source = packed.readBlock(0, packed.size());
    const PixelBlock target = allocatePixels(expected);
    uLongf bytes = expected;
    return source && target && uncompress(target.get(), &bytes, source->data(), source->size()) == Z_OK &&
           bytes == expected;
}

// Goes through the table of 8-byte chunk offsets. A chunk starts with its place in the image, then its size in 4 bytes.
class ChunkCheck {
public:
    explicit ChunkCheck(const ExrFile& file) : m_file(file), m_table(file.content, file.chunkTableOffset) {}

    bool checkLevel(const Size2i& level, const Size2i& chunk) {
        for (int top = 0; top < level.height; top += chunk.height)
            for (int left = 0; left < level.width; left += chunk.width) {
                const Size2i rest{level.width - left, level.height - top};
                const bool isOuter =
                    (top == 0 && left == 0) || (rest.width <= chunk.width && rest.height <= chunk.height);
                const Size2i size{std::min(rest.width, chunk.width), std::min(rest.height, chunk.height)};
                if (!checkNext(pixelBytes(top, size), isOuter)) return false;
            }
        return true;
    }

private:
    std::uint64_t pixelBytes(int top, const Size2i& size) const {
        std::uint64_t bytes = 0;
        const Imf::ChannelList& channels = m_file.header.channels();
        for (auto entry = channels.begin(); entry != channels.end(); ++entry) {
            const Imf::Channel& channel = entry.channel();
            const auto rowsBefore = [&](int y) { return (y + channel.ySampling - 1) / channel.ySampling; };
            bytes +=
                imageBytes(size.width / channel.xSampling, rowsBefore(top + size.height) - rowsBefore(top),
                           channel.type == Imf::HALF ? 2 : 4);
        }
        return bytes;
    }

    bool checkNext(std::uint64_t expected, bool isOuter) {
        const BoundedReader& content = m_file.content;
        const auto offset = m_table.little<std::uint64_t>();
        const std::uint64_t placeBytes = (m_file.isMultiPart ? 4 : 0) + (m_file.isTiled ? 16 : 4);
        std::uint32_t size = 0;
        if (offset == 0 || !content.holds(offset, placeBytes) ||
            !content.read(offset + placeBytes, sizeof size, &size))
            return false;
        const BoundedReader packed = content.slice(offset + placeBytes + sizeof size, size);
        if (packed.size() < size) return false;
        if (size >= expected) return true; // stored as it is
        switch (m_file.header.compression()) {
        case Imf::NO_COMPRESSION:
            return false;
        case Imf::RLE_COMPRESSION:
            return runLengthBytes(packed) == expected;
        default:
            return size > 0 && (!isOuter || unzipsTo(expected, packed));
        }
    }

    const ExrFile& m_file;
    ByteCursor m_table;
};

} // namespace

bool hasWholeChunks(const ExrFile& file) {
    const Imf::Header& header = file.header;
    if (header.compression() > Imf::ZIP_COMPRESSION || file.isDeep) return true;
    ChunkCheck check(file);
    if (!file.isTiled)
        return check.checkLevel(
            file.size(),
            {file.size().width, header.compression() == Imf::ZIP_COMPRESSION ? linesInZipChunk : 1});

    const Imf::TileDescription& tiles = header.tileDescription();
    for (std::size_t y = 0; y < file.levelHeights.size(); ++y)
        for (std::size_t x = 0; x < file.levelWidths.size(); ++x) {
            if (tiles.mode == Imf::MIPMAP_LEVELS && x != y) continue;
            if (!check.checkLevel({file.levelWidths[x], file.levelHeights[y]},
                                  {int(tiles.xSize), int(tiles.ySize)}))
                return false;
        }
    return true;
}

} // namespace Pictor
