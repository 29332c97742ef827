#include "Bedrock/Archive/Streams/GZIO.h"

#include "Bedrock/Archive/Streams/Adler32.h"
#include "Bedrock/Archive/Streams/ASyncFile.h"
#include "Bedrock/Archive/Streams/ReadFully.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Records/JournalData.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>
#include <cstring>
#include <libdeflate.h>
#include <memory>
#include <optional>
#include <span>
#define ZLIB_CONST
#include <zlib.h>

static_assert(GZIO::StreamEnd == Z_STREAM_END && GZIO::DataError == Z_DATA_ERROR &&
              GZIO::BufferError == Z_BUF_ERROR && int(GZIO::Flush::Finish) == Z_FINISH);

namespace {

// Recognizes data that deflate cannot shrink, such as photos, which are compressed already. It guesses that
// each byte is the one that last followed the same three bytes. By chance one guess in 256 is right; more are
// if something is repeated, or if some bytes are more frequent than others.
class CompressedDataDetector {
public:
    // `bytes` continue those of the former call. Returns false until it knows all that deflate could repeat:
    // each byte adds at most 1 to `m_surprise`.
    bool isCompressed(std::span<const BYTE> bytes) {
        m_surprise = std::clamp(m_surprise, 0, 2 * DeflateWindow);
        for (const BYTE byte : bytes) {
            BYTE& guess = m_guesses[m_lastThree * 2654435761u >> 16];
            m_surprise += guess == byte ? -GuessesPerHit : 1;
            if (m_surprise < -DeflateWindow / 8) return false; // most data is left here at once
            guess = byte;
            m_lastThree = (m_lastThree | byte) << 8;
        }
        return m_surprise > DeflateWindow;
    }

private:
    static constexpr int DeflateWindow = 32768;
    static constexpr int GuessesPerHit = 180; // compressed data takes more

    BYTE m_guesses[65536] = {}; // by a hash of the three bytes before
    UINT m_lastThree = 0;       // in the upper bytes
    int m_surprise = 0;         // the number of wrong guesses, less GuessesPerHit for each right one
};

} // namespace

struct gzio_stream {
    explicit gzio_stream(bool writing) : isWriting(writing) {}
    ~gzio_stream() { isWriting ? deflateEnd(&zlib) : inflateEnd(&zlib); }
    gzio_stream(const gzio_stream&) = delete;

    const bool isWriting;
    z_stream zlib{};
    int z_err = Z_OK;
    bool z_eof = false; // the file has no more bytes
    CFile* file = nullptr;
    std::unique_ptr<CFile> ownFile;
    UINT crc = 0;                                     // of the uncompressed bytes so far
    bool havePostCRC = false;                         // the trailer has a third word
    UINT postCRC = Adler32::Initial;                  // of the compressed bytes consumed so far
    int level = 0;                                    // when writing
    std::unique_ptr<CompressedDataDetector> detector; // when writing
    std::optional<UInt64> start; // of the compressed bytes when writing, if the file can tell its position
    UInt64 unfinishedSize = 0;   // of those that were produced before the last bytes were written
    BYTE buffer[4096];           // compressed bytes on their way from or to the file
};

