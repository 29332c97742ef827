// Runs the benchmarks, and ends with the table of the README.
//
// Fresh pages have another price on each machine, up to a hundredfold, and two sides of a comparison seldom
// take equally many. So all benchmarks work on memory that was in use before: the heap gives none back, and
// each starts with rounds that do not count.
#include <algorithm>
#include <benchmark/benchmark.h>
#include <climits>
#include <cstdlib>
#include <iomanip>
#include <iostream>
#include <malloc.h>
#include <map>
#include <string>
#include <utility>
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

namespace {

struct Comparison {
    std::string measured;
    std::string known;
};

const struct {
    const char* what;
    const char* comparedWith;
    std::vector<Comparison> ratios;
} table[] = {
    {"storing and loading a million objects, linked in order / at random",
     "a serializer written by hand for them",
     {{"archiveStoreAndLoad<ByArchive>/random:0", "archiveStoreAndLoad<ByHand>/random:0"},
      {"archiveStoreAndLoad<ByArchive>/random:1", "archiveStoreAndLoad<ByHand>/random:1"}}},
    {"copying them / comparing them",
     "storing and loading",
     {{"archiveCopy/random:0", "archiveStoreAndLoad<ByArchive>/random:0"},
      {"archiveCompare/random:0", "archiveStoreAndLoad<ByArchive>/random:0"}}},
    {"compressing a stream / expanding it",
     "zlib",
     {{"streamDeflateByCompressFile<model>", "streamDeflateByZlib<model>"},
      {"streamInflateByCompressFile", "streamInflateByZlib"}}},
    {"compressing a photo, which is compressed already",
     "zlib",
     {{"streamDeflateByCompressFile<photo>", "streamDeflateByZlib<photo>"}}},
    {"blocks into compact memory and back",
     "`memcpy` into a mapped file, and Adler-32",
     {{"compactStoreAndFetch", "compactByMemcpyAndAdler"}}},
    {"reading a number of an entity / setting it / reading it in other units",
     "a lookup in a hash map of strings",
     {{"storageGet/int", "storageHashMapLookup"},
      {"storageSet/int", "storageHashMapLookup"},
      {"storageGet/converted", "storageHashMapLookup"}}},
    {"transforming points / LU decomposition",
     "plain loops",
     {{"pointsByTrf", "pointsByPlainLoop"}, {"luOfMatrix", "luOverFlatArray"}}},
    {"parsing and writing JSON", "RapidJSON", {{"jsonParseAndWrite", "jsonParseAndWriteByRapidJson"}}},
    {"reading PNG / JPEG / TIFF / OpenEXR / JPEG 2000 into tiles",
     "the format's library, on as many threads",
     {{"PngIntoTiledImage", "PngByLibpng"},
      {"JpegIntoTiledImage", "JpegByLibjpeg"},
      {"TiffLzwStripsIntoTiledImage", "TiffLzwStripsByLibtiff"},
      {"ExrIntoTiledImage", "ExrByOpenExr"},
      {"Jpeg2000IntoTiledImage", "Jpeg2000ByOpenJpeg"}}},
    {"reading BMP / band-interleaved / NITF into tiles",
     "a plain loop into memory",
     {{"BmpIntoTiledImage", "BmpByLoop"},
      {"BilColorIntoTiledImage", "BilColorByLoop"},
      {"NitfColorIntoTiledImage", "NitfColorByLoop"}}},
    {"halving a picture with the Mitchell kernel",
     "Pillow, bicubic",
     {{"halvePicture<Rgba>", "halvePictureByPillow"}}},
};

// Shows the fastest of the runs of each benchmark, the one that the rest of the machine disturbed least.
class Report : public benchmark::ConsoleReporter {
public:
    Report() : ConsoleReporter(OO_None) {}

    void ReportRuns(const std::vector<Run>& runs) override {
        if (runs.front().run_type == Run::RT_Aggregate) return;
        const Run& fastest = *std::ranges::min_element(runs, {}, secondsOf);
        ConsoleReporter::ReportRuns({fastest});
        if (fastest.error_occurred) return;
        const std::string& arguments = fastest.run_name.args;
        m_seconds[fastest.run_name.function_name + (arguments.empty() ? "" : "/") + arguments] =
            secondsOf(fastest);
    }

    void Finalize() override {
        const char* header = "\n| what | compared with | ratio |\n|---|---|---|\n";
        const auto isMissing = [this](const Comparison& ratio) {
            return !m_seconds.contains(ratio.measured) || !m_seconds.contains(ratio.known);
        };
        for (const auto& [what, comparedWith, ratios] : table) {
            if (std::ranges::any_of(ratios, isMissing)) continue; // left out by a filter, or failed
            std::cout << std::exchange(header, "") << "| " << what << " | " << comparedWith;
            const char* separator = " | ";
            for (const auto& [measured, known] : ratios)
                std::cout << std::exchange(separator, " / ") << std::setprecision(2)
                          << m_seconds[measured] / m_seconds[known];
            std::cout << " |\n";
        }
    }

private:
    static double secondsOf(const Run& run) { return run.real_accumulated_time / double(run.iterations); }

    std::map<std::string, double> m_seconds;
};

} // namespace

int main(int argc, char** argv) {
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    mallopt(M_TOP_PAD, 64 << 20);
    // What the caller says comes later, and holds.
    char warmUp[] = "--benchmark_min_warmup_time=0.1", time[] = "--benchmark_min_time=0.1",
         repetitions[] = "--benchmark_repetitions=3";
    std::vector<char*> arguments = {argv[0], warmUp, time, repetitions};
    arguments.insert(arguments.end(), argv + 1, argv + argc);
    int count = int(arguments.size());
    benchmark::Initialize(&count, arguments.data());
    if (benchmark::ReportUnrecognizedArguments(count, arguments.data())) return 1;
    Report report;
    benchmark::RunSpecifiedBenchmarks(&report);
    benchmark::Shutdown();
}
