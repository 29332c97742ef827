// How one value of a plain data type is written and read: as its little-endian memory image, without tag or
// padding. Serializers have no state, exist once, and may be used on any thread.
#pragma once

#include "Bedrock/Archive/Fields/FieldType.h"
#include "Platform/Base/Types.h"

#include <cstddef>
#include <memory>

class ARuntimeClass;
class MyArchive;

// A field that names a class. It is stored as the class's 16-bit tag in the archive. A class that cannot be
// defined there, such as that of a schema, is stored as null, with a warning.
using ARuntimeClassRef = const ARuntimeClass*;

// The numbers by which one archive knows classes. `ArchiveClassMaps` implements it.
class ClassTagMap {
public:
    virtual ~ClassTagMap() = default;
    // 0 for null and for a class that the archive does not hold.
    virtual std::uint16_t tagOfClass(const ARuntimeClass* cls) const = 0;
    // Null for a tag without a record, or whose class this program does not have.
    virtual const ARuntimeClass* classOfTag(std::uint16_t tag) const = 0;
};

struct AArchiveOptions {
    bool charConverting = false;                       // the archive was written with 1-byte characters
    std::shared_ptr<const ClassTagMap> classMaps = {}; // needed for `ARuntimeClassRef` fields only
};

class FieldSerializer {
public:
    virtual ~FieldSerializer() = default;
    // Writes the value at `field`, or reads one into it. When loading, a null `field` skips the value. A
    // short read throws `CArchiveException*` with the cause `endOfFile`.
    virtual void Serialize(void* field, MyArchive& ar, const AArchiveOptions& options) const = 0;
    virtual void copy(void* destination, const void* source) const = 0;
    virtual std::size_t fieldSize() const = 0; // in memory
};

// For bool, char, short, int, unsigned, float, double, GUID and ARuntimeClassRef. A stored bool other than 0,
// 1, 'F' or 'T' raises `Archive::CorruptData` unless it is skipped.
template <class T> class SerialSimple : public FieldSerializer {
public:
    static const SerialSimple* Instance();

    void Serialize(void* field, MyArchive& ar, const AArchiveOptions& options) const override;
    void copy(void* destination, const void* source) const override;
    std::size_t fieldSize() const override;
};
template <> void SerialSimple<bool>::Serialize(void*, MyArchive&, const AArchiveOptions&) const;
template <> void SerialSimple<GUID>::Serialize(void*, MyArchive&, const AArchiveOptions&) const;
template <> void SerialSimple<ARuntimeClassRef>::Serialize(void*, MyArchive&, const AArchiveOptions&) const;
extern template class SerialSimple<bool>;
extern template class SerialSimple<char>;
extern template class SerialSimple<short>;
extern template class SerialSimple<int>;
extern template class SerialSimple<unsigned>;
extern template class SerialSimple<float>;
extern template class SerialSimple<double>;
extern template class SerialSimple<GUID>;
extern template class SerialSimple<ARuntimeClassRef>;

// One 16-bit character. With `charConverting` it only loads, and widens one byte with its sign.
class TCHARSerializer final : public SerialSimple<short> {
public:
    static const TCHARSerializer* Instance();
    void Serialize(void* field, MyArchive& ar, const AArchiveOptions& options) const override;
};

// An object's reference count. It is written, but neither loaded nor copied: the count of a new object
// follows from the references that are made to it.
class ReferenceCountSerializer final : public SerialSimple<int> {
public:
    static const ReferenceCountSerializer* Instance();
    void Serialize(void* field, MyArchive& ar, const AArchiveOptions& options) const override;
    void copy(void*, const void*) const override {}
};

// Null unless the type is plain.
const FieldSerializer* serializerOfDataType(ADataType type);

// The value of a stored bool, for code that has read it as part of a raw block. Raises `Archive::CorruptData`
// as `SerialSimple<bool>` does.
bool decodeStoredBool(unsigned char stored, const MyArchive& ar);
