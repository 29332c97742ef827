#include "Bedrock/Tasks/Pool/Task.h"

#include "Bedrock/Tasks/Pool/BackgroundTask.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/TaskRunHandle.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <functional>
#include <thread>

namespace {

class Call final : public Task {
public:
    explicit Call(std::function<void()> work) : m_work(std::move(work)) {}
    ~Call() override { awaitResults(); }
    unsigned produceResults() override { return m_work(), 0; }
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"fCall">(); }

private:
    std::function<void()> m_work;
};

TEST(Task, runsEachOfTenThousandFromEightThreadsOnce) {
    ManageThreadPool::singleton().onApplicationOpen();
    std::atomic<int> runs = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&runs] {
            for (int j = 0; j < 1250; ++j) {
                int own = 0;
                Call task([&] { ++own, ++runs; });
                task.launchAnywhere();
                task.awaitResults();
                EXPECT_EQ(own, 1);
            }
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(runs, 10000);
}

} // namespace
