#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Managers/Sessions/SessionMetrics.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Product/ProductTextHooks.h"
#include "Testing/TestInstallation.h"

#include <sys/stat.h>

using testing::HasSubstr;
using testing::Not;

namespace {

// Installs a sender that writes down its arguments.
class CrashReport : public testing::Test {
protected:
    CrashReport() {
        install().versionString = u"1 & <2>";
        const AString sender =
            makeFile(testPath(u"Program\\voskrep.exe"), "#!/bin/sh\nprintf '%s|' \"$@\" > \"$HOME/sent\"");
        chmod(platform::toNative(sender).c_str(), 0700);
    }

    // Returns the arguments, each followed by '|', with '~' for the test's folder.
    static std::string received() {
        AString arguments = contentOf(testPath(u"sent")).c_str();
        arguments.replace(testPath(u""), u"~");
        return StringUtil::toUtf8(arguments);
    }
    static std::string send(const AString& dump, const Arr<AString>& files = {}, AString* name = nullptr) {
        EXPECT_TRUE(product().sendMiniDump(dump, files, /*wait=*/true, name));
        return received();
    }
};

} // namespace

TEST_F(CrashReport, ReachesTheSenderArgumentByArgument) {
    const AString log = makeFile(testPath(u"long log.txt"), std::string(500'000, 'x'));
    product().setZQHSessionId(u"first");
    product().setZQHSessionId(u"second");
    product().setZQHUserId(u"a /SERVER b");
    AString name = u"Other \"one\"";
    EXPECT_THAT(send(u"C:\\my \" /X \"dumps\\", {u"", log}, &name),
                testing::AllOf(
                    testing::StartsWith(
                        "/KPDTOKEN|~Program\\KPD\\kpdconfig.xml|/CADSETTINGSPATH|Software\\Corvanta\\Ostin\\"
                        "Corvanta Ostin 2019\\Components\\DeskWardenControl\\DorrelConfig|"
                        "/SAMPLEDESCALTPATH|~Program\\Dorrel\\exampleDesc.htm|"
                        "/ALTTYPGPATH|~Program\\Dorrel\\thankYou.htm|/ALTRESPATH|~Program\\voskrepRes.dll|"
                        "/APPICON|~Program\\Ostin.exe|/APPICONID|99|/DMP|C:\\my  /X dumps\\|"
                        "/APPXML|<ProductInformation name=\"Other one\" registry_version=\"2019.000\" "
                        "build_version=\"1 &amp; &lt;2>\" registry_localeID=\""),
                    testing::EndsWith("\" />|/EXTRA|~long log.txt.abbrev|/APPLOCALEID|1033|"
                                      "/KX4SESSIONID|first|/KX4USERID|a /SERVER b|")));
}

TEST_F(CrashReport, FollowsTheServerOnlyWhenItIsPreparedAgain) {
    loadOptions("[DorrelServer]\nServer=reports.example\n");
    EXPECT_THAT(send(u"d"), HasSubstr("|/SERVER|reports.example|/REPORTSPATH|/errorreportreceiver|"));
    loadOptions();
    EXPECT_THAT(send(u"d"), HasSubstr("/SERVER"));
    product().recomputeDorrelStringsIfNeeded(/*force=*/true);
    EXPECT_THAT(send(u"d"), Not(HasSubstr("/SERVER")));
}

TEST_F(CrashReport, OfADumpIsCountedAndBringsTheJournal) {
    SessionMetrics::areMetricsNeeded() = true;
    SessionMetrics::onStartedSession();
    logging().recordingJournalFilename(makeFile(testPath(u"journal.txt")));
    EXPECT_EQ(ManageDumpFiles::sendMiniDump(u"d", /*wait=*/true), Err::Success);
    EXPECT_THAT(received(), HasSubstr("|/COUNT|1|/EXTRA|~journal.txt|"));
}

TEST_F(CrashReport, TakesTextsFromTheApplicationsHooks) {
    setUIIFunInst_getProductName([](AString& text) { text += u"Viewer"; });
    setUIIFunInst_getProductAppName([](AString& text) { text = u"/APPNAME v "; });
    EXPECT_THAT(send(u"d"), testing::AllOf(HasSubstr("name=\"Viewer\""), HasSubstr("/>|/APPNAME|v|")));
    AString name = u"Corvanta ";
    getUIIFunInst_getProductName(/*useDefault=*/true)(name);
    EXPECT_EQ(name, u"Corvanta Ostin");
}
