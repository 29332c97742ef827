// A tiled picture read in an orientation into a new one, with tile memory for half a band and for whole
// ones. Beside it the plain copy of its pixels.
#include "Pictor/Images/Image.h"
#include "Pictor/Images/TiledImage.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Session/StringBuffer.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

namespace Pictor {
namespace {

constexpr Size2i picture{4000, 3000};

void turnPicture(benchmark::State& state) {
    const Orientation orientation = Orientation(state.range(0));
    const char* folder = std::getenv("TMPDIR");
    initializeSession(
        FileSpecifier(AsciiStringBuffer((std::string(folder ? folder : "/tmp") + "/pages").c_str())), 0);
    const RgbModel model;
    ImagePixel clear(model.dataType());
    clear.value[0] = 7;
    TiledImage source;
    source.constructBlank(picture, model, clear, TilingPolicy::Choose);
    source.paste(source.read(picture, {0, 0}), {0, 0}, false); // gives every tile a page
    PICTORSession::instance().setTileMemory(static_cast<int>(state.range(1)));
    for (auto _ : state) {
        TiledImage target;
        target.constructFromProvider(source.read(picture, {0, 0}, orientation), Orientation::TopLeft,
                                     TilingPolicy::Choose);
    }
}
BENCHMARK(turnPicture)
    ->ArgNames({"orientation", "tile memory KB"})
    ->ArgsProduct({{0, 1, 6}, {8 * 256, 128 * 1024}})
    ->Unit(benchmark::kMillisecond);

void copyPicture(benchmark::State& state) {
    const std::vector<std::byte> source(std::size_t(4) * picture.width * picture.height, std::byte(7));
    std::vector<std::byte> target(source.size());
    for (auto _ : state) {
        std::memcpy(target.data(), source.data(), source.size());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(copyPicture)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Pictor
