#include "Platform/Base/SecretWork.h"

#include <gtest/gtest.h>

#include <immintrin.h>

namespace {

[[gnu::target("avx512f")]] long long loadedWord() {
    const __m512i secret = _mm512_set1_epi64(0x5EC12E7);
    long long low, high;
    asm volatile("vmovdqa64 %0, %%zmm5\n vmovdqa64 %0, %%zmm20" ::"v"(secret) : "xmm5", "xmm20");
    { const platform::SecretWork work; }
    asm volatile("vextracti64x4 $1, %%zmm5, %%ymm0\n vmovq %%xmm0, %0\n vmovq %%xmm20, %1"
                 : "=r"(low), "=r"(high)::"xmm0");
    return low | high;
}

} // namespace

TEST(SecretWork, LeavesNothingInTheVectorRegisters) {
    if (!__builtin_cpu_supports("avx512f")) GTEST_SKIP() << "the processor has no such registers";
    EXPECT_EQ(loadedWord(), 0);
    volatile double one = 1;
    EXPECT_EQ(one / 3, 1.0 / 3) << "the control word stays";
}
