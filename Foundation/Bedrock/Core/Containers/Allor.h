// The library's allocator. Containers and persistent objects take their memory here; any thread may free a
// block that another one took. A class whose objects live on it states BEDROCK_CLASS_ALLOCATION once among
// its members.
#pragma once

#include <cstddef>

namespace Allor {

struct Native {
    // count * size bytes, aligned to 16 from 16 bytes on; null when no memory is left.
    static void* allo(unsigned count, std::size_t size, const void* hint = nullptr);
    static void* dbg_allo(unsigned count, std::size_t size, const void* hint, const char* file, int line);
    static void* reallo(void* block, unsigned count, std::size_t size);
    static void deallo(void* block);

    // What `operator new` of a class calls: throws std::bad_alloc instead of answering null.
    static void* newObject(std::size_t size);
    static void* newFilledObject(std::size_t size);
};

} // namespace Allor

// `new (WithFill()) X` fills the memory with 0xCD before construction, so that a field without a value shows.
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
