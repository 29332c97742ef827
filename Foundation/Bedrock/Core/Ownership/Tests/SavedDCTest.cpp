/*
 * Runs `SavedDC` on a fake device that numbers its saves and records what is restored, with the
 * warnings collected beside it.
 */
#include "Bedrock/Core/Ownership/SavedDC.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class Canvas : public platform::DeviceContext {
public:
    // Returns 1, 2 and so on; 0 reports a failed save.
    int save() override { return canSave ? ++saved : 0; }
    bool restore(int state) override {
        restored.push_back(state);
        return true;
    }
    bool canSave = true;
    int saved = 0;
    std::vector<int> restored;
};

TEST(SavedDC, RestoresWhatItSaved) {
    ReportRecorder reports;
    Canvas canvas;
    CDC dc{&canvas};
    {
        const SavedDC outer(&canvas);
        const SavedDC inner(&dc);
    }
    // The inner object goes first, so state 2 is restored before state 1.
    EXPECT_THAT(canvas.restored, ElementsAre(2, 1));
    canvas.canSave = false;
    { const SavedDC none(static_cast<CDC*>(nullptr)), empty(HDC(nullptr)), failed(&canvas); }
    // None of the three saved a state, so nothing was added.
    EXPECT_THAT(canvas.restored, ElementsAre(2, 1));
    EXPECT_THAT(reports.warnings, ElementsAre(AString("Invalid pointer"), AString("Invalid DC"),
                                              AString("Invalid DC Saved State")));
}

} // namespace
