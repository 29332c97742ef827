/*
 * Checks how a user's cancel turns into an exception. While a ThrowOnCancelScope is open,
 * afterSetPos() throws an archive error with the cause of the innermost scope once the flag is
 * set; without one, the cancel just shows in the caller's flag. causeOfCancel() sets the flag,
 * makes the call and reduces the outcome to a number.
 */
#include "Bedrock/Tasks/Parallel/ThrowOnCancel.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

// The cause of the error that the user's cancel leads to; 0 when there is none.
int causeOfCancel(ThrowOnCancel& cancel) {
    *cancel.userCancelledFlagPointer() = true;
    try {
        cancel.afterSetPos();
    } catch (CException* exception) {
        const OwnedException owned(exception);
        // Read while owned still holds the exception, since the object may not be used after that.
        const int cause = static_cast<Archive::Exception*>(exception)->m_cause;
        return cause;
    }
    return 0;
}

TEST(ThrowOnCancel, RaisesTheErrorOfTheInnermostScope) {
    {
        const ThrowOnCancelScope outer(Archive::LoadCancelled);
        {
            const ThrowOnCancelScope inner(Archive::CorruptData);
            EXPECT_EQ(ThrowOnCancelScope::currentExceptionType(), Archive::CorruptData);
            EXPECT_EQ(ThrowOnCancelScope::currentRecursionLevel(), 2);
        }
        // Scopes belong to the thread that opened them: another thread sees none, though outer is
        // still open here.
        std::thread([] { EXPECT_EQ(ThrowOnCancelScope::currentExceptionType(), 0); }).join();
        bool callersFlag = false;
        ThrowOnCancel cancel(&callersFlag);
        cancel.afterSetPos();
        EXPECT_EQ(causeOfCancel(cancel), Archive::LoadCancelled);
        // Within a scope the cancel goes to a flag other than the caller's, which stays untouched.
        EXPECT_FALSE(callersFlag);
    }
    EXPECT_EQ(ThrowOnCancelScope::currentExceptionType(), 0);
    EXPECT_EQ(ThrowOnCancelScope::currentRecursionLevel(), 0);
}

TEST(ThrowOnCancel, OutsideAScopeOnlySetsTheCallersFlag) {
    bool callersFlag = false;
    ThrowOnCancel cancel(&callersFlag);
    EXPECT_EQ(causeOfCancel(cancel), 0);
    EXPECT_TRUE(callersFlag);
    // With neither a scope nor a caller's flag there is nothing to set, and afterSetPos() has to
    // cope with the null pointer.
    ThrowOnCancel none(nullptr);
    EXPECT_EQ(none.userCancelledFlagPointer(), nullptr);
    none.afterSetPos();

    DebugModes::DebugModeManager::getInstance().setMode("DisableThrowOnCancel", true);
    // In this debug mode an open scope has no effect, and the cancel raises nothing.
    const ThrowOnCancelScope scope(Archive::LoadCancelled);
    ThrowOnCancel disabled(&callersFlag);
    EXPECT_EQ(causeOfCancel(disabled), 0);
}

TEST(ThrowOnCancel, AllowsUnsafeAccessWithinAScopeOnly) {
    const ReportRecorder reports;
    EXPECT_THROW(reportUnsafe(), DbgCrashException);
    const ThrowOnCancelScope scope(Archive::LoadCancelled);
    reportUnsafe();
}

} // namespace
