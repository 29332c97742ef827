// What compresses or decompresses one stream for a DriveCx. Exceptions of the file pass through.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"

class CFile;

// How far the checksums of a file's version are trusted: it decides how loudly a mismatch is reported.
enum CRC32Confidence : int { UnreliableCRC32 = 0, SomewhatReliableCRC32 = 1, ReliableCRC32 = 2 };

// What an engine's reports need to know of the stream that owns it.
struct CompressedStreamInfo {
    AString name = u"(unspecified)";
    bool isSanityCheck = false; // the data is read again only to check it
    CRC32Confidence m_crc32confidence = UnreliableCRC32;
};

class CompressionEngine {
public:
    // Makes the engine whose streams begin with the bytes `magicHeaderID`, or the default one for null. Warns
    // and returns null if there is no such engine. `owner` may be null; otherwise it outlives the engine.
    static Owner<CompressionEngine> create(const CompressedStreamInfo* owner, const void* magicHeaderID);

    // Ends an open stream as `abort` does.
    virtual ~CompressionEngine() = default;

    // Return false if the stream could not be set up. A file with a bad header opens, and delivers nothing.
    virtual bool openRead(CFile* file) = 0;
    virtual bool openWrite(bool strong, CFile* file) = 0;
    // Writes or checks the trailer, and closes the file. Damage that is found here is reported, never thrown;
    // failure to finish a written stream throws. The stream is gone either way.
    virtual void close(bool onlyBecauseDebugMode) = 0;
    // Closes the file without a trailer.
    virtual void abort() = 0;
    // Returns the bytes delivered. With `forgiveEnd`, a file that ends too early may be read on when it has
    // grown.
    virtual unsigned read(void* buffer, unsigned count, bool forgiveEnd) = 0;
    // Makes everything written so far readable.
    virtual void flush() = 0;
    // Throws CFileException* unless all bytes were taken.
    virtual void write(const void* bytes, unsigned count) = 0;
    // Whether reading stopped at data that cannot be decompressed, rather than at its end.
    virtual bool hasReadFailed() const = 0;
    // Whether writers should add padding behind their data, for readers that stop early at the stream's end.
    virtual bool shouldPad() const = 0;
    // Ends the stream and leaves the file as it is.
    virtual void detachFile() = 0;

protected:
    explicit CompressionEngine(const CompressedStreamInfo* owner) : m_owner(owner) {}
    static AString nameOf(const CompressedStreamInfo* owner) { return owner ? owner->name : u"(unnamed)"; }
    AString streamName() const { return nameOf(m_owner); }

    const CompressedStreamInfo* m_owner;
};
