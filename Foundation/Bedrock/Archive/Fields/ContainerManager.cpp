/*
 * Counts, sizes and locates the elements of fields whose manager needs no template. A load goes
 * through `CollectionManager::Serialize`: it reads the count, compares a large one with what the
 * stream can still deliver, then lets the virtual `clearAndResize` make the elements, with memory
 * failures turned into `Archive::CorruptData`. The caller then overwrites them through `begin_` or
 * `firstElement`. Where the owner has no address, `begin_` yields a null or a deferred location.
 */
#include "Bedrock/Archive/Fields/ContainerManager.h"

#include "Bedrock/Archive/Fields/CollectionManagers.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Containers/ContainerMemoryStats.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <stdexcept>

namespace {

// Up to here a count costs too little memory to be checked. Above it, every element must have at least one
// byte in the stream.
constexpr std::uint32_t s_largestUncheckedCount = 4096;

[[noreturn]] void refuseCount(std::uint32_t count, const MyArchive& ar) {
    Archive::throwException(Archive::CorruptData,
                            AString().format("can't load a container of %u elements", count),
                            AString(ar.getFileName()));
}

// A count that exhausts memory is taken as a fault of the stream. The three handlers cover the
// standard library and MFC, which throws a pointer; `owned` holds that object while `refuseCount`
// throws. Other exceptions pass unchanged.
template <class Resize> void refuseIfTooLarge(std::uint32_t count, const MyArchive& ar, Resize resize) {
    try {
        resize();
    } catch (const std::bad_alloc&) {
        refuseCount(count, ar);
    } catch (const std::length_error&) {
        refuseCount(count, ar);
    } catch (CMemoryException* failure) {
        const OwnedException owned(failure);
        refuseCount(count, ar);
    }
}

AString& stringAt(const void* field) { return *static_cast<AString*>(const_cast<void*>(field)); }

} // namespace

void ContainerManager::overhead(void*, std::size_t* fixed, std::size_t* perElement) const {
    *fixed = 0;
    *perElement = 0;
}

// The null test matters: null plus an offset of 16 would be address 16, which no longer looks like
// a missing place.
void* ContainerManager::fieldIn(const ConstLazyFieldLocationCopier& owner, unsigned offset) {
    void* const object = owner.address();
    return object ? static_cast<std::byte*>(object) + offset : nullptr;
}

FieldLocation* InPlaceContainerManager::begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset,
                                               bool lazy, Polymorphic<FieldLocation>* storage) const {
    // Only here is the address put off; the location keeps a reference to `owner` and adds the
    // offset when asked. In the other cases the address is settled now.
    if (lazy && !owner.isAvailable())
        return FieldLocation::make<StackOffsetFieldLocation>(storage, owner, offset, m_elemSize);
    if (void* const field = fieldIn(owner, offset))
        return FieldLocation::make<ContiguousFieldLocation>(storage, field, m_elemSize);
    return FieldLocation::make<NullFieldLocation>(storage);
}

const SimpleFieldContainerManager* SimpleFieldContainerManager::Instance() {
    return DDImpl::theManager<SimpleFieldContainerManager>();
}

AString SimpleFieldContainerManager::getName() const { return {}; }

AString FixedArrayManager::getName() const { return AString().format("array[%d]", int(size(nullptr))); }

// Checks only and touches no element. With N = 2 a count of 3 raises, while a count of 1 passes
// and the second element keeps its value.
void FixedArrayManager::clearAndResize(void* field, std::size_t count) const {
    if (count > size(field)) Archive::raiseInvalidDDException(nullptr);
}

AString ObsoleteFixedArrayManager::getName() const { return "ObsoleteFixedArrayManager"; }

std::size_t CollectionManager::Serialize(void* field, MyArchive& ar) const {
    if (ar.IsStoring()) {
        const std::size_t count = size(field);
        // The cast below would store 4294967297 as 1.
        if (count > UINT32_MAX) Archive::raiseSoftwareProblemException(AString(ar.getFileName()));
        ar << std::uint32_t(count);
        return count;
    }
    std::uint32_t count = 0;
    ar >> count;
    if (!field) return count;
    // A count of 4096 goes straight on; 4097 must be backed by at least 4097 bytes. Elements may
    // take more memory than that, so `resizeForLoad` still has to expect a failure.
    if (count > s_largestUncheckedCount && !ar.canDeliver(count)) refuseCount(count, ar);
    resizeForLoad(field, count, ar);
    return count;
}

