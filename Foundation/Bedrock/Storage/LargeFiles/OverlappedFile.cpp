/*
 * Turns sequential writes into overlapped ones of a buffer at a time. Write copies data into the
 * current buffer, writeToFile starts its transfer, and takeFreeBuffer waits for either buffer and
 * collects the result of its previous write. The first failure is kept in m_failure, from which
 * throwIfFailed raises a new exception whenever it is called. Flush and Close first send the
 * partly filled buffer and wait for both. In unbuffered mode the transfers are rounded up to whole
 * sectors, and the excess is cut off the file afterwards.
 */
#include "Bedrock/Storage/LargeFiles/OverlappedFile.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Faults/Debugger.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/Memory.h"

#include <algorithm>
#include <cstring>

namespace {

// Accepts at most one of the two caching hints, and no text mode, since the bytes are written as
// they come.
bool areSupported(UINT flags) {
    constexpr UINT accessMask = 3, shareMask = 0x70;
    constexpr UINT bothHints = CFile::osRandomAccess | CFile::osSequentialScan;
    return !(flags & CFile::typeText) && (flags & accessMask) != accessMask &&
           (flags & shareMask) <= CFile::shareDenyNone && (flags & bothHints) != bothHints;
}

} // namespace

OverlappedFile::Buffer::~Buffer() {
    if (bytes) VirtualFree(bytes);
}

OverlappedFile::OverlappedFile() : m_isUnbuffered(DebugModes::UnbufferedIOInOverlappedFile.isSet()) {
    if (m_buffers[0].isFree.m_hObject && m_buffers[1].isFree.m_hObject) return;
    // The error code is fetched before the warning, whose own work could change it.
    const DWORD error = GetLastError();
    dbgWarn("Failed to create an event");
    CFileException::ThrowOsError(LONG(error));
}

OverlappedFile::~OverlappedFile() {
    if (m_hFile == INVALID_HANDLE_VALUE || !m_bCloseOnDelete) return;
    try {
        // An exception must not leave a destructor, as that would end the program, so the failure
        // becomes a message.
        OverlappedFile::Close();
    } catch (CException* failure) {
        const OwnedException owned(failure);
        CString message =
            formatText("%s (%s:%d)", "Exception thrown in destructor", "OverlappedFile", __LINE__);
        if (TCHAR text[512]; failure->GetErrorMessage(text, std::size(text)))
            message += formatText("\n%s", text);
        AfxMessageBox(message);
    }
}

BOOL OverlappedFile::Open(const TCHAR* path, UINT flags, CFileException* error) {
    if (!path || m_hFile != INVALID_HANDLE_VALUE || !areSupported(flags)) {
        dbgAssertionFailed();
        return false;
    }
    const CString fullPath = GetFullPathNameW(path);
    if (m_isUnbuffered && !fullPath.IsEmpty()) m_sectorSize = FileUtil::getVolumeSectorSize(fullPath);
    // The buffers come first, so if memory runs out no file has been opened or created. The state
    // of an earlier use, including its failure, is then cleared.
    if (!allocateBuffers()) return false;
    m_current = nullptr;
    m_position = 0;
    m_failure.reset();
    return CFile::Open(path, m_isUnbuffered ? flags | osNoBuffer : flags, error);
}

bool OverlappedFile::allocateBuffers() {
    // A full buffer must consist of whole sectors: with sectors of 4096 bytes, 65536 is exactly
    // 16.
    m_bufferSize = std::max<DWORD>(m_sectorSize, 65536);
    for (Buffer& buffer : m_buffers) {
        if (buffer.bytes) VirtualFree(buffer.bytes);
        buffer.bytes = static_cast<char*>(VirtualAlloc(m_bufferSize));
        buffer.fill = buffer.pending = 0;
        if (!buffer.bytes) {
            dbgWarn(AString().format("VirtualAlloc failed. Error code %d", GetLastError()));
            return false;
        }
    }
    return true;
}

void OverlappedFile::Write(const void* data, UINT count) {
    if (m_hFile == INVALID_HANDLE_VALUE || (!data && count > 0)) return dbgAssertionFailed();
    throwIfFailed();
    for (const char* rest = static_cast<const char*>(data); count > 0;) {
        if (!m_current) takeFreeBuffer();
        const UINT piece = std::min(count, m_bufferSize - m_current->fill);
        std::memcpy(m_current->bytes + m_current->fill, rest, piece);
        m_current->fill += piece;
        rest += piece;
        count -= piece;
        // A full buffer is sent at once, so a current buffer has room whenever the loop begins.
        // Writing 100000 bytes to a new file sends 65536 and leaves 34464 in the second buffer.
        if (m_current->fill == m_bufferSize) writeToFile();
    }
}

void OverlappedFile::takeFreeBuffer() {
    const HANDLE events[] = {m_buffers[0].isFree, m_buffers[1].isFree};
    // With both events signalled the lower index is returned. The wait leaves them signalled
    // because they are manual-reset, which the Lock in checkDelayedWriteError relies on.
    const DWORD index = WaitForMultipleObjects(std::size(events), events, /*all=*/false, INFINITE);
    if (index < std::size(events)) {
        checkDelayedWriteError(m_buffers[index]);
    } else {
        failWithLastError();
        dbgWarn("WaitForMultipleObjects failed.");
    }
    // Must come before the index is used: after a failed wait it lies outside the array.
    throwIfFailed();
    m_current = &m_buffers[index];
    m_current->fill = 0;
}

