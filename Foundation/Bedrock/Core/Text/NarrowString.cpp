/*
 * Converts in two calls: the first measures the bytes, the second fills them. The zero counts as
 * text and is converted too.
 */
#include "Bedrock/Core/Text/NarrowString.h"

NarrowString::NarrowString(const AString& text, UINT codePage, const char* defaultChar) {
    const int length = text.getLength() + 1;
    m_bytes.resize(WideCharToMultiByte(codePage, 0, text, length, nullptr, 0, defaultChar, nullptr));
    if (m_bytes.empty())
        m_bytes.resize(1); // no such code page
    else
        WideCharToMultiByte(codePage, 0, text, length, m_bytes.data(), m_bytes.size(), defaultChar, nullptr);
}
