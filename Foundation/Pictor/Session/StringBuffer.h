// The text of the imaging interfaces: bytes with their encoding. Paths, messages and property texts travel as
// a StringBuffer; code that wants to work with one asks for `wide` or `utf8`.
#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace Pictor {

enum TextEncoding : unsigned {
    asciiText = 0,
    utf8Text = 1,
    utf16Text = 2,
    utf16TextSecond = 3,
    multibyteText = 4
};

class StringBuffer {
public:
    StringBuffer() = default;
    // Null bytes give a zero-filled buffer. When memory runs out a buffer is left empty; nothing here throws.
    StringBuffer(int byteLength, const void* bytes, unsigned encoding);
    StringBuffer(int byteLength, unsigned encoding) : StringBuffer(byteLength, nullptr, encoding) {}
    // Both end with a NUL, which counts in the byte length.
    StringBuffer(std::u16string_view text);
    StringBuffer(const char16_t* text) : StringBuffer(std::u16string_view(text)) {}
    StringBuffer(const StringBuffer& other) { copyFrom(other); }
    StringBuffer& operator=(const StringBuffer& other);
    virtual ~StringBuffer() = default;

    const char* data() const { return m_bytes.get(); }
    int byteLength() const { return m_byteLength; }
    unsigned encoding() const { return m_encoding; }
    void assign(int byteLength, const void* bytes, unsigned encoding);
    void copyFrom(const StringBuffer& other) { assign(other.m_byteLength, other.data(), other.m_encoding); }
    // No bytes, or nothing but zeros.
    bool isEmpty() const;

    // The text without its NUL. These work without a session.
    std::u16string wide() const;
    std::string utf8() const;

    // Buffers without bytes equal nothing, not even each other.
    bool operator==(const StringBuffer& other) const;

private:
    std::unique_ptr<char[]> m_bytes;
    int m_byteLength = 0;
    unsigned m_encoding = asciiText;
};

// 8-bit text, as the library's own messages are.
class AsciiStringBuffer : public StringBuffer {
public:
    AsciiStringBuffer() : AsciiStringBuffer("") {}
    AsciiStringBuffer(const char* text) { assign(text); }
    using StringBuffer::assign;
    void assign(const char* text);
};

// The source or target of an image: a path, nothing yet, or the text of an XML image descriptor.
class FileSpecifier {
public:
    enum Kind : unsigned { file = 0, unset = 1, descriptor = 2 };

    FileSpecifier() = default;
    FileSpecifier(const StringBuffer& path, unsigned kind = file) : m_path(path), m_kind(kind) {}
    virtual ~FileSpecifier() = default;
    FileSpecifier(const FileSpecifier&) = default;
    FileSpecifier& operator=(const FileSpecifier&) = default;

    unsigned kind() const { return m_kind; }
    const StringBuffer& path() const { return m_path; }
    void set(const StringBuffer& path, unsigned kind);
    // Unlike their buffers, two empty paths are equal.
    bool operator==(const FileSpecifier& other) const;

private:
    StringBuffer m_path;
    unsigned m_kind = unset;
};

constexpr unsigned nativeWideEncoding() { return utf16Text; }
// Bytes that a NUL-terminated text takes with its NUL; 0 for an unknown encoding.
int encodedByteLength(const void* text, int encoding);
// Converts through the live session's runtime.
void convertStringBuffer(const StringBuffer& source, StringBuffer& target, unsigned targetEncoding);

} // namespace Pictor
