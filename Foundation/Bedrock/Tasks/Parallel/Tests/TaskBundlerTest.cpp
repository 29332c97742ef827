/*
 * Checks how tasks are sorted into bundles whose members may run at the same time. Step names the
 * elements it writes (primary) and reads (secondary) and does its work in a function. Bundler::add
 * hands a new Step to the bundler, which owns it from then on, and executeAll() runs what has
 * gathered. The tests see the outcome in counters, which are atomic because tasks may run on
 * several threads, or in the order in which a serial bundler runs them.
 */
#include "Bedrock/Tasks/Parallel/TaskBundler.h"

#include "Bedrock/Tasks/Parallel/ThreadMonitor.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Platform/Threads/Threads.h"

#include <gmock/gmock.h>

#include <array>
#include <functional>

namespace {

using testing::ElementsAre;

class Step final : public BundleableTaskInterface {
public:
    Step(vmk::Set<ElementId> primary, vmk::Set<ElementId> secondary, std::function<Err()> work)
        : m_primary(std::move(primary)), m_secondary(std::move(secondary)), m_work(std::move(work)) {}
    Err execute() override { return m_work(); }
    const vmk::Set<ElementId>& getPrimaryIds() const override { return m_primary; }
    bool hasSecondaryIds() const override { return !m_secondary.empty(); }
    const vmk::Set<ElementId>& getSecondaryIds() const override { return m_secondary; }

private:
    vmk::Set<ElementId> m_primary, m_secondary;
    std::function<Err()> m_work;
};

class Bundler final : public TaskBundler {
public:
    explicit Bundler(bool isSerial = false) : TaskBundler(s_monitor), m_isSerial(isSerial) {
        // The shared monitor keeps its first answer about parallel work, so the pool has to be
        // open before any bundler asks it.
        ManageThreadPool::singleton().onApplicationOpen();
    }
    void add(vmk::Set<ElementId> primary, vmk::Set<ElementId> secondary, std::function<Err()> work) {
        acquire(Owner<BundleableTaskInterface>(
            new Step(std::move(primary), std::move(secondary), std::move(work))));
    }
    void handleTaskFailure(BundleableTaskInterface&) override { ++failures; }
    void handleExceptionInTask(BundleableTaskInterface&) override { ++exceptions; }
    bool forceSerial() const override { return m_isSerial; }

    std::atomic<int> failures = 0, exceptions = 0;

private:
    static inline ThreadMonitor s_monitor{u"Test"};
    bool m_isSerial;
};

TEST(TaskBundler, RunsTheOthersWhenATaskFailsAndCanBeUsedAgain) {
    Bundler bundler;
    std::atomic<int> runs = 0;
    for (int round = 1; round <= 2; ++round) {
        for (int i = 0; i < 64; ++i)
            bundler.add({ElementId(i)}, {}, [&runs, i] {
                // Throws before the count, so 63 of 64 tasks are counted; task 30 is counted
                // although it reports failure. The second round comes to 126, which shows that the
                // first round's tasks are gone.
                if (i == 20) throw 7;
                ++runs;
                return i == 30 ? Err::Failure : Err::Success;
            });
        bundler.executeAll();
        EXPECT_EQ(runs, 63 * round);
        EXPECT_EQ(bundler.exceptions, round);
        EXPECT_EQ(bundler.failures, round);
    }
}

TEST(TaskBundler, NeverRunsTwoTasksAtOnceThatTouchTheSameElement) {
    Bundler bundler;
    bundler.setGrainSize(1);
    std::array<std::atomic<int>, 10> writers{}, readers{};
    std::atomic<int> conflicts = 0, runs = 0;
    for (int i = 0; i < 2000; ++i) {
        const int written = i * 7 % 10, read = i * 3 % 10;
        bundler.add({ElementId(written)}, {ElementId(read)}, [&, written, read] {
            // Each task announces its write before it looks for readers, and its read before it
            // looks for writers. Of two tasks that overlap on an element, at least one therefore
            // sees the other. Two readers are no conflict.
            conflicts += writers[written]++ > 0 || (readers[written] > 0 && written != read);
            ++readers[read];
            // A task may read what it writes, as for i = 5, where both are 5; its own write must
            // not count.
            conflicts += writers[read] > 0 && written != read;
            --readers[read];
            --writers[written];
            ++runs;
            return Err::Success;
        });
    }
    EXPECT_TRUE(bundler.shouldExecuteBundles());
    bundler.executeAll();
    EXPECT_EQ(runs, 2000);
    EXPECT_EQ(conflicts, 0);
}

TEST(TaskBundler, FillsTheFirstBundleThatATaskFits) {
    Bundler bundler(true);
    const DWORD here = GetCurrentThreadId();
    std::vector<char> order;
    const auto note = [&](char name) {
        return [&order, name, here] {
            EXPECT_EQ(GetCurrentThreadId(), here);
            order.push_back(name);
            return Err::Success;
        };
    };
    // The first bundle gets a, c and e. Task b shares element 1 with a and opens the second
    // bundle, where d joins it. Task c goes before b although b came earlier and both touch
    // element 2, so the order of adding is not kept between bundles. Tasks c and e both only read
    // 9 and can be together.
    bundler.add({ElementId(1)}, {}, note('a'));
    bundler.add({ElementId(1), ElementId(2)}, {}, note('b'));
    bundler.add({ElementId(2)}, {ElementId(9)}, note('c'));
    bundler.add({ElementId(9)}, {}, note('d')); // touches what c reads
    bundler.add({ElementId(3)}, {ElementId(9)}, note('e'));
    bundler.executeAll();
    EXPECT_THAT(order, ElementsAre('a', 'c', 'e', 'b', 'd'));
}

TEST(TaskBundler, OpensABundleForTheSixtyFifthTask) {
    Bundler bundler;
    const auto add = [&bundler](int id) { bundler.add({ElementId(id)}, {}, [] { return Err::Success; }); };
    // No two tasks share an element, so the size alone limits a bundle: 960 tasks fill 15 bundles
    // of 64, and one more opens the sixteenth, at which it is time to execute.
    for (int i = 0; i < 15 * 64; ++i) add(i);
    EXPECT_FALSE(bundler.shouldExecuteBundles());
    add(-5);
    EXPECT_TRUE(bundler.shouldExecuteBundles());
}

} // namespace
