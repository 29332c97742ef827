// The conversions from and to the model that is drawn, over a picture that no cache holds. "of memcpy" is the
// time in terms of a plain copy that moves as many bytes, taken in the same run.
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Session.h"
#include "Pictor/Session/StringBuffer.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <chrono>
#include <cstring>
#include <string>
#include <vector>

namespace Pictor {
namespace {

constexpr Size2i picture{4000, 3000};

// Hands out rows of a picture that lies in memory. It keeps a reference and a pointer and owns
// neither, so model and pixels must outlive it. It runs through the picture once.
class PictureRows : public RowProviderInterface {
public:
    PictureRows(const DataModel& model, const std::byte* pixels) : m_model(model), m_pixels(pixels) {}
    void nextRow(DataBuffer& row) override {
        std::memcpy(row.data(), m_pixels + static_cast<std::size_t>(m_next++) * rowBytes(), rowBytes());
    }
    int rowsLeft() const override { return picture.height - m_next; }
    Size2i size() const override { return picture; }
    const DataModel* dataModel() const override { return &m_model; }

private:
    const DataModel& m_model;
    const std::byte* m_pixels;
    int m_next = 0;
};

// The best of five runs, as disturbances only ever add time.
double secondsOf(const auto& work) {
    double best = 1e9;
    for (int i = 0; i < 5; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best =
            std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

void convertPicture(benchmark::State& state, const DataModel& from, const DataModel& to) {
    initializeSession(FileSpecifier(), 0);
    // The source rows lie at this aligned width, and PictureRows steps by its own rowBytes(), so
    // the two must agree.
    const std::size_t sourceBytes =
        std::size_t(alignedRowBytes(picture.width, from.pixelSizeCode())) * picture.height;
    const std::size_t targetRow = alignedRowBytes(picture.width, to.pixelSizeCode());
    const std::size_t targetBytes = targetRow * picture.height;
    // Both buffers get the larger of the two sizes, so that the plain copy below fits in either.
    // They are made and filled before the timing starts.
    std::vector<std::byte> source(std::max(sourceBytes, targetBytes), std::byte(0x35));
    std::vector<std::byte> target(source.size());

    // A provider is used up after one picture, so each run makes its own. Once the conversion is
    // inserted, nextRow() yields rows in the target model, written straight into their place.
    const auto convert = [&] {
        RowProviderPtr provider = std::make_unique<PictureRows>(from, source.data());
        insertConversion(provider, to);
        for (int y = 0; y < picture.height; ++y) {
            StaticBuffer row(target.data() + y * targetRow, static_cast<int>(targetRow));
            provider->nextRow(row);
        }
    };
    const auto copy = [&] {
        // A conversion reads the source and writes the target, while a copy of n bytes reads n and
        // writes n. So n is the mean: for 48 and 12 million bytes, it copies 30 million.
        std::memcpy(target.data(), source.data(), (sourceBytes + targetBytes) / 2);
        benchmark::ClobberMemory();
    };
    for (auto _ : state) convert();
    state.counters["of memcpy"] = secondsOf(convert) / secondsOf(copy);
}

bool isConvertible(const DataModel& from, const DataModel& to) {
    const auto& source = dynamic_cast<const ColorModelInterface&>(from);
    const auto& target = dynamic_cast<const ColorModelInterface&>(to);
    // Either side may know how to convert. The casts to references throw std::bad_cast for a model
    // that is not a colour model.
    return to.differs(from) && (source.canConvertTo(target) || target.canConvertFrom(source));
}

// The initializer runs before main, so the benchmarks are registered by the time they are selected
// and run. The models are static because the registered functions hold references to them and are
// called long after this lambda has returned.
[[maybe_unused]] const bool isRegistered = [] {
    static const RgbModel rgb8, bgr8(1, ChannelOrder::BlueFirst);
    static const RgbPaletteModel palette(256);
    static const RgbGrayModel gray8;
    static const BitonalModel bits;
    static const RgbModel5b rgb5(1, ChannelOrder::RedFirst, PackedLayout::Rgb555);
    static const RgbModel10 rgb10(1, ChannelOrder::RedFirst);
    static const RgbModel16i rgb16i, bgr16i(1, ChannelOrder::BlueFirst);
    static const RgbModel16f rgb16f;
    static const RgbModel32f rgb32f;
    static const RgbGrayModel16i gray16i(SampleFormat::Unsigned, 16);
    static const RgbGrayModel16f gray16f;
    static const RgbGrayModel32f gray32f;
    static const RgbGrayModel32i gray32i(SampleFormat::Unsigned, 32);
    const struct {
        const char* name;
        const DataModel& model;
    } models[] = {{"rgb8", rgb8},       {"bgr8", bgr8},       {"palette", palette}, {"gray8", gray8},
                  {"bits", bits},       {"rgb5", rgb5},       {"rgb10", rgb10},     {"rgb16i", rgb16i},
                  {"bgr16i", bgr16i},   {"rgb16f", rgb16f},   {"rgb32f", rgb32f},   {"gray16i", gray16i},
                  {"gray16f", gray16f}, {"gray32f", gray32f}, {"gray32i", gray32i}};
    // Only pairs with rgb8 on one side are registered, under names such as "pixels/rgb8/gray8".
    // The captures bind to the models themselves, not to the entries of this local array.
    for (const auto& from : models)
        for (const auto& to : models)
            if ((&from.model == &rgb8 || &to.model == &rgb8) && isConvertible(from.model, to.model))
                benchmark::RegisterBenchmark(
                    (std::string("pixels/") + from.name + "/" + to.name).c_str(),
                    [&source = from.model, &target = to.model](benchmark::State& state) {
                        convertPicture(state, source, target);
                    })
                    ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
} // namespace Pictor
