#include "Bedrock/Core/Containers/Allor.h"

#include <cstdlib>
#include <cstring>
#include <new>

// The sanitizers see overruns and leaks only in blocks of the C library.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define scalable_malloc std::malloc
#define scalable_realloc std::realloc
#define scalable_free std::free
#else
extern "C" { // declared here, since the header of the package takes a second to compile
void* scalable_malloc(std::size_t size);
void* scalable_realloc(void* block, std::size_t size);
void scalable_free(void* block);
}
#endif

void* Allor::Native::allo(unsigned count, std::size_t size, const void*) {
    std::size_t bytes;
    return __builtin_mul_overflow(std::size_t(count), size, &bytes) ? nullptr : scalable_malloc(bytes);
}

void* Allor::Native::dbg_allo(unsigned count, std::size_t size, const void* hint, const char*, int) {
    return allo(count, size, hint);
}

void* Allor::Native::reallo(void* block, unsigned count, std::size_t size) {
    std::size_t bytes;
    return __builtin_mul_overflow(std::size_t(count), size, &bytes) ? nullptr
                                                                    : scalable_realloc(block, bytes);
}

void Allor::Native::deallo(void* block) { scalable_free(block); }

void* Allor::Native::newObject(std::size_t size) {
    if (void* const block = allo(1, size)) return block;
    throw std::bad_alloc();
}

void* Allor::Native::newFilledObject(std::size_t size) { return std::memset(newObject(size), 0xCD, size); }
