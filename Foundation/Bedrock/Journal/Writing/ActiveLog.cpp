#include "Bedrock/Journal/Writing/ActiveLog.h"

#include "Bedrock/Diagnostics/Crashes/SystemHooks.h"
#include "Bedrock/Diagnostics/Measures/MemoryDeltas.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Writing/JournalComment.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Bedrock/Tasks/Timing/BlockTimerToJournal.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Values/Calendar.h"

#include <chrono>
#include <functional>
#include <thread>
#include <vector>

namespace {

constexpr int s_ringSize = 5000; // comments written in a row, and comments kept after them
constexpr int s_runawayCount = 100000;

// The lock outlives every log: a thread may wait for it while the log is replaced.
constinit std::recursive_mutex g_lock;
constinit bool g_isEntryOpen = false; // the thread that holds the lock is writing one
using Lock = std::unique_lock<std::recursive_mutex>;

// Whoever handles a crash does not wait for ever: the holder may be waiting for the very thread that crashed.
Lock lockLog() {
    if (!SystemHooks::inMiddleOfCrashProtection()) return Lock(g_lock);
    static constinit std::atomic<int> triesLeft = 200;
    Lock lock(g_lock, std::try_to_lock);
    while (!lock && triesLeft-- > 0) {
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        static_cast<void>(lock.try_lock());
    }
    return lock;
}

class Log {
public:
    explicit Log(Owner<CStdioFile> file) : m_hasFile(file), m_archive(std::move(file)) {}
    ~Log() { flushComments(); }

    JournalFileArchive& archive() { return m_archive; }
    // Reading the figures takes longer than writing a comment: once a millisecond is enough.
    bool notesMemory() {
        const DWORD now = GetTickCount();
        return m_hasFile && m_buffered == 0 && now != std::exchange(m_memoryReadAt, now);
    }

    // True on the comment that shows a run to be out of hand.
    bool write(const AString& text, bool bare, JournalCommentOutput output) {
        if (text.isEmpty()) return false;
        if (g_isEntryOpen) {
            m_waiting.push_back([=, this] { write(text, bare, output); });
            return false;
        }
        const int previous = m_consecutive++;
        const bool keepsAll = Logging::keepsAllComments();
        if (previous >= s_ringSize && !keepsAll) {
            buffer(u"' " + Logging::formatCommentText(text, bare));
        } else {
            flushBuffered();
            writeIfPossible([&] { Logging::writeCommentEntry(text, bare, output); });
        }
        return keepsAll && previous == s_runawayCount;
    }

    bool writeStamped(const AString& prefix, const AString& text, bool bare, JournalCommentOutput output) {
        bool isRunaway = false;
        if (includes(output, JournalCommentOutput::ToAttribute)) {
            isRunaway = write(text, true, JournalCommentOutput::ToAttribute);
            output = JournalCommentOutput(int(output) & ~int(JournalCommentOutput::ToAttribute));
        }
        AString line = prefix + u" " + Logging::getTimeStamp();
        if (!bare) line += u" " + BlockTimerToJournal::formatNestingLevel();
        if (!text.isEmpty()) line += u" " + text;
        return write(line, true, output) || isRunaway;
    }

    void writeSpyMessage(const AString& line) {
        if (g_isEntryOpen)
            m_waiting.push_back([=, this] { writeLine(line); });
        else
            writeLine(line);
    }

    // What has waited for the end of an entry follows it.
    void endEntry() {
        for (const auto& writeOne : std::exchange(m_waiting, {})) writeOne();
    }

    void flushComments() {
        // An entry that a crash has cut off is never ended by its writer.
        if (std::exchange(g_isEntryOpen, false)) writeLine({});
        endEntry();
        flushBuffered();
        m_consecutive = 0;
    }

private:
    void writeLine(const AString& line) {
        writeIfPossible([&] {
            m_archive.jdcPrintf("%s\n", line);
            m_archive.jdcFlush();
        });
    }

    void buffer(const AString& line) {
        if (m_ring.size() < s_ringSize)
            m_ring.push_back(line);
        else
            m_ring[std::size_t(m_buffered % s_ringSize)] = line;
        ++m_buffered;
    }

