// The type of a persistent field. The word is stored in files, in the descriptions of classes:
//
//     bits  0-7   ADataType
//     bits  8-11  APointerType, signed
//     bits 12-15  ACollType, signed
//     bits 16-20  FieldFlag
//
// A word from a file may hold values that the enumerations do not name.
#pragma once

#include <cstdint>

class AString;

enum class ADataType : std::uint8_t {
    None = 0,
    Bool = 1,
    Char = 2,
    Short = 3,
    Int = 4,
    Long = 5, // 32 bits
    Float = 6,
    Double = 7,
    TChar = 8,
    Guid = 9,
    ClassRef = 10, // a `const ARuntimeClass*`
    Typedef = 13,  // each element is a container itself, described by a sub-entry
    Class = 14,
};

enum class APointerType : std::int8_t {
    None = 0,
    Owner = 1,
    ConstructedOwner = 2, // the constructor makes the object; a stored null leaves it in place
    Plain = 3,
    RefCounted = 4,
};

enum class ACollType : std::int8_t {
    None = 0,
    FixedArray = 1,
    Collection = 5,
    String = 6,
    Any = 7, // only of container managers
};

enum class FieldFlag : std::uint32_t {
    Reserved = 0x10000,
    Nonsaved = 0x20000,
    ReferenceCount = 0x40000,
    DepthFirst = 0x80000, // only in old files: the owned object is stored in place
    Noncopied = 0x100000,
};

class FieldType {
public:
    constexpr FieldType() = default;
    constexpr FieldType(ADataType data, APointerType pointer = APointerType::None,
                        ACollType collection = ACollType::None)
        : m_word(std::uint32_t(data)) {
        setPointerType(pointer);
        setCollType(collection);
    }
    // Drops the bits above the flags.
    static constexpr FieldType fromWord(std::uint32_t word) {
        FieldType type;
        type.m_word = word & 0x1FFFFF;
        return type;
    }
    constexpr std::uint32_t word() const { return m_word; }

    constexpr ADataType getDataType() const { return ADataType(m_word & 0xFF); }
    constexpr APointerType getPointerType() const { return APointerType(nibble(s_pointerShift)); }
    constexpr ACollType getCollType() const { return ACollType(nibble(s_collectionShift)); }
    constexpr bool hasFlag(FieldFlag flag) const { return (m_word & std::uint32_t(flag)) != 0; }

    constexpr void setDataType(ADataType data) { m_word = (m_word & ~0xFFu) | std::uint32_t(data); }
    constexpr void setPointerType(APointerType pointer) { setNibble(s_pointerShift, int(pointer)); }
    constexpr void setCollType(ACollType collection) { setNibble(s_collectionShift, int(collection)); }
    constexpr void setFlag(FieldFlag flag, bool isSet = true) {
        m_word = isSet ? m_word | std::uint32_t(flag) : m_word & ~std::uint32_t(flag);
    }

    constexpr bool IsCollType() const { return getCollType() != ACollType::None; }
    constexpr bool IsPtrType() const { return getPointerType() != APointerType::None; }
    constexpr bool IsRecursive() const { return getDataType() == ADataType::Typedef; }
    // True for every typedef; `ADDEntry::IsEmbeddedObject` looks at its elements.
    constexpr bool IsEmbeddedObject() const { return IsComplexDataType(getDataType()) && !IsPtrType(); }
    static constexpr bool IsComplexDataType(ADataType data) { return data >= ADataType::Typedef; }
    // The types that have a pseudo class and a serializer.
    static constexpr bool IsPlainDataType(ADataType data) {
        return data >= ADataType::Bool && data <= ADataType::ClassRef;
    }

    AString getDescription() const; // "collection of owner of class"

    friend constexpr bool operator==(FieldType, FieldType) = default;

private:
    static constexpr int s_pointerShift = 8;
    static constexpr int s_collectionShift = 12;

    constexpr int nibble(int shift) const { return std::int32_t(m_word << (28 - shift)) >> 28; }
    constexpr void setNibble(int shift, int value) {
        m_word = (m_word & ~(0xFu << shift)) | (std::uint32_t(value) & 0xF) << shift;
    }

    std::uint32_t m_word = 0;
};

// The name of a data type in descriptions; for a plain type also that of its pseudo class.
constexpr const char* nameOfDataType(ADataType data) {
    switch (data) {
    case ADataType::Bool:
        return "bool";
    case ADataType::Char:
        return "char";
    case ADataType::Short:
        return "short";
    case ADataType::Int:
        return "int";
    case ADataType::Long:
        return "long";
    case ADataType::Float:
        return "float";
    case ADataType::Double:
        return "double";
    case ADataType::TChar:
        return "TCHAR";
    case ADataType::Guid:
        return "GUID";
    case ADataType::ClassRef:
        return "ARuntimeClassRef";
    case ADataType::Typedef:
        return "typedef";
    case ADataType::Class:
        return "class";
    default:
        return "unknown type";
    }
}
