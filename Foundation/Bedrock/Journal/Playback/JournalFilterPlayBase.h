// Plays the events of a journal in the user interface. The application derives its play filter from it: the
// operation of each kind keeps what it needs of the arguments, as a `JournalPlayable`, and `playbackOne`
// plays the oldest that was kept.
#pragma once

#include "Bedrock/Journal/Playback/JournalFilter.h"

class JournalPlayable; // the application's
class ScriptDef;

class JournalFilterPlayBase : public JournalFilter {
public:
    // Has the script run on another thread, by `ManageWorkstationInput::launchScriptEngine`. When it cannot
    // run, the filter throws or stops the stream: else the main thread waits for the first event.
    virtual void runScript(const ScriptDef& script) = 0;
    virtual void streamEnded() = 0; // also told each time that somebody asks for more

    virtual bool playbackOne() = 0; // whether there was one to play
    virtual JournalPlayable* getBufferedEvent() = 0;
    virtual JournalPlayable* peekBufferedEvent() = 0;
    virtual int currentLineNumber() = 0; // in the journal
};
