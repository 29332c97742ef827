// The library's dynamic array. An Arr is one pointer, null until the first insertion, to elements that follow
// a 16-byte header. The work is done by untyped functions, so an Arr of a new type costs little code. Indices
// are not checked. Throws CMemoryException* when memory is exhausted.
//
// Elements are moved as bytes when the array grows: an element may not hold a pointer into itself
// (std::string does).
#pragma once

#include "Platform/Base/Types.h"

#include <initializer_list>
#include <iosfwd>
#include <new>
#include <type_traits>
#include <utility>

struct ContainerMemoryStats;

struct ArrHdr {
    static constexpr std::uint16_t s_magic = 12345;

    std::int32_t count;
    std::uint32_t sizeInDoubles; // of the whole block, in units of 8 bytes
    std::uint16_t growBy;        // 0: the storage belongs to the owner of the array, which cannot grow
    std::uint16_t elemSize;
    std::uint16_t regrowCount;
    std::uint16_t magic;
};
static_assert(sizeof(ArrHdr) == 16);

class ArrHdrInit {
public:
    // Lays out a header in memory that the caller provides; the elements follow it.
    static void init(ArrHdr* header, std::uint32_t units, int count, int elemSize, int growBy);

    static constexpr UInt64 nDbls(UInt64 n, int elemSize) { return (UInt64(elemSize) * n + 7) / 8; }
    static constexpr UInt64 sizeInDoubles(UInt64 n, int elemSize) {
        return nDbls(n == 1 ? 2 : n, elemSize) + 2;
    }
    static constexpr UInt64 slotCount(std::uint32_t units, int elemSize) {
        return (UInt64(units) * 8 - 16) / unsigned(elemSize);
    }
    // The largest block has one slot more than can be counted.
    static constexpr int capacity(std::uint32_t units, int elemSize) {
        return int(slotCount(units, elemSize) < 2147483647 ? slotCount(units, elemSize) : 2147483647);
    }
    static constexpr int max_size(int elemSize) {
        const UInt64 most = 34359738344 / unsigned(elemSize);
        return most < 2147483647 ? int(most) : 2147483647;
    }
    // Bytes of the block that hold no live element.
    static UInt64 measureOverhead(const ArrHdr& header);
};

// The operations on elements of one type. A null function means the trivial one: zero fill, byte copy, no
// destruction.
struct ArrElementType {
    int size;
    void (*construct)(void* first, int n); // in zeroed slots
    void (*copy)(void* destination, const void* source, int n);
    void (*destroy)(int n, void* first);
};

// `arr` is the address of an array's data pointer, `data` the pointer itself. A request that cannot be met is
// a fatal diagnostic and leaves the array as it was.
class ArrImpl {
public:
    enum Position : int { AtEnd = -1, RoomOnly = -2 };

    // Inserts copies of n elements at `source`, or n default elements, and returns the first; a source may
    // lie in the array itself. RoomOnly makes room for n more elements behind the last.
    static void* insert(void** arr, const ArrElementType& type, const void* source, int position, int n,
                        int growBy);
    // A negative position removes the last n.
    static void remove(void** arr, const ArrElementType& type, int position, int n);
    static void copy(void** arr, const ArrElementType& type, const void* sourceData);
    static void resize(void** arr, const ArrElementType& type, int n, int growBy);
    static void reserve(void** arr, const ArrElementType& type, int wanted, int growBy);
    static void destroy(void** arr, const ArrElementType& type) noexcept;

    static int size(const void* data);
    static void* end(void* data);
    static void* last(void* data);
    static bool relocatable(const void* data);
    static int max_size(const void* data, int elemSize);

    static bool dbgValid(const void* data) { return !data || header(data)->magic == ArrHdr::s_magic; }
    static void dbgMemusage(const void* data, int* count, int* capacity, UInt64* overhead, int* elemSize,
                            int* regrowCount, int* growBy);
    static void getMemoryStats(const void* data, ContainerMemoryStats* stats);

    static bool isOwnBlock(const void* data) {
        return !data || (header(data)->magic == ArrHdr::s_magic && header(data)->growBy > 0);
    }
    static void reportFixedStorage() noexcept;
    static ArrHdr* header(const void* data) { return static_cast<ArrHdr*>(const_cast<void*>(data)) - 1; }
};

