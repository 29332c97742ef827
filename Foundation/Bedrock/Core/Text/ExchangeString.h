// Strings that need no lock. `ConstString` owns one constant string. `ExchangeString` swaps its string
// atomically, so any thread may take or replace it; `astr()` is safe only while no other thread replaces it.
#pragma once

#include "Bedrock/Core/Text/AString.h"

#include <atomic>

class ConstString {
public:
    constexpr ConstString() = default;
    explicit ConstString(const TCHAR* text);
    // Bytes are widened as signed characters: 0xE9 becomes 0xFFE9.
    explicit ConstString(const char* text);
    // Only an empty one can be copied.
    ConstString(const ConstString& other) { refuseCopy(other); }
    ConstString& operator=(const ConstString& other);
    ~ConstString();

    AString astr() const { return m_text.load(); }
    const TCHAR* getRawPointer() const { return m_text; }
    std::atomic<TCHAR*>* getRawPointerPointer() { return &m_text; }

protected:
    static void refuseCopy(const ConstString& other);

    std::atomic<TCHAR*> m_text = nullptr;
};

class ExchangeString : public ConstString {
public:
    using ConstString::ConstString;
    constexpr ExchangeString() = default;

    // Stores a copy of `text`, or nothing for null, and returns the previous string.
    AString exchange(const TCHAR* text);
    AString getAndClear() { return exchange(nullptr); }
    void storeNewValue(const TCHAR* text) { exchange(text); }
};
