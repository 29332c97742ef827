// Arr, vmk::Map and vmk::Set beside std::vector, std::map and std::set.
#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"

#include <benchmark/benchmark.h>

#include <map>
#include <random>
#include <vector>

namespace {

// Times filling arrays with 100,000 numbers, and inserting, finding and walking a million keys in
// maps. Each measurement is one template, instantiated for the standard container and for its
// counterpart, so that the two differ in nothing but the type. All maps take their keys from one
// shuffled list, and finding and walking share a map that is filled once for each type and then
// only read.
constexpr int count = 100'000;

// As most arrays are filled: the caller owns it.
template <class Array> [[gnu::noinline]] void append(Array& array) {
    for (int i = 0; i < count; ++i) array.push_back(i);
}

template <class Array> void appendToReserved(benchmark::State& state) {
    Array array;
    // Reserved once, ahead of the loop. A std::vector keeps its capacity when cleared, so later
    // passes append without allocating.
    array.reserve(count);
    for (auto _ : state) {
        append(array);
        benchmark::DoNotOptimize(array.data());
        state.PauseTiming();
        array.clear();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * count);
}

template <class Array> void appendAndGrow(benchmark::State& state) {
    for (auto _ : state) {
        // The array is new in each pass, so its growth and its release are both timed.
        Array array;
        append(array);
        benchmark::DoNotOptimize(array.data());
    }
    state.SetItemsProcessed(state.iterations() * count);
}

const std::vector<int>& shuffledKeys() {
    static const std::vector<int> keys = [] {
        std::vector<int> made(1'000'000);
        // The keys 0, 3, 6 up to 2,999,997 are all different, so every insertion adds an element.
        for (int i = 0; i < int(made.size()); ++i) made[i] = i * 3;
        std::shuffle(made.begin(), made.end(), std::mt19937(1));
        return made;
    }();
    return keys;
}

template <class Map> void insertMillion(benchmark::State& state) {
    for (auto _ : state) {
        Map map;
        for (const int key : shuffledKeys()) map.insert({key, key});
        benchmark::DoNotOptimize(map.size());
        state.PauseTiming();
        // Assigning an empty map frees the elements while the clock is stopped, which leaves
        // little for the destructor at the end of the pass.
        map = Map();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * shuffledKeys().size());
}

template <class Map> const Map& filledMap() {
    // Each Map type has its own static, filled on the first call and thus before the caller's
    // timed loop.
    static const Map map = [] {
        Map made;
        for (const int key : shuffledKeys()) made.insert({key, key});
        return made;
    }();
    return map;
}

template <class Map> void findInMillion(benchmark::State& state) {
    const Map& map = filledMap<Map>();
    std::vector<int> wanted = shuffledKeys();
    // A second seed makes the order of searching differ from that of insertion. Otherwise nodes
    // allocated one after another would be visited in that order, which flatters the cache.
    std::shuffle(wanted.begin(), wanted.end(), std::mt19937(2));
    for (auto _ : state) {
        // The sum needs 64 bits, as the values add up to 1,499,998,500,000.
        Int64 sum = 0;
        // The result of find is used without a check against end(), which holds because the wanted
        // keys are a permutation of the inserted ones.
        for (const int key : wanted) sum += map.find(key)->second;
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * wanted.size());
}

template <class Map> void walkMillion(benchmark::State& state) {
    const Map& map = filledMap<Map>();
    for (auto _ : state) {
        Int64 sum = 0;
        for (const auto& [key, value] : map) sum += value;
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * shuffledKeys().size());
}

BENCHMARK(appendToReserved<std::vector<int>>);
BENCHMARK(appendToReserved<Arr<int>>);
BENCHMARK(appendAndGrow<std::vector<int>>);
BENCHMARK(appendAndGrow<Arr<int>>);
BENCHMARK(insertMillion<std::map<int, int>>)->Unit(benchmark::kMillisecond);
BENCHMARK(insertMillion<vmk::Map<int, int>>)->Unit(benchmark::kMillisecond);
BENCHMARK(findInMillion<std::map<int, int>>)->Unit(benchmark::kMillisecond);
BENCHMARK(findInMillion<vmk::Map<int, int>>)->Unit(benchmark::kMillisecond);
BENCHMARK(walkMillion<std::map<int, int>>)->Unit(benchmark::kMillisecond);
BENCHMARK(walkMillion<vmk::Map<int, int>>)->Unit(benchmark::kMillisecond);

} // namespace