void OverlappedFile::writeToFile() {
    Buffer& buffer = *std::exchange(m_current, nullptr);
    // With sectors of 512 bytes, a fill of 1000 is sent as 1024. Without unbuffered mode the
    // sector size is 1 and nothing is added.
    buffer.pending = (buffer.fill + m_sectorSize - 1) / m_sectorSize * m_sectorSize;
    buffer.request = {.offset = m_position, .hEvent = buffer.isFree};
    WriteFile(m_hFile, buffer.bytes, buffer.pending, buffer.request); // its result is collected later
    // Advances by the real bytes, not the padded ones, so that the position can serve as the true
    // length of the file.
    m_position += buffer.fill;
}

void OverlappedFile::checkDelayedWriteError(Buffer& buffer) {
    // Clearing the count first means that a result is collected once. A count of 0 says that no
    // write is outstanding.
    const DWORD expected = std::exchange(buffer.pending, 0);
    if (expected == 0) return;
    buffer.isFree.Lock();
    DWORD written = 0;
    if (!GetOverlappedResult(buffer.request, &written)) {
        failWithLastError();
        dbgWarn("GetOverlappedResult failed.");
    } else if (written != expected) {
        // The system reported success but wrote less than asked, which is treated as a full disk.
        // There is no system error code to pass on, hence -1.
        fail(CFileException::diskFull, -1);
    }
}

void OverlappedFile::waitUntilWritingOfAllBuffersComplete() {
    Buffer* const last = m_current;
    if (last) writeToFile();
    for (Buffer& buffer : m_buffers) checkDelayedWriteError(buffer);
    if (m_failure || !m_isUnbuffered) return;
    // Removes the padding of the last sector by ending the file at the real length.
    if (!SetFilePointerEx(m_hFile, Int64(m_position), nullptr, FILE_BEGIN) || !SetEndOfFile(m_hFile))
        return failWithLastError();
    // Writes must begin at a sector, so one that is not full stays in the buffer and is written again.
    const DWORD rest = DWORD(m_position % m_sectorSize);
    if (!last || rest == 0) return;
    // For 1000 bytes in sectors of 512, the last 488 move to the front and the position goes back
    // from 1000 to 512. GetPosition still gives 512 + 488 = 1000. The buffer may be changed here
    // because its write was collected above.
    std::memmove(last->bytes, last->bytes + last->fill - rest, rest);
    last->fill = rest;
    m_position -= rest;
    m_current = last;
}

void OverlappedFile::Flush() {
    if (m_hFile == INVALID_HANDLE_VALUE) return;
    waitUntilWritingOfAllBuffersComplete();
    if (!m_failure && !FlushFileBuffers(m_hFile)) failWithLastError();
    throwIfFailed();
}

void OverlappedFile::Close() {
    if (m_hFile == INVALID_HANDLE_VALUE) return dbgAssertionFailed();
    waitUntilWritingOfAllBuffersComplete();
    // The handle is closed before the exception is thrown. The failure outlives Abort, so
    // throwIfFailed can still report it.
    if (m_failure) Abort();
    throwIfFailed();
    CFile::Close();
}

void OverlappedFile::Abort() {
    // Cancels the writes this thread still has under way before the handle goes.
    if (m_hFile != INVALID_HANDLE_VALUE) CancelIo(m_hFile);
    CFile::Abort();
}

void OverlappedFile::fail(int cause, LONG error) {
    // Later errors are often consequences of the first, so they do not replace it.
    if (!m_failure) m_failure.emplace(cause, error, m_strFileName);
}

void OverlappedFile::failWithLastError() {
    const LONG error = LONG(GetLastError());
    fail(CFileException::OsErrorToException(error), error);
}

void OverlappedFile::throwIfFailed() const {
    if (m_failure) AfxThrowFileException(m_failure->m_cause, m_failure->m_lOsError, m_failure->m_strFileName);
}

// Includes the bytes that still wait in the current buffer, so the result grows with each
// successful Write.
UInt64 OverlappedFile::GetPosition() const { return m_position + (m_current ? m_current->fill : 0); }

UInt64 OverlappedFile::Seek(Int64, UINT) {
    dbgWarn("OverlappedFile::Seek is unimplemented");
    return 0;
}

UINT OverlappedFile::Read(void*, UINT) {
    dbgWarn("OverlappedFile::Read isn't implemented");
    return 0;
}

void OverlappedFile::SetLength(UInt64) { dbgWarn("OverlappedFile::SetLength is unimplemented"); }
void OverlappedFile::LockRange(UInt64, UInt64) { dbgWarn("OverlappedFile::LockRange is unimplemented"); }
void OverlappedFile::UnlockRange(UInt64, UInt64) { dbgWarn("OverlappedFile::UnlockRange is unimplemented"); }
