// The allocator for the nodes of all maps and sets. Each node is one block of the library's allocator.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Platform/Base/Types.h"

class TreeNodeAllocator {
public:
    // Returns null when memory is exhausted.
    void* allocate(unsigned count, std::size_t size, const void* hint) {
        return Allor::Native::allo(count, size, hint);
    }
    void* dbg_allocate(unsigned count, std::size_t size, const void* hint, const char* file, int line) {
        return Allor::Native::dbg_allo(count, size, hint, file, line);
    }
    void deallocate(void* block) { Allor::Native::deallo(block); }
    UInt64 max_allocations(std::size_t size) const { return ~UInt64(0) / (size ? size : 1); }

    // Allocates one node. Throws std::bad_alloc when memory is exhausted. A count other than 1 is a fatal
    // diagnostic and returns null.
    static void* allocateOne(unsigned count, std::size_t size, const void* hint);
};

// The stateless allocator of containers whose nodes hold a T.
template <class T> class tnallc {
public:
    using value_type = T;
    using size_type = std::uint32_t;

    T* allocate(size_type n, const void* hint = nullptr) {
        return static_cast<T*>(TreeNodeAllocator::allocateOne(n, sizeof(T), hint));
    }
    // n raw bytes.
    char* _Charalloc(size_type n) {
        return static_cast<char*>(TreeNodeAllocator::allocateOne(1, n, nullptr));
    }
    void deallocate(void* block, size_type) { TreeNodeAllocator().deallocate(block); }
    size_type max_size() const {
        const UInt64 most = TreeNodeAllocator().max_allocations(sizeof(T));
        return most < 0xFFFFFFFF ? size_type(most) : 0xFFFFFFFF;
    }
    T* address(T& value) const { return &value; }
    const T* address(const T& value) const { return &value; }
    friend bool operator==(const tnallc&, const tnallc&) { return true; }
};
