// The byte streams that codecs read from and write to. FormatStreamIo is the one over a file; implement these
// to let an image live somewhere else, for example in memory.
#pragma once

#include <cstdint>

namespace Pictor {

class FileSpecifier;

enum class StreamMode : int { Closed, Reading, Writing };
enum class SeekOrigin : int { Start, End, Current };

class DataStreamInterface {
public:
    virtual ~DataStreamInterface() = default;
    // delivered is less than count at the end of the data, and -1 when nothing could be read.
    virtual void read(int count, void* destination, int& delivered) = 0;
    // True when all bytes were taken.
    virtual bool write(int count, const void* source) = 0;
    // Opens the stream in that mode unless it is open already; returns whether it is open in that mode.
    virtual bool setMode(StreamMode mode) = 0;
    // While reading, goes back to the start; while writing, flushes. Returns whether that succeeded.
    virtual bool rewind() = 0;
    // Flushes and closes. A codec calls it when it has written its image, and some when they have read
    // theirs.
    virtual void close() = 0;
};

class SeekableDataStreamInterface : public DataStreamInterface {
public:
    // Returns the new position, or the unchanged one when the move failed.
    virtual std::int64_t seek(std::int64_t offset, SeekOrigin origin) = 0;
    // Codecs never call this on a caller's stream.
    virtual void open(const FileSpecifier& file, bool forWriting) = 0;
};

} // namespace Pictor
