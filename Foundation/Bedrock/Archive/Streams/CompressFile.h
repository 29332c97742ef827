// A file that compresses what is written to it, or decompresses what is read from it, over a file of the
// caller's. That file is never owned, but closing or aborting the stream closes or aborts it.
//
//     CompressFile compressed(&file);
//     if (!compressed.OpenCompressStreamWrite()) return false;
//     compressed.Write(bytes, count);
//     compressed.Close();
//
// Once a write has failed the stream gets no trailer: `Close` aborts it and throws. The destructor closes an
// open stream, but aborts it after a failed write and while an exception unwinds. With the debug modes
// CompressAsynchronously and DecompressAsynchronously the work is done on a worker thread. See DriveCx.h for
// positions, seeking and damaged data.
#pragma once

#include "Bedrock/Archive/Streams/DriveCx.h"
#include "Bedrock/Core/Containers/Allor.h"

class AProgressCtrl;
class ASyncFile;

class CompressFile : public CFile {
public:
    BEDROCK_CLASS_ALLOCATION
    explicit CompressFile(CFile* file = nullptr);
    ~CompressFile() override;

    // Need a file and no open stream. If they return false, bytes still pass through uncompressed. `strong`
    // selects the higher of the two configured levels; `magicHeaderID` selects the method by the first bytes
    // of its streams.
    bool OpenCompressStreamRead();
    bool OpenCompressStreamWrite(bool strong = false, const void* magicHeaderID = nullptr);

    UInt64 GetPosition() const override { return m_driveCx.GetPosition(); }
    UInt64 GetLength() const override { return m_driveCx.GetLength(); }
    // Both throw CFileException* (badSeek) while a worker runs.
    UInt64 Seek(Int64 offset, UINT from) override;
    void SetLength(UInt64 length) override;
    // Throws Archive::Exception* (LoadCancelled) when the user cancels at the progress control.
    UINT Read(void* buffer, UINT count) override;
    void Write(const void* data, UINT count) override;
    void Flush() override { getOperationalCFile()->Flush(); }
    void Abort() override;
    // A reader's trailer is checked only if all data was read; a mismatch is reported, never thrown.
    void Close() override;
    // Reads the rest of the stream first, so that the trailer is always checked.
    void closeExposeChecksumErrors(bool alreadyClosedIsFine, bool onlyBecauseDebugMode);

    CFile* getFile() const { return m_driveCx.getFile(); }
    void setFile(CFile* file); // when there is none
    void detachFile();         // leaves it open; not while writing

    CFile* getOperationalCFile(); // the asynchronous file if there is one, else the DriveCx
    DriveCx& driveCx() { return m_driveCx; }
    ASyncFile* async() const { return m_async.get(); }
    // Ends the worker. What it has read ahead is lost; what was written reaches the stream.
    void forceSynchronous(bool warn);

    // The control is not owned. Reading advances it by the compressed bytes consumed.
    void setProgressCtrl(AProgressCtrl* control);
    AProgressCtrl* getProgressCtrl() const { return m_pCtrl; }

    const AString& dbgStreamName() const { return m_driveCx.dbgStreamName(); }
    void dbgStreamName(const AString& name) {
        m_driveCx.dbgStreamName(name);
    } // for messages; set before opening
    UINT nUncompressedBytes() const { return m_driveCx.nUncompressedBytes(); }
    void setCRC32Confidence(CRC32Confidence confidence) { m_driveCx.setCRC32Confidence(confidence); }
    static CRC32Confidence getCRC32Confidence(ULONG archiveVersion);
    bool shouldPad_egToCompensateForZLibEndOfStreamBug() const { return m_driveCx.shouldPad(); }

private:
    void startWorker();
    template <class End> void endWorker(End end);
    void refuseWhileAsynchronous(const char* warning, SourcePlace place = SourcePlace::current()) const;
    void reportProgress();

    DriveCx m_driveCx;
    Owner<ASyncFile> m_async;
    AProgressCtrl* m_pCtrl = nullptr;
    UInt64 m_filePositionAtStart = 0;
    Int64 m_controlPositionAtStart = 0;
};
