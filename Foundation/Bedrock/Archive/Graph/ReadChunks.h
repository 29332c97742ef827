// A run of bytes of known size that is handed to a consumer in chunks of at most `ChunkSize` bytes.
//
//     ReadFromBuffer<16384> source(bytes, size);
//     source.forEachChunk([&](const BYTE* chunk, std::uint32_t count) { file.Write(chunk, count); });
#pragma once

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Files/CFile.h"

#include <algorithm>
#include <cstring>

template <std::uint32_t ChunkSize> class ReadChunks {
public:
    virtual ~ReadChunks() = default;

    std::uint32_t size() const { return m_size; }

    // Copies the next chunk to `chunk`, which has room for ChunkSize bytes, and returns its size; 0 at the
    // end. A source that delivers more or less than its size is a fatal diagnostic.
    std::uint32_t next(BYTE* chunk) {
        const std::uint32_t wanted = std::min(m_size - m_position, ChunkSize);
        const std::uint32_t count = wanted > 0 ? readChunk(chunk, wanted) : 0;
        if (count > wanted || (count == 0 && wanted > 0)) {
            dbgAssertionFailed();
            return 0;
        }
        m_position += count;
        return count;
    }

    template <class Consumer> void forEachChunk(Consumer&& consume) {
        BYTE chunk[ChunkSize];
        while (const std::uint32_t count = next(chunk)) consume(static_cast<const BYTE*>(chunk), count);
    }

protected:
    explicit ReadChunks(std::uint32_t size) : m_size(size) {}

    // Copies up to `count` bytes from position() on and returns how many.
    virtual std::uint32_t readChunk(BYTE* destination, std::uint32_t count) = 0;
    std::uint32_t position() const { return m_position; }

private:
    std::uint32_t m_size;
    std::uint32_t m_position = 0;
};

// Reads from the file's current position.
template <std::uint32_t ChunkSize> class ReadFromFile final : public ReadChunks<ChunkSize> {
public:
    ReadFromFile(CFile& file, std::uint32_t size) : ReadChunks<ChunkSize>(size), m_file(file) {}

private:
    std::uint32_t readChunk(BYTE* destination, std::uint32_t count) override {
        return m_file.Read(destination, count);
    }

    CFile& m_file;
};

template <std::uint32_t ChunkSize> class ReadFromBuffer final : public ReadChunks<ChunkSize> {
public:
    ReadFromBuffer(const void* bytes, std::uint32_t size)
        : ReadChunks<ChunkSize>(size), m_bytes(static_cast<const BYTE*>(bytes)) {}

private:
    std::uint32_t readChunk(BYTE* destination, std::uint32_t count) override {
        std::memcpy(destination, m_bytes + this->position(), count);
        return count;
    }

    const BYTE* m_bytes;
};
