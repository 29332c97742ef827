// The base of the files that are not files of the operating system. A subclass supplies the stream
// operations; opening, duplicating and locking throw CNotSupportedException*.
#pragma once

#include "Bedrock/Core/Containers/Allor.h"
#include "Platform/Files/CFile.h"

class InterfaceForCFile : public CFile {
public:
    BEDROCK_CLASS_ALLOCATION

    UInt64 GetPosition() const override = 0;
    UInt64 Seek(Int64 offset, UINT from) override = 0;
    void SetLength(UInt64 length) override = 0;
    UInt64 GetLength() const override = 0;
    UINT Read(void* buffer, UINT count) override = 0;
    void Write(const void* data, UINT count) override = 0;
    void Abort() override = 0;
    void Flush() override = 0;
    void Close() override = 0;

    // Only records the name. Throws CInvalidArgException* for null.
    void SetFilePath(const TCHAR* path) override;
    BOOL Open(const TCHAR* path, UINT flags, CFileException* error = nullptr) override;
    CFile* Duplicate() const override;
    void LockRange(UInt64 position, UInt64 count) override;
    void UnlockRange(UInt64 position, UInt64 count) override;
    // Offers no direct access: any command but `bufferCheck` is a fatal diagnostic.
    UINT GetBufferPtr(UINT command, UINT count = 0, void** start = nullptr, void** max = nullptr) override;
    // Reports the length and nothing else.
    virtual BOOL GetStatus(CFileStatus& status) const;
};
