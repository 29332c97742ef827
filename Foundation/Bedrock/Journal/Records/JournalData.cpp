#include "Bedrock/Journal/Records/JournalData.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageDiagnostics.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"

bool JournalData::lookAhead(unsigned flags) {
    const bool both = (flags & 3) == 0;
    return getJournalMgr()->lookAhead(this, both || flags & 1, both || flags & 2, flags & 4);
}

const char* JournalData::getExternalName() const { return getJournalDataClass().getExternalName(); }
const char* JournalData::getPhaseInVersion() const { return getJournalDataClass().getPhaseInVersion(); }
JournalData* JournalData::journalDataFromFile() const { return getJournalDataClass().dataFromFile(); }
bool JournalData::peekAhead(bool flag) const { return peekAhead(getExternalName(), flag); }

void JournalData::matchFailure(const AString& text) const {
    FYI::fyiComment("Match data from file follows");
    getJournalMgr()->dropHint(journalDataFromFile());
    reportError(
        AString().format("JournalData \"%s\" not matched by data from file\n%s", getExternalName(), text),
        JournalErrorSeverity::Summary);
}

void JournalData::dropHint() { getJournalMgr()->dropHint(this); }
void JournalData::dropDirective() { getJournalMgr()->dropDirective(this); }

JournalFile* JournalData::filePlaying() { return getJournalMgr()->filePlaying(); }
JournalFile* JournalData::fileRecording() { return getJournalMgr()->fileRecording(); }
bool JournalData::isInRegressionOrPlayback() { return getJournalMgr()->isInRegressionOrPlayback(); }
AString JournalData::getCurrentlyPlayingFolder() { return getJournalMgr()->getCurrentlyPlayingFolder(); }

bool JournalData::filePlayingIsOlderThan(const char* version) {
    return filePlaying() && getJournalMgr()->filePlayingIsOlderThan(version);
}

bool JournalData::peekAhead(const char* name, bool flag) {
    return filePlaying() && getJournalMgr()->peekAhead(name, flag);
}

AString JournalData::relativizePath(const AString& path) { return getJournalMgr()->journalizePath(path); }
AString JournalData::unrelativizePath(const AString& path) {
    return getJournalMgr()->unjournalizePath(path, true);
}

bool JournalData::allowInteraction() {
    if (getMainThreadInfo().isNonInteractive() && !getJournalMgr()->isMute())
        dbgCrash("journal failure: attempt to run interactively while in test harness");
    return !filePlaying();
}

void JournalData::fyiComment(const AString& text, bool timeStamped, bool bare) {
    FYI::fyiComment(text, timeStamped, bare);
}

void JournalData::apiComment(APICommentType type, const AString& text, bool timeStamped, bool bare) {
    if (type == APICommentType::Information && !DebugModes::JournalAPIInfos.isSet()) return;
    const char* const tag = type == APICommentType::Error     ? "API_ERROR"
                            : type == APICommentType::Success ? "API_SUCCESS"
                                                              : "API_INFO";
    FYI::fyiComment(AString().format("%s { %s }", tag, text), timeStamped, bare);
}

void JournalData::reportError(const AString& text, JournalErrorSeverity severity) {
    FYI::reportError(text, severity);
}

void JournalData::flushComments() { logging().flushComments(); }
