/*
 * Drives the playback from the idle calls of the main thread. The first idle step starts the
 * script; each later one takes an item from its stream, which replays it into the play filter, and
 * then lets the filter play what it kept. Operations that bring events hold a shared pointer to
 * the script, because an event may replace or destroy it before they return.
 */
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Journal/Playback/ActiveScript.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Tasks/Pool/TaskRunHandle.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Timing/ProgressTracking.h"
#include "Platform/Threads/Messages.h"

ManageWorkstationInput::ManageWorkstationInput() = default;
ManageWorkstationInput::~ManageWorkstationInput() { stopRoboticInput(); }

void ManageWorkstationInput::establishPrecursors() {
    // Engines run on the pool and idle steps report to the progress tracking, so both are obtained
    // first.
    ManageThreadPool::singleton();
    ProgressTracking::singleton();
    BroadcastType::addReceiver<&ManageWorkstationInput::processBroadcastManagerStateChange>();
}

void ManageWorkstationInput::setScriptForPlayback(Owner<JournalFilterPlayBase> playFilter,
                                                  const ScriptDef& script) {
    // Must precede the replacement, because `releaseScript` finds the stream through
    // `m_activeScript`.
    stopRoboticInput();
    m_activeScript = std::make_shared<ActiveScript>(std::move(playFilter), script);
}

void ManageWorkstationInput::destroyScriptDef() {
    stopRoboticInput();
    m_activeScript.reset();
}

const ScriptDef* ManageWorkstationInput::scriptDef() const {
    return m_activeScript ? &m_activeScript->scriptDef() : nullptr;
}

JournalFilterStreamBase* ManageWorkstationInput::streamFilter() const {
    return m_activeScript ? m_activeScript->streamFilter() : nullptr;
}

JournalFilterPlayBase* ManageWorkstationInput::playFilter() const {
    return m_activeScript ? m_activeScript->playFilter() : nullptr;
}

int ManageWorkstationInput::getCurrentlyPlayingLineNumber() const {
    // `m_activeScript` is not synchronised, so other threads get only the atomic copy.
    if (!getMainThreadInfo().isInMainThread()) return m_lineNumber;
    return playFilter() ? playFilter()->currentLineNumber() : 0;
}

bool ManageWorkstationInput::onAppIdle() {
    // True while suspended, so that the loop keeps asking although nothing was played.
    if (isSuspended()) return true;
    // A script that has ended still counts until it is destroyed; `noRoboticInput` is reached only
    // without one.
    if (hasStreamToPlay()) return playStream();
    noRoboticInput();
    return false;
}

// Unlike `onAppIdle` this never starts a script: without a stream it returns false, unless
// playback is suspended.
bool ManageWorkstationInput::onModalIdle() { return isSuspended() || playbackOneIfAvailable(); }

bool ManageWorkstationInput::isSuspended() {
    ProgressTracking::singleton().onIdle();
    return m_suspensionCallback && m_suspensionCallback->suspend();
}

bool ManageWorkstationInput::playStream() {
    if (streamFilter()) return playbackOneIfAvailable();
    const std::shared_ptr<ActiveScript> script = m_activeScript;
    return script && script->runJournalFile();
}

std::shared_ptr<ActiveScript> ManageWorkstationInput::startedScript() const {
    return streamFilter() ? m_activeScript : nullptr;
}

// An event may have ended the script while the stream brought it.
JournalFilterPlayBase*
ManageWorkstationInput::playFilterOf(const std::shared_ptr<ActiveScript>& script) const {
    return script == m_activeScript ? playFilter() : nullptr;
}

bool ManageWorkstationInput::playbackOneIfAvailable() {
    const std::shared_ptr<ActiveScript> script = startedScript();
    if (!script) return false;
    const Owner<XItem> item = script->streamFilter()->takeItem();
    // Done even if the stream brought nothing, as the filter may still keep events. The result
    // depends on the item alone.
    if (JournalFilterPlayBase* const filter = playFilterOf(script)) playbackOne(*filter);
    return bool(item);
}

void ManageWorkstationInput::playbackOne(JournalFilterPlayBase& playFilter) {
    // Read before the event is played, so that other threads see its line meanwhile.
    const TemporaryValueSetter line(m_lineNumber, playFilter.currentLineNumber());
    BroadcastJournalStatus(JournalPlaybackStatus::BeforeEvent).broadcast();
    const bool hasPlayed = playFilter.playbackOne();
    BroadcastJournalStatus(JournalPlaybackStatus::AfterEvent).broadcast();
    if (hasPlayed && getManageUI().isUIPresent())
        PostMessageW(nullptr, 0, 0, 0); // the message loop wakes, and is idle again
}

JournalPlayable* ManageWorkstationInput::getBufferedEvent() {
    const std::shared_ptr<ActiveScript> script = startedScript();
    if (!script) return nullptr;
    const Owner<XItem> item = script->streamFilter()->takeItem(); // the filter may refer to its values
    if (!item) return nullptr;
    JournalFilterPlayBase* const filter = playFilterOf(script);
    return filter ? filter->getBufferedEvent() : nullptr;
}

JournalPlayable* ManageWorkstationInput::peekBufferedEvent() {
    const std::shared_ptr<ActiveScript> script = startedScript();
    if (!script) return nullptr;
    // The item stays in the stream, so a later take returns it without a second replay.
    script->streamFilter()->peekItem();
    JournalFilterPlayBase* const filter = playFilterOf(script);
    return filter ? filter->peekBufferedEvent() : nullptr;
}

Err ManageWorkstationInput::launchScriptEngine(std::shared_ptr<Task> engine) {
    stopRoboticInput();
    m_scriptEngine = TaskRunHandle<Task>::makeFromShared(ManageThreadPool::singleton(), std::move(engine));
    if (m_scriptEngine) return Err::Success;
    releaseScript(); // nobody brings its events
    return Err::Failure;
}

void ManageWorkstationInput::stopRoboticInput() {
    if (!m_scriptEngine) return;
    // A script asleep in `postItem` must be woken first, or the wait for its worker would not end.
    releaseScript();
    m_scriptEngine.destroy();
}

void ManageWorkstationInput::releaseScript() {
    if (JournalFilterStreamBase* const stream = streamFilter()) stream->stop();
}

void ManageWorkstationInput::awaitScript(CEvent& event) {
    // Watching the task as well covers an engine that ends without posting. Without an engine,
    // only the event can end the wait.
    if (m_scriptEngine)
        m_scriptEngine->task().awaitResultsOrEvent(event);
    else
        event.Lock();
}

void ManageWorkstationInput::noRoboticInput() {
    if (getMainThreadInfo().isNonInteractive())
        dbgCrash("journal failure: exhausted journal events while in test harness");
}

bool ManageWorkstationInput::robotic() {
    return getMainThreadInfo().isNonInteractive() && DebugModes::Robotic.isSet();
}

void ManageWorkstationInput::setSuspensionCallback(Owner<SuspensionCallback> callback) {
    m_suspensionCallback = std::move(callback);
}

unsigned ManageWorkstationInput::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    if (broadcast.state() != ManagerState::ExitManagers || !m_scriptEngine) return 0;
    releaseScript(); // the pool waits for its worker
    return 1;
}
