// A picture halved with the Mitchell kernel, as for a level of detail. Beside it Pillow with a kernel of the
// same width, and the same sums as plain loops; the counter "checksum" is equal for those.
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pipeline/FilterFactory.h"
#include "Pictor/Pipeline/Tests/PlainResampling.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/StringBuffer.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <filesystem>
#include <numeric>
#include <random>

namespace Pictor {
namespace {

// Times the halving of one noise picture in two pixel formats, through the library's row providers
// and through plain loops. The structs Rgba and Gray16 carry what differs between the formats, so
// that one template serves both. Source and result are allocated before the timed loop, and the
// last result is folded into a counter after it. Pillow runs in a process of its own and hands
// back the time it has measured.
constexpr Size2i picture{4000, 3000};
constexpr Size2i halved{2000, 1500};

// SumDown is the type in which the vertical pass of the plain loops gets its 0.5; the horizontal
// pass gets a float for both formats.
struct Rgba {
    using Sample = std::uint8_t;
    using SumDown = double;
    static constexpr int channels = 4;
    static RgbModel model() { return RgbModel(); }
};

struct Gray16 {
    using Sample = std::uint16_t;
    using SumDown = float;
    static constexpr int channels = 1;
    static RgbGrayModel16i model() { return {SampleFormat::Unsigned, 16}; }
};

// The generator keeps its default seed, so each call gives the same samples and both ways start
// from one picture. The cast keeps the low bits of each number.
template <class Pixel> Samples<typename Pixel::Sample> noise() {
    Samples<typename Pixel::Sample> samples{picture.width, picture.height, Pixel::channels};
    std::minstd_rand random;
    for (auto& value : samples.values) value = static_cast<typename Pixel::Sample>(random());
    return samples;
}

// The sum depends on the order of the samples: 2 and 3 give 2 * 31 + 3 = 65, but 3 and 2 give 95.
// The remainder keeps it below 99991, so the product fits into 32 bits.
template <class Sample> void reportChecksum(benchmark::State& state, const std::vector<Sample>& values) {
    const auto mix = [](std::uint32_t sum, Sample value) { return (sum * 31 + value) % 99991; };
    state.counters["checksum"] = std::accumulate(values.begin(), values.end(), 0U, mix);
}

template <class Pixel> void halvePicture(benchmark::State& state) {
    using Sample = typename Pixel::Sample;
    initializeSession(
        FileSpecifier(AsciiStringBuffer((std::filesystem::temp_directory_path() / "pages").c_str())), 0);
    Samples<Sample> source = noise<Pixel>();
    // 4000 * 4 * 1 = 16000 bytes for Rgba, 4000 * 1 * 2 = 8000 for Gray16.
    const int stride = picture.width * Pixel::channels * int(sizeof(Sample));
    const Image image(source.values.data(), std::int64_t(stride) * picture.height, stride, picture,
                      Pixel::model());
    Samples<Sample> result{halved.width, halved.height, Pixel::channels};
    for (auto _ : state) {
        // The rows are drawn in sequence, so each iteration builds a new chain, and building it
        // counts in the time.
        const RowProviderPtr rows =
            createScaleFilter(image.rep()->read(picture, {0, 0}), halved, ResampleKernel::Mitchell);
        for (int y = 0; y < halved.height; ++y) {
            // The buffer lies over row y of the result, so no copy follows. Half the stride is
            // right only while the new width is half the old one.
            StaticBuffer row(reinterpret_cast<std::byte*>(&result.values[result.indexOf(0, y, 0)]),
                             stride / 2);
            rows->nextRow(row);
        }
    }
    reportChecksum(state, result.values);
}

template <class Pixel> void halvePicturePlainly(benchmark::State& state) {
    using Sample = typename Pixel::Sample;
    constexpr double largest = std::numeric_limits<Sample>::max();
    const Samples<Sample> source = noise<Pixel>();
    Samples<Sample> result{0, 0, Pixel::channels};
    for (auto _ : state)
        result = plainYPass(
            plainXPass(source, halved.width, ResampleKernel::Mitchell, integerSum<Sample>(0.5F, largest)),
            halved.height, ResampleKernel::Mitchell,
            integerSum<Sample>(typename Pixel::SumDown(0.5), largest));
    reportChecksum(state, result.values);
}

// Pillow is a Python package (python3-pil), so it times itself.
void halvePictureByPillow(benchmark::State& state) {
    for (auto _ : state) {
        // The script prints only the last of its four timings, so the first three warm it up.
        // Starting Python and making the picture stay outside the time.
        std::FILE* const pillow = popen(R"(/usr/bin/python3 -c '
import os, time
from PIL import Image
picture = Image.frombytes("CMYK", (4000, 3000), os.urandom(4 * 4000 * 3000))
for i in range(4):
    start = time.perf_counter()
    picture.resize((2000, 1500), Image.BICUBIC)
    seconds = time.perf_counter() - start
print(seconds)' 2>/dev/null)",
                                        "r");
        double seconds = 0;
        // Without Python or Pillow nothing is printed, and fscanf does not return 1.
        const bool hasRun = pillow && std::fscanf(pillow, "%lf", &seconds) == 1;
        if (pillow) pclose(pillow);
        if (!hasRun) return state.SkipWithError("the package python3-pil is not installed");
        state.SetIterationTime(seconds);
    }
}

// One iteration suffices, as each starts a process that repeats the work itself.
BENCHMARK(halvePictureByPillow)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(1);
BENCHMARK(halvePicture<Rgba>)->Unit(benchmark::kMillisecond);
BENCHMARK(halvePicturePlainly<Rgba>)->Unit(benchmark::kMillisecond);
BENCHMARK(halvePicture<Gray16>)->Unit(benchmark::kMillisecond);
BENCHMARK(halvePicturePlainly<Gray16>)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Pictor
