// Fresh pages have another price on each machine, up to a hundredfold, and two sides of a comparison seldom
// take equally many. So all benchmarks work on memory that was in use before: the heap gives none back, and
// each starts with rounds that do not count.
#include <benchmark/benchmark.h>
#include <climits>
#include <cstdlib>
#include <malloc.h>
#include <vector>

// The scalable allocator, which the library uses, would give memory back too.
extern "C" {
void* scalable_malloc(std::size_t size);
void* scalable_realloc(void* block, std::size_t size);
void scalable_free(void* block);

void* scalable_malloc(std::size_t size) { return std::malloc(size); }
void* scalable_realloc(void* block, std::size_t size) { return std::realloc(block, size); }
void scalable_free(void* block) { std::free(block); }
}

int main(int argc, char** argv) {
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    mallopt(M_TOP_PAD, 64 << 20);
    std::vector<char*> arguments(argv, argv + argc);
    char warmUp[] = "--benchmark_min_warmup_time=0.1";
    arguments.insert(arguments.begin() + 1, warmUp); // what the caller says comes later, and holds
    int count = int(arguments.size());
    benchmark::Initialize(&count, arguments.data());
    if (benchmark::ReportUnrecognizedArguments(count, arguments.data())) return 1;
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
}
