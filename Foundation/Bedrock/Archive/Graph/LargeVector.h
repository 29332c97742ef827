// A vector for the bookkeeping of a whole model. Once it is large it lies in large pages, which cost fewer
// faults to fill and fewer misses of the address translation to read at random.
#pragma once

#include "Platform/System/Memory.h"

#include <algorithm>
#include <vector>

template <class T> struct LargePageAllocator {
    using value_type = T;

    LargePageAllocator() = default;
    template <class Other> LargePageAllocator(const LargePageAllocator<Other>&) {}

    T* allocate(std::size_t count) {
        T* const block = std::allocator<T>().allocate(count);
        platform::preferLargePages(block, count * sizeof(T));
        return block;
    }
    void deallocate(T* block, std::size_t count) { std::allocator<T>().deallocate(block, count); }
    friend bool operator==(LargePageAllocator, LargePageAllocator) = default;
};

template <class T> using LargeVector = std::vector<T, LargePageAllocator<T>>;

// Makes room for `count` more elements in one step, and still grows geometrically.
template <class T> void reserveMore(LargeVector<T>& vector, std::size_t count) {
    if (count > vector.capacity() - vector.size())
        vector.reserve(vector.size() + std::max(count, vector.size()));
}
