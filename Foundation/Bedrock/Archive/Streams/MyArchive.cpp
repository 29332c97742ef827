/*
 * Moves scalars, byte blocks and text lines between callers and one CFile, through a buffer that
 * is allocated here, lent by the caller or a window into the file's own memory. The inline
 * operators in the header work on that buffer and come here when it runs out. Loading then refills
 * it, with `readFile` delivering bytes read ahead before it asks the file, or with `fetchWindow`
 * for a direct file. Storing empties it through `Flush`. With m_bufferSize 0 a loading archive
 * reads straight from the file. Large blocks bypass the buffer once it has been used up or
 * flushed, which keeps the bytes in order.
 */
#include "Bedrock/Archive/Streams/MyArchive.h"

#include "Bedrock/Archive/Streams/StreamFailure.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/MemoryFiles/SmartChunkyMemFile.h"

#include <algorithm>
#include <typeinfo>
#include <utility>

namespace {

// The memory of a larger one is freed as soon as it is used up.
constexpr std::size_t largestKeptReadAhead = 1 << 20;

// Whether length and position count the bytes that reading delivers.
bool hasExactLength(const CFile& file) {
    // A class derived from CFile may count differently, so that type must match exactly. For the
    // two memory files a derived class is accepted too.
    return typeid(file) == typeid(CFile) || dynamic_cast<const CMemFile*>(&file) ||
           dynamic_cast<const SmartChunkyMemFile*>(&file);
}

} // namespace

MyArchive::MyArchive(CFile* file, unsigned mode, int bufferSize, bool deferBuffer, void* buffer)
    : m_mode(mode), m_file(file) {
    if (!file) throw new CInvalidArgException;
    m_fileName = file->GetFilePath();
    const UINT abilities = file->GetBufferPtr(CFile::bufferCheck);
    m_isBlocking = abilities & CFile::bufferBlocking;

    // On this path m_bufferSize stays 0, which marks the archive as unbuffered. A deferred size is
    // raised to at least 8 bytes, so that the widest scalar will fit into the later buffer.
    if (IsLoading() && (deferBuffer || (bufferSize == 0 && DebugModes::UnbufferedMyArchiveOnLoad.isSet()))) {
        // Beside a direct file a buffer would gain nothing, so it stays off.
        if (deferBuffer && bufferSize > 0 && !(abilities & CFile::bufferDirect))
            m_deferredSize = std::max<unsigned>(bufferSize, sizeof m_unbufferedScalar);
        return;
    }

    m_bufferSize = std::max(bufferSize, MinimumBufferSize);
    if (buffer && bufferSize >= MinimumBufferSize) {
        m_start = static_cast<BYTE*>(buffer);
        m_end = m_start + m_bufferSize;
        // Either way the buffer starts empty: loading, nothing is unread and the first read
        // refills it; storing, nothing is pending.
        m_current = IsLoading() ? m_end : m_start;
    } else if (abilities & CFile::bufferDirect) {
        // The pointers stay null, so `bytesLeft` is 0 and the first access fetches a window.
        m_isDirect = true;
    } else {
        allocateBuffer(m_bufferSize);
    }
}

MyArchive::~MyArchive() {
    // After a failed write the pending bytes may still be in the buffer, and closing would send
    // them a second time.
    if (!(m_mode & bNoFlushOnDelete) && !m_hasWriteFailed)
        StreamFailure::closeInDestructor("MyArchive", [this] { Close(); });
    Abort();
}

void MyArchive::allocateBuffer(unsigned size) {
    m_start = static_cast<BYTE*>(Allor::Native::allo(1, size));
    if (!m_start) MemFile::raiseMemoryException(__LINE__, "MyArchive");
    m_ownsBuffer = true;
    m_bufferSize = size;
    m_end = m_start + size;
    m_current = IsLoading() ? m_end : m_start;
}

// Works once, since the deferred size is cleared after the allocation. Bytes already read ahead
// are not lost: the first refill takes them before it reads the file.
void MyArchive::TurnOnBuffer() {
    if (m_deferredSize == 0) return;
    allocateBuffer(m_deferredSize);
    m_deferredSize = 0;
}

