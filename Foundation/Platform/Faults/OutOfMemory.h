// Lets the application release memory when an allocation finds none, and tries again.
#pragma once

#include <cstddef>

namespace platform {

// Releases memory that can be spared for an allocation of `size` bytes, and returns whether it did. It runs
// within that allocation, whatever locks its thread holds. Allocations that fail inside it are not reported
// to it.
using MemoryReleaser = bool (*)(std::size_t size) noexcept;

// Returns whether `malloc` and its relatives call the releaser from now on. They do not if another allocator
// has taken the place of this library's functions.
bool setMemoryReleaser(MemoryReleaser releaser);

// For an allocator that has found no memory: calls `allocate` again, as long as it returns null and memory is
// released.
void* allocateAgain(std::size_t size, void* (*allocate)(void* context), void* context) noexcept;

template <class Allocate>
[[gnu::cold, gnu::noinline]] void* allocateAgain(std::size_t size, Allocate allocate) {
    return allocateAgain(size, [](void* context) { return (*static_cast<Allocate*>(context))(); }, &allocate);
}

// Calls `allocate`, which returns null when there is no memory, and then again as above.
template <class Allocate> void* insistOnAllocation(std::size_t size, Allocate allocate) {
    void* const data = allocate();
    return data ? data : allocateAgain(size, allocate);
}

} // namespace platform
