/*
 * Checks the sign-on manager in its three ways of signing in: through the web-services library,
 * with fake users from a file, and through the automated library of a regression run. The fixture
 * makes a temporary installation, and `loginOf` sets the product user and asks for the login in
 * one step. Tests change the double, the mode or the prompt between queries and expect the next
 * query to notice.
 */
#include "Bedrock/Cloud/SignOn/ManageSSO.h"

#include "Bedrock/Cloud/SignOn/Tests/LibraryDouble.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Platform/Files/Paths.h"
#include "Platform/Values/Calendar.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/InstalledProgram.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"
#include "Testing/SetMode.h"

#include <filesystem>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class SignOn : public testing::Test {
protected:
    SignOn() {
        std::filesystem::create_directory(platform::toNative(installation));
        installIn(installation);
    }
    // Returns "id token", or "" if the user is not signed in.
    static AString loginOf(const char* productUser, ManageSSO::SSOLoginOptions options = ManageSSO::Default) {
        getOptionsForWrite()->setUsername(productUser);
        AString id, token;
        return manageSSO().GetLoginData(id, token, options) ? id + " " + token : AString();
    }

    // Initialised before the constructor's body moves the installation, so it keeps the directory
    // where the test libraries were built.
    const AString built = AutoName::installedDirectory();
    const AString installation = GetTempPathW() + u"Program";
    LibraryDouble& library = LibraryDouble::install();
};

TEST_F(SignOn, NobodyPassesWhileSignedOut) {
    static int prompts = 0;
    setUIIFunInst_promptUserForSSOLogin([] { return ++prompts > 0; }); // claims success, but nobody signed in
    EXPECT_EQ(loginOf("ann"), u"");
    EXPECT_EQ(loginOf("ann", ManageSSO::DontPromptForSSOLogin), u"");
    for (const auto options : {ManageSSO::Default, ManageSSO::DontPromptForSSOLogin})
        EXPECT_EQ(refusalOf([&] { loginOf("ann", options | ManageSSO::ThrowNativeException); }).summary,
                  u"OstinServerUnauthenticatedUserNativeException: You must sign in to Corvanta Zephyne in "
                  u"order to "
                  u"complete this action.");
    // Only the two calls without `DontPromptForSSOLogin` prompt; throwing instead of returning
    // makes no difference to that.
    EXPECT_EQ(prompts, 2);
}

TEST_F(SignOn, AnExpiredLoginStaysInvalidUntilTheUserSignsInAgain) {
    library.isLoggedIn = true;
    // Expired ten seconds ago, although the library still says that the user is signed in. The
    // second round shows that asking again does not revive the login.
    library.expiry = DWORD(_time64() - 10);
    for (int query = 0; query < 2; ++query) {
        EXPECT_FALSE(manageSSO().IsLoginValid());
        EXPECT_EQ(manageSSO().LoginUserId(), u"");
        EXPECT_EQ(loginOf("ann"), u"");
    }
    setUIIFunInst_promptUserForSSOLogin([] {
        // 0xF0000000 is 4026531840, above the signed 32-bit maximum of 2147483647. Read as signed
        // it would be negative, and the login would count as expired.
        LibraryDouble::install().expiry = 0xF0000000;
        return true;
    });
    const CommentRecorder journal;
    EXPECT_EQ(loginOf("ann"), u"id-1 a+b%zz%4");
    EXPECT_THAT(journal.comments, ElementsAre(AString("User is logged in as Name: , ID: id-1.")));
}

TEST_F(SignOn, NeedsNoOAuth1Token) {
    EXPECT_EQ(manageSSO().GetAuthenticatedURL("page"), u"page signed"); // as the first call
    library.isLoggedIn = true;
    library.hasToken = false;
    // The login succeeds with an empty token; the space at the end comes from `loginOf`.
    EXPECT_EQ(loginOf("ann"), u"id-1 ");
}

TEST_F(SignOn, SignsEveryParameterOfAQueryWhole) {
    EXPECT_EQ(manageSSO().GetSignedURL("https://host/p?a=1", 0), u"");
    library.isLoggedIn = true;
    // Every part between ampersands becomes a parameter, even the empty one, and is cut at its
    // first equals sign only. So "b" gets an empty value and the last value keeps its "=". Method
    // 7 reaches the library as 4.
    EXPECT_EQ(manageSSO().GetSignedURL(u"https://host/p?a=1&b&&c=&größe=ü=", 7),
              u"https://host/p 4[a:1][b:][:][c:][größe:ü=]");
}

TEST_F(SignOn, NoTwoPeopleShareAFakeUser) {
    setMode("UseFakeSSO");
    // The lines mix both line ends, and the second id holds a single byte above ASCII. The fourth
    // line is malformed and ends the list: "d" gets nothing, although a good line follows.
    writeContent(installation + u"\\SSOFakeUsers.txt",
                 "t1\ti1\t\ts\r\nt2\ti\xe9\t\ts\r\nt3\ti3\t\ts\nbad\t\t\nt5\ti5\t\ts\n");
    const ReportRecorder reports;
    EXPECT_FALSE(manageSSO().IsLoginValid());
    EXPECT_THAT((std::vector{loginOf("a"), loginOf("b"), loginOf("a"), loginOf("c"), loginOf("d")}),
                ElementsAre(u"i1 t1", u"ié t2", u"i1 t1", u"i3 t3", u""));
    // The failed login of "d" leaves the previous user in place.
    EXPECT_EQ(manageSSO().LoginUserName(), u"c");
    EXPECT_EQ(manageSSO().GetSignedURL("", 0), u"s");
    EXPECT_THAT(reports.warnings,
                ElementsAre(AString("Bad format for SSO fake user file"),
                            AString("There is no enough fake sso users in SSOFakeUsers.txt!")));
}

TEST_F(SignOn, ARegressionRunSignsInThroughTheLibraryBesideTheInstallation) {
    struct Regression final : JournalMgrBase {
        Regression() { turnOnAPIRegression(); }
    };
    // Held by a pointer so that the regression run can end in the middle of the test.
    auto regression = std::make_unique<Regression>();
    setMode("RegressionTestCloudBasedWorkflow");
    // The library is not there yet. This failure must not be remembered, as the same call succeeds
    // after the copy below.
    EXPECT_EQ(loginOf("alice"), u"");

    const std::filesystem::path tools =
        platform::toNative(GetTempPathW() + u"Regression\\_RegressionTools\\ZKWAutoMapWrapper");
    std::filesystem::create_directories(tools);
    std::filesystem::copy(platform::toNative(built + u"\\AutoSSODouble.dll"), tools / "AutoSSOWrapper.dll");
    EXPECT_EQ(loginOf("alice"), u"robot-id robot-token");
    EXPECT_TRUE(manageSSO().IsLoginValid());
    EXPECT_EQ(manageSSO().LoginUserName(), u"alice");
    EXPECT_EQ(manageSSO().GetSignedURL("url", 0), u""); // the library lacks that entry point
    EXPECT_EQ(loginOf("bob"), u"");

    // Signs in again after bob's failure, so that the invalid login below can only come from the
    // end of the regression run.
    EXPECT_EQ(loginOf("alice"), u"robot-id robot-token");
    regression.reset();
    EXPECT_FALSE(manageSSO().IsLoginValid());
    library.isLoggedIn = true;
    EXPECT_EQ(loginOf("alice"), u"id-1 a+b%zz%4");
}

} // namespace
