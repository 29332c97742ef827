// Weak references: a `ProxyLink` to an object of a class that derives from `ReferenceableClass` reads null as
// soon as the object is gone. Links may be made, copied and dropped on any thread; reading one while another
// thread destroys its target is the caller's affair.
#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

template <class T> class FriendOf;
class ProxyLink;
class ReferenceableClass;

// Stands between an object and its links, and lives as long as there are any.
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

    // The record of this object's links, counted once more.
    ProxyObject* acquireProxy(FriendOf<ProxyLink>);
    // The present links read null from now on.
    void abandonReferences() const {
        if (hasLiveProxy()) dropProxy();
    }
    // The same, until they are enabled again.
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
    ProxyLink& operator=(ProxyLink other) noexcept {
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
