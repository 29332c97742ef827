// Keeps what the library notes in the journal while it lives.
#pragma once

#include "Bedrock/Diagnostics/Reports/FYI.h"

#include <mutex>
#include <vector>

class CommentRecorder {
public:
    CommentRecorder() {
        s_current = this;
        m_former = FYI::setCommentSink([](const AString& text, bool, bool, JournalCommentOutput) {
            const std::lock_guard lock(s_current->m_mutex);
            s_current->comments.push_back(text);
        });
    }
    ~CommentRecorder() { FYI::setCommentSink(m_former); }
    CommentRecorder(const CommentRecorder&) = delete;

    std::vector<AString> comments;

private:
    static inline CommentRecorder* s_current = nullptr;
    std::mutex m_mutex;
    FYI::CommentSink m_former;
};
