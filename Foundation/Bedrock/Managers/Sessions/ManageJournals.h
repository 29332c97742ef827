// The journal of this session: the application hands its journal manager over, and gives its journal commands
// through here. When the managers end, old journals are deleted and this one is closed.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/Err.h"

class BroadcastManagerStateChange;
class JournalMgrBase;

class ManageJournals : public Published<ManageJournals, Manage> {
public:
    ManageJournals();
    ~ManageJournals() override;
    const char* getManagerName() const override { return "ManageJournals"; }
    static void establishPrecursors();

    // An automated session keeps to the folder of its journal, which becomes the current one. Only the first
    // journal manager is taken.
    void startJournaling(Owner<JournalMgrBase> journalMgr, bool automated, const AString& journalPath);
    void stopJournaling();
    bool startedWithAutomation() const;
    bool isJournalRecording() const;
    bool isInRegressionOrPlayback() const;
    void turnOnAPIRegression();

    void launchJournal(const AString& path, bool first, bool second);
    void onApplicationOpen();
    void onApplicationClose(); // the first close of any kind counts
    void onWorkerOpen();
    void onWorkerClose();
    Err onCommandPlayback(const AString& path);
    Err onCommandRecord();
    Err onCommandStop();

    // The log of a worker of the session that wrote the journal, and the pattern of all such logs.
    static AString computeLogFileName(const AString& journalPath, int worker);
    static AString computeLogFileWildcard(const AString& journalPath); // without a folder

    // Deletes journals, with their workers' logs, that are older than the user wants them kept, but never the
    // newest few nor those in use. Does nothing in a session that plays a journal.
    void purgeOldJournals();

    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

private:
    bool closeOnce() { return !std::exchange(m_isClosed, true); }

    Owner<JournalMgrBase> m_journalMgr;
    bool m_isClosed = false;
};

inline ManageJournals& manageJournals() { return ManageJournals::singleton(); }
