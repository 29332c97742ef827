// The journal is written through two logs, each with a lock of its own. The main one serves everybody. The
// spare one leads to the same file, and serves a thread that reports a crash or ends the process when the
// main one is not to be had: its holder may be waiting for that very thread, or the crash may have hit inside
// it. Both write whole lines only, so neither tears what the other writes.
#include "Bedrock/Journal/Writing/ActiveLog.h"

#include "Bedrock/Diagnostics/Measures/MemoryDeltas.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Writing/CommentLog.h"
#include "Bedrock/Journal/Writing/JournalComment.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Faults/CrashLog.h"
#include "Platform/System/Modules.h"

#include <chrono>

// The lock outlives every log: a thread may wait for it while the log is replaced.
struct ActiveLog::Channel {
    std::timed_mutex lock;
    CommentLog* log = nullptr;
    std::atomic<bool> isStuck = false; // waiting has been in vain, and nobody has had the lock since
    std::atomic<int> reportersWaiting = 0;

    void acquire() {
        // The lock is not fair: busy writers would keep it among themselves.
        for (int waiting; (waiting = reportersWaiting) > 0;) reportersWaiting.wait(waiting);
        lock.lock();
        isStuck.store(false, std::memory_order_relaxed);
    }

    bool acquireInTime() {
        const std::chrono::seconds patience(isStuck ? 0 : 1);
        ++reportersWaiting;
        const bool isLocked = lock.try_lock_until(std::chrono::system_clock::now() + patience);
        --reportersWaiting;
        reportersWaiting.notify_all();
        isStuck = !isLocked;
        return isLocked;
    }
};

namespace {

using ActiveLog::Channel;

constinit Channel g_main;
constinit Channel g_spare; // whoever holds it does not wait for the main one
// Found without the linker's record of the thread's values: see Platform/CMakeLists.txt.
[[gnu::tls_model("initial-exec")]] constinit thread_local ActiveLog::ThreadState t_state;

bool isReportingCrash() { return t_state.crashReports > 0; }

CommentLog::Urgency urgency() {
    return isReportingCrash() ? CommentLog::Urgency::AtOnce : CommentLog::Urgency::Throttled;
}

Channel* acquireChannel() {
    if (!isReportingCrash() && !platform::isEndingProcess()) {
        g_main.acquire();
        return &g_main;
    }
    for (Channel* const channel : {&g_main, &g_spare})
        if (channel != t_state.interrupted && channel->acquireInTime()) return channel;
    return nullptr;
}

CommentLog* currentLog() { return t_state.channel ? t_state.channel->log : nullptr; }

// Holds nest, and share the channel of the outermost one.
void beginHold() {
    if (t_state.holds == 0) t_state.channel = acquireChannel();
    ++t_state.holds;
}

void endHold() {
    if (--t_state.holds > 0) return;
    if (Channel* const channel = std::exchange(t_state.channel, nullptr)) channel->lock.unlock();
}

// Holds a log for a call of its functions.
class LogAccess {
public:
    LogAccess() {
        beginHold();
        ++t_state.accesses;
    }
    ~LogAccess() {
        --t_state.accesses;
        endHold();
    }
    LogAccess(const LogAccess&) = delete;
    LogAccess& operator=(const LogAccess&) = delete;

