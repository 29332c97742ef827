// Storing blocks of 4 KB in the compact store and fetching them again, beside copying them into a fresh
// mapped file, mapping it again, and running zlib's Adler-32 over them each time. Most of the time goes into
// fresh pages of the system, so the ratio depends on their price. Both make their file in the current folder.
#include "Bedrock/Mux/Compact/CompactMemoryModel.h"
#include "Bedrock/Mux/Compact/ManageCompactMemory.h"
#include "Platform/Files/FileMapping.h"
#include "Platform/Files/Files.h"

#include <benchmark/benchmark.h>
#include <cstring>
#include <vector>
#include <zlib.h>

namespace {

constexpr UINT BlockSize = 4096;
constexpr UINT BlockCount = 15000;
const std::vector<BYTE> g_payload(BlockSize, 0x5A);

void compactByMemcpyAndAdler(benchmark::State& state) {
    constexpr std::size_t size = BlockSize * BlockCount;
    const auto mapBlocks = [](HANDLE file, auto fill) {
        BYTE* const bytes = static_cast<BYTE*>(MapViewOfFileEx(file, FileMapAccess::Write, 0, size));
        for (BYTE* block = bytes; block < bytes + size; block += BlockSize) {
            fill(block);
            benchmark::DoNotOptimize(adler32(1, block, BlockSize));
        }
        UnmapViewOfFile(bytes, size);
    };
    for (auto _ : state) {
        const HANDLE file = CreateFileW(u"mapped.tmp", GENERIC_READ | GENERIC_WRITE, 0, CREATE_NEW,
                                        FILE_FLAG_DELETE_ON_CLOSE);
        if (!platform::allocateFile(file, size)) return state.SkipWithError("no room for the file");
        mapBlocks(file, [](BYTE* block) { std::memcpy(block, g_payload.data(), BlockSize); });
        mapBlocks(file, [](BYTE*) {});
        CloseHandle(file);
    }
}
BENCHMARK(compactByMemcpyAndAdler)->Unit(benchmark::kMillisecond);

void compactStoreAndFetch(benchmark::State& state) {
    for (auto _ : state) {
        const auto model = std::make_shared<CompactMemoryModel>(0);
        std::vector<CompactMemoryGenericPointer> pointers(BlockCount);
        for (CompactMemoryGenericPointer& pointer : pointers) {
            CompactMemoryLocator& locator = manageCompactMemory().getLocator(model);
            ReservedBlock reserved = locator.reserveBlock(BlockSize);
            std::memcpy(reserved.block.buffer(), g_payload.data(), BlockSize);
            locator.writeChecksums(reserved);
            pointer = std::move(reserved.pointer);
        }
        for (const CompactMemoryGenericPointer& pointer : pointers)
            benchmark::DoNotOptimize(manageCompactMemory().getLocator(model).getBlock(pointer).buffer());
        manageCompactMemory().local().trim();
    }
}
BENCHMARK(compactStoreAndFetch)->Unit(benchmark::kMillisecond);

} // namespace
