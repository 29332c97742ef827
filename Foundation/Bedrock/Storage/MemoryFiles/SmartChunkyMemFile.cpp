/*
 * Passes file operations to m_active, which points to the contiguous file at first and to the
 * chunked one after switchOver(). Before a write or a new length, makeRoomFor() lets the
 * contiguous buffer grow; when tryGrow() refuses, switchOver() builds the chunked file around that
 * same buffer. Close() and Abort() clear m_active, after which checkIsOpen() turns reads and
 * writes away.
 */
#include "Bedrock/Storage/MemoryFiles/SmartChunkyMemFile.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/MemoryFiles/MemFileLimits.h"

#include <algorithm>
#include <climits>

bool SmartMemFile::tryGrow(UInt64 size) {
    if (size <= m_nBufferSize) return true;
    // Doubles below 8 KiB, then adds a quarter, rounded up to whole KiB: 8192 gives 10240, and
    // 844800 gives 1056768.
    const UInt64 proposal =
        m_nBufferSize < 8192 ? 2 * m_nBufferSize : (m_nBufferSize + m_nBufferSize / 4 + 1023) / 1024 * 1024;
    const UInt64 target = std::max(size, proposal);
    // The proposal counts too, not just the size asked for: at 844800 bytes, one more byte already
    // fails against a threshold of 1048576.
    if (target >= MemFileLimits::switchOverThreshold()) return false;
    GrowFile(target);
    return true;
}

void SmartMemFile::SetLength(UInt64 length) {
    if (!tryGrow(length)) raiseMemoryException(__LINE__, "SmartMemFile");
    MemFile::SetLength(length);
}

void SmartMemFile::Write(const void* data, UINT count) {
    if (data && !tryGrow(m_nPosition + count)) raiseMemoryException(__LINE__, "SmartMemFile");
    MemFile::Write(data, count);
}

SmartChunkyMemFile::SmartChunkyMemFile()
    : m_contiguous(makeOwner<SmartMemFile>()), m_active(m_contiguous.get()) {}

SmartChunkyMemFile::~SmartChunkyMemFile() {
    // The chunked file has to go first, since the adopted buffer is its first chunk; members are
    // destroyed only after this body.
    m_chunked.destroy();
    if (m_adoptedBuffer) MemFile::MemFileFree(m_adoptedBuffer);
}

bool SmartChunkyMemFile::checkIsOpen() const {
    if (!m_active) dbgAssertionFailed();
    return m_active != nullptr;
}

UInt64 SmartChunkyMemFile::GetPosition() const { return checkIsOpen() ? m_active->GetPosition() : 0; }
UInt64 SmartChunkyMemFile::GetLength() const { return checkIsOpen() ? m_active->GetLength() : 0; }
UINT SmartChunkyMemFile::Read(void* buffer, UINT count) {
    return checkIsOpen() ? m_active->Read(buffer, count) : 0;
}

UInt64 SmartChunkyMemFile::getPhysicalSize() const {
    return m_chunked ? m_chunked->getCapacity() : m_contiguous->getBufferSize();
}

UInt64 SmartChunkyMemFile::Seek(Int64 offset, UINT from) {
    if (offset > INT_MAX) dbgWarn("SmartChunkyMemFile::Seek has exceeded max supported size");
    return checkIsOpen() ? m_active->Seek(offset, from) : 0;
}

// Returns whether the active file can be asked to reach this length.
bool SmartChunkyMemFile::makeRoomFor(UInt64 length) {
    if (!checkIsOpen()) return false;
    // Once chunked, m_contiguous is destroyed, so m_chunked must be tested first.
    if (m_chunked || m_contiguous->tryGrow(length)) return true;
    switchOver();
    return isChunky();
}

void SmartChunkyMemFile::SetLength(UInt64 length) {
    if (length > UINT_MAX) dbgWarn("SmartChunkyMemFile::switchOver has exceeded max supported size");
    if (makeRoomFor(length)) m_active->SetLength(length);
}

void SmartChunkyMemFile::Write(const void* data, UINT count) {
    // Null data asks for length 0, which tryGrow() grants at once, so it causes no growth or
    // switch-over.
    if (checkIsOpen() && makeRoomFor(data ? m_active->GetPosition() + count : 0))
        m_active->Write(data, count);
}

void SmartChunkyMemFile::switchOver() {
    if (!m_active || m_chunked || m_active->GetPosition() > m_active->GetLength())
        return dbgAssertionFailed();
    try {
        // m_contiguous still owns the buffer here, so a throw leaves the file as it was.
        m_chunked = makeOwner<ChunkyMemFile>(m_contiguous->getBuffer(), UINT(m_contiguous->getBufferSize()),
                                             UINT(m_contiguous->GetLength()));
    } catch (const std::bad_alloc&) {
        MemFile::raiseMemoryException(__LINE__, "SmartChunkyMemFile");
    }
    m_chunked->Seek(Int64(m_contiguous->GetPosition()), begin);
    m_adoptedBuffer = m_contiguous->Detach();
    m_contiguous.destroy();
    m_active = m_chunked.get();
}

void SmartChunkyMemFile::Flush() {
    if (checkIsOpen()) m_active->Flush();
}

void SmartChunkyMemFile::Abort() {
    // m_active is cleared before the call, so the file counts as closed even if Abort() throws.
    if (m_active) std::exchange(m_active, nullptr)->Abort();
}

void SmartChunkyMemFile::Close() {
    if (checkIsOpen()) std::exchange(m_active, nullptr)->Close();
}