void MyArchive::Close() {
    // The flush comes first because it throws without a file. A repeated call finds m_file null
    // and does nothing.
    if (m_file && IsStoring()) Flush();
    m_file = nullptr;
}

void MyArchive::Abort() {
    m_file = nullptr;
    // A caller's buffer is merely forgotten. Clearing the flag keeps a second call, such as the
    // destructor's after an explicit `Abort`, from freeing the memory again.
    if (std::exchange(m_ownsBuffer, false)) Allor::Native::deallo(m_start);
    m_start = m_current = m_end = nullptr;
}

UInt64 MyArchive::getAdjustedFilePosition() const {
    // With the file at 4096 and 10 bytes pending, the result is 4106.
    if (m_file) return m_file->GetPosition() + UINT(m_current - m_start);
    dbgWarn("cannot produce adjusted file position if no file");
    return 0;
}

void MyArchive::fetchWindow(UINT command) {
    void* start = nullptr;
    void* end = nullptr;
    m_start = m_current = m_end = nullptr; // the old window is gone even if the file throws
    m_file->GetBufferPtr(command, m_bufferSize, &start, &end);
    m_start = m_current = static_cast<BYTE*>(start);
    m_end = static_cast<BYTE*>(end);
}

void MyArchive::writeFile(const BYTE* source, unsigned count) {
    if (count == 0) return;
    // The flag is up during the write, so it stays up if the file throws. A later success restores
    // the old value and does not hide an earlier failure.
    const bool hadFailed = std::exchange(m_hasWriteFailed, true);
    m_file->Write(source, count);
    m_hasWriteFailed = hadFailed;
}

void MyArchive::Flush(bool expectedOnLoad) {
    // Drops what was read ahead, also for an unbuffered archive, which returns on the next line.
    m_readAheadUsed = m_readAhead.size();
    if (m_bufferSize == 0) return;
    if (IsLoading()) {
        if (!expectedOnLoad) dbgWarn("Why is it necessary to Flush on loading? ");
        m_current = m_end;
        return;
    }
    if (!m_file) AfxThrowArchiveException(CArchiveException::genericException, m_fileName);
    const auto pending = unsigned(m_current - m_start);
    if (m_isDirect) {
        // The window is fetched even if nothing was pending, since a direct archive has no room
        // before its first flush.
        if (pending > 0) m_file->GetBufferPtr(CFile::bufferCommit, pending);
        fetchWindow(CFile::bufferWrite);
    } else {
        writeFile(m_start, pending);
        // Reached only if the write succeeded; otherwise the bytes stay pending.
        m_current = m_start;
    }
}

unsigned MyArchive::writeBuffered(const BYTE* source, unsigned count) {
    count = unsigned(std::min<std::size_t>(count, bytesLeft()));
    m_current = std::copy_n(source, count, m_current);
    return count;
}

// Fills the buffer, flushes it, writes whole multiples of its size directly and buffers the rest.
// With a buffer of 4096 bytes, 100 of them free, a count of 9000 splits into 100, 8192 and 708.
void MyArchive::writeBeyondBuffer(const BYTE* source, unsigned count) {
    if (count == 0) return;
    if (IsLoading()) AfxThrowArchiveException(CArchiveException::readOnly, m_fileName);
    unsigned done = writeBuffered(source, count);
    Flush();
    const unsigned whole = (count - done) / m_bufferSize * m_bufferSize;
    if (whole > 0) {
        if (m_isDirect) m_start = m_current = m_end = nullptr; // the write may move the file's memory
        writeFile(source + done, whole);
        done += whole;
        if (m_isDirect) fetchWindow(CFile::bufferWrite);
    }
    writeBuffered(source + done, count - done);
}

void MyArchive::WriteString(const TCHAR* text) {
    if (text) Write(text, unsigned(wcslen(text) * sizeof(TCHAR)));
}

bool MyArchive::mustReadAhead(UInt64 count) const {
    // The unread bytes come from two places, and a count that they cover needs no file access.
    const std::size_t held = bytesLeft() + m_readAhead.size() - m_readAheadUsed;
    return count > held && m_file && !m_isDirect && !hasExactLength(*m_file);
}

