/*
 * Moves reading or writing to a pool thread, while the caller copies bytes to or from memory. Two
 * buffers go round between them: m_produced counts those filled, m_consumed those emptied, and the
 * remainder by 2 picks the buffer. The counters change under m_mutex and decide which side may
 * touch a buffer. Failures in the worker are stored and thrown later in the caller's thread. A
 * file without a worker is used directly by the caller. endWorker must come before the file is
 * closed, detached or aborted.
 */
#include "Bedrock/Archive/Streams/ASyncFile.h"

#include "Bedrock/Archive/Streams/ReadFully.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Tasks/Pool/TaskRunHandle.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>
#include <cstring>

// Holds only a reference, so the worker must be ended before the file object goes away, as the
// destructor does through Abort.
class TaskASync : public Task {
public:
    explicit TaskASync(ASyncFile& file) : m_file(file) {}
    unsigned produceResults() override { return m_file.runWorker(); }

private:
    ASyncFile& m_file;
};

namespace {

struct TaskASyncProducer final : TaskASync {
    using TaskASync::TaskASync;
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"bTaskASyncProducer">(); }
};

struct TaskASyncConsumer final : TaskASync {
    using TaskASync::TaskASync;
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"bTaskASyncConsumer">(); }
};

// A file keeps its worker until it is closed, and a full pool makes its caller wait. So files leave half of
// the pool to others: a thread that opens many of them would wait for ever.
constexpr int MaxWorkers = 25;
// Files that hold a worker now: init adds one and endWorker takes it off.
constinit std::atomic<int> g_workers = 0;

[[noreturn]] void throwGeneric(const TCHAR* name) {
    AfxThrowFileException(CFileException::genericException, -1, name);
}

} // namespace

ASyncFile::ASyncFile(CFile* file, bool writing, const AString& name)
    : m_bWriting(writing), m_file(file), m_name(name) {
    if (!file) dbgAssertionFailed();
    init();
}

ASyncFile::ASyncFile(FileOpener* opener, bool writing) : m_bWriting(writing), m_opener(opener) { init(); }

ASyncFile::~ASyncFile() { ASyncFile::Abort(); }

void ASyncFile::init() {
    m_isOpeningOver = m_file != nullptr;
    std::shared_ptr<TaskASync> task;
    if (m_bWriting)
        task = std::make_shared<TaskASyncConsumer>(*this);
    else
        task = std::make_shared<TaskASyncProducer>(*this);
    if (g_workers < MaxWorkers)
        m_worker = TaskRunHandle<TaskASync>::makeFromShared(ManageThreadPool::singleton(), std::move(task));
    // Without a worker the file is opened here, in the caller's thread. A failure to open is only
    // recorded, and a later operation throws it.
    if (m_worker)
        ++g_workers;
    else
        openFile();
}

// The condition runs under m_mutex. What it waits for must be changed through announce, or the
// waiter may sleep on.
template <class Condition> void ASyncFile::await(Condition condition) const {
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, condition);
}

template <class Change> void ASyncFile::announce(Change change) {
    const std::lock_guard lock(m_mutex);
    change();
    m_changed.notify_all();
}

// Keeps the first failure. If one is given, it is the exception that is being handled.
void ASyncFile::recordFailure(OwnedException failure) {
    announce([&] {
        // A null failure counts as the first one too, and a later null does not replace a stored
        // exception. openFile relies on this when useFile has already recorded why opening failed.
        if (m_hasFailed.exchange(true) || !failure) return;
        m_failure = std::move(failure);
        m_failureAsThrown = std::current_exception();
    });
}

// Returns false, with the failure recorded, if the operation throws.
template <class Operation> bool ASyncFile::useFile(Operation operation) {
    try {
        // The lock is released before a handler runs, so recordFailure does not take m_mutex while
        // m_fileMutex is held.
        const std::lock_guard lock(m_fileMutex);
        operation();
        return true;
    } catch (CException* failure) {
        // MFC throws a pointer that its catcher must delete, so ownership is taken here.
        recordFailure(OwnedException(failure));
    } catch (...) {
        recordFailure(nullptr);
    }
    return false;
}

bool ASyncFile::openFile() {
    if (m_file) return true;
    useFile([this] {
        if (!m_opener || m_opener->open() != S_OK) return;
        CFile* const file = m_opener->getFile();
        if (!file) return dbgWarn("Why does FileOpener return a NULL CFile pointer?");
        m_name = file->GetFileName();
        m_file = file;
    });
    const bool isOpen = m_file != nullptr;
    // Recorded before the opening is announced as over, so that a thread waking up without a file
    // finds the failure.
    if (!isOpen) recordFailure(nullptr);
    announce([this] { m_isOpeningOver = true; });
    if (!isOpen)
        FYI::fyiComment("ASyncFile --- The worker thread has terminated because failed to open the file.");
    return isOpen;
}

