/*
 * Puts an optional worker thread between the caller and the DriveCx that compresses and
 * decompresses. While `m_async` is set, reading, writing, flushing and closing go through the
 * asynchronous file, and the DriveCx answers for position and length from its noted copies.
 * Without it the calls go straight to the DriveCx. A worker starts only once the DriveCx has
 * opened its stream; whatever needs the DriveCx for itself either ends the worker first or
 * refuses.
 */
#include "Bedrock/Archive/Streams/CompressFile.h"

#include "Bedrock/Archive/Streams/ASyncFile.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"
#include "Bedrock/Tasks/Timing/AProgressCtrl.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>
#include <climits>

CompressFile::CompressFile(CFile* file) : m_driveCx(file, /*sanityCheck=*/false) {
    m_strFileName = m_driveCx.GetFilePath();
}

// Once the worker has ended, the DriveCx knows whether to close or to abort.
CompressFile::~CompressFile() {
    // The worker must end in this body, while `m_driveCx` still exists. The DriveCx is destroyed
    // afterwards and ends the stream in its own destructor.
    StreamFailure::closeInDestructor("CompressFile", [this] { forceSynchronous(/*warn=*/false); });
}

CFile* CompressFile::getOperationalCFile() {
    if (m_async) return m_async.get();
    return &m_driveCx;
}

void CompressFile::startWorker() {
    // Raised before the worker exists, because this call notes the file's position and length, and
    // no other thread may use the file meanwhile. If the asynchronous file cannot be made, the
    // flag is taken back, so that positions come from the file again.
    m_driveCx.setDrivenByWorker(true);
    try {
        m_async = makeOwner<ASyncFile>(&m_driveCx, m_driveCx.isWriting(), dbgStreamName());
    } catch (...) {
        m_driveCx.setDrivenByWorker(false);
        throw;
    }
    ++(m_driveCx.isWriting() ? _countASyncWritten() : _countASyncRead());
}

// Calls `end` on the asynchronous file and discards that, also if `end` throws.
template <class End> void CompressFile::endWorker(End end) {
    // `m_async` is empty from here on, so even if `end` throws, later calls go to the DriveCx and
    // the destructor does not end the same worker twice.
    const Owner<ASyncFile> async = std::move(m_async);
    try {
        end(*async);
    } catch (...) {
        m_driveCx.setDrivenByWorker(false);
        throw;
    }
    m_driveCx.setDrivenByWorker(false);
}

void CompressFile::forceSynchronous(bool warn) {
    if (!m_async) return;
    if (warn) dbgWarn("Asynchronous compression improperly aborted.");
    // Detaching rather than closing keeps the DriveCx and its engine open, so the caller can go on
    // with the same stream synchronously.
    endWorker([](ASyncFile& async) { async.detachFile(); });
}

bool CompressFile::OpenCompressStreamRead() {
    forceSynchronous(/*warn=*/true);
    if (!m_driveCx.OpenCompressStreamRead()) return false;
    if (DebugModes::DecompressAsynchronously.isSet() && !isMultithreadedScope()) startWorker();
    return true;
}

bool CompressFile::OpenCompressStreamWrite(bool strong, const void* magicHeaderID) {
    forceSynchronous(/*warn=*/true);
    if (!m_driveCx.OpenCompressStreamWrite(strong, magicHeaderID)) return false;
    if (DebugModes::CompressAsynchronously.isSet() && !isMultithreadedScope()) startWorker();
    return true;
}

void CompressFile::refuseWhileAsynchronous(const char* warning, SourcePlace place) const {
    if (!m_async) return;
    // `place` is a default argument, so it stands for the line in `Seek` or `SetLength` that
    // called, not for this one.
    dbgWarn(warning, DbgWarnSeverity::Warn, place);
    AfxThrowFileException(CFileException::badSeek, -1, m_strFileName);
}

