// Owns one COM string, for calls that take or return a `BSTR`.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Values/Com.h"

class BString {
public:
    BString() = default;
    explicit BString(const AString& text);
    BString(const BString&) = delete;
    BString& operator=(const BString&) = delete;
    ~BString() { SysFreeString(m_text); }

    operator TCHAR*() const { return m_text; }
    AString astr() const { return m_text; }
    BSTR* addr(); // of a null string, for a call that allocates a new one

private:
    BSTR m_text = nullptr;
};
