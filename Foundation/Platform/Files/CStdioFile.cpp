/*
 * Puts one buffer between the caller and the system's file, which holds either bytes read ahead or
 * output that waits, never both. `m_isWriting` tells which, and `m_next` is the offset of the next
 * unread byte. The position of the underlying file therefore differs from the one the caller sees,
 * until `settle` writes the output or seeks back over the unread bytes. Changes of direction,
 * seeks, changes of length, flushing and closing all go through `settle` first.
 */
#include "Platform/Files/CStdioFile.h"

#include "Platform/Base/Utf8.h"
#include "Platform/Files/Files.h"

#include <algorithm>
#include <utility>

IMPLEMENT_DYNAMIC(CStdioFile, CFile)

namespace {
constexpr std::size_t bufferSize = 16384;
}

CStdioFile::CStdioFile(const TCHAR* path, UINT flags)
    : CFile(path, flags), m_isText(flags & typeText), m_isBinary(flags & typeBinary) {}

CStdioFile::~CStdioFile() {
    if (m_hFile == INVALID_HANDLE_VALUE) return;
    try {
        settle();
    } catch (CException* exception) {
        const OwnedException owned(exception);
    }
}

BOOL CStdioFile::Open(const TCHAR* path, UINT flags, CFileException* error) {
    m_isText = flags & typeText;
    m_isBinary = flags & typeBinary;
    return CFile::Open(path, flags, error);
}

// Brings the file's own position to where the caller believes it to be.
void CStdioFile::settle() {
    std::string buffer;
    buffer.swap(m_buffer); // also when this fails, nothing is written twice
    // With 16384 bytes read ahead and 100 of them used, the seek below goes back by 16284.
    const std::size_t next = std::exchange(m_next, 0);
    if (std::exchange(m_isWriting, false))
        CFile::Write(buffer.data(), UINT(buffer.size()));
    else if (next < buffer.size())
        CFile::Seek(Int64(next) - Int64(buffer.size()), current);
}

int CStdioFile::readByte() {
    if (m_isWriting) settle();
    if (m_next == m_buffer.size()) {
        m_buffer.resize(bufferSize);
        // Shrinks the buffer to what arrived. At the end it is empty and `m_next` equals its size,
        // so the next call asks the file again.
        m_buffer.resize(CFile::Read(m_buffer.data(), UINT(bufferSize)));
        m_next = 0;
        if (m_buffer.empty()) return -1;
    }
    return static_cast<unsigned char>(m_buffer[m_next++]);
}

int CStdioFile::readTextByte() {
    const int byte = readByte();
    if (!m_isText || byte != '\r') return byte;
    const int following = readByte();
    if (following == '\n') return following;
    // A lone CR is content, so the byte after it goes back. `readByte` has just stepped over that
    // byte, so `m_next` is at least 1, even after a refill.
    if (following >= 0) --m_next;
    return byte;
}

UINT CStdioFile::Read(void* buffer, UINT count) {
    char* const bytes = static_cast<char*>(buffer);
    for (UINT done = 0; done < count; ++done) {
        const int byte = readTextByte();
        if (byte < 0) return done;
        bytes[done] = char(byte);
    }
    return count;
}

BOOL CStdioFile::ReadString(CString& line) {
    if (!m_isBinary) return ReadMultiByteString(line);
    std::u16string text;
    TCHAR unit = 0;
    bool hasUnit;
    while ((hasUnit = Read(&unit, sizeof unit) == sizeof unit) && unit != u'\n') text += unit;
    line = CString(text.data(), int(text.size()));
    // An empty line counts as read because its LF was found. False needs both the end and no text.
    return hasUnit || !text.empty();
}

BOOL CStdioFile::ReadMultiByteString(CString& line) {
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF"; // spreadsheets write it
    const bool isFirst = m_next == 0;
    std::string text;
    int byte;
    while ((byte = readTextByte()) >= 0 && byte != '\n') text += char(byte);
    if (isFirst && text.starts_with(byteOrderMark)) text.erase(0, byteOrderMark.size());
    line = CString(text.data(), int(text.size()));
    return byte >= 0 || !text.empty();
}

void CStdioFile::Write(const void* data, UINT count) {
    if (!m_isWriting) settle();
    m_isWriting = true;
    for (const char byte : std::string_view(static_cast<const char*>(data), count)) {
        if (m_isText && byte == '\n') m_buffer += '\r';
        m_buffer += byte;
    }
    // Checked once per call, so a large write makes the buffer longer than `bufferSize` and goes
    // out in one piece.
    if (m_buffer.size() >= bufferSize) settle();
}

void CStdioFile::WriteString(const TCHAR* text) {
    if (m_isBinary) return Write(text, UINT(wcslen(text) * sizeof(TCHAR)));
    const std::string bytes = platform::utf8(text);
    Write(bytes.data(), UINT(bytes.size()));
}

std::unique_ptr<CStdioFile> CStdioFile::openSecondStream() const {
    auto second = std::make_unique<CStdioFile>();
    second->m_hFile = platform::duplicateFile(m_hFile);
    if (second->m_hFile == INVALID_HANDLE_VALUE) return nullptr;
    second->m_bCloseOnDelete = true;
    second->m_strFileName = m_strFileName;
    second->m_isText = m_isText;
    second->m_isBinary = m_isBinary;
    return second;
}

UInt64 CStdioFile::GetPosition() const {
    // When reading, the unsigned difference wraps and the sum wraps back: 16384 bytes read and 100
    // used give 16384 + (100 - 16384) = 100.
    return CFile::GetPosition() + (m_isWriting ? m_buffer.size() : m_next - m_buffer.size());
}

UInt64 CStdioFile::GetLength() const {
    // Waiting output adds to the length only where it reaches past the end of the file.
    return m_isWriting ? std::max(CFile::GetLength(), GetPosition()) : CFile::GetLength();
}

UInt64 CStdioFile::Seek(Int64 offset, UINT from) {
    settle();
    return CFile::Seek(offset, from);
}

void CStdioFile::SetLength(UInt64 length) {
    settle();
    CFile::SetLength(length);
}

CFile* CStdioFile::Duplicate() const { throw new CNotSupportedException; }

void CStdioFile::Abort() {
    m_buffer.clear();
    m_next = 0;
    m_isWriting = false;
    CFile::Abort();
}

void CStdioFile::Flush() { settle(); }

void CStdioFile::Close() {
    try {
        settle();
    } catch (...) {
        Abort();
        throw;
    }
    CFile::Close();
}
