// The part of AArchiveImpl that checks the frame of a stored graph, and loads or passes over what it holds.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Graph/AArchiveImpl.h"
#include "Bedrock/Archive/Graph/ByteBucket.h"
#include "Bedrock/Archive/Graph/GraphLoader.h"
#include "Bedrock/Archive/Streams/Adler32.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Platform/Files/CFile.h"

#include <algorithm>

namespace {

using Archive::ByteBucket;
using Archive::Integrity;
namespace Version = Archive::Version;

// A bigger count, above 256 MiB, only draws a warning; it is no limit.
constexpr std::uint32_t bigByteCount = 0x10000000;
// Also the size of the buffer in readPieces, so no other piece size may exceed it.
constexpr std::uint32_t loadPieceSize = 16384;
constexpr std::uint32_t eatPieceSize = 4096;

void noteUnreadBytes(const AArchiveImpl& archive) {
    // The class maps can be null here, since privateLoadModel fails for want of them and that
    // failure passes through readGuarded.
    if (archive.getClassMaps()) archive.getClassMaps()->noteUnreadBytes(archive);
}

// Runs a load or an eat. Cleans up on every way out, and reports an early end of the file as damage.
template <class Read> auto readGuarded(AArchiveImpl& archive, Read read) {
    if (!archive.IsLoading()) {
        dbgAssertionFailed();
        archive.fail(Archive::SoftwareProblem);
    }
    try {
        auto result = read();
        archive.Cleanup();
        return result;
    } catch (CArchiveException* failure) {
        archive.Cleanup();
        noteUnreadBytes(archive);
        if (failure->m_strFileName.IsEmpty()) failure->m_strFileName = archive.getFileName().astr();
        if (failure->m_cause != CArchiveException::endOfFile) throw;
        // This failure ends here, while fail throws another in its place. The handler below does
        // not catch that one, so the cleanup is not run twice.
        const OwnedException owned(failure);
        archive.fail(Archive::CorruptData, "reach the end of file.");
    } catch (...) {
        archive.Cleanup();
        noteUnreadBytes(archive);
        throw;
    }
}

} // namespace

// Reads the frame of one section from the caller's stream.
class AArchiveImpl::SectionReader {
public:
    // Reads what precedes the graph's bytes; of an empty section, everything.
    SectionReader(AArchiveImpl& archive, const LoadModelOptions& options, bool* corrupted)
        : m_archive(archive), m_stream(archive.getStream(ArchiveStream::Contents)), m_options(options),
          m_corrupted(corrupted) {
        if (corrupted) *corrupted = false;
        if (options.m_byteCountOut) *options.m_byteCountOut = 0;
        const int version = archive.getVersion();
        // The caller's wish and the stored version must both allow a count; without one there is
        // no checksum either.
        m_isByteCounted = options.m_integrity >= Integrity::ByteCounted && version >= Version::ByteCounts;
        if (!m_isByteCounted) return;
        m_hasTrailingCount = version >= Version::TrailingByteCounts;
        m_isChecksummed = options.m_integrity >= Integrity::Checksummed && version >= Version::Checksums;

        // The frame is the checksum, the byte count, the graph's bytes and the byte count again;
        // the checksum and the last count are there only if their flags are set.
        if (m_isChecksummed) m_stream >> m_storedChecksum;
        m_stream >> m_size;
        if (m_size > bigByteCount) {
            dbgWarn(
                AString().format("The byte count %u is bigger than bigByteCount %u.", m_size, bigByteCount));
        }
        // copyTo and eat are not called for an empty section, so its trailing count must be
        // consumed here.
        if (isEmpty()) checkTrailingCount();
    }

    const LoadModelOptions& options() const { return m_options; }
    bool isByteCounted() const { return m_isByteCounted; }
    // Without a byte count m_size stays 0 though a graph follows, so the size alone does not tell.
    bool isEmpty() const { return m_isByteCounted && m_size == 0; }

    // The file grows as bytes arrive, so a false count takes no memory.
    void copyTo(CFile& file, ByteBucket* bucket) {
        const bool isComplete = readPieces(loadPieceSize, [&](const BYTE* piece, std::uint32_t count) {
            writeToMemory(file, piece, count);
            if (bucket) bucket->append(0, count, piece);
        });
        if (!isComplete) m_archive.fail(Archive::BadHeader, "File is too short!");
        checkEnd("read");
    }

    void eat(ByteBucket* bucket) {
        noteUnreadBytes(m_archive);
        // The bucket is asked for no more memory than the stream can fill.
        if (bucket && !m_stream.canDeliver(m_size)) failShortEat();
        // With a buffer from the bucket the section is read in one go. Otherwise it is read in
        // pieces, also if there is no bucket, since the stream must move on to the section's end
        // and the checksum needs the bytes.
        if (BYTE* const buffer = bucket ? bucket->reserve(m_options.m_streamId, m_size) : nullptr)
            return eatInto(buffer, *bucket);
        const bool isComplete = readPieces(eatPieceSize, [&](const BYTE* piece, std::uint32_t count) {
            if (bucket) bucket->append(m_options.m_streamId, count, piece);
        });
        if (!isComplete) failShortEat();
        checkEnd("eat");
    }

private:
    bool read(BYTE* target, std::uint32_t count) {
        if (m_stream.Read(target, count) != count) return false;
        // Goes on from the previous piece, so the pieces must be read in order and each once.
        if (m_isChecksummed) m_checksum = Adler32::accumulate(m_checksum, target, count);
        return true;
    }

