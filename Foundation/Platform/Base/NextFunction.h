// For a function that this library defines in place of another library's: finds that one, to pass the call
// on.
//
//     constinit NextFunction<void*(std::size_t)> g_malloc("malloc");
//     void* malloc(std::size_t size) noexcept { return g_malloc(size); }
#pragma once

#include <atomic>
#include <bit>
#include <dlfcn.h>

template <class Signature> class NextFunction {
public:
    constexpr explicit NextFunction(const char* name) : m_name(name) {}
    template <class... Arguments> auto operator()(Arguments... arguments) { return find()(arguments...); }

    // Finding it takes the linker's lock, for which no later call should wait: an initialiser comes first. A
    // call before any initialiser finds the function by itself.
    Signature* find() {
        Signature* function = m_function.load(std::memory_order_relaxed);
        if (!function) m_function = function = std::bit_cast<Signature*>(dlsym(RTLD_NEXT, m_name));
        return function;
    }

private:
    const char* const m_name;
    std::atomic<Signature*> m_function = nullptr;
};
