/*
 * Passes bytes to and from a file, through a compression engine while a stream is open and
 * unchanged otherwise. A file is attached first, then `openEngine` may add an engine, and
 * `releaseFile` drops both. Writing runs inside `m_writeWatch`, which is also given the two ways
 * to end, finishing and aborting. While a worker drives the object, position and length come from
 * copies that are noted after each operation, so that the caller's thread need not touch the file.
 */
#include "Bedrock/Archive/Streams/DriveCx.h"

#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>

namespace {

constexpr UINT DroppedPieceSize = 1024;

} // namespace

DriveCx::DriveCx(CFile* file, bool sanityCheck) {
    m_info.isSanityCheck = sanityCheck;
    if (file) setFile(file);
}

DriveCx::~DriveCx() {
    // After a close, an abort or a detach there is no file, and nothing is left to end.
    if (m_file) m_writeWatch.end(*this, "DriveCx");
}

bool DriveCx::hasFile(const char* operation, SourcePlace place) const {
    if (!m_file)
        dbgWarn(formatText("%s stream %s: non-open file", m_info.name, operation), DbgWarnSeverity::Warn,
                place);
    return m_file != nullptr;
}

void DriveCx::setFile(CFile* file) {
    if (m_file || !file) return dbgAssertionFailed();
    m_strFileName = file->GetFilePath();
    m_previousFile = nullptr;
    m_file = file;
    // A failed write to the file before must not count against this one.
    m_writeWatch = {};
}

// Ends the stream without touching the file.
CFile* DriveCx::releaseFile() {
    // The engine has to let go first: destroying one with an open stream aborts it, which would
    // close the file.
    if (m_engine) m_engine->detachFile();
    m_engine.destroy();
    m_isWriting = false;
    m_uncompressedBytes = 0;
    m_previousFile = std::exchange(m_file, nullptr);
    return m_previousFile;
}

void DriveCx::detachFile() {
    // A stream that is being written would be left without its trailer.
    if (!m_file || m_isWriting) return dbgAssertionFailed();
    releaseFile();
    m_previousFile = nullptr;
}

template <class Start> bool DriveCx::openEngine(const void* magicHeaderID, Start start) {
    if (!m_file || m_engine) {
        dbgAssertionFailed();
        return false;
    }
    // Held locally until `start` succeeds. If that returns false or throws, `m_engine` stays null
    // and bytes still pass through uncompressed.
    Owner<CompressionEngine> engine = CompressionEngine::create(&m_info, magicHeaderID);
    m_uncompressedBytes = 0;
    if (!engine || !start(*engine)) return false;
    m_engine = std::move(engine);
    return true;
}

bool DriveCx::OpenCompressStreamRead() {
    return openEngine(nullptr, [this](CompressionEngine& engine) { return engine.openRead(m_file); });
}

bool DriveCx::OpenCompressStreamWrite(bool strong, const void* magicHeaderID) {
    return openEngine(magicHeaderID, [&](CompressionEngine& engine) {
        // Opening runs under the watch too, so a failure here is treated like that of any later
        // write.
        m_writeWatch.write(*this, [&] { m_isWriting = engine.openWrite(strong, m_file); });
        return m_isWriting;
    });
}

void DriveCx::setDrivenByWorker(bool isDriven) {
    if (isDriven) {
        // Noted before the flag goes up, or `GetPosition` and `GetLength` could return values left
        // from an earlier worker.
        m_lastPosition = m_file->GetPosition();
        m_lastLength = m_file->GetLength();
    }
    m_isDrivenByWorker = isDriven;
}

void DriveCx::noteProgress(UINT uncompressedBytes) {
    // Relaxed is enough, since no other data is published through this count.
    m_uncompressedBytes.fetch_add(uncompressedBytes, std::memory_order_relaxed);
    if (!m_isDrivenByWorker) return;
    m_lastPosition = m_file->GetPosition();
    // Reading does not change the length, so the copy from the start remains good.
    if (m_isWriting) m_lastLength = m_file->GetLength();
}

UInt64 DriveCx::GetPosition() const {
    if (!hasFile("GetPosition")) return 0;
    return m_isDrivenByWorker ? m_lastPosition.load() : m_file->GetPosition();
}

UInt64 DriveCx::GetLength() const {
    if (!hasFile("GetLength")) return 0;
    return m_isDrivenByWorker ? m_lastLength.load() : m_file->GetLength();
}