    void flushBuffered() {
        if (m_buffered > s_ringSize)
            writeLine(AString().format("' %d journal comments skipped for brevity", m_buffered - s_ringSize));
        const std::vector<AString> ring = std::exchange(m_ring, {});
        for (std::size_t i = 0, oldest = std::size_t(std::exchange(m_buffered, 0)); i < ring.size(); ++i)
            writeLine(ring[(oldest + i) % ring.size()]);
    }

    bool m_hasFile;
    DWORD m_memoryReadAt = 0;
    JournalFileArchive m_archive;
    int m_consecutive = 0;
    int m_buffered = 0; // since the ring was last written, also those that it has lost
    std::vector<AString> m_ring;
    std::vector<std::function<void()>> m_waiting; // for the end of an entry
};

constinit Log* g_log = nullptr;

JournalFileArchive& currentArchive() {
    static NeverDestroyed<JournalFileArchive> none(Owner<CStdioFile>{}); // outlives every writer
    return g_log ? g_log->archive() : *none;
}

bool notesMemory() {
    const Lock lock = lockLog();
    return g_log && g_log->notesMemory();
}

void warnOfRunaway() {
    dbgWarn(
        AString().format("Tons (%d) of consecutive journal comments.  Developers may disable this warning in "
                         "their local workspace if they are confident there are no infinite loops that could "
                         "fill up their or a regression farm machine's hard drive (and hang the machine).",
                         s_runawayCount));
}

// Notes and warnings come without the lock: whoever shows or measures may wait for a thread that comments.
template <class Write> void writeToLog(const Write& write) {
    if (notesMemory()) SysUtil::checkMemoryDeltas(false);
    bool isRunaway;
    {
        const Lock lock = lockLog();
        isRunaway = g_log && write(*g_log);
    }
    if (isRunaway) warnOfRunaway();
}

} // namespace

void ActiveLog::writeComment(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output) {
    if (timeStamped) return emitTimeStampComment(u"C", text, bare, output);
    if (!text.isEmpty()) writeToLog([&](Log& log) { return log.write(text, bare, output); });
}

void ActiveLog::emitTimeStampComment(const AString& prefix, const AString& text, bool bare,
                                     JournalCommentOutput output) {
    writeToLog([&](Log& log) { return log.writeStamped(prefix, text, bare, output); });
}

void ActiveLog::emitSpyMessage(const AString& text, bool timeStamped) {
    const Lock lock = lockLog();
    if (!g_log) return;
    const AString stamp = timeStamped ? Logging::getTimeStamp() + u" " : AString();
    g_log->writeSpyMessage(u"' " + stamp + Logging::formatCommentText(text, true));
}

void ActiveLog::flushComments() {
    const Lock lock = lockLog();
    if (g_log) g_log->flushComments();
}

void ActiveLog::replace(Owner<CStdioFile> file) {
    auto log = makeOwner<Log>(std::move(file));
    const Lock lock = lockLog();
    const Owner<Log> former(std::exchange(g_log, log.relinquish()));
}

void ActiveLog::close() {
    const Lock lock = lockLog();
    const Owner<Log> last(std::exchange(g_log, nullptr));
}

SafeArchiveScope::SafeArchiveScope()
    : m_lock(lockLog()), m_archive(currentArchive()), m_isInner(std::exchange(g_isEntryOpen, true)) {}

SafeArchiveScope::~SafeArchiveScope() {
    g_isEntryOpen = m_isInner;
    if (!g_log || m_isInner) return;
    try {
        g_log->endEntry();
    } catch (...) { // the application's usage data
    }
}

void Logging::writeCommentEntry(const AString& text, bool bare, JournalCommentOutput output) {
    const SafeArchiveScope archive;
    JournalEntryWrapper entry(archive(), InvolvementWaypoints::GenericComment, output);
    entry.addComment(InvolvementStringAttributes::GenericComment, text, bare,
                     !includes(output, JournalCommentOutput::ToAttribute));
}
