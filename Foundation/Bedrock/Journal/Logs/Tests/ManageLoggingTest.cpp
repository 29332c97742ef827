/*
 * Tests the log files and dump contexts against real files in the temporary folder, with recorders
 * for comments and warnings. Each test that makes numbered files names the journal folder first,
 * because the contexts choose their path on first use and then keep it.
 */
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::ElementsAre;

TEST(DumpContexts, AreChosenByTheirOutputs) {
    AutoName::setJournalHomeDirectory(GetTempPathW());
    // With 0041 taken, the new file must get 0042, not the first free number.
    writeContent(inTestFolder(u"dump.0041.txt"), "of another session");
    const CommentRecorder notes;
    const ReportRecorder reports;
    dbgOut(ADumpContext::None) << "nowhere";
    dbgOut(ADumpContext::Standard) << "one ";
    // A joined code writes to each of its outputs: "two" must follow "one " in the same file and
    // also appear as a comment.
    dbgOut(ADumpContext::Standard | ADumpContext::Journal) << "two";
    // 32 is the first code beyond the table. It gives the one warning expected below, while None
    // gives none.
    dbgOut(32) << "nowhere";
    stdOut(true).Flush();
    EXPECT_EQ(&dbgOut(5), &dbgOut(5));
    EXPECT_EQ(contentOf(inTestFolder(u"dump.0042.txt")), "one two");
    EXPECT_THAT(notes.comments, ElementsAre(AString("two")));
    EXPECT_THAT(reports.warnings, ElementsAre(AString("invalid outputCode, default to none")));
}

TEST(ManageLogging, KeepsWhatItWritesToTheUser) {
    AutoName::setJournalHomeDirectory(GetTempPathW());
    const CString journal = inTestFolder(u"journal.txt");
    ManageLogging::changeActiveLog(makeOwner<CStdioFile>(journal, CFile::modeCreate | CFile::modeWrite));
    dbgOut(ADumpContext::Standard) << "walls";
    EXPECT_TRUE(isPrivate(journal));
    // The number 0001 holds only if ManageLogging has not made its dump file earlier in this
    // process.
    EXPECT_TRUE(isPrivate(inTestFolder(u"dump.0001.txt")));
}

TEST(ManageLogging, GivesEachSessionAJournalThoughTheyStartTogether) {
    AutoName::setJournalHomeDirectory(GetTempPathW());
    constexpr int count = 8;
    pid_t sessions[count];
    for (pid_t& session : sessions) {
        session = fork();
        // The child exits with 0 if it got a path. _exit skips the exit handlers and static
        // destructors copied from the parent.
        if (session == 0) _exit(ManageLogging::openNumberedJournal(u"session").isEmpty());
    }
    for (const pid_t session : sessions) {
        // Starting at -1 keeps a failed waitpid from passing as success.
        int status = -1;
        waitpid(session, &status, 0);
        EXPECT_EQ(status, 0);
    }
    // Counted after all children have ended; eight files mean that no two sessions shared one.
    EXPECT_EQ(AutoName::numSinglyNumberedFiles(GetTempPathW(), u"session", u"txt", nullptr, nullptr), count);
}

TEST(ManageLogging, FramesTheXmlFileOfTheSession) {
    AutoName::setJournalHomeDirectory(GetTempPathW());
    // The mode must be set before the broadcast, which is when the opening tag is written or left
    // out.
    DebugModes::DebugModeManager::getInstance().setMode(u"LogXml", true);
    BroadcastDebugModesInitialized().broadcast();
    dbgOut(ADumpContext::LogFile) << "<walls/>\n";
    // This state must add nothing; the closing tag belongs to the next one.
    BroadcastManagerStateChange(ManagerState::ExitManagers).broadcast();
    BroadcastManagerStateChange(ManagerState::AfterExitManagers).broadcast();
    logging().xmlOut().Flush();
    // The file is opened as text, so each \n arrives as \r\n.
    EXPECT_EQ(contentOf(inTestFolder(u"time.0001.xml")), "<doc>\r\n<walls/>\r\n</doc>\r\n");
}

TEST(ManageLogging, SumsUpWhenTheJournalAsksForIt) {
    // Clears item counts left from before, so that Peeks reads 1.
    getLogSummary().flushSummary();
    const CommentRecorder notes;
    ++logging()._countDbgWarns();
    ++_countPeeks();
    // Only a status that says summaries are due may write something.
    BroadcastJournalStatus(JournalPlaybackStatus::AfterEvent).broadcast();
    EXPECT_TRUE(notes.comments.empty());
    BroadcastJournalStatus status(JournalPlaybackStatus::SummariesDue);
    EXPECT_TRUE(sendBroadcast(status));
    EXPECT_THAT(notes.comments, ElementsAre(AString("Log Summary"), AString(".Count"),
                                            AString("...Peeks = 1"), AString("BC: 1,0,0")));
}
