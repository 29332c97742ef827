/*
 * Tests the summary that the progressive display gives of a playback. The test feeds in numbers
 * that were received and used, lets the managers exit, and expects a single error at the player
 * with the totals and percentages.
 */
#include "Bedrock/Diagnostics/Reports/JournalError.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Managers/Sessions/ManageProgressiveDisplay.h"
#include "Testing/PrintText.h"

namespace {

struct Player final : JournalMgrBase {
    void onJournalError(const JournalError& error) override { errors.push_back(error); }
    std::vector<JournalError> errors;
};

} // namespace

TEST(ProgressiveDisplay, IsReportedAfterAPlaybackThatUsedLittleOfIt) {
    Player player;
    player.filePlaying(reinterpret_cast<JournalFile*>(&player));
    ManageProgressiveDisplay& display = manageProgressiveDisplay();
    for (int i = 0; i < 40; ++i) {
        // A number that arrives twice counts once: 80 calls make 40 requests.
        for (int repeated = 0; repeated < 2; ++repeated) display.drawingNumberReceived(i + 1);
        // True for i = 0, 4, ... 36, which is 10 of 40 and gives the 25%.
        if (i % 4 == 0) display.drawingNumberUsed(i + 1);
    }
    display.progressTargetReceived(1);
    display.progressTargetUsed(1);
    manageManagers().initAll();
    manageManagers().exitAll();
    ASSERT_EQ(player.errors.size(), 1u);
    EXPECT_EQ(player.errors[0].getSeverity(), JournalErrorSeverity::Error);
    EXPECT_EQ(
        player.errors[0].getRawMessage(),
        u"ProgressiveDisplay: 40 drawing requests received, 25% used, 1 progress targets received, 100% used "
        u"for drawing, 0% used for interruptions");
}
