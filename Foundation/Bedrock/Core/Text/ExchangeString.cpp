/*
 * Copies texts into memory from `Allor::Native` and swaps the pointers to them atomically. The
 * thread that swaps a pointer out frees that copy, so two threads that replace one string never
 * free the same copy.
 */
#include "Bedrock/Core/Text/ExchangeString.h"

#include "Bedrock/Core/Containers/Allor.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <cstring>
#include <new>
#include <string>

namespace {

template <class C> TCHAR* copyOf(const C* text) {
    if (!text) return nullptr;
    const std::size_t units = std::char_traits<C>::length(text) + 1;
    TCHAR* const copy = static_cast<TCHAR*>(Allor::Native::allo(unsigned(units), sizeof(TCHAR)));
    if (!copy) throw std::bad_alloc();
    for (std::size_t i = 0; i < units; ++i) copy[i] = TCHAR(text[i]);
    return copy;
}

} // namespace

ConstString::ConstString(const TCHAR* text) : m_text(copyOf(text)) {}
ConstString::ConstString(const char* text) : m_text(copyOf(reinterpret_cast<const signed char*>(text))) {}
ConstString::~ConstString() { Allor::Native::deallo(m_text.exchange(nullptr)); }

ConstString& ConstString::operator=(const ConstString& other) {
    refuseCopy(other);
    Allor::Native::deallo(m_text.exchange(nullptr));
    return *this;
}

void ConstString::refuseCopy(const ConstString& other) {
    if (other.m_text) dbgAssertionFailed();
}

AString ExchangeString::exchange(const TCHAR* text) {
    // The copy is made before the swap, so `text` may point into the current string, and a failed
    // allocation leaves that string in place.
    TCHAR* const former = m_text.exchange(copyOf(text));
    const AString result(former);
    Allor::Native::deallo(former);
    return result;
}