void DriveCx::SetLength(UInt64 length) {
    if (hasFile("SetLength")) m_file->SetLength(length);
}

UInt64 DriveCx::Seek(Int64 offset, UINT from) {
    if (!hasFile("Seek")) return 0;
    if (!m_engine) return m_file->Seek(offset, from);

    const auto refuse = [this] { AfxThrowFileException(CFileException::badSeek, -1, m_strFileName); };
    // Seeking from the end would need the uncompressed length, which is not known before all has
    // been read.
    if (from >= end || (from == current && offset < 0)) {
        dbgWarn(formatText("%s stream DriveCx cannot seek backwards", m_info.name));
        refuse();
    }
    UInt64 position = GetPosition();
    // A negative offset turns into a huge number here; the test of `offset` below catches it. A
    // writer may only seek to where it already is.
    const UInt64 target = from == current ? position + offset : offset;
    if (offset < 0 || target < position || (m_isWriting && target != position)) refuse();
    while (position < target) {
        BYTE dropped[DroppedPieceSize];
        // A seek forward by 2500 bytes reads pieces of at most 1024, so with full reads 1024, 1024
        // and 452. If the data ends before the target the seek throws, and what was dropped until
        // then is gone.
        const UINT count = Read(dropped, UINT(std::min<UInt64>(target - position, sizeof dropped)));
        if (count == 0) refuse();
        position += count;
    }
    return target;
}

void DriveCx::throwUnreadable() const {
    Archive::throwException(Archive::CorruptData, u"DriveCx::Read: can't read data.", m_strFileName);
}

UINT DriveCx::readEngine(void* buffer, UINT count, bool forgiveEnd) {
    UINT arrived = 0;
    // A failure inside the engine, even one of the file, reaches the caller as CorruptData.
    if (!ignoreFailure([&] { arrived = m_engine->read(buffer, count, forgiveEnd); })) throwUnreadable();
    return arrived;
}

UINT DriveCx::Read(void* buffer, UINT count, bool forgiveEnd) {
    if (!hasFile("Read") || count == 0) return 0;
    const UINT arrived = m_engine ? readEngine(buffer, count, forgiveEnd) : m_file->Read(buffer, count);
    // Zero bytes may also be the ordinary end. Data ahead of the damage is delivered first, and
    // the exception comes with the next call that gets nothing.
    if (arrived == 0 && m_engine && m_engine->hasReadFailed()) throwUnreadable();
    noteProgress(arrived);
    return arrived;
}

void DriveCx::Write(const void* data, UINT count) {
    if (!hasFile("Write") || count == 0) return;
    m_writeWatch.write(*this, [&] {
        if (m_engine)
            m_engine->write(data, count);
        else
            m_file->Write(data, count);
        // Inside the watched call, so that a write that throws is not counted.
        noteProgress(count);
    });
}

void DriveCx::Flush() {
    if (!hasFile("Flush")) return;
    m_writeWatch.write(*this, [this] {
        // The engine goes first, since it hands its pending bytes to the file, which then flushes
        // them.
        if (m_engine) m_engine->flush();
        m_file->Flush();
        // Adds no bytes, but notes the position and length that the flush has moved.
        noteProgress(0);
    });
}

void DriveCx::Abort() {
    // The file is released before its `Abort` runs, so this object has already let go of it if
    // that throws.
    if (m_file) releaseFile()->Abort();
}

void DriveCx::close(bool onlyBecauseDebugMode) {
    if (!hasFile("Close")) return;
    const auto finish = [&] {
        if (m_engine)
            m_engine->close(onlyBecauseDebugMode);
        else
            m_file->Close();
    };
    m_writeWatch.close(*this, finish, [this] { Abort(); });
    // The file is closed by now; this clears the engine, the counters and the pointer to it.
    releaseFile();
}

void DriveCx::closeExposeChecksumErrors(bool alreadyClosedIsFine, bool onlyBecauseDebugMode) {
    if (!m_file) {
        if (!alreadyClosedIsFine)
            dbgWarn(formatText("%s stream closeExposeChecksumErrors -- already closed", m_info.name));
        return;
    }
    BYTE dropped[DroppedPieceSize];
    // Calls `readEngine` instead of `Read`, so data that cannot be decompressed just ends the loop
    // when nothing more arrives, and the report is left to the close.
    while (m_engine && !m_isWriting && readEngine(dropped, sizeof dropped, /*forgiveEnd=*/false) > 0) {}
    close(onlyBecauseDebugMode);
}
