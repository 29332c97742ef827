#include "Bedrock/Options/Product/ManageProduct.h"

#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Options/Product/DeploymentSettings.h"
#include "Bedrock/Storage/Registry/RegistryAccess.h"
#include "Platform/System/System.h"
#include "Testing/CommentRecorder.h"
#include "Testing/ReportRecorder.h"
#include "Testing/TestInstallation.h"

#include <sys/stat.h>

namespace {

void deploy(const std::string& settings) {
    install();
    makeFile(testPath(u"Program\\Deployment.ini"), settings);
    product().configure(ProductConfiguration::from(DeploymentSettings()));
}

void makeScript(const TCHAR* path, const std::string& commands) {
    chmod(platform::toNative(makeFile(testPath(path), "#!/bin/sh\n" + commands)).c_str(), 0700);
}

} // namespace

TEST(ManageProduct, NamesDependOnEditionAndRelease) {
    EXPECT_EQ(product().getContentSearchProdID(), u"Corvanta:Ostin:2019");
    deploy("[Product]\nEdition=ostinlt\nPreRelease=1\n");
    EXPECT_EQ(product().getProductReleaseName(false), u"Corvanta Ostin LT 2019 - Preview");
    EXPECT_EQ(product().getProductReleaseName(true), u"Corvanta Ostin LT 2019");
    EXPECT_EQ(product().getProductReleaseNumber(false), u"Pre-Release 2019");
    EXPECT_EQ(product().configuration().getProductLineID(), u"OZL");
    EXPECT_EQ(ManageProduct::removeVerticalName(u"Corvanta Ostin LT 2019"), u"Corvanta Ostin 2019");
    EXPECT_EQ(ManageProduct::removeVerticalName(u"OstinLT"), u"OstinLT");

    deploy("[Product]\nPrototypeName=Next\n");
    EXPECT_EQ(product().getProductReleaseName(true), u"Next");
    EXPECT_EQ(product().getPackageReleaseName(), u"Corvanta Ostin 2019");
}

TEST(ManageProduct, AnUnknownEditionIsFatalWhereANameIsNeeded) {
    deploy("[Product]\nEdition=Other\n");
    const ReportRecorder reports;
    EXPECT_EQ(product().getProductReleaseName(true) + product().getProductGraphicsHardwareURL(), u"");
    EXPECT_THAT(reports.crashes, testing::IsEmpty());
    EXPECT_THROW(product().getProductTLA(), DbgCrashException);
}

TEST(ManageProduct, BuildsAddressesFromTheDeployment) {
    deploy("[Product]\nEdition=OstinLT\nPreRelease=1\n[Addresses]\nProduct=p\nCommunityLT=c-\nOnlineHelp=h%s/"
           "%n%d\n");
    EXPECT_EQ(product().getProductSupportURL(), u"plt-support-enu");
    EXPECT_EQ(product().getProductCommunityURL(), u"c-enu");
    EXPECT_EQ(product().getProductEssentialSkillsURL(),
              u"h-beta/%n%d/Ostin_LT/enu/Community/Videos/Essential_Skills/");
    EXPECT_EQ(getOptions()->getOnlineHelpServerPath(), u"/OZNLT/2019/ENU");
    EXPECT_FALSE(getOptions()->getUseOnlineHelpServer()) << "there is no address to test";
}

TEST(ManageProduct, FindsTheLatestServicePack) {
    const auto write = [](const TCHAR* key, const TCHAR* name, const TCHAR* id) {
        RegistryWriteAccess(HKEY_LOCAL_MACHINE, bootstrapInfo().registryRoot, key).writeString(name, id);
    };
    EXPECT_EQ(product().getServicePackID(), u"");
    write(u"ServicePack2", u"ServicePackID", u"C");
    EXPECT_EQ(product().getServicePackID(), u"C");
    write(u"R2.3", u"OzID", u"B");
    write(u"R1", u"OzID", u"A");
    write(u"R3", u"Other", u"D");
    EXPECT_EQ(product().getServicePackID(), u"B");
}

