/*
 * Checks the reading and writing helpers that image codecs rest on: slices and cursors over bytes,
 * number parsing from text fields, the lookup of neighbouring files, and write targets. Most cases
 * use small streams in memory whose bytes can be counted by hand, while the others make real files
 * in the test folder. The expected values stress the edges: short input, lengths that would wrap
 * when added to an offset, and writes that fail after a commit.
 */
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Codecs/Streams/ReadSource.h"
#include "Pictor/Codecs/Streams/WriteTarget.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Testing/FullDisk.h"

#include <filesystem>

namespace Pictor {
namespace {

// The slice holds the bytes 2, 3 and 4. Offsets count from its start, and bytes 5 and beyond stay
// out of reach although the stream has them.
TEST(BoundedReader, RefusesWhatLiesOutsideOfItsSlice) {
    MemoryStream stream({0, 1, 2, 3, 4, 5});
    const BoundedReader part = BoundedReader(stream).slice(2, 3);
    EXPECT_EQ(part.readBlock(1, 2), (Bytes{3, 4}));
    EXPECT_FALSE(part.readBlock(1, 3));
    // Offset 2 plus this length wraps to 1 in 64 bits, so a check that adds the two would let it
    // through.
    EXPECT_FALSE(part.readBlock(2, UINT64_MAX));
    // Slicing clamps where reading refuses: from offset 2 only one byte is left.
    EXPECT_EQ(part.slice(2, UINT64_MAX).size(), 1u);
    Bytes padded(3, 9);
    EXPECT_FALSE(part.readPadded(2, 3, padded.data()));
    // A padded read reports the shortage but still fills the whole buffer, so the nines must give
    // way to zeros.
    EXPECT_EQ(padded, (Bytes{4, 0, 0}));
    EXPECT_FALSE(BoundedReader(specifierOf(testPath(""))).isOpen());
}

TEST(ByteCursor, ReadsNumbersAndRemembersTheEnd) {
    MemoryStream stream({0x12, 0x34, 0x12, 0x34, 0xC0, 0x20, 0, 0, 7});
    ByteCursor cursor{BoundedReader(stream)};
    EXPECT_EQ(cursor.big<std::uint16_t>(), 0x1234);
    EXPECT_EQ(cursor.little<std::uint16_t>(), 0x3412);
    // C0 20 00 00 is the big-endian float with sign 1, exponent 1 and mantissa 1.25, thus -2.5.
    EXPECT_EQ(cursor.big<float>(), -2.5f);
    EXPECT_FALSE(cursor.hasFailed());
    // One byte is left for a number of two: the result is 0 and the failure sticks, even after a
    // skip that succeeds.
    EXPECT_EQ(cursor.little<std::uint16_t>(), 0);
    EXPECT_TRUE(cursor.skip(0));
    EXPECT_TRUE(cursor.hasFailed());
    EXPECT_TRUE(cursor.seek(8));
    EXPECT_EQ(cursor.nextByte(), 7);
    EXPECT_TRUE(cursor.seek(1));
    // Position 1 plus this count would wrap to 0. After the refused skip the cursor delivers
    // nothing more.
    EXPECT_FALSE(cursor.skip(UINT64_MAX));
    EXPECT_EQ(cursor.nextByte(), -1);
}

TEST(ByteCursor, TwoOnOneFileKeepTheirPlacesAcrossTheirBuffers) {
    Bytes content(100000);
    std::ranges::generate(content,
                          [random = std::minstd_rand()]() mutable { return std::uint8_t(random()); });
    const BoundedReader file(fileOf("content", content));
    ByteCursor cursors[] = {ByteCursor(file), ByteCursor(file)};
    Bytes read[2];
    // The counts add up to 100000, and mix tiny reads with large ones. The cursors take turns, so
    // each must restore its own place in the shared file.
    for (const std::size_t count : {3, 16380, 5, 50000, 1, 33611})
        for (int i = 0; i < 2; ++i) {
            read[i].resize(read[i].size() + count);
            // The address is taken after the resize, which may have moved the bytes.
            EXPECT_TRUE(cursors[i].read(count, &*(read[i].end() - std::ptrdiff_t(count))));
        }
    EXPECT_EQ(read[0], content);
    EXPECT_EQ(read[1], content);
}

TEST(ByteCursor, ReadsLinesWithAnyEnd) {
    MemoryStream stream(bytesOfText("a\r\nb\r\rtoo long\nlast"));
    ByteCursor cursor{BoundedReader(stream)};
    std::vector<std::string> lines;
    for (std::string line; cursor.readLine(line, 4);) lines.push_back(line);
    // A carriage return with a line feed is one end, two carriage returns enclose an empty line,
    // and what exceeds four characters is dropped up to the next end. The last line needs no end.
    EXPECT_THAT(lines, testing::ElementsAre("a", "b", "", "too ", "last"));
}

// Integers out of range clamp: 4294967297 is 2^32 + 1 and would wrap to 1. A real that overflows,
// such as 1e999, gives 0. A count has a value only when the whole text is one, apart from blanks.
TEST(FieldText, ReadsNumbersWithoutWrapping) {
    const struct {
        const char* text;
        std::int32_t integer;
        double real;
        std::optional<std::int64_t> count = {};
    } cases[] = {
        {" 12 ", 12, 12, 12},
        {"+1.5e2x", 1, 150},
        {"-0011", -11, -11},
        {"4294967297", INT32_MAX, 4294967297, 4294967297},
        {"-99999999999999999999", INT32_MIN, -1e20},
        {"1e999", 1, 0},
        {"nan", 0, 0},
        {"--1", 0, 0},
        {"-.5", 0, -0.5},
        {"1,5", 1, 1},
        {" ", 0, 0},
    };
    for (const auto& [text, integer, real, count] : cases) {
        EXPECT_EQ(leadingInteger(text), integer) << text;
        EXPECT_EQ(leadingReal(text), real) << text;
        EXPECT_EQ(parseCount(text), count) << text;
    }
    EXPECT_EQ(leadingFortranReal("  0.25D+03"), 250);
    EXPECT_EQ(fieldAt("abc", 5, 2), "");
    EXPECT_FALSE(truncatedToInt32(-3.4e38));
}

// The dot in the folder's name must not be taken for the start of an extension, as SCENE has none.
// The file secret.dat does exist, so its refusal comes from the path and not from absence.
TEST(ReadSource, FindsFilesInAnyCaseButOnlyInItsFolder) {
    std::filesystem::create_directories(testPath("set.v2/folder.dat"));
    fileOf("secret.dat", {1});
    fileOf("set.v2/scene.HDR", {1});
    const auto codec = createCodec(CodecKind::Bmp);
    const ReadSource source(*codec, specifierOf(testPath("set.v2/SCENE")), nullptr);
    EXPECT_EQ(nativePathOf(source.findCompanion(u"hdr").value()), testPath("set.v2/scene.HDR"));
    EXPECT_TRUE(source.findRelated(u"Scene.hdr"));
    for (const char16_t* name : {u"../secret.dat", u"..\\secret.dat", u"folder.dat", u"..", u""})
        EXPECT_FALSE(source.findRelated(name));
}

TEST(ReadSource, ReadsAStreamThatCannotSeek) {
    struct Pipe : DataStreamInterface {
        void read(int, void* destination, int& delivered) override {
            // Delivers at most two bytes however many are wanted, so the block of four below needs
            // repeated reads.
            content.read(2, destination, delivered);
        }
        bool write(int, const void*) override { return false; }
        bool setMode(StreamMode) override { return true; }
        bool rewind() override { return true; }
        void close() override {}
        MemoryStream content{{1, 2, 3, 4, 5}};
    } pipe;
    const auto codec = createCodec(CodecKind::Bmp);
    EXPECT_EQ(ReadSource(*codec, pipe).open().readBlock(1, 4), (Bytes{2, 3, 4, 5}));
}

TEST(WriteTarget, ReadsBackAndKeepsWhatWasCommitted) {
    {
        WriteTarget target(specifierOf(testPath("frames")));
        target.write(4, "abcd");
        target.seekable()->seek(1, SeekOrigin::Start);
        char back[2];
        EXPECT_EQ(std::string(back, target.readBack(2, back)), "bc");
        // Reading back two bytes from position 1 leaves the position at 3, so X replaces the d.
        EXPECT_TRUE(target.tryWrite(1, "X"));
        target.commit();
        const FullDisk disk(4);
        target.tryWrite(1, "e");
        // The commit must report the lost byte, yet the earlier commit still protects the file
        // when the target is destroyed at the end of this block.
        EXPECT_EQ(failureThrownBy<FileIOException>([&] { target.commit(); }), FileIOFailure::WriteFailed);
    }
    EXPECT_EQ(bytesOf("frames"), bytesOfText("abcX"));
}

} // namespace
} // namespace Pictor
