/*
 * Writes a section as an optional checksum, its size, its bytes and the size again, while the base
 * class has nowhere to write and throws.
 */
#include "Bedrock/Archive/Graph/ISegmentedBlockWriter.h"

#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

void ISegmentedBlockWriter::writeToSegmentStream(bool, std::uint32_t, ReadChunks<s_chunkSize>&) {
    dbgWarn("bad writeToSegmentStream");
    Archive::throwException(Archive::SoftwareProblem, "a byte-counted store needs a block writer", nullptr);
}

void StreamBlockWriter::writeToSegmentStream(bool withChecksum, std::uint32_t checksum,
                                             ReadChunks<s_chunkSize>& section) {
    if (withChecksum) m_stream << checksum;
    m_stream << section.size();
    // From a buffer, 40000 bytes go out as 16384, 16384 and 7232.
    section.forEachChunk([&](const BYTE* chunk, std::uint32_t count) { m_stream.Write(chunk, count); });
    m_stream << section.size();
}
