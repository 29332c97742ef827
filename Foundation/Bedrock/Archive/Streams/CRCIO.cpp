#include "Bedrock/Archive/Streams/CRCIO.h"

#include "Bedrock/Archive/Streams/ASyncFile.h"
#include "Bedrock/Archive/Streams/CRCBlock.h"
#include "Bedrock/Archive/Streams/CRCParameters.h"
#include "Bedrock/Archive/Streams/ReadFully.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/IgnoreFailure.h"

#include <cstring>
#include <utility>

using CRCBlock::FullCapacity;
using CRCBlock::FullSize;

namespace {

// Damage that a reader must be able to correct: 64 bits in a row, one for each column. A second call undoes
// it.
void toggleTestDamage(BYTE* block, UINT size, UInt64 blocksBefore) {
    if (!DebugModes::TestCRCFile.isSet()) return;
    const auto first = UINT(8 * blocksBefore % size);
    for (UINT i = first; i < std::min(first + 8, size); ++i) block[i] ^= 0xFF;
}

} // namespace

CFile& CRCIO::file() const {
    if (!m_file) AfxThrowFileException(CFileException::invalidFile);
    return *m_file;
}

void CRCIO::fail(int cause) const { AfxThrowFileException(cause, -1, file().GetFilePath()); }

bool CRCIO::enter(Mode mode) {
    if (m_mode == Mode::None) m_mode = mode;
    if (m_mode != mode) dbgAssertionFailed();
    return m_mode == mode;
}

void CRCIO::startChecking() {
    if (m_file && !isChecking()) m_block = PoolOfBuffers::acquire();
}

void CRCIO::reset() {
    m_block.reset();
    m_current = m_end = m_blockBytesInFile = 0;
    m_blocksBefore = 0;
    m_start.reset();
}

void CRCIO::restart() {
    reset();
    file().SeekToBegin();
}

// Makes the next block current. Returns false if it has no data; at the end of the file nothing changes.
bool CRCIO::readBlock() {
    const UINT size = readFully(file(), m_block.get(), FullSize);
    if (size == 0) return false;
    if (std::exchange(m_blockBytesInFile, size) > 0) ++m_blocksBefore;
    m_current = m_end = 0;
    const std::optional<UINT> dataBytes = CRCBlock::decode(m_block.get(), size);
    if (!dataBytes) fail(CFileException::endOfFile);
    m_end = *dataBytes;
    return m_end > 0;
}

UINT CRCIO::Read(void* buffer, UINT count) {
    if (!enter(Mode::Reading)) return 0;
    if (!isChecking()) return file().Read(buffer, count);
    UINT done = 0;
    while (done < count && (m_current < m_end || readBlock())) {
        const UINT size = std::min(count - done, m_end - m_current);
        std::memcpy(static_cast<BYTE*>(buffer) + done, &m_block[m_current], size);
        m_current += size;
        done += size;
    }
    return done;
}

// A reader would repair a block that lacks only its last bytes, and take the failed stream for a complete
// one. It would also do without a block that holds no more than a trailer, so the one before that goes too.
void CRCIO::cutOffTornBlock() {
    if (!m_start) return;
    const UInt64 start = *m_start + m_blocksBefore * FullSize;

    // What the file held before, and the write has not reached, may be the only good copy. Mirrored files
    // that now differ throw here, and are cut.
    bool holdsOlderBytes = false;
    ignoreFailure([&] {
        holdsOlderBytes = file().GetLength() > std::max(file().GetPosition(), start + m_blockBytesInFile);
    });
    if (holdsOlderBytes) return;

    constexpr UINT longestTrailer = 64;
    file().SetLength(m_current <= longestTrailer && m_blocksBefore > 0 ? start - FullSize : start);
}

