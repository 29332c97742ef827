// The compressed file beside zlib alone on the same bytes, and the checksummed file beside zlib's CRC-32.
#include "Bedrock/Archive/Streams/CompressFile.h"
#include "Bedrock/Archive/Streams/CRCFile.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <random>
#include <vector>
#define ZLIB_CONST
#include <zlib.h>

namespace {

using Bytes = std::vector<BYTE>;
// 15 asks zlib for its largest window, 2^15 bytes, and the added 16 for a gzip header and trailer
// instead of zlib's own. Deflating and inflating must use the same value.
constexpr int GzipWindow = 15 + 16;

// Rewinds first, since a file just written stands at its end.
Bytes contentOf(CFile& file) {
    Bytes bytes(file.GetLength());
    file.SeekToBegin();
    file.Read(bytes.data(), UINT(bytes.size()));
    return bytes;
}

// Some 5 MB of small records.
const Bytes& model() {
    // Built at the first call and kept, so later calls cost next to nothing. The generator's
    // default seed gives the same records in each run.
    static const Bytes bytes = [] {
        const MemFileHandle memory;
        MyArchive archive(memory.getFile(), MyArchive::store);
        std::mt19937 random;
        for (int id = 0; id < 100'000; ++id) {
            archive << id << id * 0.25 << double(random() % 1000) << 3.0 << int(random() % 100'000);
            archive.WriteString(u"Basic Wall");
        }
        // Closing comes before the reading, so that what the archive still buffers reaches the
        // memory file.
        archive.Close();
        return contentOf(*memory.getFile());
    }();
    return bytes;
}

// As many bytes that look like a photo's, which are compressed already.
const Bytes& photo() {
    static const Bytes bytes = [] {
        std::mt19937 random;
        // The same length as the model, so that the times for both contents can be compared
        // directly.
        Bytes result(model().size());
        std::ranges::generate(result, [&] { return BYTE(random()); });
        return result;
    }();
    return bytes;
}

// In the pieces that an archive hands down.
void write(const Bytes& bytes, CFile& file) {
    constexpr std::size_t piece = MyArchive::DefaultBufferSize;
    // The last piece may be shorter: 2.5 pieces of content go down as 1, 1 and 0.5. Empty content
    // writes nothing, but the file is still closed.
    for (std::size_t done = 0; done < bytes.size(); done += piece)
        file.Write(&bytes[done], UINT(std::min(piece, bytes.size() - done)));
    file.Close();
}

// Reads to the end, where Read returns 0, and drops the content. ClobberMemory makes the compiler
// treat each piece as used.
void readModel(CFile& file) {
    BYTE piece[MyArchive::DefaultBufferSize];
    while (file.Read(piece, sizeof piece) > 0) benchmark::ClobberMemory();
    file.Close();
}

// The wrapper is closed and gone on return, while the file below stays with the caller, who can
// read the compressed bytes from it.
void compress(const Bytes& bytes, CFile* file) {
    CompressFile compressed(file);
    compressed.OpenCompressStreamWrite();
    write(bytes, compressed);
}

// Checking is switched on before the first byte, here as in the reading benchmark, so that the
// checksum covers the whole content.
void checksumModel(CFile* file) {
    CRCFile checked(file);
    checked.startCheckingCRC(true);
    write(model(), checked);
}

template <const Bytes& (*content)()> void streamDeflateByZlib(benchmark::State& state) {
    // Fetched before the loop, so that making the content is not timed.
    const Bytes& input = content();
    // Deflate can lengthen content that is compressed already, by a few bytes per block. One
    // percent more, 50,000 bytes on 5 MB, leaves room for that.
    Bytes output(input.size() + input.size() / 100);
    for (auto _ : state) {
        z_stream zlib{};
        deflateInit2(&zlib, 3, Z_DEFLATED, GzipWindow, 8, Z_DEFAULT_STRATEGY);
        zlib.next_in = input.data();
        zlib.avail_in = UINT(input.size());
        zlib.next_out = output.data();
        zlib.avail_out = UINT(output.size());
        // All input and enough room are at hand, so a single call with Z_FINISH does the whole
        // stream.
        deflate(&zlib, Z_FINISH);
        deflateEnd(&zlib);
    }
}
BENCHMARK(streamDeflateByZlib<model>)->Unit(benchmark::kMillisecond);
BENCHMARK(streamDeflateByZlib<photo>)->Unit(benchmark::kMillisecond);

template <const Bytes& (*content)()> void streamDeflateByCompressFile(benchmark::State& state) {
    const Bytes& input = content();
    // The temporary handle lives until the end of the full expression, so its file outlasts the
    // call. Each iteration writes to a new one.
    for (auto _ : state) compress(input, MemFileHandle().getFile());
}
BENCHMARK(streamDeflateByCompressFile<model>)->Unit(benchmark::kMillisecond);
BENCHMARK(streamDeflateByCompressFile<photo>)->Unit(benchmark::kMillisecond);

void streamInflateByZlib(benchmark::State& state) {
    const MemFileHandle memory;
    compress(model(), memory.getFile());
    // zlib gets the very bytes that CompressFile has written, so both readers inflate the same
    // stream. With this window setting zlib accepts gzip only.
    const Bytes input = contentOf(*memory.getFile());
    Bytes output(model().size());
    for (auto _ : state) {
        z_stream zlib{};
        inflateInit2(&zlib, GzipWindow);
        zlib.next_in = input.data();
        zlib.avail_in = UINT(input.size());
        zlib.next_out = output.data();
        zlib.avail_out = UINT(output.size());
        inflate(&zlib, Z_FINISH);
        inflateEnd(&zlib);
    }
}
BENCHMARK(streamInflateByZlib)->Unit(benchmark::kMillisecond);

void streamInflateByCompressFile(benchmark::State& state) {
    const MemFileHandle memory;
    compress(model(), memory.getFile());
    for (auto _ : state) {
        CompressFile compressed(memory.getFile());
        compressed.OpenCompressStreamRead();
        readModel(compressed);
    }
}
BENCHMARK(streamInflateByCompressFile)->Unit(benchmark::kMillisecond);

void streamCheckByZlibCrc(benchmark::State& state) {
    // Zero is the value that a CRC-32 starts from in zlib.
    for (auto _ : state) benchmark::DoNotOptimize(crc32(0, model().data(), UINT(model().size())));
}
BENCHMARK(streamCheckByZlibCrc)->Unit(benchmark::kMillisecond);

void streamCheckByCRCFile(benchmark::State& state) {
    const MemFileHandle memory;
    // Written once, outside the time: only the checked reading is measured.
    checksumModel(memory.getFile());
    for (auto _ : state) {
        CRCFile checked(memory.getFile());
        checked.startCheckingCRC(true);
        readModel(checked);
    }
}
BENCHMARK(streamCheckByCRCFile)->Unit(benchmark::kMillisecond);

} // namespace
