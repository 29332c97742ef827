/*
 * Reads image files in all the ways a codec offers, first sound and then damaged.
 * expectNoHarmFromDamage writes the samples to a folder, reads the main one, and then replaces one
 * file at a time by a cut or altered copy. Each copy goes through readEverything, which opens the
 * main file, hands its frames to readFrame and may read it once more as a stream. Every way of
 * reading runs inside attempt, so a refusal in one does not keep the others from running. Failures
 * are collected by the test framework and looked up after each copy.
 */
#include "Pictor/Codecs/Tests/Damage.h"

#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Images/Image.h"
#include "Testing/PeakMemory.h"

#include <filesystem>

namespace Pictor {

namespace {

// A damaged header may promise a huge image that is read rightly, but slowly: only its start is looked at.
constexpr std::int64_t mostBytesRead = 4 << 20;
constexpr int mostFrames = 8;
// In kilobytes, so 1.5 GB.
constexpr int mostGrowthKB = 1536 * 1024;

enum class Condition { Sound, Damaged };

// Runs one way of reading. Refusing is fine for a damaged file.
template <class Read> void attempt(Condition condition, const char* way, Read read) {
    // Only the library's exception, thrown as a pointer, counts as a refusal. Others, such as
    // std::bad_alloc, leave this function and fail the test.
    try {
        read();
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        EXPECT_NE(condition, Condition::Sound) << way << ": " << exception->message().utf8();
    }
}

// Takes a row in a buffer of exactly the promised size, which holds `before` where nothing is written.
Bytes takeRow(RowProviderInterface& rows, std::uint8_t before) {
    Bytes row(rows.rowBytes(), before);
    StaticBuffer buffer(reinterpret_cast<std::byte*>(row.data()), int(row.size()));
    rows.nextRow(buffer);
    // Bytes after the last pixel are dropped, as a provider need not write them. Ten pixels of one
    // bit keep (10 + 7) / 8 = 2 bytes, so the six spare bits of the second are still compared.
    row.resize((std::size_t(rows.size().width) * std::size_t(rows.dataModel()->bitsPerPixel()) + 7) / 8);
    return row;
}

// Takes rows from two providers in turn. Returns those of the first.
Rows takeRows(RowProviderPtr first, RowProviderPtr second) {
    Rows rows;
    if (!first || !second) return rows;
    // Each row counts 256 bytes extra, so that very narrow rows come to an end too: rows of one
    // byte stop after some 16,000.
    for (std::int64_t bytes = 0; first->rowsLeft() > 0 && bytes < mostBytesRead;
         bytes += first->rowBytes() + 256) {
        rows.push_back(takeRow(*first, 0));
        // The two buffers start out as 0 and 0xFF, so a byte that nobody writes differs. Taking
        // turns also shows whether one provider moves the other's position.
        if (rows.back() == takeRow(*second, 0xFF)) continue;
        ADD_FAILURE() << "Row " << rows.size() - 1
                      << " differs between two providers, or is not written whole";
        break;
    }
    return rows;
}

Rows partOf(const Rows& whole, const Size2i& size, const Size2i& origin, int pixelBytes) {
    Rows part;
    for (int y = origin.height; y < origin.height + size.height && y < int(whole.size()); ++y) {
        const auto start = whole[std::size_t(y)].begin() + origin.width * pixelBytes;
        part.emplace_back(start, start + size.width * pixelBytes);
    }
    return part;
}

void readRegions(const FileReadDescriptor& file, const Rows& whole, Condition condition) {
    const Size2i size = file.size();
    // From a third of the way in to the right edge, 16 rows at most: an image of 100 by 90 gives
    // 67 by 16 pixels at 33, 30.
    const Size2i origin{size.width / 3, size.height / 3};
    const Size2i part{size.width - origin.width, std::min(size.height - origin.height, 16)};
    const Rows rows = takeRows(file.regionRowProvider(part, origin), file.regionRowProvider(part, origin));
    const int pixelBytes = file.dataModel()->bitsPerPixel() / 8;
    // Comparing needs pixels of whole bytes, and all the rows: takeRows may have stopped early.
    if (condition == Condition::Sound && pixelBytes > 0 && int(whole.size()) == size.height) {
        EXPECT_EQ(rows, partOf(whole, part, origin, pixelBytes)) << "A region differs from the rows";
    }
    const Size2i corner{size.width - 1, size.height - 1};
    takeRows(file.regionRowProvider({9, 9}, corner), file.regionRowProvider({9, 9}, corner)); // past the edge
}

void readReduced(const FileReadDescriptor& file) {
    const Size2i region{std::min(file.size().width, 512), std::min(file.size().height, 512)};
    Size2i lower, upper;
    // Asks for half the size, rounded up, so 5 becomes 3. Without a suitable reduction there is
    // nothing to read.
    if (!file.chooseSubSampling(region, {(region.width + 1) / 2, (region.height + 1) / 2}, lower, upper))
        return;
    takeRows(file.subSampledRowProvider(region, {0, 0}, upper),
             file.subSampledRowProvider(region, {0, 0}, upper));
}

void readTiles(const FileReadDescriptor& file) {
    DirectTileReadInterface* const reader = file.tileReader();
    ASSERT_NE(reader, nullptr) << "The frame claims tiles and has no tile reader";
    const int side = reader->tileSize();
    if (side < 1 || side > 1024) return; // no image would take them
    Bytes tile(alignedRowBytes(side, file.dataModel()->pixelSizeCode()) * std::size_t(side));
    reader->readTile(0, 0, tile.data());
    // The last tile, row before column: with a height of 300 and tiles of 128 its row is 299 / 128
    // = 2. It may reach over the edge, but the buffer has room for a full tile.
    reader->readTile((file.size().height - 1) / side, (file.size().width - 1) / side, tile.data());
}

void readImage(const FileReadDescriptor& file, const Rows& whole, Condition condition) {
    const Size2i size = file.size();
    // An image takes whole tiles, however thin it is.
    if (std::int64_t(size.width + 512) * (size.height + 512) > mostBytesRead) return;
    const Image image(file);
    const Rows rows = rowsOf(image.rep()->read(file.orientedSize(), {0, 0}, file.orientation()));
    if (condition == Condition::Sound && int(whole.size()) == size.height &&
        file.dataModel()->bitsPerPixel() > 1) {
        EXPECT_EQ(rows, whole) << "An image differs from the rows";
    }
}

// Returns whether the frame had rows.
bool readFrame(const FileReadDescriptor& file, Condition condition) {
    // Filled by the second attempt and used by those after it, so the rows have to come first. If
    // they are refused it stays empty, and its size then rules out the comparisons.
    Rows whole;
    attempt(condition, "properties", [&] {
        file.properties();
        for (int id = 0; id <= PropertyId::ChannelOrder; ++id) file.property(id);
    });
    attempt(condition, "rows", [&] { whole = takeRows(file.createRowProvider(), file.createRowProvider()); });
    if (file.supportsAccess(FrameAccess::Regions))
        attempt(condition, "regions", [&] { readRegions(file, whole, condition); });
    if (file.supportsAccess(FrameAccess::SubSampling))
        attempt(condition, "reduced", [&] { readReduced(file); });
    if (file.supportsAccess(FrameAccess::Tiles)) attempt(condition, "tiles", [&] { readTiles(file); });
    attempt(condition, "image", [&] { readImage(file, whole, condition); });
    return !whole.empty();
}

// The file is opened whatever its test says: a caller who names the codec skips the test.
bool readEverything(const FileSpecifier& path, const Bytes& bytes, const ImageFormatCodec& codec,
                    Condition condition) {
    attempt(condition, "test", [&] {
        const FileTest test = codec.testFile(path, nullptr);
        EXPECT_TRUE(condition == Condition::Damaged || test == FileReadable) << "testFile says " << test;
    });
    bool hasImage = false;
    attempt(condition, "file", [&] {
        FileReadDescriptor file(path, &codec);
        // Only the first frame decides the result; it is kept even if a later frame throws.
        hasImage = readFrame(file, condition);
        for (int index = 1; index < std::min(file.frameCount(), mostFrames); ++index)
            if (file.selectFrame(index)) readFrame(file, condition);
    });
    if (!codec.supportsFeature(StreamingFeature) ||
        !dynamic_cast<const ImageFormatCodecStreamingInterface*>(&codec))
        return hasImage;
    attempt(condition, "stream", [&] {
        // The stream reads these bytes and not the file, so the caller has to pass the content of
        // the file at path.
        MemoryStream stream(bytes);
        const FileReadDescriptor file(&stream, &codec);
        takeRows(file.createRowProvider(), file.createRowProvider());
    });
    return hasImage;
}

// Makes one to four changes; the bytes must not be empty, because positions are taken modulo their
// number.
Bytes altered(Bytes bytes, std::mt19937& random) {
    // What turns sizes and counts, binary or in text, into extremes.
    constexpr std::uint8_t extremes[] = {0, 1, 0x7F, 0x80, 0xFF, 0xFF, '0', '9', '9', '-', ' '};
    for (auto changes = 1 + random() % 4; changes > 0; --changes) {
        // Half of the changes fall into the first 64 or 512 bytes, where headers tend to be, the
        // others anywhere.
        const std::size_t reach =
            std::array<std::size_t, 4>{64, 512, bytes.size(), bytes.size()}[random() % 4];
        const std::size_t at = random() % std::min(reach, bytes.size());
        // Three times out of four a single byte, else up to eight of the same value, clipped at
        // the end of the file.
        const std::size_t length =
            random() % 4 ? 1 : std::min<std::size_t>(1 + random() % 8, bytes.size() - at);
        std::fill_n(&bytes[at], length,
                    random() % 2 ? std::uint8_t(random()) : extremes[random() % std::size(extremes)]);
    }
    return bytes;
}

} // namespace

void expectNoHarmFromDamage(const std::vector<SampleFile>& files, const ImageFormatCodec& codec,
                            const DamageOptions& options) {
    const std::string folder = "damaged/";
    std::filesystem::remove_all(testPath(folder));
    std::filesystem::create_directory(testPath(folder));
    // All files are written before any is read, since the main one may need the others beside it.
    for (const SampleFile& file : files) fileOf(folder + file.name, file.bytes);
    const SampleFile& main = files.front();
    const FileSpecifier path = specifierOf(testPath(folder + main.name));
    ASSERT_TRUE(readEverything(path, main.bytes, codec, Condition::Sound));

    // Taken after the sound reading, so that what this needs is not counted as growth.
    const std::int64_t memoryBefore = peakMemoryKB();
    // One generator serves all files in turn, so a failing round comes back only with the same
    // seed, samples and number of rounds.
    std::mt19937 random(options.seed);
    for (const SampleFile& file : files) {
        // A failure ends the test, so the file that caused it is still in the test's folder.
        const auto survives = [&](Bytes damaged) {
            // The repair also gets the shortest cuts, even an empty file, and has to cope with
            // them.
            if (options.repair) options.repair(damaged);
            fileOf(folder + file.name, damaged);
            readEverything(path, &file == &main ? damaged : main.bytes, codec, Condition::Damaged);
            EXPECT_LT(peakMemoryKB() - memoryBefore, mostGrowthKB);
            return !testing::Test::HasFailure();
        };
        const std::size_t size = file.bytes.size();
        // Cuts at every length up to 128, then in about 64 steps: 6400 bytes go on in steps of
        // 101.
        for (std::size_t length = 0; length < size; length += length < 128 ? 1 : 1 + size / 64)
            ASSERT_TRUE(survives(Bytes(file.bytes.data(), file.bytes.data() + length)))
                << file.name << " cut at " << length;
        for (int round = 0; round < options.rounds && size > 0; ++round)
            ASSERT_TRUE(survives(altered(file.bytes, random)))
                << testPath(folder + file.name) << ", round " << round;
        // Made sound again, so that only one file is damaged at a time.
        fileOf(folder + file.name, file.bytes);
    }
}

void expectNoHarmFromDamage(const std::vector<SampleFile>& files, CodecKind kind,
                            const DamageOptions& options) {
    expectNoHarmFromDamage(files, *codecByKind(kind), options);
}

void expectNoHarmFromDamage(const Bytes& bytes, CodecKind kind, const DamageOptions& options) {
    expectNoHarmFromDamage(std::vector{SampleFile{"image.bin", bytes}}, kind, options);
}

bool readsAnImage(const Bytes& bytes, CodecKind kind) {
    // Passed as damaged, so that a refusal gives false instead of a failure.
    return readEverything(fileOf("image.bin", bytes), bytes, *codecByKind(kind), Condition::Damaged);
}

} // namespace Pictor
