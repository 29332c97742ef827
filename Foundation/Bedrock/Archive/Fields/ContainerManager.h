// How the elements of a field are counted, made and walked. Every field has a manager: a single value is a
// container of one element. Managers are immutable and may be used on any thread. `field` is the address of
// the member; while loading it is null for a stored field that has no place any more.
#pragma once

#include "Bedrock/Archive/Fields/FieldLocation.h"
#include "Bedrock/Archive/Fields/FieldType.h"

#include <functional>
#include <memory>

struct ContainerMemoryStats;
class MyArchive;

class ContainerManager {
public:
    virtual ~ContainerManager() = default;

    virtual AString getName() const = 0;
    virtual ACollType getCollType() const = 0;
    // Returns the number of elements. Where that number is stored, writes it, or reads it and calls
    // `clearAndResize`.
    virtual std::size_t Serialize(void* field, MyArchive& ar) const = 0;
    // Replaces the content by `count` default elements, to be overwritten in order. Throws
    // `Archive::Exception*` if the container cannot hold that many.
    virtual void clearAndResize(void* field, std::size_t count) const = 0;
    // Needs no field if the size is fixed.
    virtual std::size_t size(void* field) const = 0;

    // Restores the order of elements that were overwritten, without moving them in memory. Keeps duplicates,
    // and then returns false.
    virtual bool fixOrdering(void* /*field*/) const { return true; }
    // The same, but destroys duplicates.
    virtual bool fixOrderingHard(void* field) const { return fixOrdering(field); }
    // Whether the elements are in strictly increasing order; true for a null field.
    virtual bool checkOrdering(void* /*field*/) const { return true; }

    // Decides by a key's memory.
    using KeyTest = std::function<bool(const void* key, std::size_t size)>;
    // Moves the elements of a set or map whose keys pass the test into a container of their own, without
    // moving them in memory. The order need not be right yet. Returns null if there are none. An empty test
    // takes those whose keys equal the one before, as `fixOrdering` leaves them.
    virtual std::shared_ptr<void> takeOut(void* /*field*/, const KeyTest& /*test*/) const { return nullptr; }

    // Bytes that the container takes besides its elements.
    virtual void overhead(void* field, std::size_t* fixed, std::size_t* perElement) const;
    virtual void getMemoryStats(void* /*field*/, ContainerMemoryStats* /*stats*/) const {}

    // Whether the elements may be read and written as one block.
    virtual bool contiguousStorage(void* field) const = 0;
    // The location of the first element of the field at `offset` inside `owner`. With `lazy`, the owner need
    // not have an address yet; the copier must then outlive the location.
    virtual FieldLocation* begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset, bool lazy,
                                  Polymorphic<FieldLocation>* storage) const = 0;
    // A shortcut past `begin_`: the first element if the others follow it in memory (as the characters of a
    // string do), else null.
    virtual void* firstElement(void* /*field*/) const { return nullptr; }
    // Whether the keys are pointers in an order of the class's own, which may depend on what they lead to.
    virtual bool hasOwnOrder() const { return false; }

protected:
    static void* fieldIn(const ConstLazyFieldLocationCopier& owner, unsigned offset); // null if the owner is
};

// Elements that lie in the field itself, and whose number is part of its type and is not stored.
class InPlaceContainerManager : public ContainerManager {
public:
    InPlaceContainerManager(std::size_t elemSize, std::size_t count) : m_elemSize(elemSize), m_count(count) {}

    std::size_t Serialize(void*, MyArchive&) const override { return m_count; }
    void clearAndResize(void*, std::size_t) const override {}
    std::size_t size(void*) const override { return m_count; }
    bool contiguousStorage(void*) const override { return true; }
    FieldLocation* begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset, bool lazy,
                          Polymorphic<FieldLocation>* storage) const override;
    void* firstElement(void* field) const override { return field; }

private:
    std::size_t m_elemSize;
    std::size_t m_count;
};

// A single value.
class SimpleFieldContainerManager final : public InPlaceContainerManager {
public:
    SimpleFieldContainerManager() : InPlaceContainerManager(sizeof(void*), 1) {}
    static const SimpleFieldContainerManager* Instance();
    static std::size_t static_size(const void*) { return 1; }
    static SimpleFieldLocation<sizeof(void*)> static_begin_read(void* field) {
        return SimpleFieldLocation<sizeof(void*)>(field);
    }

    AString getName() const override;
    ACollType getCollType() const override { return ACollType::None; }
};

// An array `T[N]`. Asking it for more than N elements raises `Archive::InvalidDD`.
class FixedArrayManager : public InPlaceContainerManager {
public:
    using InPlaceContainerManager::InPlaceContainerManager;

    AString getName() const override;
    ACollType getCollType() const override { return ACollType::FixedArray; }
    void clearAndResize(void* field, std::size_t count) const override;
};

// A stored array that the class no longer has.
class ObsoleteFixedArrayManager final : public InPlaceContainerManager {
public:
    explicit ObsoleteFixedArrayManager(std::size_t count) : InPlaceContainerManager(sizeof(void*), count) {}

    AString getName() const override;
    ACollType getCollType() const override { return ACollType::FixedArray; }
};

// Containers whose elements are stored behind their number, an unsigned 32-bit value.
class CollectionManager : public ContainerManager {
public:
    ACollType getCollType() const override { return ACollType::Collection; }
    // Storing raises `Archive::SoftwareProblem` for a size beyond 32 bits. Loading into a field raises
    // `Archive::CorruptData`, before memory is taken, for a large count that exceeds the bytes left in the
    // stream. A loader that knows the stored size of an element passes null, and checks the count itself.
    std::size_t Serialize(void* field, MyArchive& ar) const override;
    // `clearAndResize` for a stored count: raises `Archive::CorruptData` also if memory runs out.
    void resizeForLoad(void* field, std::uint32_t count, const MyArchive& ar) const;
    // The same, but keeps the present elements, which may move in memory. Only for contiguous storage.
    void growForLoad(void* field, std::uint32_t count, const MyArchive& ar) const;
    bool contiguousStorage(void*) const override { return false; }

private:
    virtual void grow(void* field, std::size_t count) const;
};

// The characters of an `AString`.
class AStringCollectionManager final : public CollectionManager {
public:
    // A longer string raises `Archive::CorruptData`; it only warns with "DontAbortLoadForTooManyExceptions".
    static constexpr std::size_t s_maxLength = 0x1000000;
    static AString tooLongMessage(int length);

    static const AStringCollectionManager* Instance();
    static std::size_t static_size(const void* field);
    static AStringLocation static_begin_read(const void* field);

    AString getName() const override;
    ACollType getCollType() const override { return ACollType::String; }
    void clearAndResize(void* field, std::size_t count) const override;
    std::size_t size(void* field) const override { return static_size(field); }
    void overhead(void* field, std::size_t* fixed, std::size_t* perElement) const override;
    void getMemoryStats(void* field, ContainerMemoryStats* stats) const override;
    FieldLocation* begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset, bool lazy,
                          Polymorphic<FieldLocation>* storage) const override;
    void* firstElement(void* field) const override;
};

// A stored collection or string that the class no longer has. It only loads: `size` is a fatal diagnostic.
class ByteEatingCollectionManager final : public CollectionManager {
public:
    static const ByteEatingCollectionManager* Instance();

    AString getName() const override;
    ACollType getCollType() const override { return ACollType::Any; }
    void clearAndResize(void*, std::size_t) const override {}
    std::size_t size(void* field) const override;
    FieldLocation* begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset, bool lazy,
                          Polymorphic<FieldLocation>* storage) const override;
};
