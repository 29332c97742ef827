#include "Bedrock/Journal/Playback/ActiveScript.h"

#include "Bedrock/Journal/Playback/JournalFilterStream.h"

// The play filter may wait for its script when it is destroyed.
ActiveScript::~ActiveScript() { stopStream(); }

void ActiveScript::stopStream() {
    if (m_streamFilter) m_streamFilter->stop();
}

bool ActiveScript::runJournalFile() {
    if (!m_playFilter) return false;
    m_streamFilter = makeOwner<JournalFilterStream>(*m_playFilter);
    m_playFilter->runScript(m_scriptDef);
    return true;
}

void ActiveScript::playFilter(Owner<JournalFilterPlayBase> filter) {
    stopStream();
    m_playFilter = std::move(filter);
    m_streamFilter.destroy();
}
