// The stream of checksummed blocks behind a CRCFile, which documents the operations. It is read or written,
// never both; until checking starts it is plain, and every call goes to the wrapped file.
#pragma once

#include "Bedrock/Archive/Streams/PoolOfBuffers.h"

#include <optional>

class CFile;

class CRCIO {
public:
    explicit CRCIO(CFile* file) : m_file(file) {}

    bool hasFile() const { return m_file != nullptr; }
    // Throws CFileException* (invalidFile) once the file is closed or detached.
    CFile& file() const;

    void startChecking();
    UINT preambleSize() const { return m_preambleSize; }
    void setPreambleSize(UINT bytes) { m_preambleSize = bytes; }
    void reset();
    void restart();

    UINT Read(void* buffer, UINT count);
    void Write(const void* data, UINT count);
    UInt64 Seek(Int64 offset, UINT from);
    UInt64 GetPosition() const;
    UInt64 GetLength() const;
    void SetLength(UInt64 length);
    // While checking, it does nothing unless `actually`.
    void Flush(bool actually);
    void Close();
    void Abort();
    void detachFile();

private:
    enum class Mode { None = -1, Reading, Writing };

    bool isChecking() const { return m_block != nullptr; }
    bool enter(Mode mode);
    bool readBlock();
    void writeBlock();
    void cutOffTornBlock();
    void seekForward(UInt64 distance);
    void seekBackward(UInt64 distance);
    [[noreturn]] void fail(int cause) const;

    CFile* m_file;
    Mode m_mode = Mode::None;
    UINT m_preambleSize = 0;
    PoolOfBuffers::Buffer m_block; // null while the stream is plain
    UINT m_current = 0;            // offset of the next data byte in the block
    UINT m_end = 0;                // data bytes of the block that are in the file
    // Bytes of the current block that lie before the wrapped file's position: what was read, or what a flush
    // wrote.
    UINT m_blockBytesInFile = 0;
    UInt64 m_blocksBefore = 0;     // full blocks before the current one
    std::optional<UInt64> m_start; // of the first written block, if the wrapped file can tell its position
};
