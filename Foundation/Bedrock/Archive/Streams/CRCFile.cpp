/*
 * Forwards the file operations to a CRCIO, which holds the current block and the wrapped file, and
 * runs writes, both flushes and the close through one WriteWatch.
 */
#include "Bedrock/Archive/Streams/CRCFile.h"

#include <algorithm>

CRCFile::CRCFile(CFile* file) : m_io(file) {
    if (!file) dbgAssertionFailed();
}

CRCFile::~CRCFile() { m_writeWatch.end(*this, "CRCFile"); }

void CRCFile::startCheckingCRC(bool start) {
    if (start) m_io.startChecking();
}

// A negative size counts as 0, since CRCIO keeps it unsigned.
void CRCFile::setPreambleSize(int bytes) { m_io.setPreambleSize(std::max(bytes, 0)); }

void CRCFile::Write(const void* data, UINT count) {
    m_writeWatch.write(*this, [&] { m_io.Write(data, count); });
}

void CRCFile::Flush() {
    m_writeWatch.write(*this, [this] { m_io.Flush(/*actually=*/false); });
}

void CRCFile::actuallyFlush() {
    m_writeWatch.write(*this, [this] { m_io.Flush(/*actually=*/true); });
}

void CRCFile::Close() {
    // After a close, abort or detach there is no file left, so a further call does nothing.
    if (m_io.hasFile()) m_writeWatch.close(*this, [this] { m_io.Close(); }, [this] { Abort(); });
}

void CRCFile::LockRange(UInt64, UInt64) { dbgAssertionFailed(); }
void CRCFile::UnlockRange(UInt64, UInt64) { dbgAssertionFailed(); }

CFile* CRCFile::Duplicate() const {
    dbgAssertionFailed();
    return nullptr;
}
