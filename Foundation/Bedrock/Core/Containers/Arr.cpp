/*
 * Does the untyped work behind a dynamic array: elements are placed by byte offset, and an
 * ArrElementType supplies the steps that need the real type. ArrImpl::insert gets space from
 * makeRoom, opens a gap, fills it through build and raises the count last; ArrImpl::remove does
 * the reverse. Both work on the ArrHdr in front of the elements. Insertion, removal and growth
 * keep the slots behind the count zero, because build leaves trivial default elements as it finds
 * them.
 */
#include "Bedrock/Core/Containers/Arr.h"

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Core/Containers/ContainerMemoryStats.h"
#include "Bedrock/Core/Containers/MemoryWatch.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/MemoryFiles/MemFile.h"

#include <algorithm>
#include <cstring>

namespace {

// Takes the caller's line, since __LINE__ in here would name this function.
void reportBrokenRule(int line) { dbgAssertionFailed(line, u"Arr"); }

bool isValid(const void* data, int line) {
    if (ArrImpl::dbgValid(data)) return true;
    dbgCrash("%s at line %d of %s\n", "Invalid array", line, u"Arr");
    return false;
}

// Capacity is not stored but worked out from the block size, so rounding to 8 bytes can add slots:
// 3 ints take 16 bytes and give capacity 4.
int capacityOf(const ArrHdr& header) { return ArrHdrInit::capacity(header.sizeInDoubles, header.elemSize); }

char* elementAt(void* data, Int64 index, int elemSize) { return static_cast<char*>(data) + index * elemSize; }

// Each replacement widens the step: an array that keeps growing is moved ever more seldom.
int grownCapacity(const ArrHdr& header, int more) {
    static constexpr int factors[] = {256, 256, 346, 424, 512};
    const int capacity = capacityOf(header);
    const int most = ArrHdrInit::max_size(header.elemSize);
    UInt64 factor = factors[std::min<int>(header.regrowCount, 4)];
    // Factors are in 1/256. From the sixth growth on they widen by 294/256 each time; the stop at
    // 2^40 keeps the product with a 16-bit growBy within 64 bits.
    for (int i = 4; i < header.regrowCount && factor < (UInt64(1) << 40); ++i) factor = (factor * 294) >> 8;
    const UInt64 step = ((header.growBy * factor) >> 8) + 1;
    // Adds whole steps until `more` fits. With growBy 2 the first step is 2 * 256 / 256 + 1 = 3,
    // so capacity 2 becomes 5; at regrowCount 3 the factor 424 gives step 4, and 11 becomes 15.
    const UInt64 grown = UInt64(capacity) + step * ((unsigned(more) + step - 1) / step);
    return int(std::min<UInt64>(grown, unsigned(most)));
}

// Returns a block of the size that begins with what `old`, which may be null, held. Frees `old`, unless it
// throws.
ArrHdr* resizedBlock(ArrHdr* old, UInt64 units) {
    void* const block = Allor::Native::reallo(old, 1, units * 8);
    if (!block) MemFile::raiseMemoryException(__LINE__, "Arr");
    return static_cast<ArrHdr*>(block);
}

bool makeFirstBlock(void** arr, int elemSize, int n, int growBy) {
    // A growBy of 0 is refused because it marks storage of the array's owner, which destroy does
    // not free.
    if (n < 1 || elemSize < 1 || elemSize > 65535 || growBy == 0 || n > ArrHdrInit::max_size(elemSize)) {
        reportBrokenRule(__LINE__);
        return false;
    }
    const UInt64 units = ArrHdrInit::sizeInDoubles(unsigned(n), elemSize);
    ArrHdr* const header = resizedBlock(nullptr, units);
    int growth = growBy < 0 ? 2 : std::min(growBy, 65535);
    if (growth == 1 && elemSize < 128) growth = 2;
    ArrHdrInit::init(header, std::uint32_t(units), 0, elemSize, growth);
    *arr = header + 1;
    return true;
}

bool makeRoom(void** arr, int elemSize, int n, int growBy) {
    if (!*arr) return makeFirstBlock(arr, elemSize, n, growBy);

    ArrHdr* header = ArrImpl::header(*arr);
    const Int64 needed = Int64(header->count) + n;
    if (needed <= capacityOf(*header)) return true;
    if (header->growBy == 0 || needed > ArrHdrInit::max_size(header->elemSize)) {
        reportBrokenRule(__LINE__);
        return false;
    }
    const UInt64 units = ArrHdrInit::sizeInDoubles(unsigned(grownCapacity(*header, n)), header->elemSize);
    header = resizedBlock(header, units);
    *arr = header + 1;
    const std::size_t used = sizeof(ArrHdr) + std::size_t(header->count) * header->elemSize;
    std::memset(reinterpret_cast<char*>(header) + used, 0, units * 8 - used);
    // The header was carried over with the old size in it, so capacityOf is wrong until this is
    // stored.
    header->sizeInDoubles = std::uint32_t(units);
    ++header->regrowCount;
    return true;
}

// With neither source nor construct function nothing is written, as zeroed slots already are the
// default elements. A function that throws must first destroy what it made, because insert then
// closes the gap by bytes.
void build(const ArrElementType& type, char* slot, const void* source, int n) {
    if (source && type.copy)
        type.copy(slot, source, n);
    else if (source)
        std::memcpy(slot, source, std::size_t(n) * type.size);
    else if (type.construct)
        type.construct(slot, n);
}

} // namespace

