// AString beside std::u16string with snprintf: each pair does the same work.
#include "Bedrock/Core/Text/AString.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <string>

namespace {

// Times copying, comparing and formatting a short text. Copying and comparing are templates over
// the text class, so both classes run the same loop. Formatting needs two functions, because
// snprintf yields narrow characters that must then be widened.
constexpr TCHAR name[] = u"Basic Wall: Generic - 200mm";
// Equal to the other in length and in the first 22 of 27 characters, so a comparison has to read
// almost to the end.
constexpr TCHAR otherName[] = u"Basic Wall: Generic - 300mm";

template <class Text> void copyText(benchmark::State& state) {
    const Text text(name);
    for (auto _ : state) {
        Text copy = text;
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(copyText<std::u16string>);
BENCHMARK(copyText<AString>);

template <class Text> void compareTexts(benchmark::State& state) {
    Text a(name), b(otherName);
    for (auto _ : state) {
        // Makes the compiler assume that the text may have changed, so it cannot compare once and
        // reuse the answer.
        benchmark::DoNotOptimize(a);
        benchmark::DoNotOptimize(b);
        benchmark::DoNotOptimize(a == b);
        benchmark::DoNotOptimize(a.compare(b));
    }
}
BENCHMARK(compareTexts<std::u16string>);
BENCHMARK(compareTexts<AString>);

void formatWithSnprintf(benchmark::State& state) {
    int number = 0;
    for (auto _ : state) {
        char narrow[100];
        const int length =
            std::snprintf(narrow, sizeof narrow, "%s (%d) %.2f m", "Generic - 200mm", ++number, 2.75);
        // Widens character by character, which is right for ASCII. The first text has 26
        // characters, well within the buffer.
        std::u16string text(narrow, narrow + length);
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(formatWithSnprintf);

void formatAString(benchmark::State& state) {
    int number = 0;
    for (auto _ : state) {
        AString text;
        text.format(u"%s (%d) %.2f m", u"Generic - 200mm", ++number, 2.75);
        benchmark::DoNotOptimize(text);
    }
}
BENCHMARK(formatAString);

} // namespace