unsigned ASyncFile::runWorker() {
    const bool ranToItsEnd = ignoreFailure([this] {
        const ThreadTagScope tag(formatText("%s(%s(", m_bWriting ? "Consumer" : "Producer", m_name));
        if (!openFile()) return;
        if (m_bWriting)
            consume();
        else
            produce();
        if (!FYI::isVerboseFyi()) return;
        FYI::fyiComment(formatText("ASyncFile %s --- The worker (%s) thread has terminated %s.", m_name,
                                   m_bWriting ? "consumer" : "producer",
                                   m_hasFailed ? "abnormally" : "normally"));
    });
    if (!ranToItsEnd) recordFailure(nullptr);
    // Needed however the worker ended: callers waiting in acquireBuffer or GetFileName would
    // otherwise never wake.
    announce([this] { m_isOpeningOver = m_hasWorkerEnded = true; });
    return 0;
}

void ASyncFile::produce() {
    for (bool mustStop = false;;) {
        // With 5 produced and 3 consumed both buffers are full and the worker waits. Once 4 are
        // consumed, it fills buffer 5 % 2 = 1.
        await([&] {
            mustStop = m_isStopRequested;
            return mustStop || m_produced - m_consumed < 2;
        });
        Buffer& buffer = m_buffers[m_produced % 2];
        if (mustStop || !useFile([&] { buffer.size = m_file->Read(buffer.bytes, BufferSize); })) return;
        // The end of the file is not counted as a buffer. The reader learns of it from
        // m_hasWorkerEnded.
        if (buffer.size == 0) return;
        announce([this] { ++m_produced; });
    }
}

void ASyncFile::consume() {
    for (bool hasWork = false;;) {
        // Work goes before a stop request: with 5 produced and 3 consumed, both buffers are still
        // written before the worker leaves, unless a write fails.
        await([&] {
            hasWork = m_produced > m_consumed;
            return hasWork || m_isStopRequested;
        });
        const Buffer& buffer = m_buffers[m_consumed % 2];
        if (!hasWork || !useFile([&] { m_file->Write(buffer.bytes, buffer.size); })) return;
        // Counted only after the write, so equal counters tell Flush that the released buffers
        // have reached the file.
        announce([this] { ++m_consumed; });
    }
}

// Throws a recorded failure, the first time only.
void ASyncFile::reportFailure() {
    std::unique_lock lock(m_mutex);
    if (!m_hasFailed || std::exchange(m_wasFailureReported, true)) return;
    // The catcher will own the rethrown exception, so m_failure gives it up. If no CException was
    // stored, a generic one is thrown below.
    if (m_failure.release()) std::rethrow_exception(m_failureAsThrown);
    // GetFileName takes m_mutex itself, so it must be free by then.
    lock.unlock();
    throwGeneric(GetFileName());
}

// Makes the next full buffer (reading) or the next free one (writing) current. Returns false if none will
// come.
bool ASyncFile::acquireBuffer() {
    // A reader still gets the buffers filled before a failure and hears of the failure after them.
    // A writer gets no buffer once writing has failed.
    await([this] {
        if (m_bWriting && !m_hasFailed && m_produced - m_consumed < 2) m_current = &m_buffers[m_produced % 2];
        if (!m_bWriting && m_produced > m_consumed) m_current = &m_buffers[m_consumed % 2];
        return m_current || m_hasWorkerEnded;
    });
    m_consumedOfCurrent = 0;
    if (!m_current)
        reportFailure();
    else if (m_bWriting)
        m_current->size = 0;
    return m_current != nullptr;
}

void ASyncFile::releaseBuffer() {
    // Raising the counter hands the buffer to the worker, so the caller must not touch it
    // afterwards. Without a current buffer nothing happens.
    if (std::exchange(m_current, nullptr)) announce([this] { ++(m_bWriting ? m_produced : m_consumed); });
}

UINT ASyncFile::Read(void* buffer, UINT count) {
    if (m_bWriting) {
        dbgWarn("Why is m_bWriting true in AsyncFile on reading?");
        throwGeneric(GetFileName());
    }
    BYTE* const target = static_cast<BYTE*>(buffer);
    UINT done = 0;
    if (!m_worker) {
        // After endWorker a reader gets 0 bytes, since the worker may have moved the file beyond
        // m_position.
        if (!m_isStopRequested && !m_hasFailed) useFile([&] { done = readFully(*m_file, target, count); });
        reportFailure();
    }
    // A partly read buffer stays current between calls. If 10 bytes are wanted and 4 are left,
    // those are copied, the buffer is released and 6 come from the next. At the end of the file
    // the count is short.
    while (m_worker && done < count && (m_current || acquireBuffer())) {
        const UINT size = std::min(count - done, m_current->size - m_consumedOfCurrent);
        std::memcpy(target + done, m_current->bytes + m_consumedOfCurrent, size);
        done += size;
        m_consumedOfCurrent += size;
        if (m_consumedOfCurrent == m_current->size) releaseBuffer();
    }
    m_position += done;
    return done;
}

