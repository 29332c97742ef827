// What the library knows of add-ins while their calls are served.
#include "Bedrock/Managers/Life/AddInDataStack.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"
#include "Bedrock/Managers/Life/APILimitationsManager.h"
#include "Testing/PrintText.h"

#include <thread>

namespace {

TEST(APICallDepth, IsThatOfTheCallingThread) {
    {
        const IncrementAPICallDepth call;
        const IncrementAPICallDepth nested;
        const IncrementEventExecutingDepth event;
        // The two nested calls add up to 2. The event is counted apart and does not raise this
        // depth to 3.
        EXPECT_EQ(manageAPICallDepth().getDepth(), 2);
        EXPECT_TRUE(manageAPICallDepth().isOstinInEventExecuting());
        // The new thread has made no call, so it is outside API mode although its creator is two
        // calls deep.
        std::thread([] { EXPECT_FALSE(manageAPICallDepth().isOstinInAPIMode()); }).join();
    }
    EXPECT_FALSE(manageAPICallDepth().isOstinInAPIMode());
}

TEST(APILimitations, HoldUntilTheyAreReplaced) {
    APILimitationsManager& limits = manageAPIAppLimitation();
    EXPECT_EQ(limits.setTempLimitations(5), 0);
    // 5 holds the bits 1 and 4. Setting 1 replaces the mask instead of adding to it, which is why
    // 4 is free again below.
    EXPECT_EQ(limits.setTempLimitations(1), 5);
    EXPECT_TRUE(limits.isAPILimited(APILimitations(1)));
    EXPECT_FALSE(limits.isAPILimited(APILimitations(4)));
}

TEST(AddInDataStack, NamesTheAddInWhoseCodeRuns) {
    // Both have the same vendor, so only their ids can tell them apart.
    const AddInData a(GUIDvalue(GUIDconstructNew), "ACME"), b(GUIDvalue(GUIDconstructNew), "ACME");
    // The stack is still empty, so this is the default entry. The lower case shows that vendors
    // are compared without regard to case.
    EXPECT_TRUE(getActiveAddInData().equals(AddInData(GUIDvalue(), "crvn")));
    getAddInDataStackForWrite()->push(a);
    getAddInDataStackForWrite()->push(b);
    EXPECT_TRUE(getActiveAddInData().equals(b));
    std::thread([] { EXPECT_TRUE(getActiveAddInData().getId().isNull()); }).join();
    getAddInDataStackForWrite()->pop();
    EXPECT_TRUE(getActiveAddInData().equals(a));
}

TEST(AddInDataStack, KeepsTheNativeCallerUntilTheOutermostScopeEnds) {
    {
        const SetNativeCallerOverrideScope outer;
        { const SetNativeCallerOverrideScope inner; }
        // The inner scope put back the true that it had found, not false.
        EXPECT_TRUE(getNativeControlOverride());
        std::thread([] { EXPECT_FALSE(getNativeControlOverride()); }).join();
    }
    EXPECT_FALSE(getNativeControlOverride());
}

} // namespace
