// The journal's current place for comments. Any thread may write them; each comes out whole, also while the
// log is replaced, and those that come while an entry is being written wait for its end. Before there is a
// log, and when none is left, comments are dropped. So is one that cannot be written: a full disk stops
// nobody.
#pragma once

#include "Bedrock/Journal/Writing/JournalArchive.h"

#include <mutex>

enum class JournalCommentOutput : std::int32_t;

namespace ActiveLog {

void writeComment(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output);
// "' <prefix> <time stamp> <text>"
void emitTimeStampComment(const AString& prefix, const AString& text, bool bare, JournalCommentOutput output);
// One line that is neither counted nor held back.
void emitSpyMessage(const AString& text, bool timeStamped);

// Of a long run of comments the first ones are written at once, and of the others only the last ones are
// kept. This writes them and begins a new run.
void flushComments();

// Comments go to this file from now on, without one to the debugger.
void replace(Owner<CStdioFile> file);
void close();

} // namespace ActiveLog

// Holds the current log for a writer of journal entries, from before its `JournalEntryWrapper` is made until
// after that has gone:
//
//     const SafeArchiveScope archive;
//     JournalEntryWrapper entry(archive(), InvolvementWaypoints::Command, /*spaceAfter=*/true, /*usage=*/true);
//
// An archive of the application's own, which frames the values of records, holds one and writes through it.
class SafeArchiveScope {
public:
    SafeArchiveScope();
    SafeArchiveScope(const SafeArchiveScope&) = delete;
    SafeArchiveScope& operator=(const SafeArchiveScope&) = delete;
    ~SafeArchiveScope();
    JournalFileArchive& operator()() const { return m_archive; }

private:
    std::unique_lock<std::recursive_mutex> m_lock;
    JournalFileArchive& m_archive;
    bool m_isInner;
};

namespace Logging {
// One comment as an entry of its own, however many came before it.
void writeCommentEntry(const AString& text, bool bare, JournalCommentOutput output);
} // namespace Logging
