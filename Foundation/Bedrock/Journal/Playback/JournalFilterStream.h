// The stream between a script and the main thread: a mailbox for one item. The two threads take turns, so
// that an event has been played before the script goes on.
#pragma once

#include "Bedrock/Journal/Playback/JournalFilterStreamBase.h"
#include "Platform/Threads/Threads.h"

#include <deque>
#include <mutex>

class JournalFilterPlayBase;

class JournalFilterStream final : public JournalFilterStreamBase {
public:
    explicit JournalFilterStream(JournalFilterPlayBase& target) : m_target(target) {}
    ~JournalFilterStream() override; // stops the script, and waits until it has left its event

    Owner<XItem> takeItem() override;
    XItem* peekItem() override;
    void postItem(Owner<XItem> item) override;
    Owner<XItem> receiveItem() override;
    void signalItemPosted() override { m_postedEvent.SetEvent(); }
    void signalReadyForItem() override { m_readyEvent.SetEvent(); }

private:
    void awaitReceiver();
    void leaveIfStopping() const;
    Owner<XItem> exchangeMail(Owner<XItem> item);

    JournalFilterPlayBase& m_target;
    std::mutex m_posting; // held by a script while it is in an event
    std::mutex m_mailboxLock;
    Owner<XItem> m_mailbox;
    std::deque<Owner<XItem>> m_held; // received and not yet taken
    CEvent m_readyEvent;
    CEvent m_postedEvent;
};