void ArrHdrInit::init(ArrHdr* header, std::uint32_t units, int count, int elemSize, int growBy) {
    std::memset(static_cast<void*>(header), 0, UInt64(units) * 8);
    *header = {count, units, std::uint16_t(growBy), std::uint16_t(elemSize), 0, ArrHdr::s_magic};
}

UInt64 ArrHdrInit::measureOverhead(const ArrHdr& header) {
    return nDbls(unsigned(capacityOf(header)), header.elemSize) * 8 - UInt64(header.count) * header.elemSize +
           sizeof(ArrHdr);
}

// Checks the request before touching the block and stores the count last, so a refusal or a
// throwing element leaves the old elements as they were. A block that has grown stays grown.
void* ArrImpl::insert(void** arr, const ArrElementType& type, const void* source, int position, int n,
                      int growBy) {
    if (!isValid(*arr, __LINE__)) return nullptr;
    const int count = size(*arr);
    const bool roomOnly = position == RoomOnly;
    if (roomOnly || position == AtEnd) position = count;
    if (n < 0 || position < 0 || position > count) {
        reportBrokenRule(__LINE__);
        return nullptr;
    }
    if (n == 0) return nullptr;

    // A source inside the array moves with it: remember which element it is.
    const char* const first = static_cast<const char*>(*arr);
    const char* const from = static_cast<const char*>(source);
    Int64 ownIndex = -1;
    if (from && from >= first && from < elementAt(*arr, count, type.size)) {
        ownIndex = (from - first) / type.size;
        // The gap would tear apart a run that straddles the insertion point: elements 0 and 1 at
        // position 1 are refused, since 0 < 1 and 0 + 2 > 1. A run ending at the point is
        // accepted.
        if ((ownIndex < position && ownIndex + n > position) || ownIndex + n > count) {
            dbgCrash("%s at line %d of %s\n", "Invalid request", __LINE__, u"Arr");
            return nullptr;
        }
        // Elements from the insertion point on move up by n. Inserting c and d of {a, b, c, d} at
        // 1 turns index 2 into 4, where c lies once the gap is open.
        if (ownIndex >= position) ownIndex += n;
    }

    if (!makeRoom(arr, type.size, n, growBy)) return nullptr;
    char* const slot = elementAt(*arr, position, type.size);
    if (roomOnly) return slot;

    const std::size_t added = std::size_t(n) * type.size;
    const std::size_t behind = std::size_t(count - position) * type.size;
    if (behind) {
        std::memmove(slot + added, slot, behind);
        MemoryWatch::report(slot, behind, slot + added);
        std::memset(slot, 0, added);
    }
    try {
        build(type, slot, ownIndex < 0 ? source : elementAt(*arr, ownIndex, type.size), n);
    } catch (...) {
        // The gap holds no live element by now, so moving the tail back restores the old order.
        // Clearing the bytes behind it makes those slots spare again.
        std::memmove(slot, slot + added, behind);
        std::memset(slot + behind, 0, added);
        MemoryWatch::report(slot + added, behind, slot);
        throw;
    }
    header(*arr)->count = count + n;
    return slot;
}

void ArrImpl::remove(void** arr, const ArrElementType& type, int position, int n) {
    if (n == 0 || !isValid(*arr, __LINE__)) return;
    const int count = size(*arr);
    if (count == 0) {
        dbgWarn(u"Can't remove the item because the array is empty.", DbgWarnSeverity::Info);
        return;
    }
    // Count 5 and n 1 give position 4, the last element. Asking for 4 of 3 gives -1, which the
    // next check refuses.
    if (position < 0) position = int(std::max<Int64>(Int64(count) - n, -1));
    if (n < 0 || position < 0 || Int64(position) + n > count) return reportBrokenRule(__LINE__);

    char* const slot = elementAt(*arr, position, type.size);
    const std::size_t removed = std::size_t(n) * type.size;
    const std::size_t behind = std::size_t(count - position - n) * type.size;
    if (type.destroy) type.destroy(n, slot);
    // Reported as freed before the tail is reported as moving to these addresses; in the other
    // order, the elements that just arrived would seem to be freed.
    MemoryWatch::report(slot, removed, nullptr);
    std::memmove(slot, slot + removed, behind);
    MemoryWatch::report(slot + removed, behind, slot);
    // These slots hold stale bytes after the move; cleared, they can serve as default elements
    // later.
    std::memset(slot + behind, 0, removed);
    header(*arr)->count = count - n;
}

