// Plays the events of a journal in the user interface. The application derives its play filter from it: the
// operation of each kind keeps what it needs of the arguments, as a `JournalPlayable`, and `playbackOne`
// plays the oldest that was kept.
#pragma once

#include "Bedrock/Journal/Playback/JournalFilter.h"

class JournalPlayable; // the application's
class ScriptDef;

class JournalFilterPlayBase : public JournalFilter {
public:
    // Starts the script on another thread, through `ManageWorkstationInput::launchScriptEngine`. If it cannot
    // run, the filter must throw or stop the stream; otherwise the main thread keeps waiting for the first
    // event.
    virtual void runScript(const ScriptDef& script) = 0;
    virtual void streamEnded() = 0; // also called each time that more is requested after the end

    virtual bool playbackOne() = 0; // returns whether there was an event to play
    virtual JournalPlayable* getBufferedEvent() = 0;
    virtual JournalPlayable* peekBufferedEvent() = 0;
    virtual int currentLineNumber() = 0; // in the journal
};
