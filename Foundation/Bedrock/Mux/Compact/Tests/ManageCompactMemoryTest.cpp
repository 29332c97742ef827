/*
 * Tests how threads share models through their cached locators. The first two follow a window from
 * a locator back to its model and on to another user, by comparing addresses and reference counts.
 * The last runs eight threads against the same files, with windows moving and files growing.
 */
#include "Bedrock/Mux/Compact/ManageCompactMemory.h"

#include "Bedrock/Mux/Compact/CompactDataSpace.h"
#include "Bedrock/Mux/Compact/Tests/CompactStore.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Testing/ReportRecorder.h"

#include <thread>

namespace {

using ManageCompactMemoryTest = CompactStoreTest;

TEST_F(ManageCompactMemoryTest, TheNinthModelTakesOverTheLocatorUsedLongestAgo) {
    std::vector<std::shared_ptr<CompactMemoryModel>> models;
    std::vector<CompactMemoryLocator*> locators;
    for (int i = 0; i < 9; ++i) {
        if (i == 8) {
            // Using model 0 again makes model 1 the one used longest ago, so the ninth model takes
            // over the second locator.
            EXPECT_EQ(&manageCompactMemory().getLocator(models[0]), locators[0]);
        }
        models.push_back(std::make_shared<CompactMemoryModel>(0));
        locators.push_back(&manageCompactMemory().getLocator(models.back()));
        store(*locators.back(), "abc");
    }
    EXPECT_EQ(locators[8], locators[1]);
    std::shared_ptr<CompactMemoryView> view;
    // Model 0 still has its window in a locator, while model 1 got its own back when it was
    // displaced.
    EXPECT_FALSE(models[0]->takeIdleView(view));
    EXPECT_TRUE(models[1]->takeIdleView(view));
}

TEST_F(ManageCompactMemoryTest, ATaskGivesTheWindowsBackAndTheEndOfAThreadItsModels) {
    const auto model = std::make_shared<CompactMemoryModel>(0);
    const CompactMemoryGenericPointer pointer = store(manageCompactMemory().getLocator(model), "abc");
    const CompactMemoryView* const window = manageCompactMemory().getLocator(model).view().get();
    { const ThreadTaskScope task(costAccumulator<"fTest">()); }
    // The transitions of the task reset the locator, which leaves the test as the sole owner.
    EXPECT_EQ(model.use_count(), 1);

    std::thread([&] {
        // The other thread receives the very window that this one gave back.
        EXPECT_EQ(manageCompactMemory().getLocator(model).getBlock(pointer).view(), window);
    }).join();
    // The ended thread's cache no longer holds the model either.
    EXPECT_EQ(model.use_count(), 1);
}

TEST_F(ManageCompactMemoryTest, EightThreadsStoreAndReadInMixedOrderWhileTheFilesGrow) {
    constexpr UINT Threads = 8, ElementsEach = 400;
    const ReportRecorder reports;
    CompactDataSpace space;
    space.engageCaching();
    // Begins with its number and has a length of its own, so a mixed-up block would show.
    const auto element = [](UINT number) {
        return std::to_string(number) + std::string(number * 7919 % 20000, char(number));
    };
    std::vector<CompactMemoryGenericPointer> pointers(Threads * ElementsEach);
    const auto inParallel = [&](auto work) {
        // Their destruction joins the threads, so each phase is complete before inParallel()
        // returns.
        std::vector<std::jthread> threads;
        for (UINT thread = 0; thread < Threads; ++thread)
            threads.emplace_back([=] {
                for (UINT i = 0; i < ElementsEach; ++i) {
                    // Gives the windows back now and then, so that they pass between threads.
                    if (i % 50 == 0) manageCompactMemory().local().trim();
                    work(thread * ElementsEach + i);
                }
            });
    };
    inParallel([&](UINT number) {
        // Each thread writes its own entries of the shared vector, which never changes size.
        pointers[number] = store(manageCompactMemory().getLocator(space, number % 3), element(number));
    });
    inParallel([&](UINT turn) {
        // 1237 has no factor in common with the 3,200 elements, so each is read exactly once,
        // mostly by a thread that did not store it.
        const UINT number = turn * 1237 % pointers.size();
        EXPECT_TRUE(fetch(manageCompactMemory().getLocator(space, pointers[number]), pointers[number]) ==
                    element(number));
        // Keeps models 0 and 1 growing while other threads read from them.
        store(manageCompactMemory().getLocator(space, turn % 2), element(turn));
    });
    EXPECT_TRUE(reports.warnings.empty());
}

} // namespace
