// Where a codec's bytes go: a new file, or a stream that stays the caller's. It remembers every lost byte,
// and removes the file that it made unless `commit` or `finish` was reached: a save that fails leaves nothing
// behind and touches no file that was there before.
#pragma once

#include "Pictor/Codecs/Streams/DataStream.h"
#include "Pictor/Session/StringBuffer.h"

#include <memory>

namespace Pictor {

class FormatStreamIo;

class WriteTarget {
public:
    // Throws PICTORException* when the file exists or cannot be made.
    explicit WriteTarget(const FileSpecifier& file);
    explicit WriteTarget(DataStreamInterface* stream);
    WriteTarget(const WriteTarget&) = delete;
    WriteTarget& operator=(const WriteTarget&) = delete;
    ~WriteTarget();

    // False for a stream that refuses to be written.
    bool isOpen() const { return m_isOpen; }
    // Null when the stream cannot seek.
    SeekableDataStreamInterface* seekable() const;

    // --- These throw FileIOException* when any byte so far has not reached the target.
    void checkNothingLost() const;
    void write(std::size_t count, const void* bytes);
    // Needs a seekable target. Goes on writing behind these bytes.
    void writeAt(std::int64_t offset, std::size_t count, const void* bytes);
    // The file is whole as it stands and will be kept; it stays open for further frames.
    void commit();
    // As `commit`, and closes the file or stream.
    void finish();

    // --- For the callbacks of C libraries; these do not throw. `commit` and `finish` report a failed write.
    bool tryWrite(std::size_t count, const void* bytes) noexcept;
    // Reads what was written, from the current position on. Returns how many bytes were there.
    std::size_t readBack(std::size_t count, void* bytes) noexcept;

private:
    FileSpecifier m_file;
    std::unique_ptr<FormatStreamIo> m_ownStream;
    DataStreamInterface* m_stream;
    bool m_isOpen;
    bool m_hasFailed = false;
    bool m_isKept = false;
};

} // namespace Pictor
