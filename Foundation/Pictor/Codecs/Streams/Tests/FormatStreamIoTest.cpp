/*
 * Runs the file stream, the write target and the path functions against real files and compares
 * bytes, positions and messages. Several sizes are chosen around the stream's buffer of 8192
 * bytes, so that a request crosses its end, bypasses it or stays in it until closing. A change of
 * the buffer size would alter which paths these cases take.
 */
#include "Pictor/Codecs/Streams/FormatStreamIo.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/WriteTarget.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Testing/FullDisk.h"

#include <filesystem>
#include <numeric>
#include <sys/stat.h>

namespace Pictor {
namespace {

// The values start over after 255: byte 300 is 44.
Bytes countingBytes(int count) {
    Bytes bytes(static_cast<std::size_t>(count));
    std::iota(bytes.begin(), bytes.end(), std::uint8_t(0));
    return bytes;
}

TEST(FormatStreamIo, ReadsAcrossItsBufferAndSeeksInAndOutOfIt) {
    const Bytes bytes = countingBytes(30000);
    FormatStreamIo stream(fileOf("across", bytes));
    const auto expectRead = [&](int count, int delivered, std::size_t from) {
        SCOPED_TRACE(testing::Message() << count << " bytes from " << from);
        Bytes read(static_cast<std::size_t>(count));
        int done = 0;
        stream.read(count, read.data(), done);
        ASSERT_EQ(done, delivered);
        // `from` is used only here, so it does not matter when nothing is delivered.
        for (int i = 0; i < done; ++i) ASSERT_EQ(read[std::size_t(i)], bytes[from + std::size_t(i)]);
    };
    expectRead(14, 14, 0);
    EXPECT_EQ(stream.seek(-3, SeekOrigin::Current), 11);
    // The first read filled the buffer with bytes 0 to 8191, and the seek stayed inside it. This
    // one takes 8181 bytes from there and 9 from the next fill.
    expectRead(8190, 8190, 11);
    // Larger than the buffer, yet not read directly: 8183 bytes are still buffered, and the
    // remaining 817 come from a refill.
    expectRead(9000, 9000, 8201);
    EXPECT_EQ(stream.seek(-100, SeekOrigin::End), 29900);
    // Only 100 of the 200 bytes exist, so the count is short; the read after it finds none and
    // reports -1.
    expectRead(200, 100, 29900);
    expectRead(1, -1, 0);
    // The refused move returns the current position, which is the end of the file.
    EXPECT_EQ(stream.seek(-1, SeekOrigin::Start), 30000);
}

TEST(FormatStreamIo, WritesWhatSeeksAndBothSizesLeaveBehind) {
    const Bytes bytes = countingBytes(20000);
    FormatStreamIo stream;
    stream.open(specifierOf(testPath("written")), true);
    stream.write(10, bytes.data());
    EXPECT_EQ(stream.seek(0, SeekOrigin::Current), 10);
    // 19990 bytes do not fit behind the 10 buffered ones, so those are flushed and these go
    // directly to the file.
    stream.write(20000 - 10, bytes.data() + 10);
    stream.seek(5, SeekOrigin::Start);
    // This byte stays in the buffer until `close` writes it, so `hasFailed` is asked afterwards.
    stream.write(1, "x");
    stream.close();
    EXPECT_FALSE(stream.hasFailed());
    Bytes expected = bytes;
    expected[5] = 'x';
    EXPECT_EQ(bytesOf("written"), expected);
}

TEST(FormatStreamIo, SaysWhyAFileDoesNotOpen) {
    fileOf("existing", {1});
    // Nobody opens the other end of this pipe. Opening it must return at once all the same, and
    // the check for a regular file then refuses it.
    mkfifo(testPath("pipe").c_str(), 0600);
    const struct {
        std::string name;
        bool forWriting;
        const char* reason;
    } cases[] = {
        {"missing", false, "File or path not found."},
        {"pipe", false, "Bad File name. Cannot open file."},
        {".", false, "Bad File name. Cannot open file."},
        {"existing", true, "_O_CREAT and _O_EXCL flags were specified, but filename already exists."},
        {"no folder/new", true, "File or path not found."},
    };
    for (const auto& [name, forWriting, reason] : cases) {
        FormatStreamIo stream;
        try {
            stream.open(specifierOf(testPath(name)), forWriting);
            ADD_FAILURE() << name;
        } catch (PICTORException* exception) {
            // The exception is thrown as a pointer, so the handler has to catch one.
            EXPECT_EQ(exception->message().utf8(), reason) << name;
            const OwnedPictorException owned(exception);
        }
    }
    EXPECT_FALSE(FormatStreamIo::isWritableFile(specifierOf(testPath("existing"))));
    EXPECT_TRUE(FormatStreamIo::isWritableFile(specifierOf(testPath("new"))));
    // The probe had to create the file to answer, and must have removed it again.
    EXPECT_NE(access(testPath("new").c_str(), F_OK), 0);
}

TEST(WriteTarget, AFullDiskIsReportedAndLeavesNoFile) {
    const FullDisk disk(4096);
    // More than the 4096 given to the disk and less than the stream's buffer.
    const Bytes bytes(5000);
    // So few bytes stay buffered until the file is closed.
    const auto failure = failureThrownBy<FileIOException>([&] {
        WriteTarget target(specifierOf(testPath("full")));
        target.write(int(bytes.size()), bytes.data());
        target.finish();
    });
    EXPECT_EQ(failure, FileIOFailure::WriteFailed);
    // The target was local to the lambda, so its destructor has run by now.
    EXPECT_NE(access(testPath("full").c_str(), F_OK), 0);
}

TEST(CodecPaths, PathsComeApartAndTogether) {
    // `together` differs from `path` where backslashes became '/' or "./" was put in front. The
    // colon in "12:30" is not the second character and makes no drive, and the dot in "dir.d"
    // starts no extension. The folder of 400 letters must come through uncut.
    const struct {
        std::u16string path, drive, directory, name, extension, together;
    } cases[] = {
        {u"C:\\dir\\sub\\name.ext", u"C:", u"/dir/sub/", u"name", u"ext", u"C:/dir/sub/name.ext"},
        {u"name", u"", u"", u"name", u"", u"name"},
        {u"/data/12:30/plan.v2.tif", u"", u"/data/12:30/", u"plan.v2", u"tif", u"/data/12:30/plan.v2.tif"},
        {u"dir.d/name", u"", u"dir.d/", u"name", u"", u"./dir.d/name"},
        {u"/" + std::u16string(400, u'd') + u"/a.b", u"", u"/" + std::u16string(400, u'd') + u"/", u"a", u"b",
         u"/" + std::u16string(400, u'd') + u"/a.b"},
    };
    for (const auto& expected : cases) {
        const PathParts parts = splitFilePathW(expected.path);
        EXPECT_EQ(parts.drive, expected.drive);
        EXPECT_EQ(parts.directory, expected.directory);
        EXPECT_EQ(parts.name, expected.name);
        EXPECT_EQ(parts.extension, expected.extension);
        EXPECT_EQ(makeFilePathW(parts), expected.together);
    }
    // Here the parts lack separators: one is added before "dir" and one before "name", but the
    // extension already has its dot and gets no second one.
    EXPECT_EQ(makeFilePathW({u"C:", u"dir", u"name", u".ext"}), u"C:/dir/name.ext");
}

} // namespace
} // namespace Pictor
