/*
 * Drives warnings through ManageDiagnostics and checks where each ends: in the journal, in the
 * dialog, or among the errors of a run. The fixture stands for an application with a user; a test
 * that needs a harness makes the main thread non-interactive first. Warnings that cannot be shown
 * at once travel as window messages, so a test must call handleMessages() before it looks for them
 * in s_shown. Ending a journal, by broadcast or by a direct report, settles what was expected and
 * recorded.
 */
#include "Bedrock/Diagnostics/Reports/ManageDiagnostics.h"

#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Journal/Playback/JournalFilter.h"
#include "Bedrock/Journal/Playback/ScriptDef.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Records/JournalDiagnostics.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Threads/Messages.h"
#include "Testing/CommentRecorder.h"
#include "Testing/MainWindow.h"
#include "Testing/PrintText.h"
#include "Testing/RecordingPlayFilter.h"
#include "Testing/SetMode.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

// Line and file name make up the place of a warning, so a test passes another line when it needs a
// new place.
void warn(const TCHAR* message, int line = 12, DbgWarnSeverity severity = DbgWarnSeverity::Warn) {
    dbgWarn(line, u"Wall", message, u"Ann", u"May", severity, DbgWarnSuppressKey::DontSuppress, -1, false,
            {});
}
// Joined before it returns, so what the other thread leaves for the main thread is already
// waiting.
void warnOnAnotherThread(const TCHAR* message, int line = 12) {
    std::thread([=] { warn(message, line); }).join();
}

ManageDiagnostics& diagnostics() { return ManageDiagnostics::singleton(); }

// An application with a main window and a dialog for warnings, whose user gives one answer.
class Application : public testing::Test {
protected:
    // Assent and a user interface are both set here because a warning is not shown without assent;
    // a test may withdraw it again.
    Application() {
        dbgAssent(true);
        getManageUI().onApplicationOpen(true);
        makeMainWindow();
        setUIIFunInst_dbgWarn([](const AString& text, const AString&, const AString&, const AString&, int,
                                 const AString&, bool, DbgWarnSeverity) {
            s_shown.push_back(text);
            return s_answer;
        });
    }

    // Answers how many messages there were.
    static int handleMessages() {
        int count = 0;
        // The limit of 100 ends the loop if handling a message keeps posting another; a test that
        // compares the count would then fail instead of hanging.
        for (MSG message; count < 100 && PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE); ++count)
            DispatchMessageW(&message);
        return count;
    }

    // Static because the dialog function above captures nothing and can reach only statics.
    static inline std::vector<AString> s_shown;
    static inline DbgWarnAction s_answer = DbgWarnAction::Continue;
    CommentRecorder m_journal;
};

} // namespace

TEST_F(Application, AWarningIsNotedCountedAndShown) {
    warn(u"bad \"wall\"");
    EXPECT_THAT(m_journal.comments, ElementsAre(AString("Ann DBG_WARN: bad 'wall': line 12 of Wall.")));
    EXPECT_THAT(s_shown, ElementsAre(AString("bad \"wall\"")));
    // An Info is noted in the journal but not shown. It raises the count of DBG_SOMETHING to 2 and
    // leaves that of DBG_WARNING at 1.
    warn(u"by the way", 13, DbgWarnSeverity::Info);
    EXPECT_THAT(m_journal.comments, SizeIs(2));
    EXPECT_THAT(s_shown, SizeIs(1));
    EXPECT_EQ(accessDBG_SOMETHING().getCount(), 2);
    EXPECT_EQ(accessDBG_WARNING().getCount(), 1);
}

TEST_F(Application, WithoutAssentEachPlaceIsNotedOnce) {
    dbgAssent(false);
    warn(u"one");
    warn(u"two");
    warn(u"three", 13);
    EXPECT_THAT(m_journal.comments, ElementsAre(AString("DBG_WARN: one: line 12 of Wall."),
                                                AString("DBG_WARN: three: line 13 of Wall.")));
    EXPECT_THAT(s_shown, IsEmpty());
}

