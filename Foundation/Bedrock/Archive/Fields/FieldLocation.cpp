/*
 * Works out where an element lies when its owner may have no address yet. Cursors with a deferred
 * owner add the offset on each call of `address`; copying a `StackOffsetFieldLocation` frees it
 * from the caller's stack, settling the address if it is known and otherwise sharing a heap copy
 * of the owner's location.
 */
#include "Bedrock/Archive/Fields/FieldLocation.h"

#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace {

// An object without a place has no place for its fields either.
void* offsetFrom(void* object, unsigned offset) {
    return object ? static_cast<std::byte*>(object) + offset : nullptr;
}

} // namespace

const RefPtr<FieldLocation>& ConstLazyFieldLocationCopier::sharedTarget() const {
    if (!m_sharedTarget) m_sharedTarget = m_target->copy(nullptr);
    return m_sharedTarget;
}

FieldLocation* NullFieldLocation::copy(Polymorphic<FieldLocation>* storage) const {
    return make<NullFieldLocation>(storage);
}

void* ContiguousFieldLocation::address() const {
    // Also met after stepping past the single element of size 0, which leaves a null address.
    if (!m_address) Archive::raiseCorruptDataException(nullptr);
    return m_address;
}

FieldLocation* ContiguousFieldLocation::copy(Polymorphic<FieldLocation>* storage) const {
    return make<ContiguousFieldLocation>(storage, m_address, m_elemSize);
}

AStringLocation::AStringLocation(const AString& text)
    : ContiguousFieldLocation(const_cast<TCHAR*>(text.astr()), sizeof(TCHAR)) {}

FieldLocation* AStringLocation::copy(Polymorphic<FieldLocation>* storage) const {
    dbgAssertionFailed();
    return make<NullFieldLocation>(storage);
}

void* StackOffsetFieldLocation::address() const { return offsetFrom(m_owner.address(), m_offset); }

FieldLocation* StackOffsetFieldLocation::copy(Polymorphic<FieldLocation>* storage) const {
    // The offset already includes the steps taken: from 16, two steps over 8-byte elements give
    // the copy 32.
    if (!isAvailable())
        return make<OffsetFieldLocation>(storage, m_owner.sharedTarget(), m_offset, m_elemSize);
    if (void* const element = address()) return make<ContiguousFieldLocation>(storage, element, m_elemSize);
    // A contiguous location would raise when asked for a null address; this one returns null, and
    // the loader drops the value.
    return make<NullFieldLocation>(storage);
}

void* OffsetFieldLocation::address() const {
    if (!m_owner) Archive::raiseCorruptDataException(nullptr);
    return offsetFrom(m_owner->address(), m_offset);
}

FieldLocation* OffsetFieldLocation::copy(Polymorphic<FieldLocation>*) const {
    Archive::raiseCorruptDataException(nullptr);
}
