/*
 * Hands a script's events to the main thread one at a time. The script puts an item in the mailbox
 * and sleeps until the main thread asks for another; the main thread asks, waits, replays the item
 * into the play filter and holds it until it is taken. Both sides test the stop flag when they
 * wake.
 */
#include "Bedrock/Journal/Playback/JournalFilterStream.h"

#include "Bedrock/Journal/Playback/JournalFilterPlayBase.h"
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"

JournalFilterStream::~JournalFilterStream() {
    stop();
    // A script woken by `stop` still uses the members until it has left `postItem`.
    const std::lock_guard nobodyPosts(m_posting);
}

void JournalFilterStream::postItem(Owner<XItem> item) {
    const std::lock_guard posting(m_posting);
    leaveIfStopping();
    // Later items need no wait here, because the previous post returned when the receiver was
    // ready.
    if (starting()) {
        awaitReceiver();
        starting(false);
    }
    exchangeMail(std::move(item));
    signalItemPosted();
    awaitReceiver();
}

void JournalFilterStream::awaitReceiver() {
    m_readyEvent.Lock();
    leaveIfStopping();
}

void JournalFilterStream::leaveIfStopping() const {
    if (stopping()) throw AbortScriptPlayback();
}

Owner<XItem> JournalFilterStream::exchangeMail(Owner<XItem> item) {
    const std::lock_guard lock(m_mailboxLock);
    m_mailbox.swap(item);
    return item;
}

Owner<XItem> JournalFilterStream::receiveItem() {
    signalReadyForItem();
    workstationInput().awaitScript(m_postedEvent);
    Owner<XItem> item = exchangeMail({});
    if (item && !stopping()) {
        item->replay(m_target);
        return item;
    }
    stop(); // first: a script that goes on would wait for this thread, which waits for its end
    workstationInput().stopRoboticInput();
    return {};
}

XItem* JournalFilterStream::peekItem() {
    // While an event is received it may look at the next ones, which are held already then.
    if (m_held.empty() && !stopping())
        if (Owner<XItem> item = receiveItem()) m_held.push_front(std::move(item));
    return m_held.empty() ? nullptr : m_held.front().get();
}

Owner<XItem> JournalFilterStream::takeItem() {
    // `stopping` is tested again, as the replay itself may have stopped the stream.
    if (!peekItem() || stopping()) {
        m_target.streamEnded();
        return {};
    }
    Owner<XItem> item = std::move(m_held.front());
    m_held.pop_front();
    return item;
}
