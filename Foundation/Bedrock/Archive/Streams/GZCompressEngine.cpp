/*
 * Wraps a GZIO stream as a compression engine and turns its status codes into return values,
 * warnings and exceptions. Opening creates the stream, which reading, writing and flushing then
 * use; closing, aborting or detaching gives it up, and later calls find a null pointer and at most
 * warn. Damage that shows up on closing is passed to a report whose severity depends on the
 * owner's confidence in the checksum, while a failed write throws.
 */
#include "Bedrock/Archive/Streams/GZCompressEngine.h"

#include "Bedrock/Archive/Streams/CompressionParameters.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Base/IgnoreFailure.h"

#include <atomic>

namespace {

// Numbers the ignored problems across all engines; atomic, so that engines on different threads
// get different numbers.
constinit std::atomic<int> g_ignoredProblems = 0;

// Null for a status that is not about damaged data.
const char* describeDamage(int status) {
    switch (status) {
    case GZIO::DataError:
        return "decompression data error";
    case GZIO::BadHeader:
        return "missing zlib magic or incomplete header";
    case GZIO::NothingAfterHeader:
        return "nothing after header";
    case GZIO::CrcMismatch:
        return "recorded pre-compression CRC mismatch";
    case GZIO::SizeMismatch:
        return "recorded size mismatch";
    case GZIO::PostCrcMismatch:
        return "recorded post-compression CRC mismatch";
    case GZIO::IncompleteTrailer:
        return "incomplete trailer";
    default:
        return nullptr;
    }
}

// Without an error, destroying a stream gives FileClosed if it closed a file, and Ok if the file
// had been forgotten.
bool isSuccess(int status) { return status == GZIO::Ok || status == GZIO::FileClosed; }

[[noreturn]] void throwWriteFailure() { AfxThrowFileException(CFileException::genericException); }

} // namespace

GZCompressEngine::~GZCompressEngine() {
    // Destroying closes the file if a stream is still open. That may throw, which must not leave a
    // destructor. No trailer is written here; only `close` does that.
    ignoreFailure([this] { m_gzio.destroy(m_stream); });
}

bool GZCompressEngine::open(const TCHAR* mode, CFile* file, int level) {
    if (m_stream) {
        dbgAssertionFailed();
        return false;
    }
    // The path matters only if `file` is null. A bad header does not make this fail: the stream is
    // returned with the error as its status, and reads from it deliver nothing.
    m_stream = m_gzio.gz_open(u"dummyPath", mode, -1, file, level);
    return m_stream != nullptr;
}

bool GZCompressEngine::openRead(CFile* file) { return open(u"rb", file, 0); }

bool GZCompressEngine::openWrite(bool strong, CFile* file) {
    const CompressionParameters parameters = CompressionParameters::current();
    return open(u"wb", file, strong ? parameters.strongLevel : parameters.normalLevel);
}

unsigned GZCompressEngine::read(void* buffer, unsigned count, bool forgiveEnd) {
    if (!m_stream) {
        dbgWarn(formatText("Why are we reading from a non-existing gzFile? %s stream", streamName()));
        return 0;
    }
    const unsigned result = m_gzio.gzread(m_stream, buffer, count);
    // Clears the end of file and a buffer error, so that a later read tries the file again. It
    // comes before the status is fetched, which avoids the warning below.
    if (forgiveEnd) GZIO::forgiveEnd(*m_stream);
    const int status = GZIO::getStatus(*m_stream);
    if (status == GZIO::BufferError)
        dbgWarn(formatText("%s stream Z_BUF_ERROR reading %d bytes; gzread returned %d", streamName(), count,
                           result));
    if (status == GZIO::MemoryError)
        dbgWarn(formatText("%s stream Z_MEM_ERROR reading %d bytes; gzread returned %d", streamName(), count,
                           result));
    // For a stream that is being written, gzread returns an error code as unsigned, which is
    // larger than a real count: -2 would be 4294967294. It must not reach the caller as a length.
    if (result <= count) return result;
    dbgWarn(formatText("%s stream gzread of %d bytes returned %d; z_err = %d", streamName(), count,
                       int(result), status));
    return 0;
}

bool GZCompressEngine::hasReadFailed() const {
    if (!m_stream) return false;
    const int status = GZIO::getStatus(*m_stream);
    // Reading from a stream opened for writing counts as failure. The range leaves out BufferError
    // itself, since running out of input is no sign of damaged data.
    return GZIO::isWriting(*m_stream) || (status < GZIO::Ok && status > GZIO::BufferError);
}

