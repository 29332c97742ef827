// Checked conversions of units, beside a plain multiplication. The last units of the catalog take as long as
// the first.
#include "Bedrock/Units/UnitUtils.h"

#include <benchmark/benchmark.h>

namespace {

using enum DisplayUnitType::Enum;

void unitMultiply(benchmark::State& state) {
    const volatile double value = 2.5;
    for (auto _ : state) benchmark::DoNotOptimize(value * 0.3048);
}
BENCHMARK(unitMultiply);

void unitConvert(benchmark::State& state, DisplayUnitType::Enum from, DisplayUnitType::Enum to) {
    for (auto _ : state) benchmark::DoNotOptimize(UnitUtils::convert(2.5, from, to));
}
BENCHMARK_CAPTURE(unitConvert, first, DUT_DECIMAL_FEET, DUT_METERS);
BENCHMARK_CAPTURE(unitConvert, last, DUT_POUNDS_MASS_PER_SQUARE_FOOT, DUT_KILOGRAMS_MASS_PER_SQUARE_METER);

void unitToInternal(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(UnitUtils::convertToInternalUnits(2.5, DUT_SQUARE_METERS));
}
BENCHMARK(unitToInternal);

} // namespace
