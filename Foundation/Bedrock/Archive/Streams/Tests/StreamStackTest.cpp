// The whole stack, as a model is saved through it: MyArchive over CompressFile over CRCFile.
#include "Bedrock/Archive/Streams/ASyncFile.h"
#include "Bedrock/Archive/Streams/CompressFile.h"
#include "Bedrock/Archive/Streams/CRCBlock.h"
#include "Bedrock/Archive/Streams/CRCFile.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <gtest/gtest.h>
#include <optional>

namespace {

struct Stack {
    bool isChecksummed = false;
    bool isOnWorker = false;
};

class StreamStack : public testing::TestWithParam<Stack> {
protected:
    void SetUp() override {
        ManageThreadPool::singleton().onApplicationOpen();
        DebugModes::DebugModeManager::getInstance().setMode(u"CompressAsynchronously", GetParam().isOnWorker);
    }

    // If anything throws, the three layers are destroyed from the top down without a Close, and
    // that has to end in an abort of the file.
    void save(CFile& file, const std::string& data, bool isCancelled = false) const {
        CRCFile checked(&file);
        checked.startCheckingCRC(GetParam().isChecksummed);
        CompressFile compressed(&checked);
        compressed.OpenCompressStreamWrite();
        MyArchive archive(&compressed, MyArchive::store);
        archive.Write(data.data(), UINT(data.size()));
        // Thrown after the data was handed over but before any Close, as when a user cancels near
        // the end.
        if (isCancelled) AfxThrowArchiveException(CArchiveException::genericException);
        // The archive must close first, since its buffer still has to pass through the compression
        // before that writes its trailer.
        archive.Close();
        compressed.Close();
    }

    // Returns whether a reader that stops after `data`, as the load of a model does, finds all of it.
    bool delivers(const std::string& bytes, const std::string& data) const {
        const ReportRecorder reports;
        TestFile file(bytes);
        std::string read(data.size(), 0);
        UINT count = 0;
        // An exception leaves count at 0 or at what the read returned before, so a stream that
        // breaks off counts as not delivered.
        ignoreFailure([&] {
            CRCFile checked(&file);
            checked.startCheckingCRC(GetParam().isChecksummed);
            CompressFile compressed(&checked);
            compressed.OpenCompressStreamRead();
            count = compressed.Read(read.data(), UINT(read.size()));
        });
        return count == data.size();
    }

