// For containers of keys and passwords: what they held is in no freed block, and so in no dump file.
#pragma once

#include <cstring>
#include <memory>
#include <vector>

namespace platform {

template <class T> struct WipingAllocator {
    using value_type = T;
    T* allocate(std::size_t count) { return std::allocator<T>().allocate(count); }
    void deallocate(T* block, std::size_t count) {
        explicit_bzero(block, count * sizeof(T));
        std::allocator<T>().deallocate(block, count);
    }
    friend bool operator==(WipingAllocator, WipingAllocator) = default;
};

// Not a string: a short one would keep its content outside the allocator's reach.
template <class T> using WipedVector = std::vector<T, WipingAllocator<T>>;

} // namespace platform
