/*
 * Checks how findings look in the journal, how repeated detail shrinks to a number, and which
 * findings make a run fail. The tests report through the finding classes or WDMError::report() and
 * read back the comments that CommentRecorder gathered, or what a callback received. The first two
 * expect numbers that count from 1, so they rely on a shared numbering that no earlier finding has
 * used.
 */
#include "Bedrock/Diagnostics/Reports/WDMError.h"

#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

AString report(const AString& key, const AString& information) {
    return AString().format("<WDMError> key='%s' addInfo='%s' </WDMError>", key, information);
}

} // namespace

TEST(WDMError, WritesAFindingAsOneLine) {
    CommentRecorder journal;
    // The line break goes, the apostrophe becomes a quotation mark and the outer blank is trimmed.
    // The text then equals that of the next two findings, which therefore show #1# alone.
    WDMCheckUndoNecessity(u"Wall", u"", u" it's\n", u"", u"Join", u"D:\\work\\source\\Lib\\Sub\\file");
    // A diag of nothing but white space is empty after scrubbing, so the key gets no diag part.
    WDMReportSlowDebugRuntimeErrors(u"", u"\t\r\n", u"it\"s", u"a", u"", u"file");
    WDMCheckRoomConsistency(u"", u"", u"it\"s", u"", u"", u"/home/me/source/Lib/Sub/file.cpp");
    EXPECT_THAT(journal.comments,
                ElementsAre(report("wdm{CheckUndoNecessity}cls{Wall}fn{Join}mod{Sub\\file}", "#1# it\"s"),
                            report("wdmSlowDebug{ReportSlowDebugRuntimeErrors}alt{a}mod{file}", "#1#"),
                            report("wdm{CheckRoomConsistency}mod{Sub\\file.cpp}", "#1#")));
}

TEST(WDMError, NumbersAThousandTextsAtATime) {
    CommentRecorder journal;
    for (int i = 0; i <= 1000; ++i)
        WDMCheckRoomConsistency(u"", u"", AString().format("%d", i), u"", u"", u"");
    // The text 1000 was the 1001st and emptied the memory, so 0 is written in full again under a
    // new number instead of as #1#.
    WDMCheckRoomConsistency(u"", u"", u"0", u"", u"", u"");
    EXPECT_EQ(journal.comments[1000], report("wdm{CheckRoomConsistency}", "#1001# 1000"));
    EXPECT_EQ(journal.comments[1001], report("wdm{CheckRoomConsistency}", "#1002# 0"));
}

TEST(WDMError, HidesAddressesInTheInformation) {
    const struct {
        const TCHAR *name, *shown;
    } cases[] = {
        {u"00007FF6A1B2C3D4", u"0000000000000000"}, {u"FF007FF6A1B2C3D4", u"0000000000000000"},
        {u"AddElementToView", u"AddElementToView"}, {u"00007FF6A1B2C3D", u"00007FF6A1B2C3D"},
        {u"zzzzzzzzzzzzzzzz", u"zzzzzzzzzzzzzzzz"}, {u"Join", u"Join"},
    };
    // Static, because Callback is a plain function pointer: the lambda can't capture, and so
    // couldn't reach an ordinary local variable.
    static AString s_information;
    for (const auto& each : cases) {
        // The index keeps the texts apart. The first two cases scrub to the same zeros, and an
        // equal text would arrive as its number alone.
        const AString place = AString().format("%d", int(&each - cases));
        const auto fill = [&](const TCHAR* name) {
            return AString().format("%s FunctionName=\"%s\", FunctionName=\"%s\"", place, name, name);
        };
        WDMCheckMemoryLeaks(u"", u"", fill(each.name), u"", u"", u"",
                            [](const AString&, const AString& information) { s_information = information; });
        // Skips the leading number, such as #1#, which ends at the first blank.
        EXPECT_EQ(s_information.mid(s_information.find(u' ') + 1), fill(each.shown));
    }
}

TEST(WDMError, FailsTheRunWhereTheProfileSaysSo) {
    struct Player : JournalMgrBase {
        Player() { turnOnAPIRegression(); }
    } const player;
    writeContent(inTestFolder(u"debug.ini"),
                 "[WDMError]\nCheckUndoNecessity=1\nwdm{CheckMemoryLeaks}=1\n"
                 "wdm{CheckRoomConsistency}cls{MyRoom}=7\nCheckDeletionParents=0\n");
    {
        const TemporaryValueSetter window(managePrivateProfiles().isStartingUp(), true);
        managePrivateProfiles().loadProfile(inTestFolder(u"debug.ini"));
    }
    CommentRecorder journal;
    BroadcastJournalExit exit;
    EXPECT_FALSE(sendBroadcast(exit));
    // CheckUndoNecessity fails by its type name and CheckRoomConsistency by its full key. The 0
    // leaves CheckDeletionParents out, and a memory leak returns before any key is looked up.
    for (const WDMErrorType type : {WDMErrorType::CheckUndoNecessity, WDMErrorType::CheckRoomConsistency,
                                    WDMErrorType::CheckDeletionParents, WDMErrorType::CheckMemoryLeaks})
        EXPECT_TRUE(WDMError::report(type, u"My Room", u"", u"", u"", u"", u""));
    journal.comments.clear();
    EXPECT_FALSE(WDMError::report(WDMErrorType(8), u"My Room", u"", u"", u"", u"", u""));
    EXPECT_TRUE(sendBroadcast(exit));
    EXPECT_THAT(journal.comments,
                ElementsAre(AString("WDMError failure key: CheckUndoNecessity"),
                            AString("WDMError failure key: wdm{CheckRoomConsistency}cls{My Room}"),
                            AString("ERROR : For WDMError detailed information see the journal.")));
}

TEST(WDMError, FindsATypeByItsTextInAnyCase) {
    const ReportRecorder reports;
    EXPECT_EQ(WDMError::WDMType("checkundonecessity"), WDMErrorType::CheckUndoNecessity);
    EXPECT_EQ(WDMError::WDMType("wall"), WDMErrorType::Illegal);
    EXPECT_THAT(reports.warnings, ElementsAre(AString("Illegal WDMError type: 'wall'")));
}