void ASyncFile::Write(const void* data, UINT count) {
    if (!m_bWriting) {
        dbgWarn("Why is m_bWriting false in AsyncFile on writing?");
        throwGeneric(GetFileName());
    }
    if (!m_worker && count > 0) {
        if (!m_hasFailed) useFile([&] { openedFile().Write(data, count); });
        return reportFailure();
    }
    // Only full buffers are released here; the rest waits for Flush or endWorker. A failed write
    // may therefore surface in a later call.
    for (UINT done = 0; done < count && (m_current || acquireBuffer());) {
        const UINT size = std::min(count - done, BufferSize - m_current->size);
        std::memcpy(m_current->bytes + m_current->size, static_cast<const BYTE*>(data) + done, size);
        done += size;
        m_current->size += size;
        if (m_current->size == BufferSize) releaseBuffer();
    }
}

void ASyncFile::Flush() {
    if (!m_bWriting) return dbgWarn("Why do we want to Flush in the case of reading?");
    releaseBuffer();
    // A failure must end this wait too, because the worker then stops and the counters may never
    // become equal.
    await([this] { return m_isOpeningOver && (m_produced == m_consumed || m_hasFailed); });
    if (!m_hasFailed) useFile([this] { openedFile().Flush(); });
    if (m_hasFailed) endWorker();
    reportFailure();
}

void ASyncFile::endWorker() {
    // Must precede the stop request, so that consume still finds the last, partly filled buffer. A
    // reader's current buffer is simply dropped.
    if (m_bWriting) releaseBuffer();
    m_current = nullptr;
    announce([this] { m_isStopRequested = true; });
    // Close and then the destructor both come here, so the count relies on destroy leaving
    // m_worker empty.
    if (m_worker) --g_workers;
    m_worker.destroy();
}

void ASyncFile::suspendIO() {
    endWorker();
    reportFailure();
}

void ASyncFile::detachFile() {
    endWorker();
    // Given up before a failure is thrown, so that the destructor does not abort the detached file
    // even then.
    m_file = nullptr;
    reportFailure();
}

void ASyncFile::Close() {
    endWorker();
    // After a failure the file is aborted instead of closed, also when Close itself throws. The
    // failure is thrown last, when the file has been let go.
    if (m_file && !m_hasFailed && useFile([this] { m_file->Close(); })) m_file = nullptr;
    abortFile();
    reportFailure();
}

void ASyncFile::Abort() {
    ignoreFailure([this] { endWorker(); });
    abortFile();
    // Counts the failure as reported, so that no later call throws it.
    m_wasFailureReported = m_hasFailed;
}

void ASyncFile::abortFile() {
    if (CFile* const file = std::exchange(m_file, nullptr)) ignoreFailure([file] { file->Abort(); });
}

CFile& ASyncFile::openedFile() const {
    // Throws if opening ended without a file, or if the file has since been closed or detached.
    await([this] { return m_isOpeningOver; });
    if (!m_file) throwGeneric(m_name);
    return *m_file;
}

void ASyncFile::verifyFileIsOpened() const { openedFile(); }

CString ASyncFile::GetFileName() const {
    // openFile may replace m_name in the worker, so the name is read only after that.
    await([this] { return m_isOpeningOver; });
    return static_cast<const TCHAR*>(m_name);
}

CString ASyncFile::GetFilePath() const {
    const CFile& file = openedFile();
    const std::lock_guard lock(m_fileMutex);
    return file.GetFilePath();
}

CString ASyncFile::GetFileTitle() const {
    const CFile& file = openedFile();
    const std::lock_guard lock(m_fileMutex);
    return file.GetFileTitle();
}

void ASyncFile::SetFilePath(const TCHAR* path) {
    CFile& file = openedFile();
    const std::lock_guard lock(m_fileMutex);
    file.SetFilePath(path);
}

UInt64 ASyncFile::GetLength() const {
    if (m_bWriting) {
        dbgWarn("ASyncFile::GetLength isn't implemented for writing");
        return 0;
    }
    const CFile& file = openedFile();
    // Keeps the worker from reading in the middle of this query.
    const std::lock_guard lock(m_fileMutex);
    return file.GetLength();
}

UInt64 ASyncFile::GetPosition() const {
    if (m_bWriting) dbgWarn("ASyncFile::GetPosition isn't implemented on writing");
    // Counts the bytes that Read has handed out; the file itself may be further on because the
    // worker reads ahead.
    return m_position;
}

UInt64 ASyncFile::Seek(Int64, UINT) {
    dbgWarn("ASyncFile::Seek isn't implemented");
    return 0;
}

void ASyncFile::SetLength(UInt64) { dbgWarn("ASyncFile::SetLength isn't implemented"); }
void ASyncFile::LockRange(UInt64, UInt64) { dbgAssertionFailed(); }
void ASyncFile::UnlockRange(UInt64, UInt64) { dbgAssertionFailed(); }

BOOL ASyncFile::Open(const TCHAR*, UINT, CFileException*) {
    dbgAssertionFailed();
    return false;
}

CFile* ASyncFile::Duplicate() const {
    dbgAssertionFailed();
    return nullptr;
}
