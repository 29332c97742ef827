/*
 * Reads or writes one regular file through a single buffer. All transfers name their offset, so
 * the descriptor's own file position plays no part; the stream's position is the buffer's place in
 * the file plus the cursor. Reading fills the buffer from that position, and writing gathers bytes
 * in it until a flush. The mode is fixed by opening, and reads and writes that do not suit it are
 * refused. A failed write sets a flag that outlasts closing and is cleared by the next successful
 * opening.
 */
#include "Pictor/Codecs/Streams/FormatStreamIo.h"

#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Pictor {

namespace {

// EACCES and EEXIST have their own texts only for writing; otherwise they fall through to the
// general one. So does error 0, which `open` passes for something that is not a regular file.
const char* openFailure(int error, bool forWriting) {
    switch (error) {
    case ENOENT:
        return "File or path not found.";
    case EINVAL:
        return "Invalid oflag, shflag, or pmode argument, or pfh or filename was a null pointer.";
    case EMFILE:
        return "No more file descriptors available.";
    case EACCES:
        if (!forWriting) break;
        return "Given path is a directory, or file is read-only, but an open-for-writing operation was "
               "attempted.";
    case EEXIST:
        if (!forWriting) break;
        return "_O_CREAT and _O_EXCL flags were specified, but filename already exists.";
    }
    return "Bad File name. Cannot open file.";
}

// O_EXCL makes an existing file an error instead of opening it. Reading is allowed as well because
// readBack uses the same descriptor.
constexpr int createNew = O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC;

} // namespace

