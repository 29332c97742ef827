// While it exists, learns what its thread frees and moves: the blocks of the library's allocator, and the
// elements of arrays. It is for those who keep addresses across code that they do not know.
#pragma once

#include <cstddef>

class MemoryWatch {
public:
    MemoryWatch();
    MemoryWatch(const MemoryWatch&) = delete;
    virtual ~MemoryWatch();

    // `to` is null if the memory is freed.
    virtual void onMove(const void* from, std::size_t size, void* to) = 0;

    // For the allocator and the arrays.
    static void report(const void* from, std::size_t size, void* to);

private:
    MemoryWatch* m_outer;
};
