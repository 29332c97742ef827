// Block timers and accumulators that are switched off, beside an empty loop; and on, beside two readings of
// the clock.
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"
#include "Bedrock/Tasks/Timing/TimeAccumulator.h"

#include <benchmark/benchmark.h>

namespace {

// Measures what a timer object adds to a block that does nothing. The argument 0 switches the
// timers off, to be held against the empty loop, and 1 switches them on, to be held against two
// readings of the clock.
void emptyLoop(benchmark::State& state) {
    for (auto _ : state) benchmark::ClobberMemory();
}
BENCHMARK(emptyLoop);

void clockRead(benchmark::State& state) {
    for (auto _ : state) {
        benchmark::DoNotOptimize(platform::steadyTime());
        benchmark::DoNotOptimize(platform::steadyTime());
    }
}

void blockTimer(benchmark::State& state) {
    // The argument is inverted here: 0 disables the timers. The setter is kept in a variable so
    // that it lasts for the whole loop.
    const auto setter = BlockTimerCtrl::disable(state.range(0) == 0);
    for (auto _ : state) {
        const BlockTimerToJournal timer("Regenerate", {.threshold = 1e9});
        benchmark::ClobberMemory();
    }
}
BENCHMARK(blockTimer)->ArgName("on")->Arg(0);

void timeAccumulator(benchmark::State& state) {
    std::atomic<UInt64> ticks = 0, hits = 0;
    for (auto _ : state) {
        const TimeAccumulator timer(ticks, hits, state.range(0));
        benchmark::ClobberMemory();
    }
}
BENCHMARK(timeAccumulator)->ArgName("on")->Arg(0);

// Benchmarks run in the order of their registration, so this baseline stands right before the
// timers that are on.
BENCHMARK(clockRead);
BENCHMARK(timeAccumulator)->ArgName("on")->Arg(1);
BENCHMARK(blockTimer)->ArgName("on")->Arg(1);

} // namespace