// Here `count` leaves out the unread bytes of the buffer, which `canDeliver` has subtracted.
bool MyArchive::fileCanDeliver(UInt64 count) {
    if (!m_file || IsStoring()) return false;
    if (m_isDirect || hasExactLength(*m_file)) {
        const UInt64 length = m_file->GetLength();
        // A position beyond the end must give 0 and not wrap: length 100 and position 120 leave
        // 100 - 100.
        return count <= length - std::min(length, m_file->GetPosition());
    }
    // Used bytes are cut off once they are more than half, so fewer bytes are moved than were
    // consumed.
    if (m_readAheadUsed > m_readAhead.size() / 2)
        m_readAhead.erase(m_readAhead.begin(), m_readAhead.begin() + std::exchange(m_readAheadUsed, 0));
    // Memory grows only as bytes arrive, whatever the count claims.
    for (UInt64 held = m_readAhead.size() - m_readAheadUsed; held < count;) {
        BYTE piece[16384];
        const UINT arrived = m_file->Read(piece, UINT(std::min<UInt64>(count - held, sizeof piece)));
        // The bytes that did arrive remain in m_readAhead for later reads.
        if (arrived == 0) return false;
        m_readAhead.insert(m_readAhead.end(), piece, piece + arrived);
        held += arrived;
    }
    return true;
}

unsigned MyArchive::takeReadAhead(BYTE* target, unsigned atMost) {
    const auto count = unsigned(std::min<std::size_t>(atMost, m_readAhead.size() - m_readAheadUsed));
    std::copy_n(m_readAhead.data() + m_readAheadUsed, count, target);
    m_readAheadUsed += count;
    // Replacing the vector gives its memory back, which clearing it would not.
    if (m_readAheadUsed == m_readAhead.size() && m_readAheadUsed > largestKeptReadAhead) {
        m_readAhead = std::vector<BYTE>();
        m_readAheadUsed = 0;
    }
    return count;
}

// Returns fewer than `atLeast` bytes only at the end of the file.
unsigned MyArchive::readFile(BYTE* target, unsigned atLeast, unsigned atMost) {
    if (!m_file) AfxThrowArchiveException(CArchiveException::genericException, m_fileName);
    // These bytes were taken from the file earlier, so they must go out before its next ones.
    unsigned done = takeReadAhead(target, atMost);
    while (done < atLeast) {
        // Offers room up to `atMost`, but the loop stops as soon as `atLeast` is reached. With
        // `atLeast` 0 the file is not read.
        const unsigned count = m_file->Read(target + done, atMost - done);
        if (count == 0) break;
        done += count;
    }
    return done;
}

// Makes the buffer start with its `kept` unread bytes, followed by at least `missing` more if the file has
// them.
void MyArchive::refill(unsigned kept, unsigned missing) {
    if (!m_file) AfxThrowArchiveException(CArchiveException::genericException, m_fileName);
    if (m_isDirect) {
        // The file's position is behind the window, so stepping back makes the new window start
        // with the unread bytes.
        if (kept > 0) m_file->Seek(-Int64(kept), CFile::current);
        return fetchWindow(CFile::bufferRead);
    }
    // The two ranges may overlap, which rules out memcpy.
    std::memmove(m_start, m_current, kept);
    m_current = m_start;
    m_end = m_start + kept;
    const unsigned room = m_bufferSize - kept;
    missing = std::min(missing, room);
    // A blocking file is asked for no more than is needed, since a larger request could wait for
    // bytes that are not there yet.
    m_end += readFile(m_end, missing, m_isBlocking ? missing : room);
}

void MyArchive::FillBuffer(unsigned additionalBytesNeeded) {
    if (m_bufferSize == 0) return;
    if (IsStoring()) AfxThrowArchiveException(CArchiveException::writeOnly, m_fileName);
    // Taken before the refill, which moves the pointers, because the check below measures growth
    // against it.
    const auto unread = unsigned(bytesLeft());
    if (m_isDirect || m_current > m_start) refill(unread, additionalBytesNeeded);
    if (bytesLeft() < std::size_t(unread) + additionalBytesNeeded)
        AfxThrowArchiveException(CArchiveException::endOfFile, m_fileName);
}

