#include "Bedrock/Journal/Playback/ActiveScript.h"

#include "Bedrock/Journal/Playback/JournalFilterStream.h"
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"

// The play filter may wait for its script when it is destroyed.
ActiveScript::~ActiveScript() {
    if (m_streamFilter) m_streamFilter->stop();
}

bool ActiveScript::runJournalFile() {
    if (!m_playFilter) return false;
    streamFilter(makeOwner<JournalFilterStream>(*m_playFilter));
    try {
        m_playFilter->runScript(m_scriptDef);
    } catch (...) {
        m_streamFilter->stop(); // nobody brings its events
        throw;
    }
    return true;
}

void ActiveScript::streamFilter(Owner<JournalFilterStreamBase> filter) {
    if (m_streamFilter) {
        m_streamFilter->stop();
        workstationInput().stopRoboticInput(); // the engine calls the stream until it ends
    }
    m_streamFilter = std::move(filter);
}

void ActiveScript::playFilter(Owner<JournalFilterPlayBase> filter) {
    streamFilter({}); // it leads into the former play filter
    m_playFilter = std::move(filter);
}
