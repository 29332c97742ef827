// Writes the framed section of a byte-counted store. The application derives its own writer to note where
// each section begins; `StreamBlockWriter` only writes.
#pragma once

#include "Bedrock/Archive/Graph/ReadChunks.h"

class MyArchive;

class ISegmentedBlockWriter {
public:
    static constexpr std::uint32_t s_chunkSize = 16384;

    virtual ~ISegmentedBlockWriter() = default;

    // Must write, where the loader will read it: `checksum` if `withChecksum`, the size of `section`, all its
    // chunks, and the size again; each number in 32 bits. Reports failure by throwing. This default has no
    // destination: it warns and throws Archive::SoftwareProblem.
    virtual void writeToSegmentStream(bool withChecksum, std::uint32_t checksum,
                                      ReadChunks<s_chunkSize>& section);
};

// Writes each section at the current position of a stream, normally the archive's own contents stream.
class StreamBlockWriter : public ISegmentedBlockWriter {
public:
    explicit StreamBlockWriter(MyArchive& stream) : m_stream(stream) {}

    void writeToSegmentStream(bool withChecksum, std::uint32_t checksum,
                              ReadChunks<s_chunkSize>& section) override;

private:
    MyArchive& m_stream;
};