// The result points into m_unbufferedScalar or the buffer and holds until the next read. Neither
// is smaller than 8 bytes, so `count` must be a scalar's size. If 4 bytes are wanted and 1 is
// left, 3 more are requested.
const BYTE* MyArchive::takeBeyondBuffer(unsigned count) {
    if (m_bufferSize == 0) {
        if (readFile(m_unbufferedScalar, count, count) < count)
            AfxThrowArchiveException(CArchiveException::endOfFile, m_fileName);
        return m_unbufferedScalar;
    }
    FillBuffer(count - unsigned(bytesLeft()));
    return std::exchange(m_current, m_current + count);
}

unsigned MyArchive::readBuffered(BYTE* target, unsigned count) {
    count = unsigned(std::min<std::size_t>(count, bytesLeft()));
    std::copy_n(m_current, count, target);
    m_current += count;
    return count;
}

// Mirrors `writeBeyondBuffer`: first the unread bytes, then whole multiples of the buffer size
// straight into `target`, and the rest through a refilled buffer.
unsigned MyArchive::readBeyondBuffer(BYTE* target, unsigned count) {
    if (count == 0) return 0;
    if (IsStoring()) AfxThrowArchiveException(CArchiveException::writeOnly, m_fileName);
    if (m_bufferSize == 0) return readFile(target, count, count);

    unsigned done = readBuffered(target, count);
    const unsigned whole = (count - done) / m_bufferSize * m_bufferSize;
    const unsigned arrived = readFile(target + done, whole, whole);
    done += arrived;
    // Fewer bytes than asked for mean the end of the file, so a refill would be useless.
    if (arrived < whole || done == count) return done;
    refill(0, count - done);
    return done + readBuffered(target + done, count - done);
}

// Returns the number of units stored, or -1 if the data ended before the first.
int MyArchive::readLine(TCHAR* target, unsigned limit, bool keepLineEnd) {
    unsigned length = 0;
    try {
        while (length < limit) {
            TCHAR unit;
            *this >> unit;
            const bool endsLine = unit == u'\n' || unit == u'\r';
            // For CR LF the LF replaces the CR, so a kept line end is a single unit. If the data
            // ends after the CR, this read throws and the CR is dropped.
            if (unit == u'\r') *this >> unit;
            if (!endsLine || keepLineEnd) target[length++] = unit;
            if (endsLine) break;
        }
    } catch (CArchiveException* failure) {
        // The end of the data ends the line too; other causes are passed on.
        if (failure->m_cause != CArchiveException::endOfFile) throw;
        const OwnedException owned(failure);
        if (length == 0) return -1;
    }
    return int(length);
}

TCHAR* MyArchive::ReadString(TCHAR* target, unsigned max) {
    const bool keepLineEnd = int(max) < 0;
    // As an int, -5 means a limit of 5 with the line end kept: 0 - max is 5 in unsigned
    // arithmetic.
    const int length = readLine(target, keepLineEnd ? 0 - max : max, keepLineEnd);
    target[std::max(length, 0)] = 0;
    return length < 0 ? nullptr : target;
}

// Joins pieces of up to 128 units. A line of 300 units and its CR LF arrives as 128, 128 and 45,
// the last one being 44 units and the LF.
BOOL MyArchive::ReadString(CString& line) {
    constexpr int PieceLength = 128;
    line.Empty();
    for (;;) {
        TCHAR piece[PieceLength];
        const int length = readLine(piece, PieceLength, /*keepLineEnd=*/true);
        // The data may end exactly behind a full piece, and then the collected text is still a
        // line.
        if (length < 0) return !line.IsEmpty();
        // With the line end kept, a result that is not negative is at least 1, so the index is
        // valid.
        const bool hasLineEnd = piece[length - 1] == u'\n';
        line.Append(piece, hasLineEnd ? length - 1 : length);
        if (hasLineEnd || length < PieceLength) return true;
    }
}