TEST_F(Application, AnIgnoredPlaceIsSilentUntilTheCleanup) {
    s_answer = DbgWarnAction::Ignore;
    warn(u"one");
    warn(u"two");
    EXPECT_THAT(s_shown, SizeIs(1));
    RestrictedCleanup(0).broadcast();
    warn(u"three");
    EXPECT_THAT(s_shown, SizeIs(2));
}

TEST_F(Application, AWarningOfAnotherThreadIsShownByTheMainThread) {
    warnOnAnotherThread(u"late");
    // The note is written at once, on the thread that warned; only the dialog waits for the main
    // thread.
    EXPECT_THAT(m_journal.comments, SizeIs(1));
    EXPECT_THAT(s_shown, IsEmpty());
    handleMessages();
    EXPECT_THAT(s_shown, ElementsAre(AString("(asynchronous i.e. previously detected)late")));
}

TEST_F(Application, NothingIsShownWhileASensitiveScopeIsOpen) {
    {
        const SensitiveDiagnosticScope sensitive(true);
        // Even a warning of the main thread itself is put off inside the scope.
        warn(u"here");
        warnOnAnotherThread(u"there", 13);
        // If handling a message posted it anew while the scope is open, the count would run up to
        // 100.
        EXPECT_EQ(handleMessages(), 2); // and no more: they wait for the end of the scope
        EXPECT_THAT(s_shown, IsEmpty());
    }
    handleMessages();
    EXPECT_THAT(s_shown, SizeIs(2));
}

// In an expected message letter case and numbers do not count, so `wall 17 has 0 joins` covers
// `wall 3 has 4 joins`. A leading `**` makes the numbers count. An empty owner fits Ann, as does
// `ann`, but `Bob` does not.
TEST_F(Application, AJournalDeclaresWhichWarningsItExpects) {
    const struct {
        const TCHAR *message, *owner;
        bool isExpected;
        const TCHAR* warning = u"wall 3 has 4 joins";
    } cases[] = {
        {u"wall 17 has 0 joins", u"", true},
        {u"Wall 3 has 4 joins", u"ann", true},
        {u"wall 3 has 4 joins", u"Bob", false},
        {u"**wall 3 has 4 joins", u"", true},
        {u"**wall 4 has 4 joins", u"", false},
        {u"door 3 has 4 joins", u"", false},
        {u"3 walls overlap", u"", true, u"4 walls overlap"},
        {u"**wall |0| is new", u"", true, u"wall {guid-a} is new"},
    };
    setMode("RegressionTestCloudBasedWorkflow");
    // The first GUID registered is the one that `|0|` stands for in the last case.
    JournalFilter::registerNewGUIDForJournalSubstitution(u"{guid-a}");
    int line = 0;
    for (const auto& each : cases) {
        s_shown.clear();
        // The directive is an Info and the warnings are of severity Warn, yet they match: severity
        // is not compared.
        diagnostics().expectDbgWarn({DbgWarnSeverity::Info, each.message, each.owner, u""});
        // Each warning comes from a new line, so no memory of an earlier place can silence it. One
        // expectation covers both of them.
        for (int i = 0; i < 2; ++i) warn(each.warning, ++line);
        EXPECT_THAT(s_shown, SizeIs(each.isExpected ? 0 : 2)) << readable(each.message);
        m_journal.comments.clear();
        BroadcastJournalExit exit;
        EXPECT_TRUE(sendBroadcast(exit));
        // An expectation that was never met fails the journal at its end. The exit also clears it,
        // or the next case, which is met, would fail as well.
        EXPECT_EQ(exit.hasFailed(), !each.isExpected);
        EXPECT_THAT(m_journal.comments, SizeIs(each.isExpected ? 0 : 2));
    }
}

