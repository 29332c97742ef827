// Shared ownership of objects that carry their own count: a class has a ThreadSafeReferenceCount and hands it
// out with getRefCt(). RefPtr shares the object; COWPtr shares it for reading and gives each writer a copy of
// its own.
#pragma once

#include <cstdint>
#include <utility>

class ThreadSafeReferenceCount {
public:
    constexpr ThreadSafeReferenceCount() = default;
    // References belong to one object: its copy starts with none, and assignment leaves them alone.
    constexpr ThreadSafeReferenceCount(const ThreadSafeReferenceCount&) {}
    ThreadSafeReferenceCount& operator=(const ThreadSafeReferenceCount&) { return *this; }

    std::int32_t get() const { return __atomic_load_n(&m_count, __ATOMIC_ACQUIRE); }
    void addReference() { __atomic_add_fetch(&m_count, 1, __ATOMIC_RELAXED); }
    // Returns true if that was the last reference. One release too many is a fatal diagnostic and returns
    // false.
    bool removeReference() {
        const std::int32_t left = __atomic_sub_fetch(&m_count, 1, __ATOMIC_ACQ_REL);
        if (left < 0) reportNegativeCount();
        return left == 0;
    }

private:
    void reportNegativeCount();

    std::int32_t m_count = 0;
};

template <class T> class RefPtr {
public:
    constexpr RefPtr() = default;
    constexpr RefPtr(std::nullptr_t) {}
    RefPtr(T* object) : m_object(object) {
        if (m_object) m_object->getRefCt().addReference();
    }
    RefPtr(const RefPtr& other) : RefPtr(other.m_object) {}
    RefPtr(RefPtr&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    template <class U> RefPtr(const RefPtr<U>& other) : RefPtr(other.get()) {}
    ~RefPtr() { release(); }

    RefPtr& operator=(RefPtr other) {
        std::swap(m_object, other.m_object);
        return *this;
    }

    void release() {
        T* const object = std::exchange(m_object, nullptr);
        if (object && object->getRefCt().removeReference()) delete object;
    }

    constexpr T* get() const { return m_object; }
    constexpr T* operator->() const { return m_object; }
    constexpr T& operator*() const { return *m_object; }
    explicit constexpr operator bool() const { return m_object != nullptr; }
    friend constexpr bool operator==(const RefPtr& a, const RefPtr& b) { return a.m_object == b.m_object; }
    // By address, for sets and maps.
    friend bool operator<(const RefPtr& a, const RefPtr& b) {
        return reinterpret_cast<std::uintptr_t>(a.m_object) < reinterpret_cast<std::uintptr_t>(b.m_object);
    }

private:
    T* m_object = nullptr;
};

template <class T> class COWPtr {
public:
    constexpr COWPtr() = default;
    COWPtr(T* object) : m_object(object) {}

    const T* get() const { return m_object.get(); }
    const T* operator->() const { return m_object.get(); }
    const T& operator*() const { return *m_object; }
    explicit operator bool() const { return bool(m_object); }
    friend bool operator==(const COWPtr&, const COWPtr&) = default;
    friend bool operator<(const COWPtr& a, const COWPtr& b) { return a.m_object < b.m_object; }

    // Returns the object for writing, copying it first if it is shared.
    T* unshare() {
        if (m_object && m_object->getRefCt().get() > 1) {
            if constexpr (requires(const T& object) { RefPtr<T>(object.clone()); })
                m_object = RefPtr<T>(std::as_const(*m_object).clone());
            else
                m_object = RefPtr<T>(new T(std::as_const(*m_object)));
        }
        return m_object.get();
    }

private:
    RefPtr<T> m_object;
};
