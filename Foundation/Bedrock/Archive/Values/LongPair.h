// A 64-bit value in two halves: the form in which the oldest files hold an `ATime`.
#pragma once

#include "Bedrock/Core/Life/AObject.h"
#include "Platform/Base/Types.h"

class LongPair : public AObject {
public:
    BEDROCK_PERSISTENT(LongPair, AObject)

    LongPair() = default;
    // The most significant half comes first here, although the other is declared and stored first.
    // Both are `DWORD`, so the compiler accepts swapped arguments.
    LongPair(DWORD mostSignificantBits, DWORD leastSignificantBits)
        : m_leastSignificantBits(leastSignificantBits), m_mostSignificantBits(mostSignificantBits) {}

    DWORD getLeastSignificantBits() const { return m_leastSignificantBits; }
    DWORD getMostSignificantBits() const { return m_mostSignificantBits; }
    void setLeastSignificantBits(DWORD bits) { m_leastSignificantBits = bits; }
    void setMostSignificantBits(DWORD bits) { m_mostSignificantBits = bits; }

    friend bool operator==(const LongPair& a, const LongPair& b) {
        return a.m_leastSignificantBits == b.m_leastSignificantBits &&
               a.m_mostSignificantBits == b.m_mostSignificantBits;
    }

private:
    // The dictionary table takes over the names of these members, so renaming one changes the
    // stored form that ValueTablesTest pins down.
    DWORD m_leastSignificantBits = 0;
    DWORD m_mostSignificantBits = 0;
};
