/*
 * Checks both sides of the clearing done by `SecretWork`: that it reaches the vector registers,
 * and that it stays within the stack and spares the control word.
 */
#include "Platform/Base/SecretWork.h"

#include <gtest/gtest.h>

#include <immintrin.h>
#include <sys/mman.h>
#include <ucontext.h>

namespace {

[[gnu::target("avx512f")]] long long loadedWord() {
    const __m512i secret = _mm512_set1_epi64(0x5EC12E7);
    long long low, high;
    asm volatile("vmovdqa64 %0, %%zmm5\n vmovdqa64 %0, %%zmm20" ::"v"(secret) : "xmm5", "xmm20");
    { const platform::SecretWork work; }
    // Reads the upper half of zmm5 and the low word of zmm20. The processor keeps these in
    // different state components, so a mask that lacks either one leaves a non-zero word.
    asm volatile("vextracti64x4 $1, %%zmm5, %%ymm0\n vmovq %%xmm0, %0\n vmovq %%xmm20, %1"
                 : "=r"(low), "=r"(high)::"xmm0");
    return low | high;
}

} // namespace

TEST(SecretWork, LeavesNothingInTheVectorRegisters) {
    if (!__builtin_cpu_supports("avx512f")) GTEST_SKIP() << "the processor has no such registers";
    EXPECT_EQ(loadedWord(), 0);
    volatile double one = 1;
    // `volatile` makes the division happen at run time, under the rounding mode now in force.
    EXPECT_EQ(one / 3, 1.0 / 3) << "the control word stays";
}

TEST(SecretWork, TouchesNothingAboveTheStack) {
    constexpr std::size_t stackSize = 64 * 1024, guardSize = 4096;
    void* const stack =
        mmap(nullptr, stackSize + guardSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    // The stack grows down from here, so a write above its top hits this page and faults.
    mprotect(static_cast<char*>(stack) + stackSize, guardSize, PROT_NONE);
    ucontext_t test, onStack;
    getcontext(&onStack);
    onStack.uc_stack = {.ss_sp = stack, .ss_flags = 0, .ss_size = stackSize};
    // When the function returns, the test goes on behind `swapcontext`.
    onStack.uc_link = &test;
    makecontext(&onStack, [] { const platform::SecretWork work; }, 0);
    EXPECT_EQ(swapcontext(&test, &onStack), 0);
    munmap(stack, stackSize + guardSize);
}
