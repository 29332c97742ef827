// Sets a variable for a scope and puts its former value back at the end. The variable may be a
// `std::atomic<T>`.
#pragma once

#include <utility>

template <class T, class Variable = T> class TemporaryValueSetter {
public:
    TemporaryValueSetter() = default;
    TemporaryValueSetter(Variable& variable, T value) : m_variable(&variable), m_former(std::move(variable)) {
        variable = std::move(value);
    }
    TemporaryValueSetter(TemporaryValueSetter&& other) noexcept { takeFrom(other); }
    ~TemporaryValueSetter() { restore(); }

    TemporaryValueSetter& operator=(TemporaryValueSetter&& other) noexcept {
        if (this != &other) {
            restore();
            takeFrom(other);
        }
        return *this;
    }
    void moveIn(TemporaryValueSetter& other) noexcept { *this = std::move(other); }

private:
    void restore() {
        if (Variable* const variable = std::exchange(m_variable, nullptr)) *variable = std::move(m_former);
    }
    void takeFrom(TemporaryValueSetter& other) {
        m_variable = std::exchange(other.m_variable, nullptr);
        m_former = std::move(other.m_former);
    }

    Variable* m_variable = nullptr;
    T m_former{};
};