TEST(ManageProduct, ListsHotFixesThatAreNotSuperseded) {
    makeFile(install(Installation::Real).identityIniPath,
             "[hf12]\nhotfix=YES\ndescription=Fix\n"
             "[HF13]\nhotfix=yes\n"
             "[HF14]\nhotfix=yes\ndescription=Old\nsuperseded=Yes\n"
             "[SP1]\nhotfix=yes\ndescription=Pack\n");
    Arr<AString> list = {u"earlier"};
    EXPECT_EQ(product().getInstalledHotFixes(&list), 2);
    EXPECT_EQ(list.last(), u"hf12: Fix");
}

TEST(ManageProduct, StartsProgramsFromTheInstallationOnly) {
    install();
    makeScript(u"Program\\tool", "exit $1");
    makeScript(u"Elsewhere\\stray", "exit 0");
    FileUtil::currentDirectory(testPath(u"Elsewhere"));
    EXPECT_TRUE(product().launchExecutable(u"tool 0", /*show=*/false, /*wait=*/true));
    EXPECT_FALSE(product().launchExecutable(u"tool 1", /*show=*/false, /*wait=*/true));
    EXPECT_TRUE(product().launchExecutable(u"tool 1", /*show=*/false, /*wait=*/false));
    for (const TCHAR* command : {u"stray", u".\\stray", u"true", u""})
        EXPECT_FALSE(product().launchExecutable(command, /*show=*/false, /*wait=*/true));
    EXPECT_TRUE(
        product().launchExecutable(u"\"" + testPath(u"Elsewhere\\stray\""), /*show=*/false, /*wait=*/true));
}

TEST(ManageProduct, NotesTheSystemWhenTheManagersStart) {
    const CommentRecorder journal;
    manageManagers().initAll();
    EXPECT_THAT(journal.comments, testing::Contains(AString(u"               false=isDotNetInstalled")));
    manageManagers().exitAll();
}

TEST(HostedEnvironment, CanBeForcedByADebugMode) {
    EXPECT_FALSE(product().isHostedEnvironment());
    DebugModes::DebugModeManager::getInstance().setMode("ForceHostedEnvironment", true);
    EXPECT_TRUE(product().isHostedEnvironment());
}

TEST(SystemSettings, ReadsDotNetAndAccountControlFromTheRegistry) {
    EXPECT_EQ(SystemSettings().dotNetVersion, u".NET Registry Key not found");
    RegistryWriteAccess dotNet(HKEY_LOCAL_MACHINE, u"Software\\Microsoft\\NET Framework Setup\\NDP\\v4",
                               u"Full");
    RegistryWriteAccess policy(HKEY_LOCAL_MACHINE, u"Software\\Microsoft\\Windows\\CurrentVersion\\Policies",
                               u"System");
    EXPECT_EQ(SystemSettings().dotNetVersion, u"Pre-4.5 (Release value not present)");
    dotNet.writeString(u"Version", u"4.5");
    dotNet.writeDWord(u"Release", 379892);
    policy.writeDWord(u"EnableLUA", 2);
    EXPECT_EQ(SystemSettings().dotNetVersion, u"4.5(379892)");
    EXPECT_FALSE(SystemSettings().isDotNetInstalled || SystemSettings().isUACOn);
    dotNet.writeDWord(u"Release", 379893);
    policy.writeDWord(u"EnableLUA", 1);
    EXPECT_TRUE(SystemSettings().isDotNetInstalled && SystemSettings().isUACOn);
}

TEST(SystemSettings, NamesOnlyTheVersionsItKnows) {
    EXPECT_EQ(product().getMicrosoftWindowsPlatform(), u"Microsoft Windows 10");
    EXPECT_EQ(int(product().vmkGetWindowsVersion()), 13);
    EXPECT_EQ(SystemSettings::nameOf(SystemSettings::versionOf({0, 6, 4, 0, 2, {}})), u"Microsoft Windows");
}
