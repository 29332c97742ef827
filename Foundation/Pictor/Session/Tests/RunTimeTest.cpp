/*
 * Runs the runtime, its tile heap, locks and small-block allocator with real files, memory and
 * threads, and checks their answers at the limits. Each test builds its own objects, so nothing
 * passes from one to the next but what lies in the temporary folder. File tests go through
 * tickets: a transfer hands one out, errorOf reads its outcome and gives it back.
 */
#include "Pictor/Session/StringBuffer.h"
#include "Pictor/Session/WindowsRunTime.h"
#include "Platform/Files/Paths.h"
#include "Testing/FullDisk.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>
#include <unistd.h>

using namespace Pictor;

namespace {

FileSpecifier temporaryFile(const char16_t* name) {
    return FileSpecifier(StringBuffer(std::u16string(GetTempPathW().GetString()) + name));
}

// Reads the error before the release, which sets the ticket back to idle. Also checks that wait()
// succeeds exactly when the error is none.
FileIOTicket::Error errorOf(WindowsRunTime& runTime, FileIOTicket* ticket) {
    const bool isComplete = ticket->wait();
    const FileIOTicket::Error error = ticket->error();
    runTime.releaseTicket(ticket);
    EXPECT_EQ(isComplete, error == FileIOTicket::none);
    return error;
}

} // namespace

TEST(RunTime, ReportsBytesThatDidNotMove) {
    WindowsRunTime runTime;
    const FileId file = runTime.createTemporaryFile(temporaryFile(u"pages"));
    char bytes[1000] = "pixels", back[1000] = {};
    // Starts behind a gap of 5000 bytes and makes the file end at 6000.
    EXPECT_EQ(errorOf(runTime, runTime.writeAsync(bytes, sizeof bytes, 5000, file)), FileIOTicket::none);
    EXPECT_EQ(errorOf(runTime, runTime.readAsync(back, sizeof back, 5000, file)), FileIOTicket::none);
    EXPECT_STREQ(back, "pixels");
    // Moves the 999 bytes from 5001 to 6000, then finds no more: a partly filled read counts as
    // endOfFile.
    EXPECT_EQ(errorOf(runTime, runTime.readAsync(back, sizeof back, 5001, file)), FileIOTicket::endOfFile);

    const FullDisk disk(6000);
    // Would end at 6500, past the 6000 given to FullDisk.
    EXPECT_EQ(errorOf(runTime, runTime.writeAsync(bytes, sizeof bytes, 5500, file)), FileIOTicket::diskFull);

    runTime.closeFile(file);
    // The closed id has no descriptor, so no transfer is tried and the error stays idle.
    EXPECT_EQ(errorOf(runTime, runTime.writeAsync(bytes, sizeof bytes, 0, file)), FileIOTicket::idle);
}

TEST(RunTime, TemporaryFilesHaveNoNameAndFollowNoLink) {
    WindowsRunTime runTime;
    const FileSpecifier victim = temporaryFile(u"victim"), pages = temporaryFile(u"pages");
    const auto native = [](const FileSpecifier& file) {
        return platform::toNative(file.path().wide().c_str());
    };
    runTime.closeFile(runTime.createFile(victim));
    // The name now leads to the victim. A create that followed it would make the victim 100 bytes
    // long below.
    ASSERT_EQ(symlink(native(victim).c_str(), native(pages).c_str()), 0);
    const FileId file = runTime.createTemporaryFile(pages);
    EXPECT_EQ(runTime.setFileSize(file, 100), 100);
    EXPECT_NE(access(native(pages).c_str(), F_OK), 0);
    const FileId untouched = runTime.openFileForRead(victim);
    EXPECT_NE(untouched, noFile);
    char byte;
    // The victim is still empty: with 100 bytes in it, reading one would succeed.
    EXPECT_EQ(errorOf(runTime, runTime.readAsync(&byte, 1, 0, untouched)), FileIOTicket::endOfFile);
    EXPECT_EQ(runTime.createFile(victim), noFile); // it exists
}

