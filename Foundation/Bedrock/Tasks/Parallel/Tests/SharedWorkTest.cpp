/*
 * Checks the helpers with which threads share work: an iterator task that splits a sequence, a
 * scoped lock and a vector of lockable indices. Walk goes from 0 to 10 and notes the positions it
 * was given. The threaded tests join their threads before they read the results, which are plain
 * variables without a lock of their own.
 */
#include "Bedrock/Tasks/Parallel/EventVector.h"
#include "Bedrock/Tasks/Parallel/SpinScope.h"
#include "Bedrock/Tasks/Parallel/ThreadedIteratorTask.h"
#include "Platform/Threads/Threads.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

using testing::ElementsAre;

class Walk final : public ThreadedIteratorTask {
public:
    explicit Walk(int failAt = -1) : m_failAt(failAt) {}
    std::vector<int> done;

private:
    void doTask() override {
        // Throws before the position is noted, so done holds finished tasks only. The default of
        // -1 is never reached, as m_at starts at 0.
        if (m_at == m_failAt) throw 1;
        done.push_back(m_at);
    }
    bool isDone() override { return m_at == 10; }
    void increment() override { ++m_at; }

    int m_at = 0;
    int m_failAt;
};

TEST(ThreadedIteratorTask, ThreadsCoverASequenceBetweenThem) {
    Walk walks[3];
    std::vector<platform::OwnedHandle> threads;
    for (int i = 0; i < 3; ++i) {
        // Each thread starts at i * 2 and takes 2 positions out of every 6. The first one takes 0
        // and 1, skips 2 to 5, takes 6 and 7, and then meets the end at 10.
        walks[i].initIteration(i * 2, 6, 2);
        threads.push_back(AfxBeginThread(ThreadedIteratorTask::doAll, &walks[i]));
    }
    for (const auto& thread : threads) WaitForSingleObject(thread.get(), INFINITE);
    EXPECT_THAT(walks[0].done, ElementsAre(0, 1, 6, 7));
    EXPECT_THAT(walks[1].done, ElementsAre(2, 3, 8, 9));
    EXPECT_THAT(walks[2].done, ElementsAre(4, 5));
    EXPECT_EQ(walks[2].getCount(), 2);
}

TEST(ThreadedIteratorTask, ReturnsOneAfterAnException) {
    Walk walk(2);
    EXPECT_EQ(ThreadedIteratorTask::doAll(&walk), 1u);
    EXPECT_EQ(walk.getCount(), 2);
}

TEST(ThreadedIteratorTask, RefusesAWalkWithoutEnd) {
    const ReportRecorder reports;
    Walk walk;
    EXPECT_THROW(walk.initIteration(0, 0, 1), DbgCrashException);
    EXPECT_THROW(walk.initIteration(0, -1, 0), DbgCrashException);
    // The refused calls changed nothing: the walk still covers all ten positions.
    EXPECT_EQ(ThreadedIteratorTask::doAll(&walk), 0u);
    EXPECT_EQ(walk.getCount(), 10);
}

constinit TbbMutex g_mutex;

TEST(SpinScope, LetsOneThreadInAtATime) {
    int count = 0;
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([&] {
                for (int n = 0; n < 1000; ++n) {
                    const SpinScope lock(g_mutex);
                    ++count;
                }
            });
    }
    EXPECT_EQ(count, 8000);
}

TEST(EventVector, GivesEachIndexToOneThread) {
    EventVector slots(3);
    int uses[3] = {};
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 8; ++i)
            threads.emplace_back([&] {
                for (int n = 0; n < 1000; ++n) {
                    const unsigned short slot = slots.lockAvailableIndex();
                    // A plain int is enough, because whoever holds the index is alone with its
                    // element.
                    ++uses[slot];
                    slots.unlockIndex(slot);
                }
            });
    }
    EXPECT_EQ(uses[0] + uses[1] + uses[2], 8000);
    // The lowest free index is given out first. With all three taken, the one unlocked next is the
    // one to be had.
    for (const int expected : {0, 1, 2}) EXPECT_EQ(slots.lockAvailableIndex(), expected);
    slots.unlockIndex(1);
    EXPECT_EQ(slots.lockAvailableIndex(), 1);
}

TEST(EventVector, RefusesWhatItHasNot) {
    const ReportRecorder reports;
    EventVector all(64);
    for (int i = 0; i < 64; ++i) EXPECT_EQ(all.lockAvailableIndex(), i);
    EXPECT_THROW(all.unlockIndex(64), DbgCrashException);
    // A vector has 1 to 64 indices.
    for (const int count : {0, 65}) EXPECT_THROW(EventVector{count}, DbgCrashException);
}

} // namespace
