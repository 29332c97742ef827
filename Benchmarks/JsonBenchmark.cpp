// Parsing and writing 10 MB of JSON, beside RapidJSON alone. Ours also converts the text from and to UTF-16
// when it parses; the known thing pays for the same conversion.
#include "Bedrock/Exchange/Json/JSONUtil.h"
#include "Bedrock/Exchange/Json/RapidJson.h"
#include "Platform/Base/Utf8.h"

#include <benchmark/benchmark.h>
#include <rapidjson/prettywriter.h>

namespace {

AString sampleText() {
    AString text = "[";
    for (int i = 0; text.getLength() < 10'000'000; ++i)
        text += AString().format(
            R"({"id":%d,"name":"Wall number %d","origin":[%.17g,%.17g,3.5],"isBearing":true},)", i, i,
            i / 7.0, i / 13.0);
    return text + "null]";
}

void jsonParseAndWrite(benchmark::State& state) {
    const AString text = sampleText();
    for (auto _ : state) {
        JSON::Document document;
        if (failed(document.parse(text))) state.SkipWithError("not parsed");
        benchmark::DoNotOptimize(JSON::stringify(document.rjValue()));
    }
}
BENCHMARK(jsonParseAndWrite)->Unit(benchmark::kMillisecond);

void jsonParseAndWriteByRapidJson(benchmark::State& state) {
    const AString text = sampleText();
    for (auto _ : state) {
        rapidjson::Document document;
        document.Parse<rapidjson::kParseFullPrecisionFlag>(platform::utf8(text.astr()).c_str());
        rapidjson::StringBuffer buffer;
        rapidjson::PrettyWriter writer(buffer);
        writer.SetIndent(' ', 3);
        document.Accept(writer);
        benchmark::DoNotOptimize(buffer.GetString());
    }
}
BENCHMARK(jsonParseAndWriteByRapidJson)->Unit(benchmark::kMillisecond);

} // namespace
