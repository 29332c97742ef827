// A journal script that is being played: what to play, the stream that brings its events, and the
// application's play filter. An event may not exchange the filters that play it.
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

    // Makes the play filter run the script from its start, with a new stream. Returns false if nothing can
    // play it.
    bool runJournalFile();

    const ScriptDef& scriptDef() const { return m_scriptDef; }
    // Null before the script runs.
    JournalFilterStreamBase* streamFilter() const { return m_streamFilter.get(); }
    JournalFilterPlayBase* playFilter() const { return m_playFilter.get(); }
    // Both end the script that runs; a new play filter plays it from its start.
    void streamFilter(Owner<JournalFilterStreamBase> filter);
    void playFilter(Owner<JournalFilterPlayBase> filter);

private:
    ScriptDef m_scriptDef;
    Owner<JournalFilterStreamBase> m_streamFilter;
    Owner<JournalFilterPlayBase> m_playFilter;
};