namespace {

// Records what is dropped, and comments and warns while it does, as a journal on a full disk might.
class Recorder final : public JournalMgrBase {
public:
    void dropDirective(JournalData* directive) override {
        ++s_dropped;
        EXPECT_STREQ(directive->getExternalName(), "IgnoreWarning");
        // Warns from inside the write, so a std::mutex held by the caller at this point would
        // deadlock. The repeated text also has to stop the recursion.
        warn(u"cannot write", 1000);
    }
    void onJournalError(const JournalError&) override { ++s_errors; }
    // Atomic because eight threads may drop directives at once.
    static inline std::atomic<int> s_dropped = 0, s_errors = 0;
};

} // namespace

TEST_F(Application, ThreadsThatWarnAtOnceWriteEachDirectiveOnce) {
    const Recorder journal;
    setMode("DisableAllWarningsAndOutputDirectives");
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 8; ++thread)
        threads.emplace_back([] {
            const TCHAR* const messages[] = {u"wall", u"door", u"roof"};
            for (int i = 0; i < 300; ++i) {
                warn(messages[i % 3], i);
                FYI::fyiComment("busy");
            }
        });
    for (std::thread& thread : threads) thread.join();
    // 8 x 300 warnings carry three texts, and the drops themselves add `cannot write`. A directive
    // is written once for each text, whatever the line, which makes 4.
    EXPECT_EQ(Recorder::s_dropped, 4);
    EXPECT_THAT(s_shown, IsEmpty());
    BroadcastJournalExit exit;
    exit.broadcast();
    EXPECT_FALSE(exit.hasFailed());
}

TEST_F(Application, AHarnessGetsErrorsInTheReportOfTheRun) {
    const Recorder journal;
    getMainThreadInfo().isNonInteractive() = true;
    Owner<RecordingPlayFilter> owned(new RecordingPlayFilter);
    // Taken before the filter is moved away. The reference stays valid because only the ownership
    // passes on, not the object.
    int& playingLine = owned->line;
    workstationInput().setScriptForPlayback(std::move(owned), ScriptDef(u"journal.txt", true, false));
    // Out of order on purpose: the report has to find the lowest line, not the first recorded.
    for (const int line : {30, 10, 20}) {
        playingLine = line;
        warn(u"wall", line);
    }
    playingLine = 40;
    FYI::reportError("DOOR", JournalErrorSeverity::Error);
    // Differs from the error before it in letter case only and comes from the same journal line,
    // so it is not counted again: 3 warnings + 1 = 4 errors.
    FYI::reportError("door", JournalErrorSeverity::Error);
    EXPECT_THAT(s_shown, IsEmpty());
    EXPECT_EQ(Recorder::s_errors, 4);
    m_journal.comments.clear();
    int firstLine = 0;
    diagnostics().reportSessionDiagnostics(&firstLine);
    // 10 is the lowest of 30, 10, 20 and 40.
    EXPECT_EQ(firstLine, 10);
    ASSERT_THAT(m_journal.comments, SizeIs(6));
    EXPECT_EQ(m_journal.comments[4],
              u"ERROR : At line number 30 of source journal\nAnn DBG_WARN: wall: line 30 of Wall.");
    EXPECT_EQ(m_journal.comments[5],
              u"At line number 10 of source journal\nThere were errors when running the journal file");
    // The first report emptied the list, so a second one finds no error and answers -1.
    diagnostics().reportSessionDiagnostics(&firstLine);
    EXPECT_EQ(firstLine, -1);
}

TEST_F(Application, AHarnessMayEndWithTheFirstWarning) {
    setMode("DbgWarnFatalInHarness");
    getMainThreadInfo().isNonInteractive() = true;
    // The warning ends the process, so the check runs it in a child process and looks at the exit
    // code.
    EXPECT_EXIT(warn(u"wall"), testing::ExitedWithCode(101), "");
}

TEST_F(Application, APlayedJournalRaisesWarnings) {
    // The directive is run without arguments, so the dialog gets the prefix with no message after
    // it.
    JournalDataClass::getClass("DBG_WARN")->instantiate()->executeDirective();
    EXPECT_THAT(s_shown, ElementsAre(AString("Triggered from running journal: ")));
}