namespace {

constexpr BYTE Header[10] = {0x1F, 0x8B, Z_DEFLATED, 0, 0, 0, 0, 0, 0, 11};
enum HeaderField { Method = 2, Flags = 3, Time = 4 };
enum HeaderFlag : BYTE { HeaderCrc = 0x02, Extra = 0x04, Name = 0x08, Comment = 0x10, Reserved = 0xE0 };
constexpr int RawDeflateWindow = -15;
constexpr int MemoryLevel = 8;
constexpr unsigned LargestPiece = 16384; // for which the level is chosen anew

bool isAtEnd(const CFile& file) { return file.GetLength() == file.GetPosition(); }

// Returns false if the file ends first.
bool skip(CFile& file, UINT count) {
    for (BYTE byte; count > 0; --count)
        if (file.Read(&byte, 1) != 1) return false;
    return true;
}

bool skipText(CFile& file) {
    for (BYTE byte; file.Read(&byte, 1) == 1;)
        if (byte == 0) return true;
    return false;
}

bool skipOptionalFields(CFile& file, BYTE flags) {
    if (flags & Extra) {
        BYTE length[2];
        if (readFully(file, length, 2) != 2 || !skip(file, length[0] | length[1] << 8)) return false;
    }
    if (flags & Name && !skipText(file)) return false;
    if (flags & Comment && !skipText(file)) return false;
    return !(flags & HeaderCrc) || skip(file, 2);
}

bool announcesPostCRC(const BYTE* time) {
    if (std::memcmp(time, "post", 4) == 0) return true;
    if (std::memcmp(time, "tsop", 4) == 0) {
        dbgWarn("you reversed the byte order!");
        return true;
    }
    if (GZIO::getLong(time) != 0) dbgWarn("funny time-repurposed-as-havePostCRC");
    return false;
}

GZIO::Status readHeader(gzio_stream& stream) {
    CFile& file = *stream.file;
    BYTE header[sizeof Header];
    if (readFully(file, header, 2) != 2 || std::memcmp(header, Header, 2) != 0) return GZIO::BadHeader;
    if (readFully(file, header + 2, 8) != 8 || isAtEnd(file)) return GZIO::BadHeader;
    if (header[Method] != Z_DEFLATED || header[Flags] & Reserved) return GZIO::BadHeader;
    stream.havePostCRC = announcesPostCRC(header + Time);
    return skipOptionalFields(file, header[Flags]) && !isAtEnd(file) ? GZIO::Ok : GZIO::NothingAfterHeader;
}

void note(const char* text) { JournalData::fyiComment(text, /*timeStamped=*/false, /*bare=*/false); }

// A later failed check hides an earlier one.
void checkTrailer(gzio_stream& stream) {
    const bool isVerbose = DebugModes::ExposeChecksumErrors.isSet();
    BYTE trailer[12];
    const UINT size = stream.havePostCRC ? 12 : 8;
    UINT held = std::min(size, stream.zlib.avail_in);
    std::copy_n(stream.zlib.next_in, held, trailer);
    if (!stream.z_eof) held += readFully(*stream.file, trailer + held, size - held);

    if (held < size) stream.z_err = GZIO::IncompleteTrailer;
    if (held >= 4 && GZIO::getLong(trailer) != stream.crc) stream.z_err = GZIO::CrcMismatch;
    if (held >= 8 && GZIO::getLong(trailer + 4) != UINT(stream.zlib.total_out))
        stream.z_err = GZIO::SizeMismatch;
    if (held == 12 && GZIO::getLong(trailer + 8) != stream.postCRC)
        stream.z_err = GZIO::PostCrcMismatch;
    else if (held == 12 && isVerbose)
        note("postCRC ok");
    if (isVerbose) note("closed zlib stream");
}

void writeBuffer(gzio_stream& stream) {
    const UINT used = sizeof stream.buffer - stream.zlib.avail_out;
    if (used > 0) stream.file->Write(stream.buffer, used);
    stream.zlib.next_out = stream.buffer;
    stream.zlib.avail_out = sizeof stream.buffer;
}

// Lets zlib store `bytes`, which come next, as they are if it would search them in vain. They enter its
// window either way. A change of the level ends a block, which needs room.
void chooseLevel(gzio_stream& stream, std::span<const BYTE> bytes) {
    const int level = stream.detector->isCompressed(bytes) ? Z_NO_COMPRESSION : stream.level;
    stream.zlib.avail_in = 0;
    while (deflateParams(&stream.zlib, level, Z_DEFAULT_STRATEGY) == Z_BUF_ERROR &&
           stream.zlib.avail_out == 0)
        writeBuffer(stream);
}

// Runs `write`, which flushes or finishes the stream. A reader needs neither the end mark nor the trailer to
// deliver all data, so if it fails, the file is cut back until the last bytes written are missing.
template <class Write> void writeTail(gzio_stream& stream, Write write) {
    try {
        write();
    } catch (...) {
        if (!stream.start) throw;
        ignoreFailure([&] {
            CFile& file = *stream.file;
            const UInt64 length = *stream.start + stream.unfinishedSize;
            if (!isAtEnd(file) || file.GetLength() <= length) return;
            file.Seek(Int64(length), CFile::begin); // refused by a checksummed file, which cuts itself
            file.SetLength(length);
        });
        throw;
    }
}

void readBuffer(gzio_stream& stream) {
    const UINT count = stream.file->Read(stream.buffer, sizeof stream.buffer);
    const bool hasFailed = count > sizeof stream.buffer;
    if (hasFailed) stream.z_err = Z_ERRNO;
    stream.zlib.next_in = stream.buffer;
    stream.zlib.avail_in = hasFailed ? 0 : count;
    stream.z_eof = stream.zlib.avail_in == 0;
}

} // namespace

gzio_stream* GZIO::gz_open(const TCHAR* path, const TCHAR* mode, int, CFile* file, int level) {
    TCHAR direction = 0;
    for (; mode && *mode; ++mode) {
        if (*mode == u'r' || *mode == u'w') direction = *mode;
        if (*mode >= u'1' && *mode <= u'9') level = *mode - u'0';
    }
    if (!direction) return nullptr;

    auto stream = std::make_unique<gzio_stream>(direction == u'w');
    if (!file)
        stream->ownFile =
            std::make_unique<CFile>(path, stream->isWriting ? CFile::modeWrite : CFile::modeRead);
    stream->file = file ? file : stream->ownFile.get();
    z_stream& zlib = stream->zlib;
    if (stream->isWriting) {
        if (deflateInit2(&zlib, level, Z_DEFLATED, RawDeflateWindow, MemoryLevel, Z_DEFAULT_STRATEGY) != Z_OK)
            return nullptr;
        stream->level = level;
        stream->detector = std::make_unique<CompressedDataDetector>();
        zlib.next_out = stream->buffer;
        zlib.avail_out = sizeof stream->buffer;
        stream->file->Write(Header, sizeof Header);
        if (!dynamic_cast<ASyncFile*>(stream->file))
            ignoreFailure([&] { stream->start = stream->file->GetPosition(); });
    } else {
        if (inflateInit2(&zlib, RawDeflateWindow) != Z_OK) return nullptr;
        stream->z_err = readHeader(*stream);
    }
    return stream.release();
}

