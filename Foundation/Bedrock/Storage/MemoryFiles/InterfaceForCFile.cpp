/*
 * Supplies the shared behaviour of files that live outside the file system: refusals for what they
 * do not support, a stored name, and a status built from the subclass's length.
 */
#include "Bedrock/Storage/MemoryFiles/InterfaceForCFile.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

// The functions from here to Write are pure virtual in the header, so these bodies run only when a
// subclass names them explicitly.
UInt64 InterfaceForCFile::GetPosition() const { throw new CNotSupportedException; }
UInt64 InterfaceForCFile::Seek(Int64, UINT) { throw new CNotSupportedException; }
void InterfaceForCFile::SetLength(UInt64) { throw new CNotSupportedException; }
UInt64 InterfaceForCFile::GetLength() const { throw new CNotSupportedException; }
UINT InterfaceForCFile::Read(void*, UINT) { throw new CNotSupportedException; }
void InterfaceForCFile::Write(const void*, UINT) { throw new CNotSupportedException; }
BOOL InterfaceForCFile::Open(const TCHAR*, UINT, CFileException*) { throw new CNotSupportedException; }
CFile* InterfaceForCFile::Duplicate() const { throw new CNotSupportedException; }
void InterfaceForCFile::LockRange(UInt64, UInt64) { throw new CNotSupportedException; }
void InterfaceForCFile::UnlockRange(UInt64, UInt64) { throw new CNotSupportedException; }

void InterfaceForCFile::SetFilePath(const TCHAR* path) {
    if (!path) throw new CInvalidArgException;
    m_strFileName = path;
}

// The answer 0 to bufferCheck tells the caller that no direct buffer is on offer.
UINT InterfaceForCFile::GetBufferPtr(UINT command, UINT, void**, void**) {
    if (command != bufferCheck) dbgAssertionFailed();
    return 0;
}

BOOL InterfaceForCFile::GetStatus(CFileStatus& status) const {
    // Clears what the caller's record held before, so only the size carries information.
    status = {};
    status.m_size = Int64(GetLength());
    return true;
}
