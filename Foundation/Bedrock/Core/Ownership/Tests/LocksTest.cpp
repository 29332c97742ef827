/*
 * Exercises both locks with real threads. The first test shows that one `Lock` enters its block
 * once however often it is asked, the others that a read lock may be released by another thread
 * and that writers exclude each other.
 */
#include "Bedrock/Core/Ownership/CriticalBlock.h"
#include "Bedrock/Core/Ownership/ReadersWriterLock.h"

#include <gtest/gtest.h>

#include <future>
#include <thread>

namespace {

constinit CriticalBlock g_block;

TEST(CriticalBlock, IsEnteredOnceThroughEachLock) {
    CriticalBlock::Lock first(g_block), second(g_block);
    EXPECT_TRUE(first.enter(CriticalBlock::Wait));
    EXPECT_TRUE(first.enter(CriticalBlock::Wait));
    EXPECT_TRUE(second.enter(CriticalBlock::Try)) << "the same thread";
    // The block lets its own thread in again, so only a new thread can tell whether it is still
    // held.
    const auto canEnterElsewhere = [] {
        return std::async(std::launch::async,
                          [] { return CriticalBlock::Lock(g_block).enter(CriticalBlock::Try); })
            .get();
    };
    first.leave();
    EXPECT_FALSE(canEnterElsewhere());
    second.leave();
    EXPECT_TRUE(canEnterElsewhere());
}

TEST(ReadersWriterLock, LetsAWriterInWhenTheLastReaderHasGoneOnAnyThread) {
    ReadersWriterLock lock;
    std::atomic<int> value = 0;
    lock.lockForRead();
    std::thread writer([&] {
        lock.lockForWrite();
        value = 1;
        lock.unlockForWrite();
    });
    lock.lockForRead();
    lock.unlockForRead();
    // The first read lock is still held, so the writer cannot have assigned yet, whether or not
    // its thread has started.
    EXPECT_EQ(value, 0);
    std::thread([&] { lock.unlockForRead(); }).join();
    writer.join();
    lock.lockForRead();
    EXPECT_EQ(value, 1);
    lock.unlockForRead();
}

TEST(ReadersWriterLock, KeepsWritersApart) {
    ReadersWriterLock lock;
    int value = 0; // guarded by nothing else
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&] {
            for (int round = 0; round < 500; ++round) {
                lock.lockForWrite();
                ++value;
                lock.unlockForWrite();
                lock.lockForRead();
                // This thread alone has added round + 1 by now, so a smaller value would mean a
                // lost increment.
                EXPECT_GT(value, round);
                lock.unlockForRead();
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(value, 8 * 500);
}

} // namespace
