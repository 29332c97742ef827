#include "Platform/Base/SecretWork.h"

#include <cstring>

namespace {

// More than decoding a key takes.
constexpr int UsedStack = 8 * 1024;

[[gnu::noinline]] void clearStackBelow() {
    char used[UsedStack];
    explicit_bzero(used, sizeof used);
}

void clearVectorRegisters() {
    struct alignas(64) {
        char control[160] = {}, xmm[256] = {}, rest[96] = {}, header[64] = {};
        // Up to the end of the last one of AVX-512. They stay empty, but the processor may touch them.
        char components[2112] = {};
    } state;
    asm volatile("fxsave64 %0" : "=m"(state)::"memory");
    std::memset(state.xmm, 0, sizeof state.xmm);
    if (!__builtin_cpu_supports("avx")) {
        asm volatile("fxrstor64 %0" ::"m"(state));
        return;
    }
    // The header says that the area holds no component: each one asked for is put into its initial state.
    constexpr unsigned vectors = 0xE6; // SSE, AVX and the three components of AVX-512
    asm volatile("xrstor64 %0" ::"m"(state), "a"(vectors), "d"(0));
}

} // namespace

platform::SecretWork::~SecretWork() {
    clearStackBelow();
    clearVectorRegisters();
}
