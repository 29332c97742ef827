// A deque on the library's allocator, for the bookkeeping of a store or a load. It grows without copying, and
// its short-lived blocks do not lie between the strings of the loaded model in the C library's heap.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"

#include <deque>

template <class T> struct NativeAllocator {
    using value_type = T;

    NativeAllocator() = default;
    template <class Other> NativeAllocator(const NativeAllocator<Other>&) {}

    T* allocate(std::size_t count) { return static_cast<T*>(Allor::Native::newObject(count * sizeof(T))); }
    void deallocate(T* block, std::size_t) { Allor::Native::deallo(block); }
    friend bool operator==(NativeAllocator, NativeAllocator) = default;
};

template <class T> using NativeDeque = std::deque<T, NativeAllocator<T>>;
