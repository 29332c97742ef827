// User input during the playback of a journal: the main thread takes it from the journal instead, one event
// each time that it is idle.
//
//     const ScriptDef script(path, /*isFileName=*/true, /*isDebuggable=*/false);
//     workstationInput().setScriptForPlayback(makeOwner<PlayFilter>(), script);
//     while (workstationInput().onAppIdle()) pumpMessages();
//
// The play filter's `runScript` launches the engine that runs the script on a worker.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Values/Err.h"

#include <atomic>
#include <memory>

class ActiveScript;
class BroadcastManagerStateChange;
class CEvent;
class JournalFilterPlayBase;
class JournalFilterStreamBase;
class JournalPlayable;
class ScriptDef;
class Task;
template <class T> class TaskRunHandle;

// Called before each event. Nothing is played while `suspend` returns true.
class SuspensionCallback {
public:
    virtual ~SuspensionCallback() = default;
    virtual bool suspend() { return true; }
};

// Main thread only, unless a function says otherwise.
class ManageWorkstationInput : public Published<ManageWorkstationInput, Manage> {
public:
    ManageWorkstationInput();
    ~ManageWorkstationInput() override;
    const char* getManagerName() const override { return "ManageWorkstationInput"; }
    static void establishPrecursors();

    // Both end the script that is being played. They may be called from one of its events.
    void setScriptForPlayback(Owner<JournalFilterPlayBase> playFilter, const ScriptDef& script);
    void destroyScriptDef();

    // All are null without a script, the stream also before the script runs.
    ActiveScript* activeScript() const { return m_activeScript.get(); }
    const ScriptDef* scriptDef() const;
    JournalFilterStreamBase* streamFilter() const;
    JournalFilterPlayBase* playFilter() const;
    bool hasStreamToPlay() const { return bool(m_activeScript); }
    bool shouldDisplaySystemWarnings() const { return !m_activeScript; }
    // Returns the line in the journal, or 0 if none is played. On other threads it is the line of the event
    // that is being played.
    int getCurrentlyPlayingLineNumber() const;

    // Call these when a message loop is idle, the second from modal loops. They return true if there is more
    // to do.
    bool onAppIdle();
    bool onModalIdle();

    // Starts the script, or plays its next event.
    bool playStream();
    bool playbackOneIfAvailable();
    // What the play filter keeps of the next event, for code that plays it itself.
    JournalPlayable* getBufferedEvent();
    JournalPlayable* peekBufferedEvent();

    // Runs the script on a worker. An engine that still runs ends first, and the stream that it calls too.
    Err launchScriptEngine(std::shared_ptr<Task> engine);
    // Ends the playback, and returns when the script engine has ended.
    void stopRoboticInput();
    // Makes the script end at its next event, without waiting for it.
    void releaseScript();
    // Waits until the event is signalled or the script engine has ended.
    void awaitScript(CEvent& event);

    // To be called when there is no more to play: fatal when a harness runs the application.
    void noRoboticInput();
    // Whether a test harness runs the application, which must then behave reproducibly. Thread-safe.
    static bool robotic();

    void setSuspensionCallback(Owner<SuspensionCallback> callback);

    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

private:
    bool isSuspended();
    std::shared_ptr<ActiveScript> startedScript() const;
    JournalFilterPlayBase* playFilterOf(const std::shared_ptr<ActiveScript>& script) const;
    void playbackOne(JournalFilterPlayBase& playFilter);

    std::shared_ptr<ActiveScript> m_activeScript; // shared with the operation that plays an event of it
    Owner<TaskRunHandle<Task>> m_scriptEngine;
    Owner<SuspensionCallback> m_suspensionCallback;
    std::atomic<int> m_lineNumber = 0; // of the event that is being played
};

inline ManageWorkstationInput& workstationInput() { return ManageWorkstationInput::singleton(); }
