// A value that is read on any thread while it changes. Each former value is kept, because somebody may still
// be reading it: for what changes as seldom as a user's options. Reading costs what a plain field costs.
#pragma once

#include <atomic>
#include <utility>

template <class T> class OptionValue {
public:
    OptionValue(T value = {}) : m_current(new Version{std::move(value), nullptr}) {}
    OptionValue(const OptionValue&) = delete;
    ~OptionValue() {
        for (const Version* version = m_current; version;) delete std::exchange(version, version->former);
    }
    OptionValue& operator=(const OptionValue& other) { return *this = *other; }
    OptionValue& operator=(T value) {
        if (value == **this) return *this;
        Version* const version = new Version{std::move(value), m_current};
        while (!m_current.compare_exchange_weak(version->former, version)) {}
        return *this;
    }

    // What they refer to stays valid and unchanged.
    operator const T&() const { return **this; }
    const T& operator*() const { return m_current.load(std::memory_order_acquire)->value; }
    const T* operator->() const { return &**this; }

private:
    struct Version {
        T value;
        Version* former;
    };
    std::atomic<Version*> m_current;
};
