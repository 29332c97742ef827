// A journal script that is being played: what to play, the stream that brings its events, and the
// application's play filter.
#pragma once

#include "Bedrock/Journal/Playback/JournalFilterPlayBase.h"
#include "Bedrock/Journal/Playback/JournalFilterStreamBase.h"
#include "Bedrock/Journal/Playback/ScriptDef.h"

class ActiveScript {
public:
    ActiveScript(Owner<JournalFilterPlayBase> playFilter, const ScriptDef& script)
        : m_scriptDef(script), m_playFilter(std::move(playFilter)) {}
    ActiveScript(const ActiveScript&) = delete;
    ActiveScript& operator=(const ActiveScript&) = delete;
    ~ActiveScript();

    // Makes the stream and has the play filter run the script. False when nothing can play it.
    bool runJournalFile();

    const ScriptDef& scriptDef() const { return m_scriptDef; }
    // Null before the script runs.
    JournalFilterStreamBase* streamFilter() const { return m_streamFilter.get(); }
    void streamFilter(Owner<JournalFilterStreamBase> filter) { m_streamFilter = std::move(filter); }
    JournalFilterPlayBase* playFilter() const { return m_playFilter.get(); }
    void playFilter(Owner<JournalFilterPlayBase> filter); // the stream into the former one ends

private:
    void stopStream();

    ScriptDef m_scriptDef;
    Owner<JournalFilterStreamBase> m_streamFilter;
    Owner<JournalFilterPlayBase> m_playFilter;
};
