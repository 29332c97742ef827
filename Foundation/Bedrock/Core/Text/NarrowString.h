// Text copied into buffers of fixed length, for calls that take bytes or writable units.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

// The bytes of a text in a code page, with a zero at the end. Units that the page lacks become `defaultChar`.
class NarrowString {
public:
    explicit NarrowString(const AString& text, UINT codePage = CP_ACP, const char* defaultChar = nullptr);
    void assign(const NarrowString& other) { m_bytes = other.m_bytes; }
    const char* nstr() const { return m_bytes.data(); }
    char* nstr() { return m_bytes.data(); }
    int getLength() const { return m_bytes.size(); } // with the zero

private:
    Arr<char> m_bytes;
};

class WideString {
public:
    explicit WideString(const AString& text) : m_units(text, text.getLength() + 1) {}
    explicit WideString(const TCHAR* text) : WideString(AString(text)) {}
    void assign(const WideString& other) { m_units = other.m_units; }
    const TCHAR* wstr() const { return m_units.data(); }
    TCHAR* wstr() { return m_units.data(); }
    AString astr() const { return wstr(); }
    int getLength() const { return m_units.size(); } // with the zero

private:
    Arr<TCHAR> m_units;
};
