// Debug output on one subject, with a prefix, to one of the shared dump contexts. With `once`, each text is
// printed only the first time that the process reaches it.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class DbgPrintHelper {
public:
    // The code is one of ADumpContext's outputs, or several; 0 prints nothing.
    DbgPrintHelper(unsigned outputCode, const char* prefix, bool once)
        : m_outputCode(outputCode), m_prefix(prefix), m_once(once) {}

    template <class... A> void printf(Fmt<std::type_identity_t<A>...> format, const A&... values) const {
        if (m_outputCode) print(AString().format(format, values...));
    }

private:
    void print(const AString& text) const;

    unsigned m_outputCode;
    const char* m_prefix; // may be null
    bool m_once;
};
