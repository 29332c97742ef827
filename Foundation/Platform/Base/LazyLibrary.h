// A library of the system that is loaded when it is first needed, and then stays. Linking libcurl, GLib or
// fontconfig would add their start-up time to every program, also to the many that never call them.
//
//     struct Zlib : platform::LazyLibrary {
//         Zlib() : LazyLibrary("libz.so.1") {}
//         LAZY_FUNCTION(crc32);
//     };
//     static const Zlib zlib;
//     if (zlib.isLoaded()) sum = zlib.crc32(0, bytes, size);
#pragma once

#include <bit>
#include <dlfcn.h>

namespace platform {

class LazyLibrary {
public:
    bool isLoaded() const { return m_isComplete; } // with all of its functions

protected:
    explicit LazyLibrary(const char* fileName) : m_handle(dlopen(fileName, RTLD_LAZY | RTLD_NODELETE)) {}

    // Also finds the functions of the libraries that this one needs.
    template <class Pointer> Pointer find(const char* name) {
        void* const address = m_handle ? dlsym(m_handle, name) : nullptr;
        if (!address) m_isComplete = false;
        return std::bit_cast<Pointer>(address);
    }

private:
    void* const m_handle;
    bool m_isComplete = true;
};

} // namespace platform

#define LAZY_FUNCTION(name) decltype(&::name) const name = find<decltype(&::name)>(#name)
