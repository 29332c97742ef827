/*
 * Allocates and frees pages and blocks of private heaps, and checks which requests are refused.
 */
#include "Platform/System/Memory.h"

#include <gtest/gtest.h>

TEST(Memory, PagesAreZeroedAndReleasedByTheirAddress) {
    char* const pages = static_cast<char*>(VirtualAlloc(10'000));
    ASSERT_TRUE(pages);
    EXPECT_EQ(pages[9'999], 0);
    // An address inside the pages is refused and leaves them allocated for the next call.
    EXPECT_FALSE(VirtualFree(pages + 4096));
    EXPECT_TRUE(VirtualFree(pages));
    EXPECT_FALSE(VirtualFree(pages));
    EXPECT_FALSE(VirtualAlloc(~std::size_t(0) / 2));
    EXPECT_EQ(GetLastError(), ERROR_NOT_ENOUGH_MEMORY);
}

TEST(Memory, PrivateHeapsEndAtTheirMaximum) {
    const HeapHandle heap = HeapCreate(1000);
    void* const block = HeapAlloc(heap, 600);
    EXPECT_TRUE(block);
    // 600 + 600 exceeds 1000; once the first block is freed, 1000 fit.
    EXPECT_FALSE(HeapAlloc(heap, 600));
    EXPECT_TRUE(HeapFree(heap, block));
    EXPECT_FALSE(HeapFree(heap, block));
    EXPECT_TRUE(HeapAlloc(heap, 1000));
    EXPECT_TRUE(HeapDestroy(heap)); // with what is left in it
}
