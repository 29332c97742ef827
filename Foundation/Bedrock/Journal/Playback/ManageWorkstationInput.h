// The input of the user while a journal is played: the main thread takes it from the journal instead, one
// event each time that it is idle.
//
//     workstationInput().setScriptForPlayback(makeOwner<PlayFilter>(), ScriptDef(path, true, false));
//     while (workstationInput().onAppIdle()) ...        // in the message loop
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

// Asked before each event. While it says so, nothing is played.
class SuspensionCallback {
public:
    virtual ~SuspensionCallback() = default;
    virtual bool suspend() { return true; }
};

// For the main thread, where nothing else is said.
class ManageWorkstationInput : public Published<ManageWorkstationInput, Manage> {
public:
    ManageWorkstationInput();
    ~ManageWorkstationInput() override;
    const char* getManagerName() const override { return "ManageWorkstationInput"; }
    static void establishPrecursors();

    // Both end the script that is played, also out of one of its events.
    void setScriptForPlayback(Owner<JournalFilterPlayBase> playFilter, const ScriptDef& script);
    void destroyScriptDef();

    // All are null without a script, the stream also before the script runs.
    ActiveScript* activeScript() const { return m_activeScript.get(); }
    const ScriptDef* scriptDef() const;
    JournalFilterStreamBase* streamFilter() const;
    JournalFilterPlayBase* playFilter() const;
    bool hasStreamToPlay() const { return bool(m_activeScript); }
    bool shouldDisplaySystemWarnings() const { return !m_activeScript; }
    // In the journal; 0 when none is played. Other threads hear of the line whose event is being played.
    int getCurrentlyPlayingLineNumber() const;

    // To be called when a message loop has nothing to do, the second one by modal loops. True when they have
    // more to do.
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
    // Has the script end at its next event, and does not wait for it.
    void releaseScript();
    // Waits until the event is signalled or the script engine has ended.
    void awaitScript(CEvent& event);

    // To be called when there is no more to play: fatal when a harness runs the application.
    void noRoboticInput();
    // Whether a harness runs the application, which is to do the same each time. Any thread may ask.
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
