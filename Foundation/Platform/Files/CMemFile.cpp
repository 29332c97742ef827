/*
 * Keeps a file's content in one block of memory that grows in steps. Read, Write and the windows
 * of GetBufferPtr share one position, which may lie beyond the end; m_nFileSize bounds the content
 * and m_nBufferSize the room. Growing can move the block, so a pointer from GetBufferPtr is good
 * only until the next growth.
 */
#include "Platform/Files/CMemFile.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

IMPLEMENT_DYNAMIC(CMemFile, CFile)

CMemFile::~CMemFile() { CMemFile::Close(); }

// With growBytes 0 the buffer is the content: 100 bytes can be read at once and the room is fixed.
// Otherwise the file starts empty with that room, and growth passes the block to Realloc, so it
// must suit that allocator. Close does not free an attached block that has not been replaced.
void CMemFile::Attach(BYTE* buffer, UINT bufferSize, UINT growBytes) {
    if (m_lpBuffer || (!buffer && bufferSize != 0)) throw new CInvalidArgException;
    m_nGrowBytes = growBytes;
    m_nPosition = 0;
    m_nBufferSize = bufferSize;
    m_nFileSize = growBytes == 0 ? bufferSize : 0;
    m_lpBuffer = buffer;
    m_bAutoDelete = false;
}

BYTE* CMemFile::Detach() {
    m_nPosition = m_nBufferSize = m_nFileSize = 0;
    // A block allocated after this belongs to the file again.
    m_bAutoDelete = true;
    return std::exchange(m_lpBuffer, nullptr);
}

CFile* CMemFile::Duplicate() const { throw new CNotSupportedException; }
void CMemFile::LockRange(UInt64, UInt64) { throw new CNotSupportedException; }
void CMemFile::UnlockRange(UInt64, UInt64) { throw new CNotSupportedException; }

UInt64 CMemFile::Seek(Int64 offset, UINT from) {
    Int64 position = 0;
    if (from == current) position = Int64(m_nPosition);
    if (from == end) position = Int64(m_nFileSize);
    // Checked before m_nPosition changes, so a failed Seek leaves it alone.
    if (from > end || __builtin_add_overflow(position, offset, &position) || position < 0)
        AfxThrowFileException(CFileException::badSeek, -1, m_strFileName);
    m_nPosition = std::size_t(position);
    return m_nPosition;
}

void CMemFile::SetLength(UInt64 length) {
    if (length > m_nBufferSize) GrowFile(length);
    m_nFileSize = length;
    m_nPosition = std::min(m_nPosition, m_nFileSize);
}

UINT CMemFile::Read(void* buffer, UINT count) {
    if (count == 0 || m_nPosition >= m_nFileSize) return 0;
    if (!buffer) throw new CInvalidArgException;
    count = UINT(std::min<std::size_t>(count, m_nFileSize - m_nPosition));
    Memcpy(static_cast<BYTE*>(buffer), m_lpBuffer + m_nPosition, count);
    m_nPosition += count;
    return count;
}

void CMemFile::Write(const void* data, UINT count) {
    if (count == 0) return;
    if (!data) throw new CInvalidArgException;
    if (m_nPosition + count > m_nBufferSize) GrowFile(m_nPosition + count);
    Memcpy(m_lpBuffer + m_nPosition, static_cast<const BYTE*>(data), count);
    m_nPosition += count;
    m_nFileSize = std::max(m_nFileSize, m_nPosition);
}

void CMemFile::Close() {
    // Read before Detach, which sets the flag to true and would have an attached buffer freed.
    const bool isOwn = m_bAutoDelete;
    m_nGrowBytes = 0;
    BYTE* const block = Detach();
    if (block && isOwn) Free(block);
}

// bufferRead moves the position at once, but bufferWrite leaves it to bufferCommit: after a window
// of 100 bytes and a commit of 40, it has moved by 40.
UINT CMemFile::GetBufferPtr(UINT command, UINT count, void** start, void** max) {
    std::size_t first = m_nPosition;
    switch (command) {
    case bufferCheck:
        return m_nGrowBytes > 0 ? UINT(bufferDirect) : 0;
    case bufferCommit:
        if (m_nPosition + count > m_nBufferSize) throw new CInvalidArgException;
        m_nPosition += count;
        m_nFileSize = std::max(m_nFileSize, m_nPosition);
        return 0;
    case bufferWrite:
        if (m_nPosition + count > m_nBufferSize) GrowFile(m_nPosition + count);
        break;
    case bufferRead:
        // A position beyond the end gives an empty window at the end.
        first = std::min(first, m_nFileSize);
        count = UINT(std::min<std::size_t>(count, m_nFileSize - first));
        m_nPosition += count;
        break;
    default:
        throw new CInvalidArgException;
    }
    *start = m_lpBuffer + first;
    *max = m_lpBuffer + first + count;
    return count;
}

BYTE* CMemFile::Alloc(std::size_t size) { return static_cast<BYTE*>(std::malloc(size)); }
BYTE* CMemFile::Realloc(BYTE* block, std::size_t size) {
    return static_cast<BYTE*>(std::realloc(block, size));
}
void CMemFile::Free(BYTE* block) { std::free(block); }

BYTE* CMemFile::Memcpy(BYTE* target, const BYTE* source, std::size_t size) {
    return static_cast<BYTE*>(std::memcpy(target, source, size));
}

void CMemFile::GrowFile(std::size_t size) {
    if (size <= m_nBufferSize) return;
    if (m_nGrowBytes == 0 || size > PTRDIFF_MAX) AfxThrowMemoryException();
    // Rounds up to whole steps: from 100 to 130 bytes in steps of 64 takes (30 + 63) / 64 = 1
    // step, giving 164.
    const std::size_t steps = (size - m_nBufferSize + m_nGrowBytes - 1) / m_nGrowBytes;
    const std::size_t newSize = m_nBufferSize + steps * m_nGrowBytes;
    BYTE* const block = m_lpBuffer ? Realloc(m_lpBuffer, newSize) : Alloc(newSize);
    // A failed realloc keeps the old block, which m_lpBuffer still holds, so the content survives
    // the exception.
    if (!block) AfxThrowMemoryException();
    m_lpBuffer = block;
    m_nBufferSize = newSize;
}
