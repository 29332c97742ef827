// Reads and writes one gzip member over a CFile, in the manner of zlib's gz* functions. Bad input never
// throws: it leaves a status that `gzclose` returns. Exceptions of the file pass through. The layout,
// including the optional third trailer word, is described in Archive/FORMAT.md.
#pragma once

#include "Platform/Base/Types.h"

class CFile;
struct gzio_stream;

class GZIO {
public:
    // The statuses down to BufferError are zlib's.
    enum Status : int {
        Ok = 0,
        StreamEnd = 1,
        FileClosed = -1, // what a clean close returns
        StreamError = -2,
        DataError = -3,
        MemoryError = -4,
        BufferError = -5, // the file ended inside the compressed data
        BadHeader = -7,
        NothingAfterHeader = -8,
        CrcMismatch = -9,
        SizeMismatch = -10,
        PostCrcMismatch = -11,
        IncompleteTrailer = -12,
    };
    enum class Flush : int { Partial = 1, Sync = 2, Finish = 4 };

    static bool isGZIOerror(int status) { return status >= IncompleteTrailer && status <= BadHeader; }

    // `mode` has "r" or "w", and may have a digit 1 to 9 that replaces `level`. Without a `file`, `path` is
    // opened. `fd` is not used. Returns null for a bad mode or level; a bad header only sets the status. End
    // the stream with `gzclose` or `destroy`.
    gzio_stream* gz_open(const TCHAR* path, const TCHAR* mode, int fd, CFile* file, int level);

    // Return the number of bytes moved, or StreamError on a stream of the other direction.
    unsigned gzread(gzio_stream* stream, void* buffer, unsigned length);
    unsigned gzwrite(gzio_stream* stream, const void* bytes, unsigned length);
    // Also flushes the file.
    int gzflush(gzio_stream* stream, Flush flush);

    // Writes the trailer, or checks it if the end of the data was read; then does what `destroy` does.
    int gzclose(gzio_stream* stream);
    // Closes the file and frees the stream, also when it throws. Returns the stream's status if that is an
    // error, else FileClosed, or Ok if the file was forgotten.
    int destroy(gzio_stream* stream);

    static int getStatus(const gzio_stream& stream);
    static bool isWriting(const gzio_stream& stream);
    // Nothing will close the file any more. Only `destroy` may follow.
    static void forgetFile(gzio_stream& stream);
    // If the file ended inside the compressed data, lets a later read go on with what was appended meanwhile.
    static void forgiveEnd(gzio_stream& stream);

    // Both are little-endian.
    static UINT getLong(const BYTE* bytes);
    static void putLong(CFile* file, UINT value);
};
