// Informational notes, written as comments into the journal, and what else diagnostics ask the journal for.
// Code that writes an optional note first tests `g_FyiFilter` against the kinds of note that it belongs to.
#pragma once

#include "Bedrock/Core/Text/AString.h"

#include <atomic>

enum class JournalCommentOutput : std::int32_t { WhenVerbose = 1, Always = 2, ToAttribute = 4 };

class JournalFile; // the application's

namespace FYI {

// Follows the debug modes "VerboseJournal" and "JournalFilterComments" once they are read.
enum : unsigned { Notes = 1, VerboseNotes = 2, Filtered = 12 };
extern std::atomic<unsigned> g_FyiFilter;

bool isVerboseFyi();

// Comments are dropped while the debug mode "JournalFilterComments" is set.
void fyiComment(const AString& text, bool timeStamped = false, bool bare = false,
                JournalCommentOutput output = JournalCommentOutput::Always);
// Begins with the thread's id on any thread but the main thread.
void fyiWithThread(const AString& text);
void fyiFunctionTransition(const TCHAR* name, bool entering);

AString formMethodString(const char* name, const void* object);
AString formMethodString(const TCHAR* name, const void* object);

// Writes one line to the journal, regardless of debug modes.
void emitSpyMessage(const AString& text, bool timeStamped);

// Of the journal that is played or recorded; null and false when there is none.
JournalFile* filePlaying();
JournalFile* fileRecording();
bool filePlayingIsOlderThan(const char* version);
bool isInRegressionOrPlayback();

// Whether a failure ends the process because the run is unattended.
bool shouldCrashHard();

// Sets the receiver of comments and returns the previous one. Without a sink comments are dropped.
using CommentSink = void (*)(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output);
CommentSink setCommentSink(CommentSink sink);

} // namespace FYI
