/*
 * Tests the mode table and its manager by switching modes by name and reading the results from the
 * modes, the recorded reports and the code that depends on them. The manager is one object for the
 * process, so what a step requests or registers is still there for the steps after it.
 */
#include "Bedrock/Diagnostics/Modes/CollaborationModes.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <algorithm>
#include <gmock/gmock.h>

using DebugModes::DebugMode;
using DebugModes::DebugModeManager;

namespace {
DebugModeManager& g_modes = DebugModeManager::getInstance();
}

TEST(DebugMode, TheTableIsRegisteredOnceAndOff) {
    // Each row of the table expands to +1, so the sum is the number of rows.
    constexpr int rows = 0
#define EXPORTED_MODE(...) +1
#define LIBRARY_MODE(...) +1
#include "Bedrock/Diagnostics/Modes/DebugModeTable.def"
        ;
    const ReportRecorder reports;
    const vmk::Map<AString, DebugMode*> modes = g_modes.getAllModes();
    // Modes defined outside the table may be registered as well, hence no exact number.
    EXPECT_GE(int(modes.size()), rows);
    EXPECT_TRUE(
        std::none_of(modes.begin(), modes.end(), [](const auto& mode) { return mode.second->isSet(); }));
    g_modes.doWarnings();
    EXPECT_TRUE(reports.warnings.empty());
    EXPECT_EQ(DebugModes::Robotic.getTypeAndDescription().left(41),
              u"[Tools] If playing journal noninteractive");
}

TEST(DebugMode, StatementsSwitchAlsoWhatIsNotYetRegistered) {
    // The request comes before the mode exists and in other letters. The constructor below must
    // still find and apply it.
    g_modes.setModeFromStatement("LATER");
    const DebugMode mode("Later", DebugModeCategory::Tools, "");
    EXPECT_TRUE(mode.isSet());
    // The order of the cases matters, since each starts from the state that the one before has
    // left. After "=0" the values "=" and "=true" leave the mode off; after "=1" the value "=x"
    // leaves it on.
    const struct {
        const TCHAR* statement;
        bool isSet;
    } cases[] = {{u"later=0", false},
                 {u"later=", false},
                 {u"later=true", false},
                 {u"LATER=1", true},
                 {u"later=x", true}};
    for (const auto& each : cases) {
        g_modes.setModeFromStatement(each.statement);
        EXPECT_EQ(DebugModes::isDebugModeSet("later"), each.isSet) << readable(each.statement);
    }
}

TEST(DebugMode, ADuplicateIsReportedAndDoesNotTakeTheFirstAway) {
    const ReportRecorder reports;
    const DebugMode first("First", DebugModeCategory::Tools, "");
    { const DebugMode second("FIRST", DebugModeCategory::Tools, ""); }
    // The second object is gone by now. Its destructor must have left the entry of the first, or
    // this request would not reach it.
    g_modes.setMode("first", true);
    EXPECT_TRUE(first.isSet());
    g_modes.doWarnings();
    ASSERT_EQ(reports.warnings.size(), 1u);
    // The report shows the spelling of the refused object.
    EXPECT_EQ(reports.warnings[0].left(44), u"Debug mode FIRST created multiple times. The");
}

TEST(DebugMode, UnknownNamesAreReportedOnceTheApplicationIsOpen) {
    const ReportRecorder reports;
    g_modes.silenceMode("Hushed");
    for (const char* const name : {"Hushed", "Walls"}) g_modes.setMode(name, true);
    // Until doWarnings has run once, unknown names are only collected.
    EXPECT_TRUE(reports.warnings.empty());
    g_modes.doWarnings();
    // From now on an unknown name is reported within setMode itself.
    g_modes.setMode("doors", true);
    // Ordinary names come before silenced ones within a run. The last report repeats Walls beside
    // doors, but not Hushed, whose request was used up.
    EXPECT_THAT(
        reports.warnings,
        testing::ElementsAre(AString(u"The following debug mode was set but does not exist: Walls"),
                             AString(u"The following debug mode was set but does not exist: Hushed"),
                             AString(u"The following debug modes were set but do not exist: doors Walls")));
}

TEST(DebugMode, SilencedNamesAreNotedBesideTheOthers) {
    CommentRecorder journal;
    g_modes.silenceMode("Hushed");
    for (const char* const name : {"Hushed", "Walls"}) g_modes.setMode(name, true);
    g_modes.doWarnings();
    // No report recorder is in place here, so both reports end as journal notes: one for Walls and
    // one for Hushed.
    EXPECT_THAT(journal.comments, testing::SizeIs(2));
}

TEST(DebugMode, DisableStringSharingReachesTheStrings) {
    const AString text(u"wall");
    // A copy normally shares the buffer of its source, so the addresses are equal. With the mode
    // on, a new copy has a buffer of its own.
    EXPECT_EQ(AString(text).astr(), text.astr());
    g_modes.setMode("DisableStringSharing", true);
    EXPECT_NE(AString(text).astr(), text.astr());
}

TEST(DebugMode, WaitsAreSlicedUnlessAModeForbidsIt) {
    EXPECT_TRUE(sliceTaskWait());
    DebugModeManager::getInstance().setMode("DisableSliceTaskWait", true);
    EXPECT_FALSE(sliceTaskWait());
}
