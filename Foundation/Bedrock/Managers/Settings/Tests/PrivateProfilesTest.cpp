#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Crashes/CrashBroadcasts.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Managers/Settings/PrivateConfiguration.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

namespace {

class PrivateProfiles : public testing::Test {
protected:
    PrivateProfiles() {
        for (const CString& folder : {installation, configuration}) FileUtil::createDirectory(folder);
    }
    void load() {
        const TemporaryValueSetter window(managePrivateProfiles().isStartingUp(), true);
        managePrivateProfiles().loadAllProfiles(installation, configuration);
    }
    static AString value(const TCHAR* section, const TCHAR* key) {
        return managePrivateProfiles().getIniVarString(section, key).get();
    }

    const ReportRecorder reports;
    const CString installation = inTestFolder(u"installation"),
                  configuration = inTestFolder(u"configuration");
};

struct Settings : PrivateConfiguration {
    Settings() : PrivateConfiguration(u"Settings") {}
    IniLong count{u"Count", 4, iniparameters()};
    IniLong broken{u"Broken", 7, iniparameters()};
    IniString name{u"Name", u"none", iniparameters()};
};

} // namespace

TEST_F(PrivateProfiles, TheConfigurationFolderWinsInAnyCaseAndLength) {
    writeContent(installation + u"\\Debug.ini",
                 "[Tuning]\nElemTable=0\nempty=\n[Long]\na=" + std::string(20'000, 'x') + "\nTeamSize=16\n");
    writeContent(configuration + u"\\DEBUG.INI", "[tuning]\r\nELEMTABLE = 1\r\n");
    load();
    EXPECT_EQ(value(u"Tuning", u"ElemTable"), u"1");
    EXPECT_EQ(value(u"Long", u"teamsize"), u"16");
    EXPECT_EQ(value(u"Long", u"a").getLength(), 20'000);
    EXPECT_FALSE(managePrivateProfiles().getIniVarString(u"Tuning", u"empty").isLatched());
    EXPECT_TRUE(reports.warnings.empty());

    managePrivateProfiles().loadProfile(configuration + u"\\debug.ini");
    EXPECT_EQ(reports.warnings, std::vector<AString>{"(thread-safety) profile var was set after startup"});
    RestrictedCleanup(SystemHooks::Crash).broadcast();
    EXPECT_EQ(value(u"Tuning", u"ElemTable"), u"");
}

TEST_F(PrivateProfiles, ABrokenFileWarnsAndLeavesTheDefaults) {
    writeContent(installation + u"\\debug.ini", std::string("Count=\0 12\n", 11));
    load();
    ASSERT_EQ(reports.warnings.size(), 1u);
    EXPECT_GE(reports.warnings[0].find(u"debug.ini cannot be read"), 0);
    const Settings settings;
    EXPECT_EQ(settings.getIniLongValue(settings.count), 4);
}

TEST_F(PrivateProfiles, OnlyTheInstallationOpensTheDiagnosticMenu) {
    writeContent(configuration + u"\\debug.ini", "[Diagnostics]\nRestrictionString=guess\n");
    load();
    const AString closed = managePrivateProfiles().getRestrictionString();
    EXPECT_FALSE(closed.isEmpty());
    EXPECT_NE(closed, u"guess");
    writeContent(installation + u"\\Deployment.ini", "[Diagnostics]\nRestrictionString=code\n");
    load();
    EXPECT_EQ(managePrivateProfiles().getRestrictionString(), u"code");
}

TEST_F(PrivateProfiles, APreloadedConfigurationKeepsItsValues) {
    writeContent(installation + u"\\debug.ini", "[Settings]\nCount=12\nBroken=x\n");
    load();
    Settings settings;
    EXPECT_EQ(settings.getIniLongValue(settings.count), 12);
    EXPECT_FALSE(settings.count.isExplicitlySpecified());
    settings.preloadFromProfile();
    EXPECT_EQ(settings.numberOfSettingsSpecified(), 2);

    managePrivateProfiles().clearMemory();
    EXPECT_EQ(settings.getIniLongValue(settings.count), 12);
    EXPECT_EQ(settings.getIniLongValue(settings.broken), 0);
    EXPECT_EQ(settings.getIniStringValue(settings.name), u"none");
    EXPECT_EQ(Settings().getIniLongValue(settings.count), 4);
}
