/*
 * Checks how call stacks are captured, formatted, searched, kept for a crash and told apart. Two
 * helpers that are never inlined put known functions at levels 1 and 2 of a captured stack, and
 * the expected texts are written against those. Journal comments land in a recorder held by the
 * fixture, so that a test can count them or read them. Because the counts are exact, the order of
 * the steps within a test matters.
 */
#include "Bedrock/Diagnostics/Stacks/CallStackUtil.h"

#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Stacks/UniqueCallStackCaptor.h"
#include "Platform/Values/Xml.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

namespace {

using Format = CallStackOptions::Format;

class CallStacks : public testing::Test {
protected:
    // Without this assent a capture holds no levels. GoogleTest makes a new fixture for each test,
    // so the test that withdraws the assent does not spoil the next one.
    CallStacks() { dbgAssent(true); }

    CommentRecorder m_recorder;
    // Refers into the recorder, which therefore has to be declared first.
    std::vector<AString>& m_comments = m_recorder.comments;
};

} // namespace

struct sample {
    // Being a template, it has angle brackets in its name, which the XML form must escape. A
    // `keep` other than 0 asks for the stack to be kept for the crash journal.
    template <class T> [[gnu::noinline]] static Owner<CallStackInfo> reportError(T keep) {
        auto info = CallStackUtil::snapCallStack(keep != 0, -1);
        // With a statement after it, the call cannot become a tail jump, which would take this
        // function's frame off the stack.
        asm volatile("");
        return info;
    }
    // Stands at level 2, as the caller. It passes an int, hence the name "reportError<int>" at
    // level 1.
    [[gnu::noinline]] static Owner<CallStackInfo> regenerate(int keep) {
        auto info = reportError(keep);
        asm volatile("");
        return info;
    }
};

TEST_F(CallStacks, AreShownInTheStatedForms) {
    const Owner<CallStackInfo> info = sample::regenerate(0);
    const Owner<StackRecord> record = CallStackUtil::getStackRecordByLevel(*info, 1);
    EXPECT_EQ(record->functionName, u"sample::reportError<int>");
    EXPECT_EQ(record->moduleName, u"DiagnosticsStacks_tests");
    // Taken from the record, so that moving the helper within the source does not break the
    // expected texts.
    const AString line = AString().format("%d", record->lineNumber);
    const AString path = u"\\source\\Foundation\\Bedrock\\Diagnostics\\Stacks\\Tests\\CallStackUtilTest.cpp";
    EXPECT_EQ(record->fileName, path);

    const AString bracketed =
        u"[sample::reportError<int>] [CallStackUtilTest.cpp (" + line + u")] [DiagnosticsStacks_tests]";
    const AString attributes = u"FunctionName=\"sample::reportError&lt;int&gt;\" FileName=\"" + path +
                               u"\" LineNumber=\"" + line + u"\" ModuleName=\"DiagnosticsStacks_tests\"";
    // One captured stack is printed in several ways. CallStackOptions(1) limits the text to one
    // level, reportError<int>. The one-line forms have bars where the others have begin and end
    // lines. A top level of 63 lies beyond the captured levels, so only the begin and end lines
    // remain.
    const struct {
        CallStackOptions options;
        AString text;
    } cases[] = {
        {CallStackOptions(1), u"=== Begin CallStack ===\n" + bracketed + u"\n=== End CallStack ===\n"},
        {CallStackOptions(1).setMultiLine(false), u"|" + bracketed + u"|"},
        {CallStackOptions(1).setForWDM(),
         u"|  " + path + u"(" + line + u"): 'DiagnosticsStacks_tests' sample::reportError<int>|"},
        {CallStackOptions(1).setFormat(Format::XML),
         u"=== Begin CallStack ===\n<CallStack>\n<CallStackRecord " + attributes +
             u"/>\n</CallStack>\n=== End CallStack ===\n"},
        {CallStackOptions().setTopLevel(63), u"=== Begin CallStack ===\n=== End CallStack ===\n"},
    };
    for (const auto& c : cases) EXPECT_EQ(CallStackUtil::getCallStackString(*info, c.options), c.text);

    platform::XmlDocument document;
    // The one-line XML has to parse by itself, so no bars may surround it. Two levels give two
    // records.
    const AString xml = CallStackUtil::getCallStackString(
        *info, CallStackOptions(2).setFormat(Format::XML).setMultiLine(false));
    ASSERT_TRUE(document.parse(xml)) << readable(xml);
    const auto records = document.select(u"/CallStack/CallStackRecord");
    ASSERT_EQ(records.size(), 2u);
    CString name;
    // Parsing turns &lt; and &gt; back into the brackets of the name.
    records[0].attribute(u"FunctionName", name);
    EXPECT_EQ(name, u"sample::reportError<int>");

    // A record that was never filled has a text of its own in the plain form, but keeps its four
    // attributes in XML.
    StackRecord unknown;
    EXPECT_EQ(unknown.toString(CallStackOptions()), u"<unknown>");
    EXPECT_EQ(unknown.toString(CallStackOptions().setFormat(Format::XML)),
              u"FunctionName=\"\" FileName=\"\" LineNumber=\"0\" ModuleName=\"\"");
}

