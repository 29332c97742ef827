/*
 * Checks that FileMultiplex keeps two files alike: what is written goes to both, and what is read
 * is compared. Each file may start at its own position, unless the mirror is told to align them.
 * If one file fails, the other must still be closed or aborted.
 */
#include "Bedrock/Archive/Streams/FileMultiplex.h"

#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Platform/Files/CMemFile.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

namespace {

TEST(FileMultiplex, ACopyKeepsItsDistanceThroughSeekAndSetLength) {
    const ReportRecorder reports;
    TestFile first;
    CMemFile second; // unlike the first, it stays where it is when its length is set
    writeAll(second, "head");
    CFile* files[] = {&first, &second};
    FileMultiplex mirror(files, 2, /*align=*/false);
    writeAll(mirror, "abcdef");
    EXPECT_EQ(mirror.Seek(1, CFile::begin), 1u);
    // The second file runs 4 bytes ahead, so it must be cut to 3 + 4 = 7 and moved there from 5,
    // or the X would land in the wrong place.
    mirror.SetLength(3);
    writeAll(mirror, "X");
    EXPECT_EQ(mirror.GetLength(), 4u);
    EXPECT_THROW(mirror.detachFiles(), DbgCrashException);
    second.SeekToBegin();
    EXPECT_EQ(first.bytes, "abcX");
    EXPECT_EQ(readAll(second), "headabcX");
}

TEST(FileMultiplex, ReadingStopsAfterThePieceInWhichACopyDiffers) {
    const ReportRecorder reports;
    TestFile first(randomBytes(200000)), second(first.bytes);
    second.bytes[70000] ^= 1;
    second.bytes += "longer";
    second.position = 60;
    CFile* files[] = {&first, &second};
    FileMultiplex mirror(files, 2, /*align=*/true);
    std::string data(200001, 0);
    // Reading goes in pieces of 65536. Byte 70000 lies in the second, so the read ends after 2 *
    // 65536 = 131072.
    EXPECT_EQ(mirror.Read(data.data(), 200001), 131072u);
    EXPECT_EQ(mirror.Read(data.data(), 200001), 68928u);
    // The last piece starts at 196608, leaving 3392 bytes in the first file and 6 more in the
    // second. These counts also show that the alignment undid the position 60.
    EXPECT_EQ(reports.warnings,
              (std::vector<AString>{u"different bytes [1]", u"nGot = 3392 != nGotOther[1] = 3398"}));
    EXPECT_EQ(thrownCause<CFileException>([&] { mirror.GetLength(); }), CFileException::genericException);
    EXPECT_EQ(thrownCause<CFileException>([&] { mirror.SeekToEnd(); }), CFileException::genericException);
}

TEST(FileMultiplex, OneFailingCopyLeavesNoOtherOpen) {
    struct Unclosable : TestFile {
        void Close() override { AfxThrowFileException(CFileException::diskFull); }
    } first;
    TestFile second;
    CFile* files[] = {&first, &second};
    EXPECT_EQ(thrownCause<CFileException>([&] { FileMultiplex(files, 2, /*align=*/true).Close(); }),
              CFileException::diskFull);
    EXPECT_EQ(second.closes, 1);

    first.fullAt = 0;
    {
        FileMultiplex mirror(files, 2, /*align=*/true);
        EXPECT_EQ(thrownCause<CFileException>([&] { writeAll(mirror, "a"); }), CFileException::diskFull);
    }
    // The one close is left from the first half of the test. The abort comes from the destructor
    // of the mirror after the failed write.
    EXPECT_EQ(std::pair(second.closes, second.aborts), std::pair(1, 1));
}

} // namespace
