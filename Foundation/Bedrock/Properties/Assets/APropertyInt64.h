// The properties that hold a 64-bit integer. Files store it as two 32-bit halves, the low one first.
#pragma once

#include "Bedrock/Properties/Assets/APropertyOf.h"

class Int64Wrapper {
public:
    BEDROCK_PERSISTENT_VALUE(Int64Wrapper)

    constexpr Int64Wrapper(Int64 value = 0) : m_value{int(value), int(value >> 32)} {}
    constexpr operator Int64() const { return Int64(m_value[1]) << 32 | unsigned(m_value[0]); }

private:
    int m_value[2];
};

class UInt64Wrapper {
public:
    BEDROCK_PERSISTENT_VALUE(UInt64Wrapper)

    constexpr UInt64Wrapper(UInt64 value = 0) : m_value{unsigned(value), unsigned(value >> 32)} {}
    constexpr operator UInt64() const { return UInt64(m_value[1]) << 32 | m_value[0]; }

private:
    unsigned m_value[2];
};

class APropertyLonglong : public APropertyOf<Int64Wrapper> {
public:
    PROPERTY_VALUE_CLASS(APropertyLonglong, Longlong)

    explicit APropertyLonglong(const AString& name = defaultName, Int64 value = -1)
        : APropertyOf(name, value) {}
    Int64 getValue() const { return m_value; }
};

class APropertyULonglong : public APropertyOf<UInt64Wrapper> {
public:
    PROPERTY_VALUE_CLASS(APropertyULonglong, ULonglong)

    explicit APropertyULonglong(const AString& name = defaultName, UInt64 value = ~UInt64(0))
        : APropertyOf(name, value) {}
    UInt64 getValue() const { return m_value; }
    void setValue(UInt64 value) { m_value = value; } // unchecked
};
