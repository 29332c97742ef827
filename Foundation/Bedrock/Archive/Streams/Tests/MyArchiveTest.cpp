/*
 * Checks that MyArchive stores and loads the same bytes over files that behave differently,
 * whatever the mix of scalars, runs and lines. An archive is bound to one file and one direction,
 * and between them sits a buffer that can be deferred until TurnOnBuffer. The tests therefore
 * compare the position of the file with what the archive has handed out, and look at what becomes
 * of the buffer at a Close, a Flush or in the destructor.
 */
#include "Bedrock/Archive/Streams/MyArchive.h"

#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Platform/Files/CMemFile.h"
#include "Testing/MemoryBytes.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

using namespace std::string_literals;

namespace {

// The width of these types depends on the platform, so storing them would make the file format
// depend on it too.
static_assert(!ArchiveScalar<std::size_t> && !ArchiveScalar<wchar_t>);

// Copies `bytes` in a random mix of scalars and runs, to the archive or from it.
void transferInPieces(MyArchive& archive, std::string& bytes) {
    // The seed is 0 for storing and 1 for loading, so the pieces read do not line up with the
    // pieces written.
    std::mt19937 random(archive.IsLoading());
    for (std::size_t done = 0; done < bytes.size();) {
        auto size = unsigned(std::min<std::size_t>(random() % 4 ? 8 : random() % 700, bytes.size() - done));
        // Looking ahead now and then must not disturb the reads that follow. The amount is capped
        // at what is left, so the answer has to be yes.
        if (archive.IsLoading() && random() % 50 == 0) {
            ASSERT_TRUE(archive.canDeliver(std::min<std::size_t>(random() % 2000, bytes.size() - done)));
        }
        UInt64 scalar;
        if (size == 8 && archive.IsLoading()) {
            archive >> scalar;
            std::memcpy(&bytes[done], &scalar, 8);
        } else if (size == 8) {
            std::memcpy(&scalar, &bytes[done], 8);
            archive << scalar;
        } else if (archive.IsLoading()) {
            ASSERT_EQ(archive.Read(&bytes[done], size), size);
        } else {
            archive.Write(&bytes[done], size);
        }
        done += size;
        if (archive.IsStoring()) {
            // The adjusted position includes the bytes that are still in the buffer.
            ASSERT_EQ(archive.getAdjustedFilePosition(), done);
        }
        // This is called for every piece of the second half, so turning on a buffer that is
        // already on must change nothing.
        if (done > bytes.size() / 2) archive.TurnOnBuffer();
    }
}

struct BlockingFile : TestFile {
    UINT GetBufferPtr(UINT, UINT, void**, void**) override { return bufferBlocking; }
};

TEST(MyArchive, StoresScalarsAsTheirLittleEndianBytes) {
    TestFile file;
    // The archive is a temporary, so its destructor writes out the buffer at the end of this
    // statement.
    MyArchive(&file, MyArchive::store)
        << true << 'a' << short(-2) << u'b' << 0x01020304 << 1.0f << -2.0 << Int64(5);
    // The literal is split after \xFF because the b would otherwise be read as another hex digit.
    EXPECT_EQ(file.bytes, "\1a\xFE\xFF"
                          "b\0\4\3\2\1\0\0\x80\x3F\0\0\0\0\0\0\0\xC0\5\0\0\0\0\0\0\0"s);

    TestFile seven("\7");
    bool flag = false;
    MyArchive(&seven, MyArchive::load) >> flag;
    // Looks at the stored byte itself: a loaded 7 has to become a proper true, which a plain test
    // of the flag would not show.
    EXPECT_EQ(std::bit_cast<BYTE>(flag), 1);
}

TEST(MyArchive, DeliversTheSameBytesOverEveryKindOfFile) {
    TestFile plain, trickling;
    trickling.largestRead = 3;
    BlockingFile blocking;
    CMemFile direct;
    for (CFile* file : std::initializer_list<CFile*>{&plain, &trickling, &blocking, &direct}) {
        std::string stored = randomBytes(50000);
        MyArchive storing(file, MyArchive::store, 100);
        transferInPieces(storing, stored);
        storing.Close();
        for (const bool deferBuffer : {false, true}) {
            file->SeekToBegin();
            MyArchive loading(file, MyArchive::load, 200, deferBuffer);
            // Three bytes are left over on purpose: canDeliver must grant 3 and refuse 4, and the
            // huge request must not wrap around to a small one.
            std::string loaded(stored.size() - 3, 0);
            transferInPieces(loading, loaded);
            EXPECT_TRUE(stored.starts_with(loaded));
            EXPECT_TRUE(loading.canDeliver(3));
            EXPECT_FALSE(loading.canDeliver(4));
            EXPECT_FALSE(loading.canDeliver(~0ull));
            int tooWide;
            EXPECT_EQ(thrownCause<CArchiveException>([&] { loading >> tooWide; }),
                      CArchiveException::endOfFile);
            // The failed int used up none of the three bytes, except with a deferred buffer
            // directly over the memory file.
            EXPECT_EQ(loading.Read(loaded.data(), 1000), deferBuffer && file == &direct ? 0u : 3u);
        }
    }
}

TEST(MyArchive, ReadsFarAheadAgainAndAgain) {
    TestFile file(randomBytes(5'000'000));
    MyArchive archive(&file, MyArchive::load);
    std::string loaded(file.bytes.size(), 0);
    // The second half has to be fetched ahead after the first has been used up, so the buffer must
    // serve a large request twice.
    for (std::size_t done = 0; done < loaded.size(); done += 2'500'000) {
        EXPECT_TRUE(archive.canDeliver(2'500'000));
        EXPECT_EQ(archive.Read(&loaded[done], 2'500'000), 2'500'000u);
    }
    EXPECT_TRUE(loaded == file.bytes);
}

TEST(MyArchive, ADeferredBufferReadsNothingAheadUntilItIsTurnedOn) {
    TestFile file(randomBytes(1000));
    MyArchive archive(&file, MyArchive::load, 256, /*deferBuffer=*/true);
    int value;
    archive >> value;
    EXPECT_EQ(file.position, 4u);
    archive.TurnOnBuffer();
    archive >> value;
    // Until now just the 4 bytes of the int were taken. With the buffer on, the next read fetches
    // a full 256, which makes 260.
    EXPECT_EQ(file.position, 260u);

    const ReportRecorder reports;
    // Flushing while loading drops the 252 bytes not yet handed out. The file does not step back
    // for them, and a warning tells of it.
    archive.Flush();
    EXPECT_TRUE(archive.IsBufferEmpty());
    EXPECT_EQ(file.position, 260u);
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(MyArchive, ReadsLinesOfAnyLength) {
    for (const std::size_t length : {1, 127, 128, 129, 256, 300}) {
        const std::u16string text(length, u'x');
        TestFile file(utf16Bytes(text + u"\r\n\n" + text));
        MyArchive archive(&file, MyArchive::load);
        CString line;
        for (const TCHAR* expected : {text.c_str(), u"", text.c_str()}) {
            EXPECT_TRUE(archive.ReadString(line)) << length;
            EXPECT_EQ(line, expected);
        }
        EXPECT_FALSE(archive.ReadString(line));
    }
}

TEST(MyArchive, KeepsTheLineEndForANegativeLimit) {
    TestFile file(utf16Bytes(u"ab\r\ncd\r\nefg"));
    MyArchive archive(&file, MyArchive::load);
    TCHAR line[10];
    // The negative limit keeps the line end as a single "\n". A limit of 2 later cuts "efg", and
    // the rest comes with the next call.
    EXPECT_EQ(CString(archive.ReadString(line, -9)), u"ab\n");
    EXPECT_EQ(CString(archive.ReadString(line, 9)), u"cd");
    EXPECT_EQ(CString(archive.ReadString(line, 2)), u"ef");
    EXPECT_EQ(CString(archive.ReadString(line, 9)), u"g");
    EXPECT_EQ(archive.ReadString(line, 9), nullptr);
}

TEST(MyArchive, TheDestructorNeitherThrowsNorRepeatsAFailedWrite) {
    const ReportRecorder reports;
    TestFile file;
    file.fullAt = 2;
    file.isFullOnlyOnce = true;
    EXPECT_EQ(thrownCause<CFileException>([&] { (MyArchive(&file, MyArchive::store) << 1).Close(); }),
              CFileException::diskFull);
    // The file would accept a second attempt, so more than 2 bytes would mean that the destructor
    // had written again after the failed Close.
    EXPECT_EQ(file.bytes.size(), 2u);

    file.fullAt = 2;
    // Without a Close the destructor meets the full disk itself and can only warn.
    MyArchive(&file, MyArchive::store) << 1;
    EXPECT_EQ(reports.warnings.size(), 1u);
}

} // namespace
