// The form of comments in the journal, the lines that begin with "'", and which of them are written.
#pragma once

#include "Bedrock/Diagnostics/Reports/FYI.h"

constexpr JournalCommentOutput operator|(JournalCommentOutput a, JournalCommentOutput b) {
    return JournalCommentOutput(int(a) | int(b));
}
constexpr bool includes(JournalCommentOutput output, JournalCommentOutput part) {
    return int(output) & int(part);
}

namespace Logging {

AString getTimeStamp(); // "05-Aug-2019 14:03:07.042; "

bool outputToJournal(JournalCommentOutput output);
bool keepsAllComments(); // however many come in a row

// The text as comment lines, without the mark of the first. Unless bare, it begins with
// how deep the block timers of this thread are nested: " 0:<".
AString formatCommentText(const AString& text, bool bare);

} // namespace Logging

// All comments are kept during its lifetime.
class KeepAllFyiCommentsScope {
public:
    KeepAllFyiCommentsScope();
    ~KeepAllFyiCommentsScope();
    KeepAllFyiCommentsScope(const KeepAllFyiCommentsScope&) = delete;
    KeepAllFyiCommentsScope& operator=(const KeepAllFyiCommentsScope&) = delete;

private:
    bool m_wasOn;
};
