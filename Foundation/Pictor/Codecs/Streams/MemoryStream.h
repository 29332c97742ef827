// An image file in memory, for the codecs that read and write streams.
#pragma once

#include "Pictor/Codecs/Streams/DataStream.h"

#include <vector>

namespace Pictor {

// Always open, for reading and writing alike. Writing past the end lengthens it.
class MemoryStream : public SeekableDataStreamInterface {
public:
    explicit MemoryStream(std::vector<std::uint8_t> content = {}) : bytes(std::move(content)) {}

    void read(int count, void* destination, int& delivered) override;
    bool write(int count, const void* source) override;
    bool setMode(StreamMode) override { return true; }
    bool rewind() override { return seek(0, SeekOrigin::Start) == 0; }
    void close() override {}
    std::int64_t seek(std::int64_t offset, SeekOrigin origin) override;
    void open(const FileSpecifier&, bool) override {}

    std::vector<std::uint8_t> bytes;

private:
    std::size_t m_position = 0;
};

} // namespace Pictor
