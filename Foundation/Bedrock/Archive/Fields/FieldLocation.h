// Cursors over the elements of a field. A container manager makes one for the first element:
//
//     SimpleFieldLocation<8> object(address);
//     Polymorphic<FieldLocation> room;
//     FieldLocation& element = *manager->begin_(object, offset, /*lazy=*/false, &room);
//     for (std::size_t i = 0; i < count; ++i, ++element) use(element.address());
//
// Every function that takes a `Polymorphic<FieldLocation>*` builds the location in that room, which owns it.
// Given null, it builds the location on the heap, and the caller owns it.
#pragma once

#include "Bedrock/Core/Ownership/RefPtr.h"

#include <cstddef>
#include <new>
#include <utility>

class AString;

// Room for one object of a class derived from Base.
template <class Base> class Polymorphic {
public:
    Polymorphic() = default;
    Polymorphic(const Polymorphic&) = delete;
    Polymorphic& operator=(const Polymorphic&) = delete;
    ~Polymorphic() { reset(); }

    // Destroys the present object first.
    template <class Derived, class... Args> Derived* emplace(Args&&... args) {
        static_assert(sizeof(Derived) <= sizeof(m_room) && alignof(Derived) <= alignof(void*));
        reset();
        Derived* const object = ::new (m_room) Derived(std::forward<Args>(args)...);
        m_object = object;
        return object;
    }
    void reset() {
        if (m_object) std::exchange(m_object, nullptr)->~Base();
    }

    bool isEngaged() const { return m_object != nullptr; }
    Base* get() const { return m_object; }
    Base* operator->() const { return m_object; }
    Base& operator*() const { return *m_object; }

private:
    Base* m_object = nullptr;
    alignas(void*) std::byte m_room[40];
};

class FieldLocation {
public:
    virtual ~FieldLocation() = default;

    // Called before the element is written to.
    virtual void prepare() {}
    // False while the object that holds the element has no address yet.
    virtual bool isAvailable() const { return true; }
    // The current element. Null means that there is no place for it: a loader drops the value.
    virtual void* address() const = 0;
    virtual std::size_t elemSize() const = 0;
    // A location at the same element that does not depend on the caller's stack.
    virtual FieldLocation* copy(Polymorphic<FieldLocation>* storage) const = 0;
    virtual void operator++() = 0;           // not beyond the end
    virtual std::size_t memSize() const = 0; // of this object

    ThreadSafeReferenceCount& getRefCt() const { return m_refCount; }

    template <class Location, class... Args>
    static FieldLocation* make(Polymorphic<FieldLocation>* storage, Args&&... args) {
        if (storage) return storage->emplace<Location>(std::forward<Args>(args)...);
        return new Location(std::forward<Args>(args)...);
    }

private:
    mutable ThreadSafeReferenceCount m_refCount;
};

// Designates the object that holds a field by that object's location, which must outlive the copier.
class ConstLazyFieldLocationCopier {
public:
    ConstLazyFieldLocationCopier(const FieldLocation& target) : m_target(&target) {}

    const FieldLocation& target() const { return *m_target; }
    bool isAvailable() const { return m_target->isAvailable(); }
    void* address() const { return m_target->address(); }
    // A copy of the target on the heap, made on the first call and shared by all callers.
    const RefPtr<FieldLocation>& sharedTarget() const;

private:
    const FieldLocation* m_target;
    mutable RefPtr<FieldLocation> m_sharedTarget;
};
using LazyFieldLocationCopier = ConstLazyFieldLocationCopier;

// No element.
class NullFieldLocation final : public FieldLocation {
public:
    void* address() const override { return nullptr; }
    std::size_t elemSize() const override { return sizeof(void*); }
    FieldLocation* copy(Polymorphic<FieldLocation>* storage) const override;
    void operator++() override {}
    std::size_t memSize() const override { return sizeof(*this); }
};

// Elements that lie one after another. With an element size of 0 there is one element only. Asking for a null
// address raises `Archive::CorruptData`.
class ContiguousFieldLocation : public FieldLocation {
public:
    ContiguousFieldLocation(void* first, std::size_t elemSize)
        : m_address(static_cast<std::byte*>(first)), m_elemSize(elemSize) {}

    void* address() const final;
    std::size_t elemSize() const final { return m_elemSize; }
    FieldLocation* copy(Polymorphic<FieldLocation>* storage) const override;
    void operator++() final { m_address = m_address && m_elemSize ? m_address + m_elemSize : nullptr; }
    std::size_t memSize() const final { return sizeof(*this); }

private:
    std::byte* m_address;
    std::size_t m_elemSize;
};

template <std::size_t N> class SimpleFieldLocation final : public ContiguousFieldLocation {
public:
    explicit SimpleFieldLocation(void* first) : ContiguousFieldLocation(first, N) {}
};

// The characters of a string. They may be written only after `clearAndResize`, since strings share them.
// Copying the location is a fatal diagnostic.
class AStringLocation final : public ContiguousFieldLocation {
public:
    explicit AStringLocation(const AString& text);
    FieldLocation* copy(Polymorphic<FieldLocation>* storage) const override;
};

// Elements at an offset inside an object that has no address yet; the copier must outlive the location. A
// copy is a plain location if the address is known by then, and an `OffsetFieldLocation` otherwise.
class StackOffsetFieldLocation final : public FieldLocation {
public:
    StackOffsetFieldLocation(const ConstLazyFieldLocationCopier& owner, unsigned offset, std::size_t elemSize)
        : m_offset(offset), m_owner(owner), m_elemSize(elemSize) {}

    bool isAvailable() const override { return m_owner.isAvailable(); }
    void* address() const override;
    std::size_t elemSize() const override { return m_elemSize; }
    FieldLocation* copy(Polymorphic<FieldLocation>* storage) const override;
    void operator++() override { m_offset += unsigned(m_elemSize); }
    std::size_t memSize() const override { return sizeof(*this); }

private:
    unsigned m_offset;
    const ConstLazyFieldLocationCopier& m_owner;
    std::size_t m_elemSize;
};

// The same, sharing the location of the object. Copying it raises `Archive::CorruptData`.
class OffsetFieldLocation final : public FieldLocation {
public:
    OffsetFieldLocation(RefPtr<FieldLocation> owner, unsigned offset, std::size_t elemSize)
        : m_offset(offset), m_owner(std::move(owner)), m_elemSize(elemSize) {}

    bool isAvailable() const override { return m_owner && m_owner->isAvailable(); }
    void* address() const override;
    std::size_t elemSize() const override { return m_elemSize; }
    FieldLocation* copy(Polymorphic<FieldLocation>* storage) const override;
    void operator++() override { m_offset += unsigned(m_elemSize); }
    std::size_t memSize() const override { return sizeof(*this); }

private:
    unsigned m_offset;
    RefPtr<FieldLocation> m_owner;
    std::size_t m_elemSize;
};
