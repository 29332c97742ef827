// The copy with checksum, against a plain loop that reads, writes and calls zlib.
#include "Bedrock/ModelFiles/StorageUtil.h"
#include "Bedrock/Storage/LargeFiles/FileBasedArr.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Platform/Files/Files.h"

#include <benchmark/benchmark.h>
#include <unistd.h>
#include <zlib.h>

namespace {

// Copies 64 MB from one temporary file to another, once by the library's function and once by a
// simple loop, and reports bytes per second. Both are handed as callables to one template, which
// owns the files and rewinds them before each pass.
constexpr std::size_t fileSize = 64 << 20;

template <class Copy> void measureCopy(benchmark::State& state, Copy copy) {
    const Owner<CFile> source = generateTempRandomAccessFile(u"Source"),
                       target = generateTempRandomAccessFile(u"Copy");
    source->Write(std::vector<char>(fileSize, 'x').data(), fileSize);
    for (auto _ : state) {
        // A copy leaves both files at their end. Without the rewinding, the second pass would find
        // nothing to read.
        source->SeekToBegin();
        target->SeekToBegin();
        benchmark::DoNotOptimize(copy(source.get(), target.get()));
    }
    state.SetBytesProcessed(state.iterations() * std::int64_t(fileSize));
}

void CopyWithChecksum(benchmark::State& state) {
    ManageThreadPool::singleton().onApplicationOpen(); // so that a worker copies, as in the application
    measureCopy(state, StorageUtil::copyFileAndChecksum);
}
BENCHMARK(CopyWithChecksum)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

void CopyWithChecksum_PlainLoop(benchmark::State& state) {
    measureCopy(state, [](CFile* source, CFile* target) {
        // 0x30000 is 196,608 bytes, so the 67,108,864 bytes take 341 full chunks and a last one of
        // 65,536.
        std::vector<Bytef> chunk(0x30000);
        const int from = platform::descriptorOf(source->m_hFile),
                  to = platform::descriptorOf(target->m_hFile);
        // Adler-32 starts from 1, its value for no data.
        uLong checksum = 1;
        // Ends at the end of the file, on a read error or on a short write, so the checksum covers
        // only chunks written in full.
        for (ssize_t count; (count = read(from, chunk.data(), chunk.size())) > 0 &&
                            write(to, chunk.data(), std::size_t(count)) == count;)
            checksum = adler32(checksum, chunk.data(), uInt(count));
        return checksum;
    });
}
BENCHMARK(CopyWithChecksum_PlainLoop)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