// Reached through `growForLoad` on a manager that does not override it, such as those of sets and
// maps.
void CollectionManager::grow(void*, std::size_t) const { dbgAssertionFailed(); }

void CollectionManager::resizeForLoad(void* field, std::uint32_t count, const MyArchive& ar) const {
    refuseIfTooLarge(count, ar, [&] { clearAndResize(field, count); });
}

void CollectionManager::growForLoad(void* field, std::uint32_t count, const MyArchive& ar) const {
    refuseIfTooLarge(count, ar, [&] { grow(field, count); });
}

const AStringCollectionManager* AStringCollectionManager::Instance() {
    return DDImpl::theManager<AStringCollectionManager>();
}

std::size_t AStringCollectionManager::static_size(const void* field) {
    return std::size_t(stringAt(field).getLength());
}

AStringLocation AStringCollectionManager::static_begin_read(const void* field) {
    return AStringLocation(stringAt(field));
}

AString AStringCollectionManager::tooLongMessage(int length) {
    return AString().format("String is too long; %d exceeds max length of 16mb characters.", length);
}

AString AStringCollectionManager::getName() const { return "AString"; }

void AStringCollectionManager::clearAndResize(void* field, std::size_t count) const {
    // With the debug mode set, 20,000,000 characters bring a warning and are loaded; without it
    // they raise. Above `longestPossible` the mode makes no difference, which also keeps the cast
    // to `int` in the last line in range.
    if (count > s_maxLength) {
        constexpr std::size_t longestPossible = INT32_MAX / sizeof(TCHAR) - 64; // with its header, in 2 GB
        const AString problem = tooLongMessage(int(count));
        if (count > longestPossible || !DebugModes::DontAbortLoadForTooManyExceptions.isSet())
            Archive::throwException(Archive::CorruptData, problem, nullptr);
        dbgWarn(problem);
    }
    // Assigns a new string rather than clearing the old one, so characters written into it do not
    // appear in strings that shared the former text.
    stringAt(field) = count ? AString(TCHAR(), int(count)) : AString();
}

void AStringCollectionManager::overhead(void*, std::size_t* fixed, std::size_t* perElement) const {
    *fixed = 16;
    *perElement = 0;
}

void AStringCollectionManager::getMemoryStats(void* field, ContainerMemoryStats* stats) const {
    stats->kind = ContainerMemoryStats::String;
    stats->elementSize = sizeof(TCHAR);
    stats->bytesInOwner = sizeof(AString);
    stats->furtherHeapBytes = 24;
    stats->elements = size(field);
    stats->spareSlots = 0;
    stats->furtherHeapBlocks = 1;
}

FieldLocation* AStringCollectionManager::begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset,
                                                bool, Polymorphic<FieldLocation>* storage) const {
    if (const void* const field = fieldIn(owner, offset))
        return FieldLocation::make<AStringLocation>(storage, stringAt(field));
    return FieldLocation::make<NullFieldLocation>(storage);
}

void* AStringCollectionManager::firstElement(void* field) const {
    return const_cast<TCHAR*>(stringAt(field).astr());
}

const ByteEatingCollectionManager* ByteEatingCollectionManager::Instance() {
    return DDImpl::theManager<ByteEatingCollectionManager>();
}

AString ByteEatingCollectionManager::getName() const { return "ByteEatingCollectionManager"; }

std::size_t ByteEatingCollectionManager::size(void*) const {
    dbgAssertionFailed();
    return 0;
}

FieldLocation* ByteEatingCollectionManager::begin_(const ConstLazyFieldLocationCopier&, unsigned, bool,
                                                   Polymorphic<FieldLocation>* storage) const {
    // Its address is null and stepping does nothing, so a loader can walk the stored count and
    // drop each value.
    return FieldLocation::make<NullFieldLocation>(storage);
}
