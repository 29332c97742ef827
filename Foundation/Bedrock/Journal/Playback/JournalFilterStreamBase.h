// What the script of a journal calls while it is played: the operations of `JournalFilter`. Each makes an
// item of its arguments, which is posted on the script's thread and replayed into a play filter on the main
// thread.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Journal/Playback/JournalFilter.h"

#include <atomic>

// One event with copies of its arguments.
class XItem {
public:
    virtual ~XItem() = default;
    virtual void replay(JournalFilter& target) = 0;
};

// Thrown from an event when the playback has been stopped. The script engine catches it and ends the script.
struct AbortScriptPlayback {};

class JournalFilterStreamBase : public JournalFilter {
public:
    // True until the script has posted its first item.
    bool starting() const { return m_starting; }
    void starting(bool starting) { m_starting = starting; }
    // True when the script has ended or is to end.
    bool stopping() const { return m_stopping; }
    void stopping(bool stopping) { m_stopping = stopping; }
    // Ends the playback and wakes all waiting threads. Thread-safe.
    void stop();

#define JOURNAL_EVENT(kind, parameters, arguments) void kind parameters override;
#include "Bedrock/Journal/Playback/JournalEvents.def"

    // For the main thread: the next item, or none when the script has ended.
    virtual Owner<XItem> takeItem() = 0;
    virtual XItem* peekItem() = 0; // stays in the stream
    // For the script's thread. Returns when the main thread asks for the item after this one.
    virtual void postItem(Owner<XItem> item) = 0;
    // The common step of `takeItem` and `peekItem`: waits for the next item and replays it.
    virtual Owner<XItem> receiveItem() = 0;
    // Any thread may signal. Posted without an item, the script has ended.
    virtual void signalItemPosted() = 0;
    virtual void signalReadyForItem() = 0;

private:
    std::atomic<bool> m_starting = true;
    std::atomic<bool> m_stopping = false;
};
