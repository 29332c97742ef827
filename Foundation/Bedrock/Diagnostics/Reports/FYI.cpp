#include "Bedrock/Diagnostics/Reports/FYI.h"

#include <atomic>

namespace {
constinit std::atomic<FYI::CommentSink> g_sink = nullptr;
}

constinit unsigned FYI::g_FyiFilter = Notes;

bool FYI::isVerboseFyi() { return g_FyiFilter & VerboseNotes; }

void FYI::fyiComment(const AString& text, bool timeStamped, bool bare, JournalCommentOutput output) {
    if (const CommentSink sink = g_sink) sink(text, timeStamped, bare, output);
}

FYI::CommentSink FYI::setCommentSink(CommentSink sink) { return g_sink.exchange(sink); }