TEST(TileHeap, GoesOverItsBudgetOnlyWhileLittleIsInUse) {
    // With a budget of 100, up to 33 units may be in use for a request to go over, and then by 50
    // at most. 30 + 110 is over by 40 and passes, 30 + 121 is over by 51, and 40 in use is too
    // much. An empty heap asked for 250, more than twice its budget, raises the budget to 252.
    const struct {
        std::uint32_t inUse, wanted;
        bool isGranted;
    } cases[] = {{30, 110, true}, {30, 121, false}, {40, 61, false}, {0, 250, true}};
    for (const auto& [inUse, wanted, isGranted] : cases) {
        WinHeap heap(16, 100, 0);
        if (inUse) heap.allocateUnchecked(inUse);
        EXPECT_EQ(heap.allocate(wanted) != nullptr, isGranted) << inUse << " + " << wanted;
        EXPECT_EQ(heap.budgetUnits(), wanted == 250 ? 252 : 100);
    }
}

TEST(TileHeap, TakesBackWhatItGave) {
    WinHeap heap(16, 100, 0);
    // If blocks did not come back, the second round would fail already, as 60 + 60 is over the
    // budget. 600 rounds also pass the limit of 512 blocks.
    for (int round = 0; round < 600; ++round) {
        void* block = heap.allocate(60);
        ASSERT_TRUE(block) << round;
        heap.free(block);
        EXPECT_FALSE(block);
        // The pointer is null by now, so this finds no block and must not lower the count again.
        heap.free(block);
    }
    EXPECT_EQ(heap.remainingUnits(), 100);
}

TEST(RunTime, CapsFreeSpaceByTheLargestFile) {
    const std::int64_t tenGB = 10'000'000'000;
    EXPECT_EQ(largestFileOn(u"FAT32", tenGB), 4294967294);
    EXPECT_EQ(largestFileOn(u"FAT", tenGB), 2147483646);
    EXPECT_EQ(largestFileOn(u"NTFS", tenGB), tenGB);
    EXPECT_EQ(largestFileOn(u"FAT32", 500), 500);
}

TEST(Locks, ReadersShareAndWritersExclude) {
    WinReadWriteLock lock;
    // Not atomic: the write lock alone keeps the 2000 increments of each of the 4 writers from
    // getting lost.
    int plain = 0;
    std::atomic<int> writing = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&, isWriter = i % 2 == 0] {
            for (int round = 0; round < 2000; ++round) {
                if (isWriter) {
                    lock.lockWrite();
                    EXPECT_EQ(++writing, 1);
                    ++plain;
                    --writing;
                    lock.unlockWrite();
                } else {
                    lock.lockRead();
                    lock.lockRead(); // once more, whether or not a writer waits
                    EXPECT_EQ(writing, 0);
                    lock.unlockRead();
                    lock.unlockRead();
                }
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(plain, 8000);
}

TEST(Allocators, PackSmallBlocksIntoChunks) {
    DefaultFixedSmallBlockAllocator allocator(40);
    std::vector<void*> blocks;
    // 409 blocks fill the first chunk and the last one opens a second, which goes away once that
    // block is freed.
    for (int i = 0; i < 410; ++i) blocks.push_back(allocator.allocateBlock());
    EXPECT_EQ(allocator.chunkCount(), 2u);
    allocator.free(blocks[409]);
    EXPECT_EQ(allocator.chunkCount(), 1u);
    void* const seventh = blocks[7];
    allocator.free(blocks[7]);
    allocator.free(blocks[7]); // changes nothing
    // The freed place is the one hole in a full chunk. Had the second free listed it twice, the
    // next block would land there too and no second chunk would appear.
    EXPECT_EQ(allocator.allocateBlock(), seventh);
    allocator.allocateBlock();
    EXPECT_EQ(allocator.chunkCount(), 2u);
}
