/*
 * Passes the session's journal commands on to the journal manager and clears away old journals at
 * the end. `startJournaling()` takes ownership of that manager and fixes the folder before
 * recording starts. When the managers exit, the broadcast handler purges first and closes the
 * journal last. Closing for the application and for a worker share one flag, so whichever comes
 * first is passed on and later ones are ignored.
 */
#include "Bedrock/Managers/Sessions/ManageJournals.h"

#include "Bedrock/Diagnostics/Measures/ThrashingMonitor.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileSystem.h"

#include <algorithm>
#include <vector>

namespace {

struct Journal {
    AString path;
    Int64 lastWritten; // 0 when the system does not tell
};

std::vector<Journal> journalsFromTheOldest(const AString& folder) {
    Arr<AString> paths, longerPaths;
    FileUtil::listFiles(folder, u"journal.????.txt", paths);
    FileUtil::listFiles(folder, u"journal.?????.txt", longerPaths);
    for (const AString& path : longerPaths) // from 10000 on; "journal.crash.txt" is one that the user keeps
        if (FileUtil::Split(path, /*asFolder=*/false, /*parseNumbers=*/true).number >= 0)
            paths.appendOne(path);
    std::vector<Journal> journals;
    for (const AString& path : paths) {
        CFileStatus status;
        // A journal whose time cannot be read gets 0 and so sorts before all dated ones.
        journals.push_back({path, FileUtil::fileExists(path, &status) ? status.m_mtime.GetTime() : 0});
    }
    // Journals with equal times stay in the order in which they were listed.
    std::stable_sort(journals.begin(), journals.end(),
                     [](const Journal& a, const Journal& b) { return a.lastWritten < b.lastWritten; });
    return journals;
}

// Shared by the name of a single log and by the wildcard, so that the purge finds what the workers
// have written. A change to the pattern must fit both.
AString logFileName(const AString& folder, const FileUtil::Split& journal, const AString& ending) {
    return FileUtil::unsplit(folder, journal.name + ending, u"log");
}

void tell(Fmt<int> format, int count) {
    if (count) FYI::fyiComment(AString().format(format, count));
}

} // namespace

// Defined here and not in the header, which only forward-declares the class that `m_journalMgr`
// owns.
ManageJournals::ManageJournals() = default;
ManageJournals::~ManageJournals() = default;

void ManageJournals::establishPrecursors() {
    BroadcastType::addReceiver<&ManageJournals::processBroadcastManagerStateChange>();
}

void ManageJournals::startJournaling(Owner<JournalMgrBase> journalMgr, bool automated,
                                     const AString& journalPath) {
    // A later manager is not kept, and its path and `automated` are ignored too.
    if (m_journalMgr) return;
    m_journalMgr = std::move(journalMgr);
    AString path = journalPath;
    if (automated) {
        // The path must be made absolute before the next line changes the current directory.
        // Afterwards a relative path would be resolved against the wrong folder.
        path = FileUtil::unrelativizePath(path, FileUtil::currentDirectory());
        FileUtil::currentDirectoryFromFile(path);
    }
    AutoName::onStartJournaling(automated);
    getJournalMgr()->startJournaling(path);
}

void ManageJournals::stopJournaling() {
    getJournalMgr()->stopJournaling();
    m_journalMgr.destroy();
}

bool ManageJournals::startedWithAutomation() const { return AutoName::forceJournalingPaths(); }
bool ManageJournals::isJournalRecording() const {
    return getJournalMgr()->fileRecording() && getJournalMgr()->isJournalRecording();
}
bool ManageJournals::isInRegressionOrPlayback() const { return getJournalMgr()->isInRegressionOrPlayback(); }
void ManageJournals::turnOnAPIRegression() { getJournalMgr()->turnOnAPIRegression(); }

void ManageJournals::launchJournal(const AString& path, bool first, bool second) {
    getJournalMgr()->launchJournal(path, first, second);
}
void ManageJournals::onApplicationOpen() { getJournalMgr()->onApplicationOpen(); }
void ManageJournals::onApplicationClose() {
    if (closeOnce()) getJournalMgr()->onApplicationClose();
}
void ManageJournals::onWorkerOpen() { getJournalMgr()->onWorkerOpen(); }
void ManageJournals::onWorkerClose() {
    if (closeOnce()) getJournalMgr()->onWorkerClose();
}
Err ManageJournals::onCommandPlayback(const AString& path) {
    getJournalMgr()->onCommandPlayback(path);
    return {};
}
Err ManageJournals::onCommandRecord() {
    getJournalMgr()->onCommandRecord();
    return {};
}
Err ManageJournals::onCommandStop() {
    getJournalMgr()->onCommandStop();
    return {};
}

AString ManageJournals::computeLogFileName(const AString& journalPath, int worker) {
    const FileUtil::Split journal(journalPath);
    return logFileName(journal.drive + journal.folder, journal, AString().format(".worker%d", worker));
}

AString ManageJournals::computeLogFileWildcard(const AString& journalPath) {
    // No folder, because `listFiles()` takes it as a separate argument.
    return logFileName({}, FileUtil::Split(journalPath), u".worker*");
}

void ManageJournals::purgeOldJournals() {
    // An automated session keeps its journal beside the one it plays, in a folder that is not the user's.
    const AString folder = AutoName::journalDirectory(true);
    if (folder.isEmpty() || startedWithAutomation() || isInRegressionOrPlayback()) return;
    const std::vector<Journal> journals = journalsFromTheOldest(folder);
    // At least 2 are kept, even if the option says 0 or 1. The same floor holds for the days
    // below.
    const int kept = std::max(getOptions()->getJournalShelfCapacity(), 2);
    const Int64 daysKept = std::max(getOptions()->getJournalShelfLife(), 2);
    // In seconds: a shelf life of 10 days puts the limit 864000 seconds before now.
    const Int64 oldestKept = _time64() - daysKept * 86400;

    int aged = 0, deletedJournals = 0, deletedLogs = 0;
    // A journal must be both surplus and old. With 12 journals and 10 kept, only the first two are
    // considered, and the loop ends at the first that is too young, since all after it are
    // younger. The cast to int matters when there are fewer journals than are kept: 1 - 2 gives -1
    // and no pass, where an unsigned difference would wrap to a huge number.
    for (int i = 0; i < int(journals.size()) - kept && journals[i].lastWritten <= oldestKept; ++i) {
        ++aged;
        const auto& [path, lastWritten] = journals[i];
        const bool isInUse = path.compareNoCase(AutoName::getMiniDumpJournalName()) == 0;
        // The deletion stands last, so it is tried only when nothing else speaks for keeping the
        // file. An unknown age of 0 passes the loop's limit and has to be stopped here. Journals
        // skipped here, or that the system refuses to delete, remain in `aged` and are reported as
        // not aged out. Their logs stay as well.
        if (!lastWritten || isInUse || dbgAssent() || !DeleteFileW(path)) continue;
        ++deletedJournals;
        Arr<AString> logs;
        FileUtil::listFiles(folder, computeLogFileWildcard(path), logs);
        for (const AString& log : logs) deletedLogs += DeleteFileW(log);
    }
    tell("%d journal(s) aged out.", deletedJournals);
    tell("%d worker log(s) aged out.", deletedLogs);
    tell("%d journal(s) not aged out.", aged - deletedJournals);
}

unsigned ManageJournals::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    if (broadcast.state() != ManagerState::ExitManagers) return 0;
    purgeOldJournals();
    SysUtil::killOrLaunchThrashingMonitor(true); // it writes to the journal
    // Does nothing if the application or a worker has already closed the journal.
    onApplicationClose();
    return 1;
}
