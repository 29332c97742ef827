/*
 * Moves single field values between memory and an archive. Callers get a shared serializer, by
 * data type from `serializerOfDataType` or from `Instance`, and call `Serialize`, whose direction
 * follows the mode of the archive. Loading reads and decodes the whole value before the field is
 * touched, so a null field consumes the same bytes and a failed read leaves the field as it was.
 * Bool, GUID and class references replace only `Serialize`; the character and reference count
 * serializers build on those of short and int.
 */
#include "Bedrock/Archive/Fields/FieldSerializer.h"

#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Base/NeverDestroyed.h"

#include <atomic>
#include <cstring>

namespace {

template <class Serializer> const Serializer* theInstance() {
    // Initialization of a local static is thread-safe, so first calls may race. Each serializer
    // type has its own instance.
    static const NeverDestroyed<Serializer> instance;
    return &*instance;
}

template <class T> T read(MyArchive& ar) {
    // Left uninitialized; a short read throws, so it is not returned half read.
    T value;
    ar >> value;
    return value;
}

// The value's type also decides how many bytes of the field are written, so callers must pass
// exactly the field's type, such as a bool and not the stored byte.
template <class T> void deliver(void* field, const T& value) {
    if (field) *static_cast<T*>(field) = value;
}

bool isStoredBool(unsigned char stored) { return stored <= 1 || stored == 'T' || stored == 'F'; }

void noteSkippedCorruptBool() {
    constexpr int mostComments = 10;
    static constinit std::atomic<int> s_comments = 0;
    // The second test limits the comments: if two threads pass the first one at 9, their
    // increments return 9 and 10, and only one comments. The first test keeps later calls from
    // driving the counter towards overflow.
    if (s_comments < mostComments && s_comments++ < mostComments)
        FYI::fyiComment("SerialSimple<bool>::Serialize - Encountered a corrupt boolean value. Luckily we did "
                        "not need it.");
}

} // namespace

bool decodeStoredBool(unsigned char stored, const MyArchive& ar) {
    if (!isStoredBool(stored))
        Archive::throwException(Archive::CorruptData, "a boolean value is not expected, so it is corrupted.",
                                AString(ar.getFileName()));
    // Only 0 and 'F' remain for false here. Without the check above, a stored 2 would quietly load
    // as false.
    return stored == 1 || stored == 'T';
}

template <class T> const SerialSimple<T>* SerialSimple<T>::Instance() { return theInstance<SerialSimple>(); }

template <class T> void SerialSimple<T>::Serialize(void* field, MyArchive& ar, const AArchiveOptions&) const {
    // Storing dereferences the field unchecked; null is allowed only when loading.
    if (ar.IsStoring())
        ar << *static_cast<const T*>(field);
    else
        deliver(field, read<T>(ar));
}

template <class T> void SerialSimple<T>::copy(void* destination, const void* source) const {
    // Allows source and destination to overlap or be the same field, and copies a bool as a raw
    // byte, whatever it holds.
    std::memmove(destination, source, sizeof(T));
}

template <class T> std::size_t SerialSimple<T>::fieldSize() const { return sizeof(T); }

template <> void SerialSimple<bool>::Serialize(void* field, MyArchive& ar, const AArchiveOptions&) const {
    if (ar.IsStoring()) {
        // Reading such a byte as a bool would be undefined behaviour. As an unsigned char, 0xCD
        // simply counts as true.
        ar << (*static_cast<const unsigned char*>(field) != 0); // a field without a value may hold any byte
        return;
    }
    const auto stored = read<unsigned char>(ar);
    // A corrupt value stops the load only if somebody needs it.
    if (field)
        deliver(field, decodeStoredBool(stored, ar));
    else if (!isStoredBool(stored))
        noteSkippedCorruptBool();
}