    template <class Consumer> bool readPieces(std::uint32_t pieceSize, Consumer consume) {
        BYTE piece[loadPieceSize];
        // 40000 bytes in pieces of 16384 make 16384, 16384 and 7232.
        for (std::uint32_t left = m_size; left > 0;) {
            const std::uint32_t count = std::min(left, pieceSize);
            if (!read(piece, count)) return false;
            consume(piece, count);
            left -= count;
        }
        return true;
    }

    void writeToMemory(CFile& file, const BYTE* bytes, std::uint32_t count) const {
        try {
            file.Write(bytes, count);
        } catch (CException* failure) {
            const OwnedException owned(failure);
            // A memory file that cannot grow is reported as damage to the stored data rather than
            // as a lack of memory.
            m_archive.fail(m_hasTrailingCount ? Archive::InconsistentByteCount : Archive::CorruptData,
                           AString().format("can't get memory buffer with size=%u", m_size));
        }
    }

    void eatInto(BYTE* buffer, ByteBucket& bucket) {
        try {
            // Bytes that fail a check must not stay in the bucket: whatever throws between reserve
            // and commit leads to discard. A section whose bad checksum is merely flagged is
            // committed.
            if (!read(buffer, m_size)) failShortEat();
            checkEnd("eat");
        } catch (...) {
            bucket.discard();
            throw;
        }
        bucket.commit();
    }

    [[noreturn]] void failShortEat() const {
        m_archive.fail(Archive::CorruptData, "File is too short during eat!");
    }

    void checkTrailingCount() {
        if (!m_hasTrailingCount) return;
        std::uint32_t count = 0;
        m_stream >> count;
        if (count == m_size) return;
        m_archive.fail(
            Archive::InconsistentByteCount,
            AString().format(
                "Inconsistent byte count pair: byteCount = %u(0x%08x), trailingByteCount = %u(0x%08x)",
                m_size, m_size, count, count));
    }

    // Must follow the last of the graph's bytes, where the trailing count lies. A bad checksum
    // fails the read only if the global options ask for it; else the caller learns of it through
    // `corrupted` and the work goes on.
    void checkEnd(const char* activity) {
        checkTrailingCount();
        if (m_isChecksummed && m_checksum != m_storedChecksum) {
            dbgWarn(AString().format("[QZD] bad %s checksum during %s", m_options.m_streamName, activity));
            if (getOptions()->deleteCorruptedOnOpen()) m_archive.fail(Archive::CorruptData);
            if (m_corrupted) *m_corrupted = true;
        }
        // Set only after the checks, so a read that fails them leaves the 0 from the constructor.
        if (m_options.m_byteCountOut) *m_options.m_byteCountOut = m_size;
    }

    AArchiveImpl& m_archive;
    MyArchive& m_stream;
    // A reference, so the options must outlive the reader.
    const LoadModelOptions& m_options;
    bool* m_corrupted;
    bool m_isByteCounted = false;
    bool m_hasTrailingCount = false;
    bool m_isChecksummed = false;
    std::uint32_t m_size = 0;
    std::uint32_t m_storedChecksum = 0;
    std::uint32_t m_checksum = Adler32::Initial;
};

GenericOwner AArchiveImpl::LoadModel(const LoadModelOptions& options, bool* corrupted,
                                     const ARuntimeClass* rootClass, ByteBucket* bucket) {
    // The reader is built inside the guard, so that a stream that ends within the frame is cleaned
    // up and reported too.
    return readGuarded(*this, [&] {
        SectionReader section(*this, options, corrupted);
        return section.isEmpty() ? GenericOwner() : privateLoadModel(section, rootClass, bucket);
    });
}

bool AArchiveImpl::EatModel(const LoadModelOptions& options, bool* corrupted, const ARuntimeClass* rootClass,
                            ByteBucket* bucket) {
    return readGuarded(*this, [&] {
        SectionReader section(*this, options, corrupted);
        if (section.isEmpty()) return false;
        // Only a counted section can be passed over by its size. Otherwise the graph is loaded and
        // the result dropped, which moves the stream to the graph's end.
        if (section.isByteCounted() && !DebugModes::DisableGetLatestOptimization.isSet())
            section.eat(bucket);
        else
            privateLoadModel(section, rootClass, bucket);
        return true;
    });
}

GenericOwner AArchiveImpl::privateLoadModel(SectionReader& section, const ARuntimeClass* rootClass,
                                            ByteBucket* bucket) {
    if (!m_classMaps) fail(Archive::SoftwareProblem);
    dictionaryAnalysis().initialize();
    if (section.isByteCounted()) {
        // The graph is read from a copy of just its section, so a damaged one cannot make the
        // loader run into the bytes behind it.
        section.copyTo(makeMemoryFile(), bucket);
        openMemoryStream();
    } else if (section.options().m_byteCountOut) {
        dbgWarn("Cannot get model's byte count since not byteCounted!");
    }

    GraphLoader loader(*this, section.options());
    loader.readGraph(rootClass);
    if (section.isByteCounted()) {
        // If the graph takes 96 of 100 bytes, the rest shows damage. Without a count the bytes
        // that follow may be the caller's, so nothing is checked.
        if (m_memoryStream->canDeliver(1)) fail(Archive::CorruptData, "didn't consume all of the bytes!");
        if (!loader.hasRoot()) {
            fail(Archive::CorruptData,
                 AString().format("can't load top object, which might have been discarded due to lack of "
                                  "runtime class %s.",
                                  loader.storedRootName()));
        }
    }
    return loader.finish();
}