    explicit operator bool() const { return currentLog(); }
    CommentLog& operator*() const { return *currentLog(); }
    CommentLog* operator->() const { return currentLog(); }
};

JournalFileArchive& holdArchive() {
    static NeverDestroyed<JournalFileArchive> none(Owner<CStdioFile>{}); // outlives every writer
    beginHold();
    return currentLog() ? currentLog()->archive() : *none;
}

bool notesMemory() {
    const LogAccess log;
    return log && log->notesMemory();
}

void warnOfRunaway() {
    dbgWarn(
        AString().format("Tons (%d) of consecutive journal comments.  Developers may disable this warning in "
                         "their local workspace if they are confident there are no infinite loops that could "
                         "fill up their or a regression farm machine's hard drive (and hang the machine).",
                         CommentLog::s_runawayCount));
}

// What led to a crash belongs before its notes.
void copyHeldBackToSpare() {
    if (t_state.channel != &g_spare) return;
    for (const AString& line : g_main.log->takeHeldBack()) g_spare.log->writeLine(line);
}

// Notes and warnings come without the lock: whoever shows or measures may wait for a thread that comments.
template <class Write> void writeToLog(const Write& write) {
    if (!isReportingCrash() && notesMemory()) SysUtil::checkMemoryDeltas(false);
    bool isRunaway = false;
    if (const LogAccess log; log) {
        copyHeldBackToSpare();
        isRunaway = write(*log);
    }
    if (isRunaway) warnOfRunaway();
}

void replaceLogs(Owner<CommentLog> main, Owner<CommentLog> spare) {
    const LogAccess former;
    if (t_state.channel != &g_main) { // somebody else is in the middle of writing
        if (former) copyHeldBackToSpare();
        return;
    }
    if (former) former->cutOffEntry();
    std::unique_lock lock(g_spare.lock);
    const Owner<CommentLog> formerMain(std::exchange(g_main.log, main.relinquish()));
    const Owner<CommentLog> formerSpare(std::exchange(g_spare.log, spare.relinquish()));
    lock.unlock();
}

} // namespace

void ActiveLog::writeComment(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output) {
    if (timeStamped) return emitTimeStampComment(u"C", text, bare, output);
    if (!text.isEmpty())
        writeToLog([&](CommentLog& log) { return log.write(text, bare, output, urgency()); });
}

void ActiveLog::emitTimeStampComment(const AString& prefix, const AString& text, bool bare,
                                     JournalCommentOutput output) {
    writeToLog([&](CommentLog& log) { return log.writeStamped(prefix, text, bare, output, urgency()); });
}

void ActiveLog::emitSpyMessage(const AString& text, bool timeStamped) {
    const LogAccess log;
    if (!log) return;
    const AString stamp = timeStamped ? Logging::getTimeStamp() + u" " : AString();
    log->writeLine(u"' " + stamp + Logging::formatCommentText(text, true));
}

void ActiveLog::flushComments() {
    if (const LogAccess log; log) log->flushComments();
}

void ActiveLog::replace(Owner<CStdioFile> file) {
    platform::setCrashLog(file ? file->m_hFile : nullptr, "' ");
    auto spare =
        makeOwner<CommentLog>(Owner<CStdioFile>(file ? file->openSecondStream().release() : nullptr));
    replaceLogs(makeOwner<CommentLog>(std::move(file)), std::move(spare));
}

void ActiveLog::close() {
    platform::setCrashLog(nullptr, "");
    replaceLogs({}, {});
}

ActiveLog::CrashReport::CrashReport() {
    CommentLog* const log = currentLog();
    m_hasInterrupted = log && (t_state.accesses > 0 || log->archive().jdc().isBusy());
    if (m_hasInterrupted) {
        m_before = t_state;
        t_state = {.interrupted = m_before.channel};
    }
    ++t_state.crashReports;
}

ActiveLog::CrashReport::~CrashReport() {
    --t_state.crashReports;
    if (m_hasInterrupted) t_state = m_before;
}

void ActiveLog::CrashReport::cutOffEntry() const {
    if (const LogAccess log; log) log->cutOffEntry();
}

void ActiveLog::CrashReport::finishJournal() const {
    beginHold(); // for good: the end of the process must not cut another thread's line
    cutOffEntry();
    flushComments();
}

SafeArchiveScope::SafeArchiveScope()
    : m_archive(holdArchive()), m_isInner(currentLog() && currentLog()->beginEntry()) {}

SafeArchiveScope::~SafeArchiveScope() {
    // The application's receiver of usage data may throw.
    ignoreFailure([&] {
        if (const LogAccess log; log) log->endEntry(m_isInner);
    });
    endHold();
}

void Logging::writeCommentEntry(const AString& text, bool bare, JournalCommentOutput output) {
    const SafeArchiveScope archive;
    JournalEntryWrapper entry(archive(), InvolvementWaypoints::GenericComment, output);
    entry.addComment(InvolvementStringAttributes::GenericComment, text, bare,
                     !includes(output, JournalCommentOutput::ToAttribute));
}
