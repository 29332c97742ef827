// A value with a flag that says whether it has been set: a result that may be missing, or a value that its
// holder fixes once.
#pragma once

#include <utility>

template <class T> class Latch {
public:
    constexpr Latch() = default;
    // `value` is the default, returned until one is latched.
    explicit constexpr Latch(T value) : m_value(std::move(value)) {}

    constexpr void latch(T value) {
        m_value = std::move(value);
        m_latched = true;
    }
    constexpr void latch() { m_latched = true; }

    constexpr bool isLatched() const { return m_latched; }
    constexpr const T& get() const { return m_value; }
    constexpr T& get() { return m_value; }

private:
    bool m_latched = false;
    T m_value{};
};
