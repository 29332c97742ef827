// The gzip engine.
#pragma once

#include "Bedrock/Archive/Streams/CompressionEngine.h"
#include "Bedrock/Archive/Streams/GZIO.h"

// Runs one gzip stream at a time over the file it is given. A stream must be opened before data
// can pass; once it is closed, aborted or detached, another can be opened. Closing and aborting
// also close the file, while detaching leaves it open. Copies are ruled out because two engines
// would free the same stream.
class GZCompressEngine final : public CompressionEngine {
public:
    explicit GZCompressEngine(const CompressedStreamInfo* owner) : CompressionEngine(owner) {}
    ~GZCompressEngine() override;
    GZCompressEngine(const GZCompressEngine&) = delete;
    GZCompressEngine& operator=(const GZCompressEngine&) = delete;

    bool openRead(CFile* file) override;
    bool openWrite(bool strong, CFile* file) override;
    void close(bool onlyBecauseDebugMode) override;
    void abort() override;
    unsigned read(void* buffer, unsigned count, bool forgiveEnd) override;
    void flush() override;
    void write(const void* bytes, unsigned count) override;
    bool hasReadFailed() const override;
    bool shouldPad() const override { return true; }
    void detachFile() override;

private:
    bool open(const TCHAR* mode, CFile* file, int level);
    void reportDamage(const char* problem, const char* circumstance) const;

    GZIO m_gzio;
    gzio_stream* m_stream = nullptr; // owned
};
