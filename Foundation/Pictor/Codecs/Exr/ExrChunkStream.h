// The stream from which the OpenEXR library reads pixels. It hands out a chunk only after checking it
// (ExrChunkCheck.h), at the moment when the library asks for it. Going through the file's table of chunks
// instead would not do: the library reads consecutive chunks without the table, and makes its own if that one
// is damaged.
#pragma once

#include "Pictor/Codecs/Exr/ExrFile.h"

#include <ImfCompression.h>
#include <span>

namespace Pictor {

// Of lines that are compressed together.
int linesInChunk(Imf::Compression compression);

// Streams of one file may be used on several threads at once.
class ExrChunkStream : public ExrStream {
public:
    // The file must outlive the stream.
    explicit ExrChunkStream(const ExrFile& file) : ExrStream(file.content), m_file(file) {}

    // Makes the library's object that reads from this stream. An earlier one must not read any more.
    template <class Input> std::unique_ptr<Input> open() {
        m_readsChunks = false;
        seekg(0);
        auto input = std::make_unique<Input>(*this);
        m_readsChunks = true;
        return input;
    }

    // Throws as the library does, also for a chunk that lacks pixels.
    bool read(char bytes[], int count) override;
    std::uint64_t tellg() override { return ExrStream::tellg() - (m_chunk.size() - m_next); }
    void seekg(std::uint64_t position) override;

private:
    // These return whether the chunk is whole.
    bool loadChunk();
    bool loadTile();
    bool loadLines();
    bool unzipLines(std::span<const std::uint8_t> packed, std::uint32_t bytes);
    bool loadDeepLines(const Size2i& size);

    bool readFile(char bytes[], int count);
    // Both append to `m_chunk`. The span is valid until the next call.
    std::span<const std::uint8_t> load(std::uint64_t count);
    template <class Number> Number loadNumber() { return littleEndian<Number>(load(sizeof(Number)).data()); }

    const ExrFile& m_file;
    bool m_readsChunks = false;
    std::vector<std::uint8_t> m_chunk;
    std::vector<std::uint8_t> m_unzipped; // only its memory is kept
    std::size_t m_next = 0;               // in `m_chunk`
};

} // namespace Pictor
