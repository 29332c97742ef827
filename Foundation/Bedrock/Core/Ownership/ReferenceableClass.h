// Weak references: a `ProxyLink` to an object derived from `ReferenceableClass` reads null once the object is
// destroyed. Links may be created, copied and dropped on any thread. The caller must ensure that the target
// is not destroyed while another thread uses it.
#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

template <class T> class FriendOf;
class ProxyLink;
class ReferenceableClass;

// Shared by an object and its links; lives as long as there are any.
struct ProxyObject {
    std::atomic<ReferenceableClass*> target; // null when it is gone
    std::uint32_t count = 1;
    std::atomic<bool> isDisabled = false;

    explicit ProxyObject(ReferenceableClass* target);
};

class ReferenceableClass {
public:
    constexpr ReferenceableClass() = default;
    // Links stay with the object that they were made for.
    ReferenceableClass(const ReferenceableClass&) {}
    ReferenceableClass& operator=(const ReferenceableClass&) { return *this; }
    virtual ~ReferenceableClass() { abandonReferences(); }

    // Returns the record of this object's links with one more reference.
    ProxyObject* acquireProxy(FriendOf<ProxyLink>);
    // Makes all existing links read null.
    void abandonReferences() const {
        if (hasLiveProxy()) dropProxy();
    }
    // Makes the links read null until they are enabled again.
    void disableReferences() const { setDisabled(true); }
    void enableReferences() const { setDisabled(false); }
    const ReferenceableClass* asReferenceableClass() const { return this; }

protected:
    // Exchanges the links of the two objects.
    void swap(ReferenceableClass& other);

private:
    friend class ProxyLink;

    ProxyObject* getProxyHolder() const { return m_proxy.load(std::memory_order_acquire); }
    bool hasLiveProxy() const { return getProxyHolder() != nullptr; }
    void dropProxy() const;
    void setDisabled(bool disabled) const;

    mutable std::atomic<ProxyObject*> m_proxy = nullptr;
};

class ProxyLink {
public:
    constexpr ProxyLink() = default;
    explicit ProxyLink(ReferenceableClass* target) { acquire(target); }
    ProxyLink(const ProxyLink& other);
    ProxyLink(ProxyLink&& other) noexcept : m_proxy(std::exchange(other.m_proxy, nullptr)) {}
    ~ProxyLink() { abandon(); }
    ProxyLink& operator=(ProxyLink other) {
        swap(other);
        return *this;
    }

    void acquire(ReferenceableClass* target);
    void abandon();
    void swap(ProxyLink& other) noexcept { std::swap(m_proxy, other.m_proxy); }

    ReferenceableClass* ptr() const {
        return m_proxy && !m_proxy->isDisabled ? m_proxy->target.load() : nullptr;
    }
    // Throws an InvalidObjectException in place of null.
    ReferenceableClass* validPtr() const;
    void validateInstance(const ReferenceableClass* instance) const;

private:
    ProxyObject* m_proxy = nullptr;
};

// A `ProxyLink` to a T.
template <class T> class WeakPointer {
public:
    constexpr WeakPointer() = default;
    WeakPointer(T* target) : m_link(target) {}

    T* get() const { return static_cast<T*>(m_link.ptr()); }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return get() != nullptr; }

private:
    ProxyLink m_link;
};
