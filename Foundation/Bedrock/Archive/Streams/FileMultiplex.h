// Keeps one stream in several files: writes go to all of them, and reads compare them. Positions and lengths
// are those of the first file. Copies that disagree are reported, never repaired: a read warns and stops
// after the piece that differs; seeks and queries throw CFileException* (genericException).
#pragma once

#include "Bedrock/Archive/Streams/WriteWatch.h"
#include "Bedrock/Storage/MemoryFiles/InterfaceForCFile.h"

#include <span>
#include <vector>

class FileMultiplex : public InterfaceForCFile {
public:
    // Neither the array nor the files are owned. With `align` all files are moved to the position of the
    // first; otherwise each keeps its distance from it.
    FileMultiplex(CFile** files, int count, bool align);
    // Closes the files, but aborts them after a failed write and while an exception unwinds.
    ~FileMultiplex() override;

    UInt64 GetPosition() const override;
    UInt64 Seek(Int64 offset, UINT from) override;
    void SetLength(UInt64 length) override;
    UInt64 GetLength() const override;
    UINT Read(void* buffer, UINT count) override;
    void Write(const void* data, UINT count) override;
    void Flush() override;
    // Both treat every file and then throw the first failure. After a failed write, `Close` aborts and
    // throws.
    void Abort() override;
    void Close() override;
    // The same range in every file, whatever its distance.
    void LockRange(UInt64 position, UInt64 count) override;
    void UnlockRange(UInt64 position, UInt64 count) override;
    // That of the first file that has one, with a warning.
    BOOL GetStatus(CFileStatus& status) const override;

    // Forgets the files without closing them. Only if nothing was written.
    void detachFiles();

private:
    template <class Query> UInt64 agreedValue(Query query) const;
    void releaseFiles(void (CFile::*end)());
    bool copyAgrees(int copy, const BYTE* expected, UINT asked, UINT got);
    [[noreturn]] void refuse(int cause) const;

    std::span<CFile*> m_files;
    std::vector<Int64> m_offsets; // each file's position minus that of the first
    std::vector<BYTE> m_scratch;
    bool m_wasWritten = false;
    WriteWatch m_writeWatch;
};
