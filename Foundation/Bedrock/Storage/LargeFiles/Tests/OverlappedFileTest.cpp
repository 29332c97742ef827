/*
 * Checks a file whose writes may complete after the call returns. One test compares the content
 * after pieces of awkward sizes, with and without unbuffered mode; the other follows a failed
 * write through later calls and a reopening.
 */
#include "Bedrock/Storage/LargeFiles/OverlappedFile.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <gtest/gtest.h>

namespace {

constexpr UINT create = CFile::modeCreate | CFile::modeWrite;

TEST(OverlappedFile, WritesOddPiecesAcrossFlushes) {
    std::string content(200'001, 0);
    // As 251 is prime, the pattern does not line up with blocks whose size is a power of two, and
    // a misplaced block shows.
    for (std::size_t i = 0; i < content.size(); ++i) content[i] = char(i % 251);
    const CString path = inTestFolder(u"large");
    for (const bool isUnbuffered : {false, true}) {
        DebugModes::DebugModeManager::getInstance().setMode("UnbufferedIOInOverlappedFile", isUnbuffered);
        {
            OverlappedFile file;
            ASSERT_TRUE(file.Open(path, create));
            file.Write(content.data(), 5000);
            file.Flush();
            // Nothing is pending here, so this call must leave the 5000 bytes as they are.
            file.Flush();
            EXPECT_TRUE(contentOf(path) == content.substr(0, 5000));
            // The remaining 195,001 bytes go out as 24 pieces of 7919 and one of 4945.
            for (std::size_t done = 5000; done < content.size(); done += 7919) {
                EXPECT_EQ(file.GetPosition(), done);
                file.Write(&content[done], UINT(std::min<std::size_t>(7919, content.size() - done)));
            }
        }
        EXPECT_TRUE(contentOf(path) == content) << isUnbuffered;
    }
}

TEST(OverlappedFile, AFailedWriteIsReportedLaterAndStays) {
    const ReportRecorder reports;
    const CString path = inTestFolder(u"large");
    const std::string block(65536, 'x');
    OverlappedFile file;
    ASSERT_TRUE(file.Open(path, create));
    {
        const FullDisk disk(1000);
        file.Write(block.data(), UINT(block.size()));
    }
    // The disk has room again by now, but the stored failure must still come out, here and in the
    // next two calls.
    EXPECT_EQ(thrownCause<CFileException>([&] { file.Flush(); }), CFileException::diskFull);
    EXPECT_EQ(thrownCause<CFileException>([&] { file.Write("y", 1); }), CFileException::diskFull);
    EXPECT_EQ(thrownCause<CFileException>([&] { file.Close(); }), CFileException::diskFull);
    EXPECT_TRUE(FileUtil::fileIsWritable(path));

    // The same object must start afresh, without the old failure.
    ASSERT_TRUE(file.Open(path, create));
    file.Write("again", 5);
    file.Close();
    EXPECT_EQ(contentOf(path), "again");
}

} // namespace