unsigned GZIO::gzread(gzio_stream* stream, void* buffer, unsigned length) {
    if (!stream || stream->isWriting) return unsigned(StreamError);
    if (length == 0 || (stream->z_err != Ok && stream->z_err != BufferError)) return 0;
    z_stream& zlib = stream->zlib;
    zlib.next_out = static_cast<Bytef*>(buffer);
    zlib.avail_out = length;
    do {
        if (zlib.avail_in == 0 && !stream->z_eof) readBuffer(*stream);
        if (stream->z_err == Z_ERRNO) break;
        const Bytef* const input = zlib.next_in;
        stream->z_err = inflate(&zlib, Z_NO_FLUSH);
        if (stream->havePostCRC)
            stream->postCRC = Adler32::accumulate(stream->postCRC, input, UINT(zlib.next_in - input));
    } while (zlib.avail_out > 0 && stream->z_err == Ok && !stream->z_eof);

    const unsigned count = length - zlib.avail_out;
    stream->crc = libdeflate_crc32(stream->crc, buffer, count);
    return count;
}

unsigned GZIO::gzwrite(gzio_stream* stream, const void* bytes, unsigned length) {
    if (!stream || !stream->isWriting) return unsigned(StreamError);
    if (length == 0) return 0;
    z_stream& zlib = stream->zlib;
    zlib.next_in = static_cast<const Bytef*>(bytes);
    unsigned rest = length;
    do {
        const unsigned count = std::min(rest, LargestPiece);
        chooseLevel(*stream, {zlib.next_in, count});
        stream->unfinishedSize = zlib.total_out;
        zlib.avail_in = count;
        do {
            if (zlib.avail_out == 0) writeBuffer(*stream);
            stream->z_err = deflate(&zlib, Z_NO_FLUSH);
        } while (zlib.avail_in > 0 && stream->z_err == Ok);
        rest -= count - zlib.avail_in;
    } while (rest > 0 && stream->z_err == Ok);
    stream->crc = libdeflate_crc32(stream->crc, bytes, length);
    return length - rest;
}

int GZIO::gzflush(gzio_stream* stream, Flush flush) {
    if (!stream || !stream->isWriting) return StreamError;
    stream->zlib.avail_in = 0;
    writeTail(*stream, [&] {
        do {
            writeBuffer(*stream);
            stream->z_err = deflate(&stream->zlib, int(flush));
            if (stream->z_err == BufferError) stream->z_err = Ok; // nothing was left to flush
        } while (stream->z_err == Ok && stream->zlib.avail_out == 0);
        writeBuffer(*stream);
        stream->file->Flush();
    });
    return stream->z_err == StreamEnd ? Ok : stream->z_err;
}

int GZIO::gzclose(gzio_stream* stream) {
    if (!stream) return StreamError;
    try {
        if (stream->isWriting && gzflush(stream, Flush::Finish) == Ok) {
            writeTail(*stream, [&] {
                putLong(stream->file, stream->crc);
                putLong(stream->file, UINT(stream->zlib.total_in));
            });
        }
        if (!stream->isWriting && stream->z_err == StreamEnd) checkTrailer(*stream);
    } catch (...) {
        const std::unique_ptr<gzio_stream> owned(stream);
        ignoreFailure([&] { stream->file->Abort(); });
        throw;
    }
    return destroy(stream);
}

int GZIO::destroy(gzio_stream* stream) {
    if (!stream) return StreamError;
    const std::unique_ptr<gzio_stream> owned(stream);
    try {
        if (stream->file) stream->file->Close();
    } catch (...) {
        ignoreFailure([&] { stream->file->Abort(); });
        throw;
    }
    if (stream->z_err < 0) return stream->z_err;
    return stream->file ? FileClosed : Ok;
}

int GZIO::getStatus(const gzio_stream& stream) { return stream.z_err; }
bool GZIO::isWriting(const gzio_stream& stream) { return stream.isWriting; }
void GZIO::forgetFile(gzio_stream& stream) { stream.file = nullptr; }

void GZIO::forgiveEnd(gzio_stream& stream) {
    if (!stream.z_eof || (stream.z_err != BufferError && stream.z_err != Ok)) return;
    stream.z_err = Ok;
    stream.z_eof = false;
}

UINT GZIO::getLong(const BYTE* bytes) {
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | UINT(bytes[3]) << 24;
}

void GZIO::putLong(CFile* file, UINT value) {
    for (int shift = 0; shift < 32; shift += 8) {
        const BYTE byte = BYTE(value >> shift);
        file->Write(&byte, 1);
    }
}
