// The journal's current place for comments. Any thread may write them; each comes out whole, also while the
// log is replaced, and those that come while an entry is being written wait for its end. Before there is a
// log, and when none is left, comments are dropped. So is what cannot be written: a full disk stops
// nobody, and a comment marks the gap later.
#pragma once

#include "Bedrock/Journal/Writing/JournalArchive.h"

enum class JournalCommentOutput : std::int32_t;

namespace ActiveLog {

void writeComment(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output);
// "' <prefix> <time stamp> <text>"
void emitTimeStampComment(const AString& prefix, const AString& text, bool bare, JournalCommentOutput output);
// One line that is neither counted nor held back.
void emitSpyMessage(const AString& text, bool timeStamped);

// Of a long run of comments the first ones are written at once, and of the others only the last ones are
// kept. This writes them and begins a new run; within an entry, at its end.
void flushComments();

// Comments go to this file from now on, without one to the debugger.
void replace(Owner<CStdioFile> file);
void close();

struct Channel;
// What a thread holds of the journal.
struct ThreadState {
    Channel* channel = nullptr;
    int holds = 0;
    int accesses = 0; // the holds that are not a SafeArchiveScope
    int crashReports = 0;
    Channel* interrupted = nullptr; // in whose code the thread crashed
};

// While it lives, the calling thread reports a crash: its comments are never throttled, and it waits for
// other writers for a moment only. Its lines are whole and tear nobody else's, even if it crashed while
// writing.
class CrashReport {
public:
    CrashReport();
    ~CrashReport();
    CrashReport(const CrashReport&) = delete;
    CrashReport& operator=(const CrashReport&) = delete;

    // Ends the entry that the thread was writing, and writes the comments that waited for its end.
    void cutOffEntry() const;
    // For the end of the process: writes what is held back, and keeps other writers out for good.
    void finishJournal() const;

private:
    bool m_hasInterrupted;
    ThreadState m_before;
};

} // namespace ActiveLog

// Holds the current log for a writer of journal entries, from before its `JournalEntryWrapper` is made until
// after that has gone:
//
//     #include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
//
//     const SafeArchiveScope archive;
//     JournalEntryWrapper entry(archive(), InvolvementWaypoints::Command, /*spaceAfter=*/true, /*usage=*/true);
//
// An archive of the application's own, which frames the values of records, holds one and writes through it.
// Other threads' comments wait for the end of the scope, so its thread must not wait for a worker meanwhile.
class SafeArchiveScope {
public:
    SafeArchiveScope();
    SafeArchiveScope(const SafeArchiveScope&) = delete;
    SafeArchiveScope& operator=(const SafeArchiveScope&) = delete;
    ~SafeArchiveScope();
    JournalFileArchive& operator()() const { return m_archive; }

private:
    JournalFileArchive& m_archive;
    bool m_isInner;
};

namespace Logging {
// One comment as an entry of its own, however many came before it.
void writeCommentEntry(const AString& text, bool bare, JournalCommentOutput output);
} // namespace Logging