// A reader finds no block behind a partly filled one. So such a block stays in the buffer, and is written
// over when it has grown.
void CRCIO::writeBlock() {
    if (m_current == m_end) return;
    if (m_blockBytesInFile > 0) file().Seek(-Int64(m_blockBytesInFile), CFile::current);
    const UINT size = CRCBlock::encode(m_block.get(), m_current);
    toggleTestDamage(m_block.get(), size, m_blocksBefore);
    if (m_blocksBefore == 0 && m_blockBytesInFile == 0 && !dynamic_cast<ASyncFile*>(m_file))
        ignoreFailure([this] { m_start = file().GetPosition(); });
    try {
        file().Write(m_block.get(), size);
    } catch (...) {
        ignoreFailure([this] { cutOffTornBlock(); });
        throw;
    }
    toggleTestDamage(m_block.get(), size, m_blocksBefore);
    m_end = m_current;
    m_blockBytesInFile = size;
    if (m_current < FullCapacity) return;
    ++m_blocksBefore;
    m_current = m_end = m_blockBytesInFile = 0;
}

void CRCIO::Write(const void* data, UINT count) {
    if (!enter(Mode::Writing)) return;
    if (!isChecking()) return file().Write(data, count);
    for (UINT done = 0; done < count;) {
        const UINT size = std::min(count - done, FullCapacity - m_current);
        std::memcpy(&m_block[m_current], static_cast<const BYTE*>(data) + done, size);
        m_current += size;
        done += size;
        if (m_current == FullCapacity) writeBlock();
    }
}

UInt64 CRCIO::GetPosition() const {
    return isChecking() ? m_blocksBefore * FullCapacity + m_current : file().GetPosition();
}

UInt64 CRCIO::GetLength() const {
    const UInt64 length = file().GetLength();
    if (!isChecking() || length <= m_preambleSize) return length;
    const UInt64 blockBytes = length - m_preambleSize;
    const auto rest = UINT(blockBytes % FullSize);
    const UINT inLastBlock = rest == 0 ? 0 : CRCParameters::forBlockBytes(rest).capacity(rest);
    return m_preambleSize + blockBytes / FullSize * FullCapacity + inLastBlock;
}

void CRCIO::SetLength(UInt64 length) {
    if (isChecking()) return dbgAssertionFailed();
    file().SetLength(length);
}

void CRCIO::seekForward(UInt64 distance) {
    while (distance > m_end - m_current) {
        distance -= m_end - std::exchange(m_current, m_end);
        if (!readBlock()) fail(CFileException::badSeek);
    }
    m_current += UINT(distance);
}

void CRCIO::seekBackward(UInt64 distance) {
    if (distance > GetPosition()) fail(CFileException::badSeek);
    if (distance <= m_current) {
        m_current -= UINT(distance);
        return;
    }
    const UInt64 target = GetPosition() - distance;
    const UInt64 block = target / FullCapacity;
    file().Seek(-Int64((m_blocksBefore - block) * FullSize + m_blockBytesInFile), CFile::current);
    m_blocksBefore = block;
    m_current = m_end = m_blockBytesInFile = 0;
    seekForward(target % FullCapacity);
}

UInt64 CRCIO::Seek(Int64 offset, UINT from) {
    if (!isChecking()) return file().Seek(offset, from);
    const UInt64 position = GetPosition();
    if (from != CFile::begin && from != CFile::current) {
        dbgAssertionFailed();
        return position;
    }
    const auto target = Int64((from == CFile::current ? position : 0) + offset);
    if (UInt64(target) == position) return position;
    if (target < 0 || m_mode == Mode::Writing) fail(CFileException::badSeek);

    m_mode = Mode::Reading;
    if (from == CFile::begin && DebugModes::CRCUseAbsoluteSeek.isSet()) {
        seekBackward(position);
        seekForward(target);
    } else if (UInt64(target) < position) {
        seekBackward(position - target);
    } else {
        seekForward(target - position);
    }
    return GetPosition();
}

void CRCIO::Flush(bool actually) {
    if (isChecking()) {
        if (!actually || m_mode != Mode::Writing) return;
        writeBlock();
    }
    file().Flush();
}

void CRCIO::Close() {
    if (!m_file) return;
    if (m_mode == Mode::Writing) {
        if (isChecking()) writeBlock();
        m_file->Flush();
    }
    m_file->Close();
    m_file = nullptr;
    reset();
}

void CRCIO::Abort() {
    reset();
    if (m_file) std::exchange(m_file, nullptr)->Abort();
}

void CRCIO::detachFile() {
    if (m_mode == Mode::Writing) return dbgAssertionFailed();
    reset();
    m_file = nullptr;
}
