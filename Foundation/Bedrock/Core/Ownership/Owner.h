// Sole ownership of one heap object. It differs from std::unique_ptr in one rule: an owner that is handed the
// very object it holds throws DualOwnership and keeps it, where a deletion would leave a dangling pointer.
#pragma once

#include <cstdint>
#include <exception>
#include <utility>

class DualOwnership : public std::exception {
public:
    const char* what() const noexcept override { return "DualOwnership"; }
};

template <class T> class Owner {
public:
    constexpr Owner() = default;
    constexpr Owner(std::nullptr_t) {}
    explicit constexpr Owner(T* object) : m_object(object) {}
    constexpr Owner(Owner&& other) noexcept : m_object(other.relinquish()) {}
    template <class U> constexpr Owner(Owner<U>&& other) noexcept : m_object(other.relinquish()) {}
    ~Owner() { destroy(); }

    Owner& operator=(T* object) {
        acquire(object);
        return *this;
    }
    Owner& operator=(Owner&& other) {
        if (this != &other) acquire(other.relinquish());
        return *this;
    }
    template <class U> Owner& operator=(Owner<U>&& other) {
        acquire(other.relinquish());
        return *this;
    }

    void acquire(T* object) {
        if (object && object == m_object) throw DualOwnership();
        dispose(std::exchange(m_object, object));
    }
    // Hands the object over to the caller.
    [[nodiscard]] constexpr T* relinquish() noexcept { return std::exchange(m_object, nullptr); }
    void destroy() noexcept { dispose(relinquish()); }
    void swap(Owner& other) noexcept { std::swap(m_object, other.m_object); }

    constexpr T* get() const { return m_object; }
    constexpr T* operator->() const { return m_object; }
    constexpr T& operator*() const { return *m_object; }
    explicit constexpr operator bool() const { return m_object != nullptr; }
    friend constexpr bool operator==(const Owner& owner, std::nullptr_t) { return !owner.m_object; }
    // By address, for sets and maps.
    friend bool operator<(const Owner& a, const Owner& b) {
        return reinterpret_cast<std::uintptr_t>(a.m_object) < reinterpret_cast<std::uintptr_t>(b.m_object);
    }

private:
    static void dispose(T* object) {
        static_assert(sizeof(T) > 0, "the class of an owned object must be known where it is deleted");
        delete object;
    }

    T* m_object = nullptr;
};

template <class T, class... Args> Owner<T> makeOwner(Args&&... args) {
    return Owner<T>(new T(std::forward<Args>(args)...));
}
