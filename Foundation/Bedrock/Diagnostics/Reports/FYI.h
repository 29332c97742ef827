// Informational notes, written as comments into the journal. Code that writes an optional note first tests
// `g_FyiFilter` against the kinds of note that it belongs to.
#pragma once

#include "Bedrock/Core/Text/AString.h"

enum class JournalCommentOutput : std::int32_t { WhenVerbose = 1, Always = 2, ToAttribute = 4 };

namespace FYI {

enum : unsigned { Notes = 1, VerboseNotes = 2 };
extern unsigned g_FyiFilter;

bool isVerboseFyi();
void fyiComment(const AString& text, bool timeStamped = false, bool bare = false,
                JournalCommentOutput output = JournalCommentOutput::Always);

// Where comments go; nowhere while there is none. Returns what stood there before.
using CommentSink = void (*)(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output);
CommentSink setCommentSink(CommentSink sink);

} // namespace FYI
