// A file that adds error-correcting checksums to what is written to another file, and corrects flipped bits,
// with a warning, when that is read. Bytes pass through unchanged until checking is started, so a stream may
// begin with a plain preamble. One CRCFile either reads or writes.
//
//     CRCFile checked(&file);
//     checked.startCheckingCRC(true);
//     checked.Write(bytes, count);
//     checked.Close();
//
// Any 64 bits in a row can be repaired in each block of 64 KB. Worse damage is delivered as data, so keep a
// checksum above this layer. The wrapped file is not owned, but is closed or aborted with this one.
#pragma once

#include "Bedrock/Archive/Streams/CRCIO.h"
#include "Bedrock/Archive/Streams/WriteWatch.h"

class CRCFile : public CFile {
public:
    explicit CRCFile(CFile* file);
    // Closes the file, but aborts it after a failed write and while an exception unwinds.
    ~CRCFile() override;

    // If `start`, everything from the current position on is checksummed.
    void startCheckingCRC(bool start);
    // The number of plain bytes before the first block; only `GetLength` uses it.
    void setPreambleSize(int bytes);
    // Both make the stream plain again and drop buffered bytes; `restartCRC` also rewinds the wrapped file.
    void resetCRC() { m_io.reset(); }
    void restartCRC() { m_io.restart(); }
    // Forgets the wrapped file without closing it. Only if nothing was written.
    void detachFileCRC() { m_io.detachFile(); }

    // Throws CFileException* (endOfFile) only at a block of an impossible length. A file that was cut inside
    // a block usually delivers wrong data.
    UINT Read(void* buffer, UINT count) override { return m_io.Read(buffer, count); }
    void Write(const void* data, UINT count) override;
    // Does nothing while checking: a block is written when it is full.
    void Flush() override;
    // Also writes a partly filled block. To write on afterwards, the wrapped file must be able to seek back.
    void actuallyFlush();
    // If it fails, or a write has failed, it aborts and throws. A block that did not fit is cut off,
    // with what was flushed of it, unless older content of the wrapped file lies behind it.
    void Close() override;
    void Abort() override { m_io.Abort(); }

    // While checking, positions count data bytes from the first block. The length adds the preamble and the
    // padding of the last block, so it is only an upper bound.
    UInt64 GetPosition() const override { return m_io.GetPosition(); }
    UInt64 GetLength() const override { return m_io.GetLength(); }
    // While checking, only a reader can move, only within the data (else CFileException*, badSeek), and not
    // from the end.
    UInt64 Seek(Int64 offset, UINT from) override { return m_io.Seek(offset, from); }
    void SetLength(UInt64 length) override { m_io.SetLength(length); } // not while checking

    // Those of the wrapped file; empty once that is closed.
    CString GetFileName() const override { return m_io.hasFile() ? m_io.file().GetFileName() : CString(); }
    CString GetFilePath() const override { return m_io.hasFile() ? m_io.file().GetFilePath() : CString(); }
    CString GetFileTitle() const override { return m_io.hasFile() ? m_io.file().GetFileTitle() : CString(); }
    void SetFilePath(const TCHAR* path) override { m_io.file().SetFilePath(path); }

    // Not supported: `Open` returns false, the others are fatal diagnostics.
    BOOL Open(const TCHAR*, UINT, CFileException* = nullptr) override { return false; }
    CFile* Duplicate() const override;
    void LockRange(UInt64 position, UInt64 count) override;
    void UnlockRange(UInt64 position, UInt64 count) override;

protected:
    CRCIO& IO() { return m_io; }

private:
    CRCIO m_io;
    WriteWatch m_writeWatch;
};
