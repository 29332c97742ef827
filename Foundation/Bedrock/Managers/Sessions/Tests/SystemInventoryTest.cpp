/*
 * Tests the inventory from outside: a session is played with the broadcasts and idle calls that
 * drive it, and the journal comments are compared.
 */
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Tasks/Timing/ProgressTracking.h"
#include "Platform/Files/Paths.h"
#include "Testing/CommentRecorder.h"
#include "Testing/InstalledProgram.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>

using testing::IsEmpty;

namespace {

// What a session notes that is idle for so many steps.
std::vector<AString> notesOfSession(int idleSteps, bool hasUser = true) {
    // Has to exist before the session opens, to catch the comments from the start.
    CommentRecorder journal;
    getManageUI().onApplicationOpen(hasUser);
    BroadcastManagerStateChange(ManagerState::DesktopOpen).broadcast();
    while (idleSteps--) ProgressTracking::singleton().onIdle();
    BroadcastManagerStateChange(ManagerState::ExitManagers).broadcast();
    // Idle time after the exit must add nothing. That is why a session of 0 steps is expected to
    // be silent.
    ProgressTracking::singleton().onIdle();
    return journal.comments;
}

} // namespace

TEST(SystemInventory, DescribesTheMachineStepByStep) {
    EXPECT_THAT(notesOfSession(0), IsEmpty());
    // Ten steps are more than there are queries, so `all` holds the complete inventory and `first`
    // just the operating system.
    const std::vector<AString> first = notesOfSession(1), all = notesOfSession(10);
    EXPECT_EQ(first[0], u"OPERATING SYSTEM INFORMATION: ");
    // Guards the indexes below. After the lines of the first step come two affinity lines, then
    // the processor heading.
    ASSERT_GT(all.size(), first.size() + 2);
    EXPECT_EQ(all[first.size()].find(u"   Process affinity mask : "), 0);
    EXPECT_EQ(all[first.size() + 2], u"PROCESSOR INFORMATION: ");
}

TEST(SystemInventory, IsSilentWithoutAUserAndWhenSwitchedOff) {
    installIn(AString(GetTempPathW()).trimRight(u'\\'));
    EXPECT_THAT(notesOfSession(10, false), IsEmpty());
    getOptionsForWrite()->setLogSystemInventory(false);
    EXPECT_THAT(notesOfSession(10), IsEmpty());
    // Back on, so that the debug mode alone can be the reason for the silence.
    getOptionsForWrite()->setLogSystemInventory(true);
    DebugModes::DebugModeManager::getInstance().setMode("DoNotLogInventory", true);
    EXPECT_THAT(notesOfSession(10), IsEmpty());
}
