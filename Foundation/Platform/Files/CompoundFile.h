// OLE compound files: many named streams in one file. A stream in a sub-storage is called "Global/Latest". A
// file can only be written whole. libgsf does the work and is loaded at the first call. A storage and its
// streams belong to one thread at a time.
#pragma once

#include "Platform/Files/CFile.h"

#include <memory>
#include <span>
#include <string_view>

enum : DWORD {
    STGM_READ = 0,
    STGM_WRITE = 1,
    STGM_READWRITE = 2,
    STGM_SHARE_EXCLUSIVE = 0x10,
    STGM_PRIORITY = 0x40000
};

enum : HRESULT {
    STG_E_INVALIDFUNCTION = HRESULT(0x80030001),
    STG_E_FILENOTFOUND = HRESULT(0x80030002),
    STG_E_INVALIDHEADER = HRESULT(0x800300FB),
    STG_E_UNKNOWN = HRESULT(0x800300FD),
};

// An object that counts its references and ends with the last one. Both functions return the new count.
class IUnknown {
public:
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;

protected:
    ~IUnknown() = default;
};

class IStorage : public IUnknown {
public:
    // Opens the stream of that name, in any letter case. It stays readable after the storage is released.
    virtual HRESULT OpenStream(const TCHAR* name, DWORD mode, std::unique_ptr<CFile>& stream) = 0;
    virtual CString filePath() const = 0;

protected:
    ~IStorage() = default;
};

// Opens a file for reading; with STGM_PRIORITY also one that another program holds. On success the caller
// owns one reference, otherwise `storage` is null, and only the result says why: the last error is not set. A
// file with 4096 streams and storages or more is refused.
HRESULT StgOpenStorage(const TCHAR* path, DWORD mode, IStorage** storage);

// A stream of a storage as a file to read. Its path is that of the compound file. `Read` throws
// CFileException* where that is damaged.
class COleStreamFile : public CFile {
public:
    BOOL OpenStream(IStorage* storage, const TCHAR* name, DWORD mode, CFileException* error = nullptr);

    UInt64 GetPosition() const override { return stream().GetPosition(); }
    UInt64 Seek(Int64 offset, UINT from) override { return stream().Seek(offset, from); }
    UInt64 GetLength() const override { return stream().GetLength(); }
    UINT Read(void* buffer, UINT count) override { return stream().Read(buffer, count); }
    void Write(const void* data, UINT count) override { stream().Write(data, count); }
    void Abort() override { m_stream.reset(); }
    void Close() override { m_stream.reset(); }

private:
    CFile& stream() const;

    std::unique_ptr<CFile> m_stream;
};

namespace platform {

struct NamedStream {
    const TCHAR* name; // at most 31 characters, and as many for each sub-storage in front of it
    std::string_view content;
};

// Returns false, with the last error set, and leaves an existing file as it was, when it fails. It refuses
// two streams of one name, whatever the letter case, and a file of 4 GiB or more, which could not be opened.
bool writeCompoundFile(const TCHAR* path, std::span<const NamedStream> streams);

} // namespace platform