template <> void SerialSimple<GUID>::Serialize(void* field, MyArchive& ar, const AArchiveOptions&) const {
    static_assert(sizeof(GUID) == 16);
    if (ar.IsStoring()) {
        ar.Write(field, sizeof(GUID));
        return;
    }
    // Elements of a braced list are evaluated left to right, so the first eight bytes of the
    // stream become the first half.
    const UInt64 halves[] = {read<UInt64>(ar), read<UInt64>(ar)};
    if (field) std::memcpy(field, halves, sizeof(GUID));
}

template <>
void SerialSimple<ARuntimeClassRef>::Serialize(void* field, MyArchive& ar,
                                               const AArchiveOptions& options) const {
    // Needed even to skip a value, because the tag is looked up before `deliver` tests the field.
    if (!options.classMaps) {
        dbgAssertionFailed();
        Archive::raiseSoftwareProblemException(AString(ar.getFileName()));
    }
    if (ar.IsLoading()) return deliver(field, options.classMaps->classOfTag(read<std::uint16_t>(ar)));

    const ARuntimeClassRef cls = *static_cast<const ARuntimeClassRef*>(field);
    const std::uint16_t tag = options.classMaps->tagOfClass(cls);
    // Tag 0 stands for null as well as for an undefined class; only the latter loses information.
    if (cls && tag == 0)
        dbgWarn("The archive does not define class " + cls->getName() +
                "; a reference to it is stored as null.");
    ar << tag;
}

// The member bodies are visible in this file only, so a new type needs a line here, or its users
// fail to link.
template class SerialSimple<bool>;
template class SerialSimple<char>;
template class SerialSimple<short>;
template class SerialSimple<int>;
template class SerialSimple<unsigned>;
template class SerialSimple<float>;
template class SerialSimple<double>;
template class SerialSimple<GUID>;
template class SerialSimple<ARuntimeClassRef>;

const TCHARSerializer* TCHARSerializer::Instance() { return theInstance<TCHARSerializer>(); }

void TCHARSerializer::Serialize(void* field, MyArchive& ar, const AArchiveOptions& options) const {
    if (!options.charConverting) return SerialSimple::Serialize(field, ar, options);
    if (ar.IsStoring()) {
        dbgAssertionFailed();
        Archive::raiseSoftwareProblemException(AString(ar.getFileName()));
    }
    // The cast to a signed byte makes the sign spread: 0xE9 becomes -23 and then 0xFFE9, not
    // 0x00E9.
    deliver(field, TCHAR(std::int8_t(read<unsigned char>(ar))));
}

const ReferenceCountSerializer* ReferenceCountSerializer::Instance() {
    return theInstance<ReferenceCountSerializer>();
}

void ReferenceCountSerializer::Serialize(void* field, MyArchive& ar, const AArchiveOptions& options) const {
    // Other threads may take and drop references to an object while it is stored.
    int count = ar.IsStoring() ? __atomic_load_n(static_cast<int*>(field), __ATOMIC_RELAXED) : 0;
    // On loading, the local takes the value and is dropped, so the archive advances while the
    // field stays untouched.
    SerialSimple::Serialize(&count, ar, options);
}

const FieldSerializer* serializerOfDataType(ADataType type) {
    switch (type) {
    case ADataType::Bool:
        return SerialSimple<bool>::Instance();
    case ADataType::Char:
        return SerialSimple<char>::Instance();
    case ADataType::Short:
        return SerialSimple<short>::Instance();
    case ADataType::Int:
    // Long has 32 bits in files, whereas a C++ `long` may have 64.
    case ADataType::Long:
        return SerialSimple<int>::Instance();
    case ADataType::Float:
        return SerialSimple<float>::Instance();
    case ADataType::Double:
        return SerialSimple<double>::Instance();
    case ADataType::TChar:
        return TCHARSerializer::Instance();
    case ADataType::Guid:
        return SerialSimple<GUID>::Instance();
    case ADataType::ClassRef:
        return SerialSimple<ARuntimeClassRef>::Instance();
    // Covers typedefs and classes, but also unnamed values from a file, such as 12, so callers
    // must test for null.
    default:
        return nullptr;
    }
}