template <class T> inline constexpr bool isStdString = false;
template <class C, class... Rest> inline constexpr bool isStdString<std::basic_string<C, Rest...>> = true;

template <class T> class Arr {
public:
    using value_type = T;
    using iterator = T*;
    using const_iterator = const T*;
    static constexpr int s_growBy = 2;

    constexpr Arr() = default;
    // These delegate, so that the destructor runs when an element's constructor throws.
    explicit Arr(int n) : Arr() { resize(n); }
    Arr(const T* source, int n) : Arr() { append(source, n); }
    Arr(std::initializer_list<T> list) : Arr() { append(list.begin(), int(list.size())); }
    Arr(const Arr& other) : Arr() { copy(other); }
    Arr(Arr&& other) noexcept { swap(other); }
    ~Arr() {
        if (m_data) ArrImpl::destroy(&m_data, elementType());
    }
    Arr& operator=(const Arr& other) {
        if (ArrImpl::relocatable(m_data))
            Arr(other).swap(*this);
        else
            copy(other);
        return *this;
    }
    Arr& operator=(Arr&& other) noexcept {
        swap(other);
        return *this;
    }
    // Move operations swap too. An array whose storage its owner provides cannot be swapped: that is a fatal
    // diagnostic, and both arrays stay unchanged.
    void swap(Arr& other) noexcept {
        if (ArrImpl::isOwnBlock(m_data) && ArrImpl::isOwnBlock(other.m_data))
            std::swap(m_data, other.m_data);
        else
            ArrImpl::reportFixedStorage();
    }

    int size() const { return m_data ? ArrImpl::header(m_data)->count : 0; }
    bool empty() const { return size() == 0; }
    int capacity() const {
        return m_data ? ArrHdrInit::capacity(ArrImpl::header(m_data)->sizeInDoubles, sizeof(T)) : 0;
    }
    T* data() { return static_cast<T*>(m_data); }
    const T* data() const { return static_cast<const T*>(m_data); }
    T* begin() { return data(); }
    T* end() { return data() + size(); }
    const T* begin() const { return data(); }
    const T* end() const { return data() + size(); }
    T& operator[](int index) { return data()[index]; }
    const T& operator[](int index) const { return data()[index]; }
    T& last() { return data()[size() - 1]; }
    const T& last() const { return data()[size() - 1]; }

    void appendOne(const T& value) {
        if constexpr (std::is_array_v<T>)
            append(&value, 1);
        else if (mayBeFull()) [[unlikely]]
            growAndAppend(T(value));
        else
            constructLast(value);
    }
    void appendOne(T&& value) {
        if constexpr (std::is_array_v<T>)
            append(&value, 1);
        else if (mayBeFull()) [[unlikely]]
            growAndAppend(T(std::move(value)));
        else
            constructLast(std::move(value));
    }
    void push_back(const T& value) { appendOne(value); }
    void push_back(T&& value) { appendOne(std::move(value)); }
    T* append(const T* source, int n) { return insert(ArrImpl::AtEnd, source, n); }
    void concat(const Arr& other) { append(other.data(), other.size()); }
    // Appends n default elements and returns the first.
    T* extend(int n) {
        static_assert(std::is_default_constructible_v<T>, "the elements of this Arr have no default");
        return static_cast<T*>(ArrImpl::insert(&m_data, elementType(), nullptr, ArrImpl::AtEnd, n, s_growBy));
    }

    T* insert(int position, const T* source, int n) {
        return static_cast<T*>(ArrImpl::insert(&m_data, copyingElementType(), source, position, n, s_growBy));
    }
    void insertOne(int position, const T& value) { insert(position, &value, 1); }
    void inject(int position, const Arr& other) { insert(position, other.data(), other.size()); }

    void remove(int position, int n = 1) { ArrImpl::remove(&m_data, elementType(), position, n); }
    void clear() { shrink(0); }
    void resize(int n) {
        static_assert(std::is_default_constructible_v<T>, "the elements of this Arr have no default");
        ArrImpl::resize(&m_data, elementType(), n, s_growBy);
    }
    // `expand` only grows the array to n elements; `shrink` only reduces it.
    void expand(int n) {
        if (n > size()) resize(n);
    }
    void shrink(int n) {
        if (n < size()) remove(n, size() - n);
    }
    void reserve(int wanted) { ArrImpl::reserve(&m_data, elementType(), wanted, s_growBy); }

    // Returns the index of the first element from `start` on that the predicate accepts, or -1.
    template <class Predicate> int find(Predicate&& accepts, int start = 0) const {
        for (int i = start; i < size(); ++i)
            if (accepts((*this)[i])) return i;
        return -1;
    }

    friend bool operator==(const Arr& a, const Arr& b) {
        if (a.size() != b.size()) return false;
        for (int i = 0; i < a.size(); ++i)
            if (!(a[i] == b[i])) return false;
        return true;
    }

    // For the operations that copy no element.
    static const ArrElementType& elementType() {
        static_assert(sizeof(T) <= 65535 && alignof(T) <= 16, "too large for an Arr");
        static_assert(!isStdString<T>, "std::string points into itself: keep AString, or a std::vector");
        static constexpr ArrElementType type = describeElements(/*copy=*/nullptr);
        return type;
    }

private:
    // Only what copies instantiates this: a container of owners claims to be copyable, but its copy does not
    // compile.
    static const ArrElementType& copyingElementType() {
        // Plain arrays, such as the points of an Arr<double[3]>, are copied as bytes.
        static_assert(std::is_copy_constructible_v<T> ||
                          (std::is_array_v<T> && std::is_trivially_copyable_v<T>),
                      "the elements of this Arr cannot be copied");
        static constexpr ArrElementType type =
            describeElements(std::is_trivially_copyable_v<T> ? nullptr : copyElements);
        return type;
    }
    static constexpr ArrElementType describeElements(decltype(ArrElementType::copy) copy) {
        return {sizeof(T), std::is_trivially_default_constructible_v<T> ? nullptr : constructElements, copy,
                std::is_trivially_destructible_v<T> ? nullptr : destroyElements};
    }
    static void constructElements(void* first, int n) {
        if constexpr (std::is_default_constructible_v<T>)
            build(first, n, [](void* slot, int) { new (slot) T(); });
    }
    static void copyElements(void* destination, const void* source, int n) {
        if constexpr (std::is_copy_constructible_v<T>)
            build(destination, n, [&](void* slot, int i) { new (slot) T(static_cast<const T*>(source)[i]); });
    }
    static void destroyElements(int n, void* first) {
        if constexpr (!std::is_trivially_destructible_v<T>)
            for (int i = 0; i < n; ++i) static_cast<T*>(first)[i].~T();
    }
    template <class Make> static void build(void* first, int n, Make make) {
        int made = 0;
        try {
            for (; made < n; ++made) make(static_cast<std::remove_const_t<T>*>(first) + made, made);
        } catch (...) {
            destroyElements(made, first);
            throw;
        }
    }

    // Also true for the largest block, whose slot count overflows an int.
    bool mayBeFull() const {
        return !m_data ||
               size() >= int(ArrHdrInit::slotCount(ArrImpl::header(m_data)->sizeInDoubles, sizeof(T)));
    }
    template <class V> void constructLast(V&& value) {
        ArrHdr& header = *ArrImpl::header(m_data);
        new (data() + header.count) T(std::forward<V>(value));
        ++header.count;
    }
    // `value` must not be one of the elements, which are about to move.
    [[gnu::noinline]] void growAndAppend(T&& value) {
        if (ArrImpl::insert(&m_data, elementType(), nullptr, ArrImpl::RoomOnly, 1, s_growBy))
            constructLast(std::move(value));
    }
    void copy(const Arr& other) { ArrImpl::copy(&m_data, copyingElementType(), other.m_data); }

    void* m_data = nullptr;
};

template <class T> class ArrStack : public Arr<T> {
public:
    using Arr<T>::Arr;

    void push(const T& value) { this->appendOne(value); }
    void push(T&& value) { this->appendOne(std::move(value)); }
    void pop() { this->remove(-1, 1); }
    T& top() { return this->last(); }
    const T& top() const { return this->last(); }
};
