/*
 * Opens the bytes that a codec reads and guards those that it writes. Reading reports failure as
 * null, while writing throws; a file target lasts only if finish succeeds before the destructor
 * runs.
 */
#include "Pictor/Codecs/CodecStreams.h"

#include "Pictor/Codecs/FormatStreamIo.h"
#include "Pictor/Session/Exceptions.h"
#include "Platform/Files/Paths.h"

#include <unistd.h>

namespace Pictor {

namespace {

[[noreturn]] void reportLostBytes() {
    throw new FileIOException("Write file error", FileIOFailure::WriteFailed);
}

} // namespace

std::shared_ptr<DataStreamInterface> ReadSource::open() const {
    if (m_stream) {
        if (!m_stream->setMode(StreamMode::Reading) || !m_stream->rewind()) return nullptr;
        return {std::shared_ptr<void>(), m_stream}; // shares nothing: the stream is the caller's
    }
    try {
        return std::make_shared<FormatStreamIo>(m_file);
    } catch (PICTORException* exception) {
        // The library throws pointers, so the caught object needs an owner here.
        const OwnedPictorException owned(exception);
        return nullptr;
    }
}

WriteTarget::WriteTarget(const FileSpecifier& file)
    : m_file(file), m_ownStream(std::make_unique<FormatStreamIo>()), m_stream(m_ownStream.get()),
      m_isOpen(true) {
    // When this throws, the destructor does not run, so a file that was already there is not
    // unlinked.
    m_ownStream->open(file, true);
}

WriteTarget::WriteTarget(DataStreamInterface* stream)
    : m_stream(stream), m_isOpen(stream->setMode(StreamMode::Writing)) {}

WriteTarget::~WriteTarget() {
    // A caller's stream is left alone here; only a file made by this object is removed.
    if (m_isFinished || !m_ownStream) return;
    m_ownStream->close();
    unlink(platform::toNative(m_file.path().wide().c_str()).c_str());
}

SeekableDataStreamInterface* WriteTarget::seekable() const {
    return dynamic_cast<SeekableDataStreamInterface*>(m_stream);
}

void WriteTarget::write(int count, const void* bytes) {
    if (!m_stream->write(count, bytes)) reportLostBytes();
}

void WriteTarget::finish() {
    m_stream->close();
    // What was buffered may fail as late as here.
    const auto* const file = dynamic_cast<const FormatStreamIo*>(m_stream);
    if (file && file->hasFailed()) reportLostBytes();
    // Set last, so that a failed close still lets the destructor remove the file.
    m_isFinished = true;
}

} // namespace Pictor