void GZCompressEngine::write(const void* bytes, unsigned count) {
    if (!m_stream)
        return dbgWarn(formatText("Why are we writing to a non-existing gzFile? %s stream", streamName()));
    const unsigned taken = m_gzio.gzwrite(m_stream, bytes, count);
    if (taken == count) return;
    dbgWarn(formatText("%s stream gzwrite of %d bytes returned %d", streamName(), count, int(taken)));
    throwWriteFailure();
}

void GZCompressEngine::flush() {
    if (!m_stream)
        return dbgWarn(formatText("Why are we flushing a non-existing gzFile? %s stream", streamName()));
    if (GZIO::isWriting(*m_stream) && m_gzio.gzflush(m_stream, GZIO::Flush::Sync) != GZIO::Ok)
        throwWriteFailure();
}

void GZCompressEngine::abort() {
    if (!m_stream) return;
    // The member is cleared first because destroying frees the stream even when closing the file
    // throws; the destructor would otherwise free it again.
    const int status = m_gzio.destroy(std::exchange(m_stream, nullptr));
    if (!isSuccess(status) && !GZIO::isGZIOerror(status))
        dbgWarn(formatText("%s stream gzio_stream might not have aborted properly %d", streamName(), status));
}

void GZCompressEngine::detachFile() {
    if (!m_stream) return;
    // With its file forgotten, the stream is freed without closing the file. Compressed bytes
    // still in its buffer are dropped.
    GZIO::forgetFile(*m_stream);
    m_gzio.destroy(std::exchange(m_stream, nullptr));
}

void GZCompressEngine::close(bool onlyBecauseDebugMode) {
    if (!m_stream) return;
    const bool isWriting = GZIO::isWriting(*m_stream);
    bool canFinish = true;
    try {
        canFinish = !isWriting || m_gzio.gzflush(m_stream, GZIO::Flush::Partial) == GZIO::Ok;
    } catch (...) {
        // If the file throws while flushing, it is left open for the caller to deal with, and only
        // the stream is freed. If the flush merely returns an error, the stream is destroyed below
        // without a trailer.
        detachFile();
        throw;
    }
    gzio_stream* const stream = std::exchange(m_stream, nullptr);
    const int status = canFinish ? m_gzio.gzclose(stream) : m_gzio.destroy(stream);

    if (isWriting && onlyBecauseDebugMode)
        dbgWarn(formatText("%s stream onlyBecauseDebugMode is not meaningful when writing", streamName()));
    if (isSuccess(status)) return;
    const char* const circumstance = onlyBecauseDebugMode && !isWriting ? " onlyBecauseDebugMode" : "";
    if (const char* const problem = describeDamage(status))
        reportDamage(problem, circumstance);
    else
        dbgWarn(formatText("Error %d closing %s compress file%s.  Mem leak?", status, streamName(),
                           circumstance));
    // Problems on closing a stream that was read are only reported, but a caller that wrote must
    // learn that the stream is incomplete.
    if (isWriting) throwWriteFailure();
}

void GZCompressEngine::reportDamage(const char* problem, const char* circumstance) const {
    const auto note = [](const AString& text) { FYI::fyiComment(text, /*timeStamped=*/true); };
    const AString name = streamName();
    if (!m_owner)
        return note(
            formatText("No owning DriveCx at decompression sanity check%s; %s", circumstance, problem));
    if (m_owner->isSanityCheck)
        return note(
            formatText("Problem in %s stream decompression sanity check%s: %s", name, circumstance, problem));

    switch (m_owner->m_crc32confidence) {
    case ReliableCRC32:
        return dbgWarn(formatText("Problem closing %s compression stream with ReliableCRC32%s: %s", name,
                                  circumstance, problem));
    case SomewhatReliableCRC32:
        return note(formatText("Problem closing %s compression stream with SomewhatReliableCRC32%s: %s", name,
                               circumstance, problem));
    case UnreliableCRC32:
        break;
    // After the warning, an unknown confidence is handled like UnreliableCRC32.
    default:
        dbgWarn(formatText("%s stream unknown m_crc32confidence %d", name, m_owner->m_crc32confidence));
    }
    FYI::fyiComment(
        formatText("Ignoring problem #%d closing %s compression stream with UnreliableCRC32%s: %s",
                   ++g_ignoredProblems, name, circumstance, problem));
}