void ArrImpl::copy(void** arr, const ArrElementType& type, const void* sourceData) {
    // Without this, the removal below would empty the source as well.
    if (sourceData && sourceData == *arr) return;
    if (!isValid(*arr, __LINE__) || !isValid(sourceData, __LINE__)) return;
    const int n = size(sourceData);
    // Storage that cannot grow is measured before the old elements go, so a refusal leaves them
    // intact.
    if (!relocatable(*arr) && n > capacityOf(*header(*arr))) return reportBrokenRule(__LINE__);
    if (const int count = size(*arr)) remove(arr, type, 0, count);
    if (n == 0) return;
    // Matters when the target has no block yet. A source in its owner's storage has 0, which
    // makeFirstBlock refuses, hence the 2.
    const int growBy = header(sourceData)->growBy;
    insert(arr, type, sourceData, 0, n, growBy ? growBy : 2);
}

void ArrImpl::resize(void** arr, const ArrElementType& type, int n, int growBy) {
    if (!arr || n < 0 || type.size <= 0) return reportBrokenRule(__LINE__);
    const int count = size(*arr);
    if (n < count)
        remove(arr, type, n, count - n);
    else
        insert(arr, type, nullptr, AtEnd, n - count, growBy);
}

void ArrImpl::reserve(void** arr, const ArrElementType& type, int wanted, int growBy) {
    if (!arr || wanted < 0 || type.size <= 0) return reportBrokenRule(__LINE__);
    if (!isValid(*arr, __LINE__)) return;
    const int capacity = *arr ? capacityOf(*header(*arr)) : 0;
    if (wanted > capacity) insert(arr, type, nullptr, RoomOnly, wanted - capacity, growBy);
}

void ArrImpl::destroy(void** arr, const ArrElementType& type) noexcept {
    if (!*arr) return;
    // A damaged header is reported, but the block is neither freed nor nulled. The exception is
    // caught here because the function is noexcept.
    try {
        if (!isValid(*arr, __LINE__)) return;
    } catch (const DbgCrashException&) {
        return;
    }
    ArrHdr* const block = header(*arr);
    if (type.destroy) type.destroy(block->count, *arr);
    if (block->growBy > 0)
        Allor::Native::deallo(block);
    else
        block->count = 0;
    *arr = nullptr;
}

int ArrImpl::size(const void* data) { return data && isValid(data, __LINE__) ? header(data)->count : 0; }

void* ArrImpl::end(void* data) {
    return data && isValid(data, __LINE__) ? elementAt(data, header(data)->count, header(data)->elemSize)
                                           : data;
}

void* ArrImpl::last(void* data) {
    return size(data) ? elementAt(data, header(data)->count - 1, header(data)->elemSize) : nullptr;
}

// Null counts as relocatable, because the first insertion allocates a block that can grow.
bool ArrImpl::relocatable(const void* data) {
    return !data || (isValid(data, __LINE__) && header(data)->growBy > 0);
}

int ArrImpl::max_size(const void* data, int elemSize) {
    if (data && isValid(data, __LINE__) && header(data)->growBy == 0) return capacityOf(*header(data));
    if (elemSize >= 1 && elemSize <= 65535) return ArrHdrInit::max_size(elemSize);
    reportBrokenRule(__LINE__);
    return 0;
}

void ArrImpl::reportFixedStorage() noexcept {
    try {
        reportBrokenRule(__LINE__);
    } catch (const DbgCrashException&) {
        // Moves let nothing out.
    }
}

void ArrImpl::dbgMemusage(const void* data, int* count, int* capacity, UInt64* overhead, int* elemSize,
                          int* regrowCount, int* growBy) {
    // Two units are the bare header, so the capacity comes out as 0; the element size of 1 avoids
    // a division by zero.
    static constexpr ArrHdr none = {0, 2, 0, 1, 0, ArrHdr::s_magic};
    const bool valid = dbgValid(data);
    if (!valid) dbgPrintf("%s at line %d of %s\n", "Invalid array", __LINE__, u"Arr");
    const ArrHdr& head = data && valid ? *header(data) : none;
    const auto put = [](auto* out, auto value) {
        if (out) *out = value;
    };
    const bool any = &head != &none;
    put(count, head.count);
    put(capacity, capacityOf(head));
    put(overhead, any ? ArrHdrInit::measureOverhead(head) : 0);
    put(elemSize, any ? int(head.elemSize) : 0);
    put(regrowCount, int(head.regrowCount));
    put(growBy, int(head.growBy));
}

void ArrImpl::getMemoryStats(const void* data, ContainerMemoryStats* stats) {
    stats->kind = ContainerMemoryStats::Array;
    if (!data) return;
    if (!dbgValid(data)) return dbgPrintf("%s at line %d of %s\n", "Invalid array", __LINE__, u"Arr");
    const ArrHdr& head = *header(data);
    const int capacity = capacityOf(head);
    stats->elementSize = head.elemSize;
    stats->overheadPerElement = 0;
    // Header and rounding alone, as the slots are counted below: for 3 ints, 32 - 4 * 4 = 16.
    stats->furtherHeapBytes = UInt64(head.sizeInDoubles) * 8 - UInt64(capacity) * head.elemSize;
    stats->elements = UInt64(head.count);
    stats->spareSlots = UInt64(capacity - head.count);
    stats->furtherHeapBlocks = 1;
}
