// The broadcasts about a journal: the steps of its playback, and its end, at which each receiver may mark the
// run as failed.
#pragma once

#include "Bedrock/Core/Life/BroadcastType.h"

// The steps that the library knows; the application sends others too.
enum class JournalPlaybackStatus : std::int32_t {
    BeforeEvent = 2,
    AfterEvent = 3,
    SummariesDue = 6,
    LastSummariesDue = 7
};

class BroadcastJournalStatus final : public Broadcast<BroadcastJournalStatus> {
public:
    static constexpr char s_name[] = "BroadcastJournalStatus";
    explicit BroadcastJournalStatus(JournalPlaybackStatus status, const AString& message = {})
        : m_status(status), m_message(message) {}
    JournalPlaybackStatus journalStatus() const { return m_status; }
    const AString& message() const { return m_message; }
    bool areSummariesDue() const {
        return m_status == JournalPlaybackStatus::SummariesDue ||
               m_status == JournalPlaybackStatus::LastSummariesDue;
    }

private:
    JournalPlaybackStatus m_status;
    AString m_message;
};

class BroadcastJournalExit final : public Broadcast<BroadcastJournalExit> {
public:
    static constexpr char s_name[] = "BroadcastJournalExit";
    void addFailureStatus(bool failed) { m_failed |= failed; }
    bool hasFailed() const { return m_failed; }

private:
    bool m_failed = false;
};
