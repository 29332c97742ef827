/*
 * Stores text as raw bytes with an encoding and converts it to UTF-16 or UTF-8 on request.
 * Constructors and copies go through `assign`, which replaces bytes, length and encoding together.
 * `wide` decodes through Windows code pages, and `utf8` builds on it unless the bytes are UTF-8
 * already. Only `convertStringBuffer` needs a session.
 */
#include "Pictor/Session/StringBuffer.h"

#include "Pictor/Session/RunTime.h"
#include "Pictor/Session/Session.h"
#include "Platform/Base/Text.h"
#include "Platform/Base/Utf8.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace Pictor {

namespace {

bool isWide(unsigned encoding) { return encoding == utf16Text || encoding == utf16TextSecond; }
// ASCII and multibyte text are both read in the system's ANSI code page.
UINT codePageOf(unsigned encoding) { return encoding == utf8Text ? CP_UTF8 : CP_ACP; }

} // namespace

StringBuffer::StringBuffer(int byteLength, const void* bytes, unsigned encoding) {
    assign(byteLength, bytes, encoding);
}

StringBuffer::StringBuffer(std::u16string_view text) {
    // Null bytes give zeros, so the last unit is already the NUL: "ab" takes 6 bytes, of which 4
    // are copied.
    assign(int(text.size() + 1) * 2, nullptr, utf16Text);
    if (m_bytes) std::memcpy(m_bytes.get(), text.data(), text.size() * 2);
}

StringBuffer& StringBuffer::operator=(const StringBuffer& other) {
    if (this != &other) copyFrom(other);
    return *this;
}

void StringBuffer::assign(int byteLength, const void* bytes, unsigned encoding) {
    // The bytes may be this buffer's own, so the old block goes last.
    std::unique_ptr<char[]> block;
    if (byteLength > 0) block.reset(new (std::nothrow) char[std::size_t(byteLength)]());
    if (block && bytes) std::memcpy(block.get(), bytes, std::size_t(byteLength));
    m_bytes = std::move(block);
    // A failed allocation leaves length 0, so the length never promises bytes that are not there.
    m_byteLength = m_bytes ? byteLength : 0;
    m_encoding = encoding;
}

bool StringBuffer::isEmpty() const {
    return std::all_of(data(), data() + m_byteLength, [](char byte) { return byte == 0; });
}

std::u16string StringBuffer::wide() const {
    if (isWide(m_encoding)) {
        // An odd last byte is dropped: 5 bytes give 2 units. The text then ends at the first NUL,
        // or at the end of the buffer if it has none.
        std::u16string text(std::size_t(m_byteLength) / 2, u'\0');
        if (!text.empty()) std::memcpy(text.data(), data(), text.size() * 2);
        return text.substr(0, text.find(u'\0'));
    }
    // The search is bounded because the bytes need not end with a NUL.
    const int length = m_byteLength ? int(strnlen(data(), std::size_t(m_byteLength))) : 0;
    // MultiByteToWideChar treats a length of 0 as an error, so empty text returns early.
    if (length == 0) return {};
    const UINT codePage = codePageOf(m_encoding);
    // The first call only measures. As the length is explicit and leaves out the NUL, the result
    // has none either.
    std::u16string text(std::size_t(MultiByteToWideChar(codePage, 0, data(), length, nullptr, 0)), u'\0');
    MultiByteToWideChar(codePage, 0, data(), length, text.data(), int(text.size()));
    return text;
}

std::string StringBuffer::utf8() const {
    if (m_encoding == utf8Text && m_byteLength) return {data(), strnlen(data(), std::size_t(m_byteLength))};
    return platform::utf8(wide());
}

bool StringBuffer::operator==(const StringBuffer& other) const {
    // Compares bytes, not text: the same words in two encodings, or with a different number of
    // trailing zeros, are unequal.
    return m_encoding == other.m_encoding && m_byteLength == other.m_byteLength && m_bytes && other.m_bytes &&
           std::memcmp(data(), other.data(), std::size_t(m_byteLength)) == 0;
}

void AsciiStringBuffer::assign(const char* text) { assign(int(std::strlen(text)) + 1, text, asciiText); }

void FileSpecifier::set(const StringBuffer& path, unsigned kind) {
    m_path = path;
    m_kind = kind;
}

bool FileSpecifier::operator==(const FileSpecifier& other) const {
    // Two buffers without bytes are two empty ranges, which std::equal accepts as equal.
    return m_kind == other.m_kind && m_path.encoding() == other.m_path.encoding() &&
           std::equal(m_path.data(), m_path.data() + m_path.byteLength(), other.m_path.data(),
                      other.m_path.data() + other.m_path.byteLength());
}

int encodedByteLength(const void* text, int encoding) {
    if (encoding < int(asciiText) || encoding > int(multibyteText)) return 0;
    if (isWide(unsigned(encoding))) return text ? int(wcslen(static_cast<const char16_t*>(text)) + 1) * 2 : 2;
    // Null counts as empty text. Empty 8-bit text gives 2, the same as empty wide text, while "ab"
    // gives 3.
    const int length = text ? int(std::strlen(static_cast<const char*>(text))) : 0;
    return length ? length + 1 : 2;
}

void convertStringBuffer(const StringBuffer& source, StringBuffer& target, unsigned targetEncoding) {
    PICTORSession::instance().runTime().convertString(source, target, targetEncoding);
}

} // namespace Pictor
