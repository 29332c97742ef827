/*
 * Tests ASyncFile as writer and reader over a TestFile, with a pool that takes tasks and with one
 * that does not. The expected results are the same both times, so callers need not know where the
 * work runs. The tests cover the order of the bytes, the point at which a failure reaches the
 * caller, and whether the file ends up closed, aborted or untouched.
 */
#include "Bedrock/Archive/Streams/ASyncFile.h"

#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <functional>

namespace {

// The parameter says whether the pool takes tasks.
class ASyncFileTest : public testing::TestWithParam<bool> {
    void SetUp() override {
        if (GetParam()) ManageThreadPool::singleton().onApplicationOpen();
    }
    const ReportRecorder m_reports;
};
INSTANTIATE_TEST_SUITE_P(OnWorker, ASyncFileTest, testing::Bool());

// Lets a test decide through a function how the opening ends: with a success code, a failure code
// or an exception.
struct Opener : FileOpener {
    explicit Opener(std::function<HRESULT()> onOpen) : onOpen(std::move(onOpen)) {
        file.SetFilePath(u"C:\\a\\b.c");
    }
    HRESULT open() override { return onOpen(); }
    CFile* getFile() override { return &file; }
    std::function<HRESULT()> onOpen;
    TestFile file{"content"};
};

TEST_P(ASyncFileTest, MovesBytesInOddPieces) {
    const std::string data = randomBytes(400000);
    TestFile file;
    ASyncFile writer(&file, /*writing=*/true, u"name");
    for (std::size_t done = 0; done < data.size(); done += 33333) {
        writeAll(writer, data.substr(done, 33333));
        // Flushes once, after the fourth piece: 4 * 33333 = 133332 bytes must then have reached
        // the file.
        if (done != 99999) continue;
        writer.Flush();
        EXPECT_EQ(file.bytes.size(), 133332u);
    }
    writer.Close();
    EXPECT_TRUE(file.bytes == data);
    // The one flush is the explicit one above, so `Close` closes the file without flushing it.
    EXPECT_EQ(std::tuple(file.flushes, file.closes, file.aborts), std::tuple(1, 1, 0));

    file.position = 0;
    ASyncFile reader(&file, /*writing=*/false, u"name");
    EXPECT_EQ(reader.GetLength(), data.size());
    EXPECT_TRUE(readAll(reader, 7001) == data);
    EXPECT_EQ(reader.GetPosition(), data.size());
}

// The failure may surface in the first write, the second or `Close`, depending on the size and on
// the pool. The test therefore gathers the causes of all three calls and requires exactly one.
TEST_P(ASyncFileTest, AFailedWriteIsThrownOnceAndTheFileIsAborted) {
    for (const std::size_t size : {10, 65536, 500000}) {
        TestFile file;
        file.fullAt = 5;
        file.isFullOnlyOnce = true;
        ASyncFile writer(&file, /*writing=*/true, u"name");
        std::vector<int> causes;
        for (int i = 0; i < 2; ++i)
            causes.push_back(thrownCause<CFileException>([&] { writeAll(writer, randomBytes(size)); }));
        causes.push_back(thrownCause<CFileException>([&] { writer.Close(); }));
        std::erase(causes, NothingThrown);
        EXPECT_EQ(causes, std::vector<int>{CFileException::diskFull});
        // The file would take bytes again after its one failure, so a size of 5 shows that nothing
        // was written behind the gap.
        EXPECT_EQ(file.bytes.size(), 5u);
        EXPECT_EQ(std::pair(file.closes, file.aborts), std::pair(0, 1));
    }
}

TEST_P(ASyncFileTest, DetachingLeavesTheFileOpenWhileTheDestructorAbortsIt) {
    TestFile file(randomBytes(500000));
    // The temporary is destroyed at the end of this statement, without closing or aborting the
    // detached file.
    ASyncFile(&file, /*writing=*/false, u"name").detachFile();
    EXPECT_EQ(file.closes + file.aborts, 0);
    {
        ASyncFile writer(&file, /*writing=*/true, u"name");
        file.SetLength(0);
        writeAll(writer, "ab");
        writer.suspendIO();
        writeAll(writer, "cd");
        // No flush or close came before this, so after `suspendIO` a write reaches the file by
        // itself.
        EXPECT_EQ(file.bytes, "abcd");
    }
    // The writer was destroyed without `Close`, which counts as abandoning the file even though
    // its bytes had arrived.
    EXPECT_EQ(std::pair(file.closes, file.aborts), std::pair(0, 1));
}

TEST_P(ASyncFileTest, OpensItsFileThroughAnOpener) {
    ASyncFile reader(new Opener([] { return S_OK; }), /*writing=*/false);
    EXPECT_EQ(reader.GetFileName(), u"b.c");
    EXPECT_EQ(readAll(reader), "content");
}

TEST_P(ASyncFileTest, AFailedOpenIsThrownAtTheCaller) {
    // A failure code and a foreign exception both become the generic cause, while a CFileException
    // keeps its own.
    const std::pair<std::function<HRESULT()>, int> cases[] = {
        {[] { return E_FAIL; }, CFileException::genericException},
        {[]() -> HRESULT { throw 1; }, CFileException::genericException},
        {[]() -> HRESULT { AfxThrowFileException(CFileException::accessDenied); },
         CFileException::accessDenied}};
    for (const auto& [open, cause] : cases) {
        ASyncFile reader(new Opener(open), /*writing=*/false);
        // The constructor does not throw; the first read does. The next read just finds no data,
        // but `verifyFileIsOpened` still reports the failure.
        EXPECT_EQ(thrownCause<CFileException>([&] { readAll(reader); }), cause);
        EXPECT_EQ(readAll(reader), "");
        EXPECT_EQ(thrownCause<CFileException>([&] { reader.verifyFileIsOpened(); }),
                  CFileException::genericException);
        ASyncFile writer(new Opener(open), /*writing=*/true);
        EXPECT_EQ(thrownCause<CFileException>([&] { writer.Flush(); }), cause);
    }
}

} // namespace
