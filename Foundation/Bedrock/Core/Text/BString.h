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
    // Compare the texts as AString. The conversion would let these compare addresses.
    friend bool operator==(const BString&, const BString&) = delete;
    friend auto operator<=>(const BString&, const BString&) = delete;
    template <std::same_as<TCHAR> C> friend bool operator==(const BString&, const C*) = delete;
    template <std::same_as<TCHAR> C> friend auto operator<=>(const BString&, const C*) = delete;
    AString astr() const { return m_text; }
    BSTR* addr(); // of a null string, for a call that allocates a new one

private:
    BSTR m_text = nullptr;
};
