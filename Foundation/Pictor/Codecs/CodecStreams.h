// Where a codec's bytes come from and where they go: a file that it names, or a stream that stays the
// caller's.
#pragma once

#include "Pictor/Codecs/DataStream.h"
#include "Pictor/Session/StringBuffer.h"

#include <memory>

namespace Pictor {

class ReadSource {
public:
    explicit ReadSource(const FileSpecifier& file) : m_file(file) {}
    explicit ReadSource(DataStreamInterface* stream) : m_stream(stream) {}

    // Unset for a stream.
    const FileSpecifier& file() const { return m_file; }
    DataStreamInterface* stream() const { return m_stream; }

    // At its start; null when it cannot be read. A file is opened anew for each caller, which then has a
    // position of its own.
    std::shared_ptr<DataStreamInterface> open() const;

private:
    FileSpecifier m_file;
    DataStreamInterface* m_stream = nullptr;
};

// Collects the failures of all writes, and removes the file that it made unless `finish` was reached: a save
// that fails leaves nothing behind and touches no file that was there before.
class WriteTarget {
public:
    // Throws PICTORException when the file exists or cannot be made.
    explicit WriteTarget(const FileSpecifier& file);
    explicit WriteTarget(DataStreamInterface* stream);
    WriteTarget(const WriteTarget&) = delete;
    WriteTarget& operator=(const WriteTarget&) = delete;
    ~WriteTarget();

    bool isOpen() const { return m_isOpen; }
    // Null when the stream cannot seek.
    SeekableDataStreamInterface* seekable() const;
    // Both throw FileIOException when a byte did not reach the target.
    void write(int count, const void* bytes);
    void finish();

private:
    FileSpecifier m_file;
    std::unique_ptr<class FormatStreamIo> m_ownStream;
    DataStreamInterface* m_stream;
    bool m_isOpen;
    bool m_isFinished = false;
};

} // namespace Pictor
