/*
 * Passes notes to the comment sink, which is held in an atomic pointer, and answers questions
 * about the journal by asking the journal manager. fyiComment obeys the debug mode
 * JournalFilterComments, while function transitions obey `g_FyiFilter` and go to the sink
 * directly. Spy messages bypass the sink and go to the active log.
 */
#include "Bedrock/Diagnostics/Reports/FYI.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Threads/Threads.h"

namespace {

constinit std::atomic<FYI::CommentSink> g_sink = nullptr;

void write(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output) {
    // Reads the pointer once, so that a sink removed between test and call cannot leave a null to
    // be called.
    if (const FYI::CommentSink sink = g_sink) sink(text, timeStamped, bare, output);
}

} // namespace

constinit std::atomic<unsigned> FYI::g_FyiFilter = Notes;

bool FYI::isVerboseFyi() { return DebugModes::VerboseJournal.isSet(); }

void FYI::fyiComment(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output) {
    if (!DebugModes::JournalFilterComments.isSet()) write(text, timeStamped, bare, output);
}

void FYI::fyiWithThread(const AString& text) {
    // Thread 0x1a2c writes "[00001a2c]text".
    fyiComment(getMainThreadInfo().isInMainThread()
                   ? text
                   : AString().format("[%08x]%s", GetCurrentThreadId(), text));
}

void FYI::fyiFunctionTransition(const TCHAR* name, bool entering) {
    // 15 covers Notes, VerboseNotes and Filtered (1 + 2 + 12), so one of them is enough.
    if (name && g_FyiFilter & 15)
        write(AString().format("%s%s", entering ? "->" : "<-", name), true, false,
              JournalCommentOutput::Always);
}

AString FYI::formMethodString(const char* name, const void* object) {
    return AString().format("%hs (this=%p)", name, object);
}

AString FYI::formMethodString(const TCHAR* name, const void* object) {
    return AString().format("%s (this=%p)", name, object);
}

void FYI::emitSpyMessage(const AString& text, bool timeStamped) {
    ActiveLog::emitSpyMessage(text, timeStamped);
}

JournalFile* FYI::filePlaying() { return getJournalMgr()->filePlaying(); }
JournalFile* FYI::fileRecording() { return getJournalMgr()->fileRecording(); }
bool FYI::filePlayingIsOlderThan(const char* version) {
    return getJournalMgr()->filePlayingIsOlderThan(version);
}
bool FYI::isInRegressionOrPlayback() { return getJournalMgr()->isInRegressionOrPlayback(); }

bool FYI::shouldCrashHard() {
    // This mode wins over both conditions below, DisableCrashProtection included.
    if (DebugModes::DoNotCrashHardIfNonInteractive.isSet()) return false;
    return getMainThreadInfo().isNonInteractive() || DebugModes::DisableCrashProtection.isSet();
}

FYI::CommentSink FYI::setCommentSink(CommentSink sink) { return g_sink.exchange(sink); }
