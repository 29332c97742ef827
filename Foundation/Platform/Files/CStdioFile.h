// A buffered file for lines of text. Opened with typeText, it has LF in memory where there is CR LF on disk;
// text is kept in UTF-8, and bytes that are none are read as Windows-1252. Opened with typeBinary, its
// strings are UTF-16.
#pragma once

#include "Platform/Files/CFile.h"

#include <memory>
#include <string>

class CStdioFile : public CFile {
    DECLARE_DYNAMIC(CStdioFile)
    CStdioFile() = default;
    CStdioFile(const TCHAR* path, UINT flags);
    ~CStdioFile() override;

    BOOL ReadString(CString& line);          // without its end; false when there is no more
    BOOL ReadMultiByteString(CString& line); // the same for 8-bit text, however the file was opened
    void WriteString(const TCHAR* text);
    // Another stream to a file that is being written, with the same mode. The two share the position, but
    // each has a buffer of its own: flush one before you write to the other. Null on failure.
    std::unique_ptr<CStdioFile> openSecondStream() const;

    UInt64 GetPosition() const override;
    BOOL Open(const TCHAR* path, UINT flags, CFileException* error = nullptr) override;
    CFile* Duplicate() const override; // not supported
    UInt64 Seek(Int64 offset, UINT from) override;
    void SetLength(UInt64 length) override;
    UInt64 GetLength() const override;
    UINT Read(void* buffer, UINT count) override;
    void Write(const void* data, UINT count) override;
    void Abort() override;
    void Flush() override; // hands the text to the system, which need not have it on disk yet
    void Close() override;

private:
    int readByte();
    int readTextByte();
    void settle();

    std::string m_buffer; // read ahead, or waiting to be written
    std::size_t m_next = 0;
    bool m_isWriting = false;
    bool m_isText = false;
    bool m_isBinary = false;
};
