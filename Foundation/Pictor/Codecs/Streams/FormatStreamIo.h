// The file that a codec reads or writes, buffered. Writers ask `hasFailed` after `close`: a full disk may
// show only then.
#pragma once

#include "Pictor/Codecs/Streams/DataStream.h"

#include <cstddef>

namespace Pictor {

class FormatStreamIo : public SeekableDataStreamInterface {
public:
    FormatStreamIo() = default;
    explicit FormatStreamIo(const FileSpecifier& file) { open(file, false); }
    FormatStreamIo(const FormatStreamIo&) = delete;
    FormatStreamIo& operator=(const FormatStreamIo&) = delete;
    ~FormatStreamIo() override { close(); }

    void read(int count, void* destination, int& delivered) override;
    bool write(int count, const void* source) override;
    bool setMode(StreamMode mode) override { return mode == m_mode && m_descriptor >= 0; }
    bool rewind() override;
    void close() override;
    std::int64_t seek(std::int64_t offset, SeekOrigin origin) override;
    // Writing makes a new file and refuses an existing one. Throws PICTORException with the reason; does
    // nothing on a stream that is open.
    void open(const FileSpecifier& file, bool forWriting) override;

    // Writes what is buffered. Returns false when that failed.
    bool flush();
    // While writing: reads what was written, from the current position on. Returns how many bytes were there.
    int readBack(int count, void* destination);
    // Whether any write since the last opening was lost.
    bool hasFailed() const { return m_failed; }

    // Whether `open` could make the file.
    static bool isWritableFile(const FileSpecifier& file);

private:
    static constexpr int bufferSize = 8192;

    std::int64_t position() const { return m_bufferStart + m_cursor; }
    int readAt(std::int64_t offset, std::byte* destination, int count);
    bool writeAt(std::int64_t offset, const std::byte* source, int count);

    int m_descriptor = -1;
    StreamMode m_mode = StreamMode::Closed;
    bool m_failed = false;
    std::int64_t m_bufferStart = 0; // the buffer's place in the file
    int m_cursor = 0;
    int m_filled = 0; // bytes read into the buffer; 0 while writing
    std::byte m_buffer[bufferSize];
};

} // namespace Pictor
