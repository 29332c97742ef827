// Handing a task to the pool and awaiting it, beside the bare hand-over to a waiting thread and back.
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/Task.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"

#include <benchmark/benchmark.h>
#include <condition_variable>
#include <thread>

namespace {

// Measures the round trip to another thread, first with a mutex and two condition variables, then
// with a pool task that adds no work of its own. In the first, the variable step carries the whole
// conversation under the mutex: the caller sets Given, the worker answers with Idle, and Ended
// makes the worker return.
void handOverByConditionVariable(benchmark::State& state) {
    enum { Idle, Given, Ended } step = Idle;
    std::mutex mutex;
    std::condition_variable given, done;
    std::thread worker([&] {
        for (std::unique_lock lock(mutex);;) {
            // The condition covers spurious wake-ups and also a notification sent before this
            // thread waits.
            given.wait(lock, [&] { return step != Idle; });
            if (step == Ended) return;
            step = Idle;
            done.notify_one();
        }
    });
    for (auto _ : state) {
        std::unique_lock lock(mutex);
        step = Given;
        given.notify_one();
        done.wait(lock, [&] { return step == Idle; });
    }
    {
        const std::lock_guard lock(mutex);
        step = Ended;
    }
    given.notify_one();
    // A thread must be joined before its object goes, or the program is terminated.
    worker.join();
}
// The caller sleeps during most of the round trip, so its processor time would say too little.
BENCHMARK(handOverByConditionVariable)->UseRealTime();

class Nothing final : public Task {
public:
    // Waits while the object is still whole, before the base class is destroyed.
    ~Nothing() override { awaitResults(); }
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"fNothing">(); }
};

void launchAndAwaitTask(benchmark::State& state) {
    ManageThreadPool::singleton().onApplicationOpen();
    for (auto _ : state) {
        Nothing task;
        task.launchAnywhere();
        task.awaitResults();
    }
}
BENCHMARK(launchAndAwaitTask)->UseRealTime();

} // namespace
