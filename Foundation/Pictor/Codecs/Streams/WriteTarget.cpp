/*
 * Passes a codec's bytes to a file of its own or to a caller's stream, and keeps one sticky
 * failure flag across all writes. The throwing methods report that flag at once, while the
 * noexcept ones only record it for a later `commit` or `finish`. Reaching either of these without
 * a failure marks the file as kept, and the destructor removes a file without that mark.
 */
#include "Pictor/Codecs/Streams/WriteTarget.h"

#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/Streams/FormatStreamIo.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <unistd.h>

namespace Pictor {

namespace {

constexpr std::size_t largestPiece = 1 << 30; // streams count in int

// A caller's stream may throw anything, and that must not pass through a C library.
template <class Call> bool succeeds(Call call) noexcept {
    try {
        return call();
    } catch (PICTORException* exception) {
        // Exceptions of this library are thrown as pointers, so a caught one is handed to an
        // owner.
        const OwnedPictorException owned(exception);
    } catch (...) {}
    return false;
}

bool writeAll(DataStreamInterface& stream, std::size_t count, const void* bytes) {
    // Cuts the bytes into pieces whose size fits an int: 2.5 GiB go out as two of 2^30 and one of
    // 2^29. A count of 0 makes no call and succeeds.
    for (std::size_t done = 0; done < count; done += largestPiece)
        if (!stream.write(int(std::min(count - done, largestPiece)), static_cast<const char*>(bytes) + done))
            return false;
    return true;
}

} // namespace

WriteTarget::WriteTarget(const FileSpecifier& file)
    : m_file(file), m_ownStream(std::make_unique<FormatStreamIo>()), m_stream(m_ownStream.get()),
      m_isOpen(true) {
    // If this throws, the destructor does not run, so a file that was already there is not
    // unlinked.
    m_ownStream->open(file, /*forWriting=*/true);
}

WriteTarget::WriteTarget(DataStreamInterface* stream)
    : m_stream(stream), m_isOpen(stream->setMode(StreamMode::Writing)) {}

WriteTarget::~WriteTarget() {
    // Without a stream of its own the target made no file, and there is nothing to remove.
    if (m_isKept || !m_ownStream) return;
    m_ownStream->close();
    unlink(nativePathOf(m_file).c_str());
}

SeekableDataStreamInterface* WriteTarget::seekable() const {
    return dynamic_cast<SeekableDataStreamInterface*>(m_stream);
}

void WriteTarget::checkNothingLost() const {
    const auto* const file = dynamic_cast<const FormatStreamIo*>(m_stream);
    if (m_hasFailed || (file && file->hasFailed()))
        throw new FileIOException("Write file error", FileIOFailure::WriteFailed);
}

void WriteTarget::write(std::size_t count, const void* bytes) {
    // After a failure nothing more is written, since later bytes would land behind a gap.
    if (!m_hasFailed) m_hasFailed = !writeAll(*m_stream, count, bytes);
    if (m_hasFailed) checkNothingLost();
}

void WriteTarget::writeAt(std::int64_t offset, std::size_t count, const void* bytes) {
    SeekableDataStreamInterface* const stream = seekable();
    // A failed seek sets the flag first, so `write` skips the bytes and throws instead of putting
    // them in the wrong place.
    if (!stream || stream->seek(offset, SeekOrigin::Start) != offset) m_hasFailed = true;
    write(count, bytes);
}

void WriteTarget::commit() {
    // Flushing comes before the check, so that buffered bytes which cannot be stored are noticed
    // before the file is marked as kept.
    if (auto* const file = dynamic_cast<FormatStreamIo*>(m_stream)) file->flush();
    checkNothingLost();
    m_isKept = true;
}

void WriteTarget::finish() {
    m_stream->close(); // what was buffered may fail as late as here
    checkNothingLost();
    m_isKept = true;
}

bool WriteTarget::tryWrite(std::size_t count, const void* bytes) noexcept {
    if (!m_hasFailed) m_hasFailed = !succeeds([&] { return writeAll(*m_stream, count, bytes); });
    return !m_hasFailed;
}

std::size_t WriteTarget::readBack(std::size_t count, void* bytes) noexcept {
    // One call reads at most 2^30 bytes, so the result may be less than `count`.
    const int wanted = int(std::min(count, largestPiece));
    if (auto* const file = dynamic_cast<FormatStreamIo*>(m_stream))
        return std::size_t(file->readBack(wanted, bytes));
    int delivered = 0;
    const bool hasRead = succeeds([&] {
        m_stream->read(wanted, bytes, delivered);
        return delivered > 0;
    });
    return hasRead ? std::size_t(delivered) : 0;
}

} // namespace Pictor
