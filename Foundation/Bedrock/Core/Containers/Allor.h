// The library's allocator, used by containers and persistent objects. Thread-safe: any thread may free a
// block that another one allocated. A class uses it by writing BEDROCK_CLASS_ALLOCATION once among its
// members.
#pragma once

#include <cstddef>

namespace Allor {

struct Native {
    // Returns count * size bytes, aligned to 16 from 16 bytes on, or null when memory is exhausted.
    static void* allo(unsigned count, std::size_t size, const void* hint = nullptr);
    static void* dbg_allo(unsigned count, std::size_t size, const void* hint, const char* file, int line);
    static void* reallo(void* block, unsigned count, std::size_t size);
    static void deallo(void* block);

    // For a class's `operator new`: throws std::bad_alloc instead of returning null.
    static void* newObject(std::size_t size);
    static void* newFilledObject(std::size_t size);
};

} // namespace Allor

// `new (WithFill()) X` fills the memory with 0xCD before construction, which exposes uninitialised fields.
struct WithFill {};

#define BEDROCK_CLASS_ALLOCATION                                                                             \
    static void* operator new(std::size_t size) { return Allor::Native::newObject(size); }                   \
    static void* operator new(std::size_t size, const WithFill&) {                                           \
        return Allor::Native::newFilledObject(size);                                                         \
    }                                                                                                        \
    static void* operator new(std::size_t, void* where) noexcept { return where; }                           \
    static void* operator new(std::size_t size, const char*, int) { return Allor::Native::newObject(size); } \
    static void operator delete(void* block) noexcept { Allor::Native::deallo(block); }                      \
    static void operator delete(void* block, const WithFill&) noexcept { Allor::Native::deallo(block); }     \
    static void operator delete(void*, void*) noexcept {}                                                    \
    static void operator delete(void* block, const char*, int) noexcept { Allor::Native::deallo(block); }