void FormatStreamIo::open(const FileSpecifier& file, bool forWriting) {
    if (m_mode != StreamMode::Closed) return;
    // Without O_NONBLOCK a pipe would wait for its other end.
    const int flags = forWriting ? createNew : O_RDONLY | O_CLOEXEC | O_NONBLOCK;
    m_descriptor = ::open(nativePathOf(file).c_str(), flags, 0666);
    if (m_descriptor < 0) throw new PICTORException(AsciiStringBuffer(openFailure(errno, forWriting)));
    struct stat status;
    // A directory or a pipe can be opened for reading, so success above is not enough. The
    // descriptor is examined rather than the path, so the answer is about the very file that was
    // opened.
    if (fstat(m_descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
        ::close(m_descriptor);
        // Otherwise the destructor would close the same descriptor number again.
        m_descriptor = -1;
        throw new PICTORException(AsciiStringBuffer(openFailure(0, forWriting)));
    }
    m_mode = forWriting ? StreamMode::Writing : StreamMode::Reading;
    m_failed = false;
    m_bufferStart = m_cursor = m_filled = 0;
}

void FormatStreamIo::close() {
    if (m_descriptor < 0) return;
    // Must come before the mode is reset, since flush writes only in writing mode.
    flush();
    // Some file systems report a failed write only at this point.
    if (::close(m_descriptor) != 0 && m_mode == StreamMode::Writing) m_failed = true;
    m_descriptor = -1;
    m_mode = StreamMode::Closed;
}

void FormatStreamIo::read(int count, void* destination, int& delivered) {
    // A request for nothing leaves `delivered` as the caller set it.
    if (count <= 0) return;
    delivered = -1;
    if (m_mode != StreamMode::Reading) return;
    std::byte* const target = static_cast<std::byte*>(destination);
    int done = 0;
    for (;;) {
        // This is 0 on the first pass when the buffer is empty. With 8192 bytes buffered and the
        // cursor at 11, a request for 8190 takes 8181 here and the other 9 after a refill.
        const int buffered = std::min(m_filled - m_cursor, count - done);
        std::memcpy(target + done, m_buffer + m_cursor, buffered);
        m_cursor += buffered;
        done += buffered;
        if (done == count) break;

        // The position is start plus cursor, so it must be taken before the cursor is cleared.
        m_bufferStart = position();
        m_cursor = m_filled = 0;
        // What would fill the buffer anyway goes straight to the caller. readAt stops short only
        // at the end or on an error, so no further pass is needed.
        if (count - done >= bufferSize) {
            const int direct = readAt(m_bufferStart, target + done, count - done);
            m_bufferStart += direct;
            done += direct;
            break;
        }
        m_filled = readAt(m_bufferStart, m_buffer, bufferSize);
        if (m_filled == 0) break;
    }
    if (done > 0) delivered = done;
}

bool FormatStreamIo::write(int count, const void* source) {
    if (m_mode != StreamMode::Writing || count < 0) return false;
    const std::byte* const bytes = static_cast<const std::byte*>(source);
    if (count > bufferSize - m_cursor && !flush()) return false;
    // The buffer is empty here: either it was just flushed, or count equals its size and the
    // cursor was 0. So m_bufferStart is the position to write at.
    if (count >= bufferSize) {
        const bool written = writeAt(m_bufferStart, bytes, count);
        m_bufferStart += count;
        return written;
    }
    std::memcpy(m_buffer + m_cursor, bytes, count);
    m_cursor += count;
    return true;
}

// The flush puts buffered bytes into the file, where readAt can find them. The position moves past
// what was read, so the next write lands behind it.
int FormatStreamIo::readBack(int count, void* destination) {
    if (m_mode != StreamMode::Writing || !flush()) return 0;
    const int delivered = readAt(m_bufferStart, static_cast<std::byte*>(destination), count);
    m_bufferStart += delivered;
    return delivered;
}

bool FormatStreamIo::rewind() {
    if (m_mode == StreamMode::Writing) return flush();
    return m_mode == StreamMode::Reading && seek(0, SeekOrigin::Start) == 0;
}

std::int64_t FormatStreamIo::seek(std::int64_t offset, SeekOrigin origin) {
    std::int64_t target = position() + offset;
    if (origin == SeekOrigin::Start) {
        target = offset;
    } else if (origin == SeekOrigin::End) {
        // The size from fstat does not include bytes that are still buffered.
        if (m_mode == StreamMode::Writing) flush();
        struct stat status;
        if (m_descriptor < 0 || fstat(m_descriptor, &status) != 0) return position();
        target = status.st_size + offset;
    } else if (origin != SeekOrigin::Current) {
        return position();
    }
    // Returning before the flush makes seek(0, Current) a cheap way to ask for the position. A
    // target before the start of the file is refused.
    if (target < 0 || target == position()) return position();

    if (m_mode == StreamMode::Writing) flush();
    // A target inside the bytes read, or just behind them, keeps the buffer. While writing,
    // m_filled is 0 and the buffer was just flushed, so the move starts an empty buffer at the
    // target.
    if (target >= m_bufferStart && target <= m_bufferStart + m_filled) {
        m_cursor = int(target - m_bufferStart);
    } else {
        m_bufferStart = target;
        m_cursor = m_filled = 0;
    }
    return target;
}

bool FormatStreamIo::isWritableFile(const FileSpecifier& file) {
    const std::string path = nativePathOf(file);
    const int descriptor = ::open(path.c_str(), createNew, 0666);
    // An existing file ends here because of O_EXCL, so the unlink below removes only a file that
    // this call made.
    if (descriptor < 0) return false;
    ::close(descriptor);
    unlink(path.c_str());
    return true;
}

int FormatStreamIo::readAt(std::int64_t offset, std::byte* destination, int count) {
    int done = 0;
    while (done < count) {
        // pread may deliver less than asked, so the loop goes on until it gives 0 or an error.
        // Callers see both only as a shorter count.
        const ssize_t part = pread(m_descriptor, destination + done, count - done, offset + done);
        if (part < 0 && errno == EINTR) continue;
        if (part <= 0) break;
        done += int(part);
    }
    return done;
}

bool FormatStreamIo::writeAt(std::int64_t offset, const std::byte* source, int count) {
    int done = 0;
    while (done < count) {
        const ssize_t part = pwrite(m_descriptor, source + done, count - done, offset + done);
        if (part < 0 && errno == EINTR) continue;
        // After a partial write the loop tries the rest, and that attempt is what shows a full
        // disk.
        if (part <= 0) {
            m_failed = true;
            return false;
        }
        done += int(part);
    }
    return true;
}

bool FormatStreamIo::flush() {
    if (m_mode != StreamMode::Writing || m_cursor == 0) return true;
    const bool written = writeAt(m_bufferStart, m_buffer, m_cursor);
    // Advances even after a failure, so the position stays the same and the lost bytes are not
    // tried again; m_failed remembers them.
    m_bufferStart += m_cursor;
    m_cursor = 0;
    return written;
}

} // namespace Pictor
