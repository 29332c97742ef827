/*
 * Opens an OpenEXR file in two passes. The first walks the raw header bytes and refuses sizes that
 * the file's length cannot account for; only then does the library parse the file, and its header
 * fills the members that the row iterators use. Exceptions from either pass end as
 * FileOfOtherFormat, while a readable header whose rows would take too much memory gives
 * FileEncodingUnsupported.
 */
#include "Pictor/Codecs/Exr/ExrFile.h"

#include "Pictor/Codecs/Framework/FrameDescription.h"

#include <IexBaseExc.h>
#include <ImfChannelList.h>
#include <ImfCompositeDeepScanLine.h>
#include <ImfInputFile.h>
#include <ImfPartType.h>
#include <ImfTiledInputFile.h>
#include <ImfVersion.h>

namespace Pictor {

namespace {

constexpr std::string_view compositeNames[] = {"R", "G", "B", "A", "Y", "RY", "BY"};
constexpr std::size_t longestName = 255;
constexpr std::int64_t mostDeepSamples = 1 << 24; // of the rows that are read at once

std::string nextName(ByteCursor& input) {
    std::string name;
    // Ends at a zero byte or at a negative result. The length limit cuts a name off after 256
    // characters, so bytes without a zero cannot make the string grow on.
    for (int byte = input.nextByte(); byte > 0 && name.size() <= longestName; byte = input.nextByte())
        name += char(byte);
    return name;
}

bool isPlausible(std::int64_t width, std::int64_t height, const BoundedReader& file) {
    constexpr double mostPixelsPerByte = 1 << 14; // lossy blocks of one color, deflated
    // The size is tested before the casts to int, as header values can make a width or height that
    // needs 64 bits.
    return imageBytes(width, height, 1) > 0 &&
           FrameDescription::of(ModelKind::Rgb32f, int(width), int(height))
               .isPlausibleFor(file.size(), mostPixelsPerByte);
}

// The library takes memory for whatever a header promises. A header is attributes up to an empty name: a
// name, a type name, a 4-byte size and the value.
bool isPlausibleHeader(ByteCursor& input) {
    for (std::string name = nextName(input); !name.empty(); name = nextName(input)) {
        nextName(input);
        const std::uint64_t size = input.little<std::uint32_t>();
        const std::uint64_t start = input.position();
        if (input.hasFailed() || size > input.bytesLeft()) return false;
        std::int64_t numbers[4];
        // Sixteen bytes are read whatever the attribute's size. Only the two attributes below use
        // them, and the seek at the end of the loop sets the position anew.
        for (std::int64_t& number : numbers) number = input.little<std::int32_t>();
        // The window is stored as its minimum and maximum corners, both inside: 6, -12, 7, 59
        // makes 2 x 72 pixels.
        if (name == "dataWindow" &&
            !isPlausible(numbers[2] - numbers[0] + 1, numbers[3] - numbers[1] + 1, input.file()))
            return false;
        if (name == "tiles" && !isPlausible(numbers[0], numbers[1], input.file())) return false;
        input.seek(start + size);
    }
    return !input.hasFailed();
}

// Rows are decoded a chunk or a row of tiles at a time. A small file that needs much memory for one is taken
// for a trap.
bool hasPlausibleBands(const ExrFile& file) {
    constexpr std::uint64_t bytesAlwaysAllowed = 1 << 28;
    constexpr std::uint64_t mostBytesPerStoredByte = 64;
    std::int64_t rows = file.header.compression() == Imf::DWAB_COMPRESSION ? 256 : 32;
    if (file.isTiled) rows = std::max<std::int64_t>(rows, file.header.tileDescription().ySize);
    const std::uint64_t pixels =
        imageBytes(file.size().width, std::min<std::int64_t>(rows, file.size().height), 1);
    // A composite is delivered with four samples a pixel even if the file stores fewer, so at
    // least four are counted.
    const std::uint64_t channels =
        std::max<std::size_t>(file.compositeChannels.size() + file.otherChannels.size(), 4);
    // The limit is divided, so that no product of pixels and channels can overflow. A row of 2^20
    // pixels in 32 rows makes 2^25 pixels; four channels allow 2^28 / 16 = 2^24, so a small file
    // is refused.
    return pixels <= std::max(bytesAlwaysAllowed, file.content.size() * mostBytesPerStoredByte) /
                         (channels * sizeof(float));
}

} // namespace

bool ExrStream::read(char bytes[], int count) {
    if (count < 0 || m_input.readSome(std::size_t(count), bytes) != std::size_t(count))
        throw Iex::InputExc("Unexpected end of file.");
    return m_input.bytesLeft() > 0;
}

FileTest ExrFile::open(BoundedReader file) try {
    content = std::move(file);
    ByteCursor input(content);
    if (input.little<std::int32_t>() != Imf::MAGIC) return FileOfOtherFormat;
    const int version = input.little<std::int32_t>();
    isMultiPart = Imf::isMultiPart(version);
    // The headers of a multi-part file follow one another, and a zero byte in place of a further
    // name ends them.
    do {
        if (!isPlausibleHeader(input)) return FileOfOtherFormat;
    } while (isMultiPart && input.peekByte() > 0);
    // The limit belongs to the library as a whole, so it is set once for the process, before the
    // first file is parsed.
    [[maybe_unused]] static const bool isLimited = [] {
        Imf::CompositeDeepScanLine::setMaximumSampleCount(mostDeepSamples);
        return true;
    }();

    ExrStream stream(content);
    header = Imf::InputFile(stream).header();
    const Imath::V2i extent = header.dataWindow().size() + Imath::V2i(1);
    if (!isPlausible(extent.x, extent.y, content)) return FileOfOtherFormat;
    levelWidths = {extent.x};
    levelHeights = {extent.y};
    isDeep = header.hasType() && Imf::isDeepData(header.type());
    isTiled = isMultiPart ? Imf::isTiled(header.type()) : Imf::isTiled(version);
    if (isTiled) {
        // The first object has moved the stream, and the library starts to read a file at the
        // current position.
        stream.seekg(0);
        const Imf::TiledInputFile tiles(stream);
        for (int level = 1; level < tiles.numXLevels(); ++level)
            levelWidths.push_back(tiles.levelWidth(level));
        for (int level = 1; level < tiles.numYLevels(); ++level)
            levelHeights.push_back(tiles.levelHeight(level));
    }
    for (auto channel = header.channels().begin(); channel != header.channels().end(); ++channel) {
        const bool isComposite = std::ranges::count(compositeNames, std::string_view(channel.name())) > 0;
        (isComposite ? compositeChannels : otherChannels).emplace_back(channel.name());
    }
    return hasPlausibleBands(*this) ? FileReadable : FileEncodingUnsupported;
} catch (const std::exception&) {
    return FileOfOtherFormat;
}

} // namespace Pictor
