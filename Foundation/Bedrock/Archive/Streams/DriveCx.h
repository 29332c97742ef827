// Drives a compression engine over the caller's file: the synchronous core of a CompressFile. Until a stream
// is opened, bytes pass through unchanged. Without a file, operations warn and do nothing.
#pragma once

#include "Bedrock/Archive/Streams/CompressionEngine.h"
#include "Bedrock/Archive/Streams/WriteWatch.h"

#include <atomic>

class DriveCx : public CFile {
public:
    // `file` is not owned and may be null. A `sanityCheck` reads data again only to check it.
    DriveCx(CFile* file, bool sanityCheck);
    ~DriveCx() override;

    // Need a file and no open stream. Return false if no engine could be started.
    bool OpenCompressStreamRead();
    bool OpenCompressStreamWrite(bool strong, const void* magicHeaderID = nullptr);

    // Those of the caller's file, in compressed bytes.
    UInt64 GetPosition() const override;
    UInt64 GetLength() const override;
    void SetLength(UInt64 length) override;
    // An open stream only moves forward, by dropping as many uncompressed bytes as the target lies beyond
    // `GetPosition`. Anything else throws CFileException* (badSeek).
    UInt64 Seek(Int64 offset, UINT from) override;
    // Delivers the bytes before damaged data; the next call throws Archive::Exception* (CorruptData), as does
    // any failure of the file.
    UINT Read(void* buffer, UINT count) override { return Read(buffer, count, /*forgiveEnd=*/false); }
    virtual UINT Read(void* buffer, UINT count, bool forgiveEnd);
    void Write(const void* data, UINT count) override;
    void Flush() override;
    void Abort() override;
    void Close() override { close(/*onlyBecauseDebugMode=*/false); }
    // Finishes the stream and closes the file. If that fails, or a write has failed, it aborts and throws.
    void close(bool onlyBecauseDebugMode);
    // Reads the rest of the stream first, so that its trailer is checked.
    void closeExposeChecksumErrors(bool alreadyClosedIsFine, bool onlyBecauseDebugMode);

    CFile* getFile() const { return m_file; }
    CFile* getPreviousFile() const { return m_previousFile; } // the one that was closed or aborted last
    void setFile(CFile* file);                                // when there is none
    void detachFile();                                        // leaves it open; not while writing

    bool isWriting() const { return m_isWriting; }
    bool shouldPad() const { return m_engine && m_engine->shouldPad(); }
    UINT nUncompressedBytes() const { return m_uncompressedBytes; } // since opening, modulo 2^32
    const AString& dbgStreamName() const { return m_info.name; }
    void dbgStreamName(const AString& name) { m_info.name = name; }
    void setCRC32Confidence(CRC32Confidence confidence) { m_info.m_crc32confidence = confidence; }
    const WriteWatch& writeWatch() const { return m_writeWatch; }

    // While a worker reads or writes, the file is the worker's alone: `GetPosition` and `GetLength` then
    // return what it saw last, and may be called beside it.
    void setDrivenByWorker(bool isDriven);

private:
    bool hasFile(const char* operation, SourcePlace place = SourcePlace::current()) const;
    template <class Start> bool openEngine(const void* magicHeaderID, Start start);
    UINT readEngine(void* buffer, UINT count, bool forgiveEnd);
    [[noreturn]] void throwUnreadable() const;
    void noteProgress(UINT uncompressedBytes);
    CFile* releaseFile();

    CompressedStreamInfo m_info;
    CFile* m_file = nullptr;
    CFile* m_previousFile = nullptr;
    Owner<CompressionEngine> m_engine; // exists while a stream is open
    bool m_isWriting = false;
    bool m_isDrivenByWorker = false;
    WriteWatch m_writeWatch;
    std::atomic<UINT> m_uncompressedBytes = 0;
    std::atomic<UInt64> m_lastPosition = 0;
    std::atomic<UInt64> m_lastLength = 0;
};
