// A task that does what a test tells it.
#pragma once

#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/Task.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include <gtest/gtest.h>

#include <functional>

class TestTask final : public Task {
public:
    explicit TestTask(std::function<void(TestTask&)> work) : m_work(std::move(work)) {}
    // Wraps work that does not need its task, so that m_work has a single type to call.
    explicit TestTask(std::function<void()> work) : m_work([work](TestTask&) { work(); }) {}
    // The body may still use m_work and the test's locals, so it has to end before they go.
    ~TestTask() override { awaitResults(); }
    unsigned produceResults() override {
        m_work(*this);
        return 0;
    }
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"fTest">(); }

private:
    std::function<void(TestTask&)> m_work;
};

// Tasks that keep all fifty workers busy until they are let go.
struct FullPool {
    FullPool() {
        ManageThreadPool::singleton().onApplicationOpen();
        for (int i = 0; i < 50; ++i) {
            tasks.push_back(std::make_unique<TestTask>([this] { Task::awaitEvent(mayEnd); }));
            EXPECT_TRUE(tasks.back()->tryLaunchBackgroundThread());
        }
    }
    // Runs before the members are destroyed. The tasks go first, being declared last, and each
    // waits for its body, which needs this event. It is a manual-reset event, so setting it once
    // frees all fifty.
    ~FullPool() { mayEnd.SetEvent(); }
    CEvent mayEnd{false, true};
    std::vector<std::unique_ptr<TestTask>> tasks;
};