TEST_F(CallStacks, AreSearchedForACallerAndForTheSuspect) {
    const Owner<CallStackInfo> info = sample::regenerate(0);
    int level = 0;
    // An inexact search is content with a part of the name: "reportError" matches level 1, and the
    // result is its caller at level 2.
    EXPECT_EQ(CallStackUtil::getCallerOf(*info, u"reportError", false, &level)->functionName,
              u"sample::regenerate");
    EXPECT_EQ(level, 2);
    EXPECT_FALSE(CallStackUtil::getCallerOf(*info, u"regenerate", true, &level))
        << "only the whole name is exact";
    EXPECT_EQ(level, -1);
    // This overload returns a text, so a failed search gives "<NULL>" and not a null pointer.
    EXPECT_EQ(CallStackUtil::getCallerOf(u"no such function", false), u"<NULL>");
    EXPECT_EQ(RuntimeFailureCallStackAnalyzer::getSuspiciousStackRecord(*info)->functionName,
              u"sample::regenerate");
}

TEST_F(CallStacks, HoldAsManyLevelsAsAskedForWhileDiagnosticsAreOn) {
    EXPECT_EQ(CallStackUtil::snapCallStack(false, 2)->count, 2);
    // 64 is an upper limit: the stack holds what there is, which is more than 2.
    EXPECT_GT(CallStackUtil::snapCallStack(false, 64)->count, 2);
    const Owner<CallStackInfo> info = CallStackUtil::snapCallStack(false, 2);
    ReportRecorder reports;
    // Past the end of a stack of two levels the record is empty. Level 2 passes silently, while
    // level 63 also raises one warning.
    EXPECT_EQ(CallStackUtil::getStackRecordByLevel(*info, 2)->functionName, u"");
    EXPECT_TRUE(reports.warnings.empty());
    EXPECT_EQ(CallStackUtil::getStackRecordByLevel(*info, 63)->functionName, u"");
    EXPECT_EQ(reports.warnings.size(), 1u);
    dbgAssent(false);
    // Even a capture that is to be kept returns a stack, with a count of 0, so callers can still
    // dereference it.
    EXPECT_EQ(CallStackUtil::snapCallStack(true, 2)->count, 0);
}

TEST_F(CallStacks, ThatWereKeptReachTheJournalWhenTheProgramCrashes) {
    sample::regenerate(1);
    // Makes the receiver, which has to exist before the broadcasts are sent. The soft exit then
    // writes nothing, and the kept stack is written at CleanedUp.
    ReceiverForCallStackUtil::singleton();
    EXPECT_FALSE(
        sendBroadcast(*makeOwner<BroadcastCrashStatus>(CrashStatus::SoftExit, CrashSeverity::Plain)));
    EXPECT_TRUE(m_comments.empty());
    EXPECT_TRUE(
        sendBroadcast(*makeOwner<BroadcastCrashStatus>(CrashStatus::CleanedUp, CrashSeverity::Plain)));
    ASSERT_EQ(m_comments.size(), 1u);
    EXPECT_GT(m_comments[0].find(u"<CallStackRecord FunctionName=\"sample::regenerate\""), 0);
}

TEST_F(CallStacks, AreCountedByTheWayTheyWereReached) {
    UniqueCallStackCounter counter;
    // The capture is made at one place, so the stacks differ by where `visit` is called. The loop
    // is one such place and gets id 1 three times; the call after it gets id 2. Unrolled, the loop
    // would hold three calls with separate return addresses, and so separate ids.
    const auto visit = [&] { return counter.captureUniqueCallStack(); };
    counter.printCallStacks(CallStackOptions(1));
    EXPECT_TRUE(m_comments.empty());
#pragma GCC unroll 1 // one place in the code
    for (int i = 0; i < 3; ++i) EXPECT_EQ(visit(), 1);
    EXPECT_EQ(visit(), 2);
    EXPECT_EQ(counter.getCounts().find(1)->second, 3);
    EXPECT_EQ(counter.getCounts().find(2)->second, 1);
    counter.printCallStacks(CallStackOptions(1));
    // Two stacks, each with a line for its count and a comment for the stack itself.
    ASSERT_EQ(m_comments.size(), 4u);
    EXPECT_EQ(m_comments[0].left(12), u"Call Count: ");
    counter.clear();
    EXPECT_EQ(visit(), 3) << "an id is never given again";

    // The printed stacks would otherwise be counted below, where three visits by one path must
    // leave one comment.
    m_comments.clear();
    UniqueCallStackJournalCaptor journal(CallStackOptions(4));
#pragma GCC unroll 1
    for (int i = 0; i < 3; ++i) journal.captureUniqueCallStack();
    EXPECT_EQ(m_comments.size(), 1u);
}

TEST_F(CallStacks, AreTriedOutOnceWhenTheDebugModeAsksForIt) {
    // While the mode is off, this call writes nothing and does not use up the single run: the ten
    // comments below come from the first call after the mode is set.
    CallStackUtil::test();
    EXPECT_TRUE(m_comments.empty());
    DebugModes::DebugModeManager::getInstance().setMode(u"CallStackUtilTest", true);
    CallStackUtil::test();
    CallStackUtil::test();
    ASSERT_EQ(m_comments.size(), 10u);
    EXPECT_EQ(m_comments[8], u"TestCallStackUtil: processPick caller short: <NULL>\n");
}
