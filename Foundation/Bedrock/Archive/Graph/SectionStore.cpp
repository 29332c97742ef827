// The part of AArchiveImpl that frames a stored graph with its byte counts and checksum.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Graph/GraphStorer.h"
#include "Bedrock/Archive/Graph/ISegmentedBlockWriter.h"
#include "Bedrock/Archive/Streams/Adler32.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"

#include <limits>

namespace {

using Archive::Integrity;
// The chunks are handed to the block writer, so they must have its size.
constexpr std::uint32_t chunkSize = ISegmentedBlockWriter::s_chunkSize;

bool isChecksummed(const AArchive::StoreModelOptions& options) {
    return options.m_integrity >= Integrity::Checksummed;
}

std::uint32_t accumulateChecksumFromFile(CFile& file, std::uint32_t size) {
    file.SeekToBegin();
    std::uint32_t checksum = Adler32::Initial;
    ReadFromFile<chunkSize>(file, size).forEachChunk([&](const BYTE* chunk, std::uint32_t count) {
        // One running checksum spans the chunks, just as StoreRaw forms it over a whole buffer in
        // one step.
        checksum = Adler32::accumulate(checksum, chunk, count);
    });
    return checksum;
}

void writeSection(ReadChunks<chunkSize>& section, const AArchive::StoreModelOptions& options,
                  std::uint32_t checksum) {
    ISegmentedBlockWriter defaultWriter;
    ISegmentedBlockWriter& writer = options.m_blockWriter ? *options.m_blockWriter : defaultWriter;
    writer.writeToSegmentStream(isChecksummed(options), checksum, section);
}

} // namespace

bool AArchiveImpl::StoreModel(const AObject* root, const StoreModelOptions& options) {
    // A null root gets a null class, and the other overload turns both into a SoftwareProblem.
    return StoreModel(root, root ? root->getRuntimeClass_() : nullptr, options);
}

bool AArchiveImpl::StoreModel(const void* root, const ARuntimeClass* rootClass,
                              const StoreModelOptions& options) {
    if (options.m_byteCountOut) *options.m_byteCountOut = 0;
    if (!root || !rootClass) dbgAssertionFailed();
    if (!root || !rootClass || !m_classMaps || !IsStoring()) fail(Archive::SoftwareProblem);
    dictionaryAnalysis().initialize();

    // Taken before the store, as the mark back to which the catch block forgets.
    const int knownClasses = m_classMaps->storedClassCount();
    try {
        const bool isResolved = storeSection(root, rootClass, options);
        if (!isResolved && !options.m_allowUnresolved) fail(Archive::BadReference);
        Cleanup();
        return isResolved;
    } catch (...) {
        // Definitions that lay inside the lost section must be written again by the next store.
        if (!HasFormatArchive()) m_classMaps->forgetStoredClassesFrom(knownClasses);
        Cleanup();
        throw;
    }
}

bool AArchiveImpl::storeSection(const void* root, const ARuntimeClass* rootClass,
                                const StoreModelOptions& options) {
    const bool isByteCounted = options.m_integrity >= Integrity::ByteCounted;
    if (isByteCounted) {
        // The checksum and the count precede the graph's bytes but are known only after the last
        // of them, so the graph goes to memory first.
        makeMemoryFile();
        openMemoryStream();
    }
    const bool isResolved = GraphStorer(*this).storeGraph(root, rootClass, options);
    if (isByteCounted)
        emitMemoryStream(options);
    else if (options.m_byteCountOut)
        dbgWarn("Cannot get model's byte count since not byteCounted!");
    return isResolved;
}

void AArchiveImpl::emitMemoryStream(const StoreModelOptions& options) {
    // Closed before the length is taken, so that bytes still buffered in the stream reach the
    // file.
    m_memoryStream->Close();
    m_memoryStream.reset(); // from here on the block writer finds the caller's stream in the archive
    CFile& file = *m_memoryFile->getFile();
    // The count has 32 bits. A length of 4294967296 would be cut to 0, which a load takes for an
    // empty section.
    if (file.GetLength() > std::numeric_limits<std::uint32_t>::max()) {
        dbgWarn("MemFile size exceeds UINT_MAX");
        fail(Archive::SoftwareProblem);
    }
    const auto size = std::uint32_t(file.GetLength());
    const std::uint32_t checksum =
        isChecksummed(options) ? accumulateChecksumFromFile(file, size) : Adler32::Initial;
    // Writing has left the file at its end, and so has the checksum pass if there was one.
    file.SeekToBegin();
    ReadFromFile<chunkSize> section(file, size);
    writeSection(section, options, checksum);
    // Set last, so a store that fails before this leaves the 0 from StoreModel.
    if (options.m_byteCountOut) *options.m_byteCountOut = size;
}

// Frames ready bytes without walking a graph, so neither class maps nor a memory file is needed.
void AArchiveImpl::StoreRaw(const void* bytes, std::uint32_t size, const StoreModelOptions& options) {
    // Too low an integrity only draws the warning: the bytes still go through the block writer, as
    // there is no unframed way here.
    if (options.m_integrity < Integrity::ByteCounted) dbgWarn("[QZD] please explain this to me!");
    const std::uint32_t checksum =
        isChecksummed(options) ? Adler32::accumulate(Adler32::Initial, bytes, size) : Adler32::Initial;
    ReadFromBuffer<chunkSize> section(bytes, size);
    writeSection(section, options, checksum);
}
