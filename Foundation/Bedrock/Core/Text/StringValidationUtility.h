// The characters that names may not contain. A subclass can change the printable ones.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class StringValidationUtility {
public:
    enum CharFilter : int { AllProhibited = 1, AllowBackslashAndColon = 2 };

    explicit StringValidationUtility(CharFilter filter) : m_filter(filter) {}
    virtual ~StringValidationUtility() = default;

    CharFilter filter() const { return m_filter; }
    virtual AString getPrintableProhibitedChars() const;
    static AString getUnprintableProhibitedChars();
    bool hasProhibitedChars(const AString& text) const;
    static bool hasUnprintableProhibitedChars(const AString& text);

private:
    CharFilter m_filter;
};