UInt64 CompressFile::Seek(Int64 offset, UINT from) {
    refuseWhileAsynchronous("Can't Seek CompressFile through ASyncFile");
    if (m_pCtrl)
        dbgWarn(formatText("%s stream DriveCx::Seek is unsure what to do about m_pCtrl. If this happens on "
                           "resynchronization, you can just ignore this warning.",
                           dbgStreamName()));
    return m_driveCx.Seek(offset, from);
}

void CompressFile::SetLength(UInt64 length) {
    refuseWhileAsynchronous("Can't SetLength CompressFile through ASyncFile");
    m_driveCx.SetLength(length);
}

void CompressFile::setProgressCtrl(AProgressCtrl* control) {
    m_pCtrl = control;
    m_controlPositionAtStart = control ? control->GetPos() : 0;
}

void CompressFile::reportProgress() {
    // Position is that of the underlying file, hence compressed bytes. With the control at 100
    // when it was set, the file at 4000 when it was attached and at 4600 now, the target is 700; a
    // control standing at 650 gets a step of 50. Should the file stand before its start, the
    // unsigned difference wraps and the conversion makes it negative.
    const Int64 position = m_controlPositionAtStart + Int64(GetPosition() - m_filePositionAtStart);
    // The control counts in `int`, so a stream beyond INT_MAX leaves it at its end instead of
    // overflowing.
    const Int64 step = std::min<Int64>(position, INT_MAX) - m_pCtrl->GetPos();
    if (step == 0) return;
    bool isCancelled = false;
    m_pCtrl->OffsetPos(int(std::clamp<Int64>(step, INT_MIN, INT_MAX)), &isCancelled);
    if (isCancelled) Archive::throwException(Archive::LoadCancelled, {}, m_strFileName);
}

UINT CompressFile::Read(void* buffer, UINT count) {
    const UINT arrived = getOperationalCFile()->Read(buffer, count);
    // Without a file `GetPosition` would warn and return 0, which could pull the control back.
    if (m_pCtrl && getFile()) reportProgress();
    return arrived;
}

void CompressFile::Write(const void* data, UINT count) {
    if (m_pCtrl)
        dbgWarn(formatText("%s stream DriveCx::Write does not currently support m_pCtrl", dbgStreamName()));
    getOperationalCFile()->Write(data, count);
}

void CompressFile::Abort() {
    if (!m_async) return m_driveCx.Abort();
    endWorker([](ASyncFile& async) { async.Abort(); });
}

void CompressFile::Close() {
    if (!m_async) return m_driveCx.Close();
    endWorker([](ASyncFile& async) { async.Close(); });
    m_driveCx.writeWatch().refuseIfFailed(*this); // the asynchronous file reports a failure only once
}

void CompressFile::closeExposeChecksumErrors(bool alreadyClosedIsFine, bool onlyBecauseDebugMode) {
    // A writer has no checksum to compare, so an ordinary close is enough; it also lets the worker
    // finish what was written.
    if (m_async && m_driveCx.isWriting()) return Close();
    // What the worker stumbled over while reading ahead is found again, and reported, by the close.
    ignoreFailure([this] { forceSynchronous(/*warn=*/false); });
    m_driveCx.closeExposeChecksumErrors(alreadyClosedIsFine, onlyBecauseDebugMode);
}

void CompressFile::setFile(CFile* file) {
    forceSynchronous(/*warn=*/true);
    // Checked before anything is assigned, so a refused call leaves the present file and its start
    // position as they were.
    if (getFile() || !file) return dbgAssertionFailed();
    // Taken before a stream is opened, so the header counts as progress too.
    m_filePositionAtStart = file->GetPosition();
    m_driveCx.setFile(file);
    m_strFileName = m_driveCx.GetFilePath();
}

void CompressFile::detachFile() {
    forceSynchronous(/*warn=*/false);
    m_driveCx.detachFile();
}

CRC32Confidence CompressFile::getCRC32Confidence(ULONG archiveVersion) {
    if (archiveVersion >= 17) return ReliableCRC32;
    return archiveVersion == 16 ? SomewhatReliableCRC32 : UnreliableCRC32;
}
