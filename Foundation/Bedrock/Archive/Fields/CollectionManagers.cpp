/*
 * Handles any `Arr` field without knowing its C++ type: the field is read as one pointer to the
 * first element, and `ArrImpl` does the work from the element description. A load empties the
 * array, grows it to the stored count and then walks it as one contiguous block.
 */
#include "Bedrock/Archive/Fields/CollectionManagers.h"

#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

namespace {

constexpr int growBy = 1; // a loaded array seldom grows

} // namespace

AString ArrManager::getName() const { return "Arr"; }

void ArrManager::clearAndResize(void* field, std::size_t count) const {
    void** const arr = static_cast<void**>(field);
    // Without this step `grow` would keep the old elements in front of the new ones.
    if (*arr) ArrImpl::resize(arr, m_elementType, 0, growBy);
    if (count > 0) grow(field, count);
}

void ArrManager::grow(void* field, std::size_t count) const {
    void** const arr = static_cast<void**>(field);
    // Must precede the cast to `int` below, which cannot hold every `std::size_t`.
    if (count > std::size_t(ArrImpl::max_size(*arr, m_elementType.size)))
        Archive::raiseCorruptDataException(nullptr);
    ArrImpl::resize(arr, m_elementType, int(count), growBy);
}

std::size_t ArrManager::size(void* field) const { return std::size_t(ArrImpl::size(firstElement(field))); }

void ArrManager::overhead(void* field, std::size_t* fixed, std::size_t* perElement) const {
    // Without storage there is no header to measure.
    const void* const data = firstElement(field);
    *fixed = data ? sizeof(ArrHdr) : 0;
    *perElement = data ? ArrHdrInit::measureOverhead(*ArrImpl::header(data)) : 0;
}

void ArrManager::getMemoryStats(void* field, ContainerMemoryStats* stats) const {
    ArrImpl::getMemoryStats(firstElement(field), stats);
}

FieldLocation* ArrManager::begin_(const ConstLazyFieldLocationCopier& owner, unsigned offset, bool,
                                  Polymorphic<FieldLocation>* storage) const {
    void* const field = fieldIn(owner, offset);
    if (!field) return FieldLocation::make<NullFieldLocation>(storage);
    return FieldLocation::make<ContiguousFieldLocation>(storage, firstElement(field), m_elementType.size);
}
