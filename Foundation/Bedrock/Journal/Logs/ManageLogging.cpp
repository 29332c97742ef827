/*
 * Creates the numbered files of a session and routes journal comments, summaries and dumps to
 * them. The journal is opened on request, while the dump and XML files are made by fileContext
 * when first asked for. Broadcasts drive the rest: one asks for the summaries, and two others
 * write the opening and closing tags of the XML file.
 */
#include "Bedrock/Journal/Logs/ManageLogging.h"

#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Files/FileSystem.h"

namespace {

DebugModes::DebugMode g_logXml("LogXml", DebugModeCategory::Tools, "record session results in XML file");

bool isXmlWanted() { return g_logXml.isSet() || DebugModes::BlockTimer_ForceXML.isSet(); }

// A new file of the next number: other sessions may take that number at the same time, one after the other.
Owner<CStdioFile> makeNumberedFile(const AString& folder, const TCHAR* name, const TCHAR* extension,
                                   UINT flags) {
    auto file = makeOwner<CStdioFile>();
    CFileException problem;
    for (int attempt = 0; attempt < 100; ++attempt) {
        const AString path = AutoName::newFile(folder, name, extension);
        // Another session may take the name between newFile and Open. Open then fails with
        // ERROR_FILE_EXISTS and the next turn asks for a new name.
        if (file->Open(path, flags | CFile::modeCreate | CFile::modeNew | CFile::modeWrite, &problem)) {
            platform::makePrivate(path);
            return file;
        }
        // A new number would not cure another error, so it is thrown at once. After 100 taken
        // names the last error is thrown.
        if (problem.m_lOsError != ERROR_FILE_EXISTS) break;
    }
    CFileException::ThrowOsError(problem.m_lOsError, problem.m_strFileName);
}

} // namespace

void ManageLogging::establishPrecursors() {
    BroadcastType::addReceiver<&ManageLogging::processBroadcastJournalStatus>();
    BroadcastType::addReceiver<&ManageLogging::processBroadcastDebugModesInitialized>();
    BroadcastType::addReceiver<&ManageLogging::processBroadcastManagerStateChange>();
}

void ManageLogging::changeActiveLog(Owner<CStdioFile> file) {
    getMainThreadInfo().assertMainOrDrawingThread(u"changeActiveLog");
    if (file) platform::makePrivate(file->GetFilePath());
    ActiveLog::replace(std::move(file));
}

AString ManageLogging::openNumberedJournal(const TCHAR* name) {
    Owner<CStdioFile> file = makeNumberedFile(AutoName::journalDirectory(/*home=*/true), name, u"txt", 0);
    // The path is read first because the next call takes the file away.
    const AString path = file->GetFilePath();
    changeActiveLog(std::move(file));
    // Reached only once the file is open, so a failure leaves the former path in place.
    logging().recordingJournalFilename(path);
    return path;
}

void ManageLogging::flushComments() { ActiveLog::flushComments(); }

void ManageLogging::emitTimeStamp(const AString& text) {
    ActiveLog::emitTimeStampComment(text, AString(), false, JournalCommentOutput::Always);
}

void ManageLogging::flushSummary() {
    getLogSummary().flushSummary();
    flushMiniSummary();
}

void ManageLogging::flushMiniSummary() {
    // The counts are read but not reset, so this line shows running totals, unlike the items above
    // it, and is written even if nothing changed.
    FYI::fyiWithThread(
        AString().format("BC: %ld,%ld,%ld", m_dbgWarns.load(), m_blocksEvents.load(), m_unhandled.load()));
}

AString ManageLogging::recordingJournalFilename() const {
    const CSingleLock lock(&m_recordingJournal.lock, true);
    return m_recordingJournal.value;
}

void ManageLogging::recordingJournalFilename(const AString& path) {
    if (path.isEmpty()) return;
    {
        const CSingleLock lock(&m_recordingJournal.lock, true);
        m_recordingJournal.value = path;
    }
    // Dump files are named after the journal, so this must follow the storing of the new path. The
    // lock is already released here.
    ManageDumpFiles::prepareForCrash();
}

ADumpContext& ManageLogging::fileContext(Owner<ADumpContext>& context, const TCHAR* name,
                                         const TCHAR* extension) {
    // Held while the file is made, so two threads asking at once get one file. If making it
    // throws, context stays empty and the next call tries again.
    const std::lock_guard lock(m_lock);
    if (!context) {
        constexpr UINT flags = CFile::shareDenyWrite | CFile::typeText;
        context = new ADumpContext(
            makeNumberedFile(AutoName::dumpDirectory(), name, extension, flags).relinquish());
    }
    return *context;
}

void ManageLogging::flushFilesAfterCrash() {
    // A thread stopped by the crash may hold m_lock for good, and waiting would hang the crash
    // handling. Without the lock nothing is flushed.
    const std::unique_lock lock(m_lock, std::try_to_lock);
    if (!lock) return;
    // A busy context is skipped, since its writer may have been interrupted halfway.
    for (ADumpContext* const context : {m_dumpTxt.get(), m_xmlOut.get()})
        if (context && !context->isBusy()) context->Flush();
}

unsigned ManageLogging::processBroadcastJournalStatus(BroadcastJournalStatus& broadcast) {
    if (!broadcast.areSummariesDue()) return 0;
    flushSummary();
    return 1;
}

unsigned ManageLogging::processBroadcastDebugModesInitialized(BroadcastDebugModesInitialized&) {
    // Waits for this broadcast because isXmlWanted reads the debug modes. The call to xmlOut also
    // makes the file.
    if (isXmlWanted()) xmlOut().printf("<doc>\n");
    return 0;
}

unsigned ManageLogging::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    // Earlier states are ignored, so that dumps written while the managers exit still come before
    // the closing tag.
    if (broadcast.state() != ManagerState::AfterExitManagers) return 0;
    if (isXmlWanted()) xmlOut().printf("</doc>\n");
    return 1;
}