    // Returns nothing if the stack throws or finds fault with the trailer.
    std::optional<std::string> load(const std::string& bytes) const {
        const ReportRecorder reports;
        TestFile file(bytes);
        std::string data;
        const bool succeeded = ignoreFailure([&] {
            CRCFile checked(&file);
            checked.startCheckingCRC(GetParam().isChecksummed);
            CompressFile compressed(&checked);
            // With this confidence a wrong checksum becomes a warning instead of a mere comment in
            // the journal, so load can notice it.
            compressed.setCRC32Confidence(ReliableCRC32);
            compressed.OpenCompressStreamRead();
            data = readAll(compressed);
        });
        // Trouble with the trailer does not throw. It shows only in a warning of the form "Problem
        // closing ...", recorded by the time the layers in the lambda are gone.
        const auto isOfClose = [](const AString& warning) {
            return wcsstr(warning, u" closing ") != nullptr;
        };
        if (!succeeded || std::ranges::any_of(reports.warnings, isOfClose)) return std::nullopt;
        return data;
    }
};

INSTANTIATE_TEST_SUITE_P(, StreamStack,
                         testing::Values(Stack{}, Stack{true, false}, Stack{false, true}, Stack{true, true}),
                         [](const auto& test) {
                             return std::string(test.param.isChecksummed ? "Checksummed" : "Plain") +
                                    (test.param.isOnWorker ? "OnWorker" : "");
                         });

TEST_P(StreamStack, AFullDiskAtAnyByteThrowsAndLeavesNoCompleteStream) {
    // The short stream is broken off at every byte, the long one only at about every 30000th to
    // save time.
    for (const auto& [size, step] : {std::pair(400, 1), {300000, 29989}}) {
        const std::string data = randomBytes(size);
        TestFile whole;
        save(whole, data);
        // Makes sure that the unbroken stream loads, as otherwise the failures expected below
        // would prove nothing.
        ASSERT_TRUE(load(whole.bytes) == data);
        for (std::size_t fullAt = 0; fullAt < whole.bytes.size(); fullAt += step) {
            TestFile file;
            file.fullAt = fullAt;
            file.isFullOnlyOnce = true; // so that a second attempt would leave a hole unnoticed
            ASSERT_EQ(thrownCause<CFileException>([&] { save(file, data); }), CFileException::diskFull)
                << fullAt;
            ASSERT_LE(file.bytes.size(), fullAt);
            // The file must be aborted once and never closed, because a close would pass it off as
            // finished.
            ASSERT_EQ(std::pair(file.closes, file.aborts), std::pair(0, 1)) << fullAt;
            ASSERT_FALSE(delivers(file.bytes, data)) << fullAt;
        }
    }
}

TEST_P(StreamStack, AFullDiskBehindTheDataLeavesNoCompleteStreamAtTheEndOfABlockEither) {
    // The sizes approach the capacity of a CRC block in steps of 3. With the bytes that the
    // compression adds, the stream ends shortly before, at or after the end of a block.
    for (UINT size = CRCBlock::FullCapacity - 60; size < CRCBlock::FullCapacity; size += 3) {
        const std::string data = randomBytes(size);
        TestFile whole;
        save(whole, data);
        ASSERT_TRUE(delivers(whole.bytes, data));
        // Only the last 1, 10 or 30 bytes are missing, so the data itself may already be complete.
        // A reader that stops after the data never sees the missing trailer, so the failed save
        // must leave too little for it.
        for (const std::size_t fullAt :
             {whole.bytes.size() - 1, whole.bytes.size() - 10, whole.bytes.size() - 30}) {
            TestFile file;
            file.fullAt = fullAt;
            ASSERT_EQ(thrownCause<CFileException>([&] { save(file, data); }), CFileException::diskFull);
            ASSERT_FALSE(delivers(file.bytes, data)) << size << " " << fullAt;
        }
    }
}

TEST_P(StreamStack, AFailureCutsOffNothingThatTheFileHeldBefore) {
    const std::string earlier = randomBytes(70000, /*seed=*/2);
    const std::string data = randomBytes(400);
    TestFile whole;
    save(whole, data);

    TestFile appended(earlier);
    appended.SeekToEnd();
    // Room for all but the last byte of the new stream. Whatever is taken back after the failure
    // must end where this stream began, at 70000.
    appended.fullAt = earlier.size() + whole.bytes.size() - 1;
    EXPECT_EQ(thrownCause<CFileException>([&] { save(appended, data); }), CFileException::diskFull);
    EXPECT_TRUE(appended.bytes.starts_with(earlier));
    EXPECT_FALSE(delivers(appended.bytes.substr(earlier.size()), data));

    TestFile overwritten(earlier);
    // Here the stream starts at 0 inside older content and fails after 20 bytes. Cutting the file
    // there would lose the 69980 bytes behind.
    overwritten.fullAt = 20;
    EXPECT_EQ(thrownCause<CFileException>([&] { save(overwritten, data); }), CFileException::diskFull);
    EXPECT_TRUE(overwritten.bytes.ends_with(earlier.substr(20)));
}

TEST(StreamStackOnAPipe, WritesWithoutKnowingThePosition) {
    struct Pipe : TestFile {
        // Throws like a pipe, which has no position, so a layer that asked for one would fail the
        // write.
        UInt64 GetPosition() const override { AfxThrowFileException(CFileException::badSeek); }
    };
    const std::string data = randomBytes(100000);
    Pipe checkedPipe, compressedPipe;
    CRCFile checked(&checkedPipe);
    checked.startCheckingCRC(true);
    writeAll(checked, data);
    checked.Close();
    CompressFile compressed(&compressedPipe);
    compressed.OpenCompressStreamWrite();
    writeAll(compressed, data);
    compressed.Close();
    // Random bytes do not shrink, so with the bytes each layer adds, the output must be longer
    // than the data.
    EXPECT_GT(checkedPipe.bytes.size(), data.size());
    EXPECT_GT(compressedPipe.bytes.size(), data.size());
}

TEST(StreamStackOnAnASyncFile, DoesNotAskForThePosition) {
    ManageThreadPool::singleton().onApplicationOpen();
    const ReportRecorder reports;
    TestFile files[2];
    ASyncFile belowChecked(&files[0], /*writing=*/true, u"checked");
    CRCFile checked(&belowChecked);
    checked.startCheckingCRC(true);
    writeAll(checked, "data");
    checked.Close();
    ASyncFile belowCompressed(&files[1], /*writing=*/true, u"compressed");
    CompressFile compressed(&belowCompressed);
    compressed.OpenCompressStreamWrite();
    writeAll(compressed, "data");
    compressed.Close();
    // The whole vector is compared so that a failure prints the warnings. Both streams are closed
    // by then, so their background work is covered as well.
    EXPECT_EQ(reports.warnings, std::vector<AString>());
}

TEST_P(StreamStack, ARealFileThatCannotGrowFailsTheSave) {
    CFile file(inTestFolder(u"model"), CFile::modeCreate | CFile::modeWrite);
    const FullDisk disk(70000);
    // The limit of 70000 lies below the 100000 random bytes. The cause is left open, since a real
    // file reports what the system tells it.
    EXPECT_NE(thrownCause<CFileException>([&] { save(file, randomBytes(100000)); }), NothingThrown);
}

TEST_P(StreamStack, ACancelledSaveLeavesNoCompleteStream) {
    TestFile file;
    EXPECT_NE(thrownCause<CArchiveException>([&] { save(file, randomBytes(100000), /*isCancelled=*/true); }),
              NothingThrown);
    // Tests whether the optional holds a value: the load must fail or find fault with the end of
    // the stream.
    EXPECT_FALSE(load(file.bytes));
}

TEST_P(StreamStack, ACloseAfterAFailedWriteFailsToo) {
    TestFile file;
    file.fullAt = 1000;
    // The file accepts writes again after the first failure, so nothing but the memory of that
    // failure can keep Close from adding a trailer behind a gap.
    file.isFullOnlyOnce = true;
    CRCFile checked(&file);
    checked.startCheckingCRC(GetParam().isChecksummed);
    CompressFile compressed(&checked);
    compressed.OpenCompressStreamWrite();
    EXPECT_EQ(thrownCause<CFileException>([&] { writeAll(compressed, randomBytes(500000)); }),
              CFileException::diskFull);
    EXPECT_EQ(thrownCause<CFileException>([&] { compressed.Close(); }), CFileException::genericException);
    EXPECT_LE(file.bytes.size(), 1000u);
}

TEST_P(StreamStack, AChangedByteIsRepairedOrNoticed) {
    // The random half gives literals and the repeated letter gives matches, so damage reaches both
    // kinds of compressed content.
    const std::string data = randomBytes(300) + std::string(300, 'a');
    TestFile file;
    save(file, data);
    for (std::size_t i = 0; i < file.bytes.size(); ++i) {
        std::string damaged = file.bytes;
        // The mask runs from 1 to 255 and is never 0, so the byte really changes, by a different
        // pattern from one position to the next.
        damaged[i] ^= char(1 + i % 255);
        const std::optional<std::string> loaded = load(damaged);
        // Whatever loads must equal the data. Loading nothing is accepted only without checksums,
        // so the checksummed stack has to repair each single changed byte.
        EXPECT_TRUE(loaded ? loaded == data : !GetParam().isChecksummed) << i;
    }
}

} // namespace
