#include "Bedrock/Options/Product/ManageProduct.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Managers/Sessions/SessionMetrics.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/Product/DeploymentSettings.h"
#include "Bedrock/Options/Product/EditionTexts.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Registry/RegUtil.h"
#include "Platform/System/ChildProcess.h"

namespace {

const EditionTexts* requireEdition(AccessProduct product) {
    const EditionTexts* const edition = EditionTexts::find(product);
    if (!edition) dbgCrash("invalid product configured");
    return edition;
}

AString textOf(const EditionTexts* edition, AConstResourceId EditionTexts::* text) {
    return edition ? AString().loadStr(edition->*text) : AString();
}

AString productPage(AccessProduct product) {
    const AString page = DeploymentSettings().getAddress(u"Product", u"https://www.corvanta.example/ostin");
    return product == AccessProduct::OstinLT ? page + u"lt" : page;
}

AString lowerCaseLanguage() { return National::getOstinXXX().toLower(); }

// Reads the value in the keys "R1", "R1.0" ... "R20.26", for the prefix "R". The last one that is there
// counts.
AString latestInstalled(const TCHAR* keyPrefix, const TCHAR* valueName) {
    constexpr int lastMajor = 20, lastMinor = 26, mostBytes = 512;
    AString id;
    const auto readFrom = [&](const AString& keyName) {
        HKEY key = nullptr;
        if (!RegUtil::openRegKey(HKEY_LOCAL_MACHINE, bootstrapInfo().registryRoot, keyName, &key)) return;
        RegUtil::readRegString(key, valueName, mostBytes, &id);
        RegCloseKey(key);
    };
    for (int major = 1; major <= lastMajor; ++major) {
        readFrom(AString().format("%s%d", keyPrefix, major));
        for (int minor = 0; minor <= lastMinor; ++minor)
            readFrom(AString().format("%s%d.%d", keyPrefix, major, minor));
    }
    return id;
}

void noteNumber(int value, const TCHAR* name) { FYI::fyiComment(AString().format("%20d=%s", value, name)); }
void noteText(const AString& value, const TCHAR* name) {
    FYI::fyiComment(AString().format("%20s=%s", value, name));
}
void noteFlag(bool value, const TCHAR* name) { noteText(value ? u"true" : u"false", name); }
void noteFolder(const AString& folder, const TCHAR* name) {
    FYI::fyiComment(u"\"" + folder + u"\"");
    FYI::fyiComment(AString().format("               =%s", name));
}

} // namespace

ManageProduct::ManageProduct() : m_configuration(ProductConfiguration::from(DeploymentSettings())) {}

void ManageProduct::establishPrecursors() {
    managePrivateProfiles();
    BroadcastType::addReceiver<&ManageProduct::processBroadcastManagerStateChange>();
}

unsigned ManageProduct::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    if (broadcast.state() != ManagerState::InitManagers) return 0;
    noteSystemSettings();
    recomputeDorrelStringsIfNeeded(/*force=*/false);
    return 1;
}

AString ManageProduct::getProductInternalName() const {
    const EditionTexts* const edition = requireEdition(configuredProduct());
    return edition ? edition->name : u"";
}

AString ManageProduct::getPackageReleaseName() const {
    return textOf(requireEdition(configuredProduct()), &EditionTexts::releaseName);
}

AString ManageProduct::getProductReleaseName(bool releasedForm) const {
    if (!m_configuration.prototypeName.isEmpty()) return m_configuration.prototypeName;
    return textOf(EditionTexts::find(configuredProduct()), isPreRelease() && !releasedForm
                                                               ? &EditionTexts::preReleaseName
                                                               : &EditionTexts::releaseName);
}

AString ManageProduct::getProductReleaseNumber(bool releasedForm) const {
    return textOf(requireEdition(configuredProduct()), isPreRelease() && !releasedForm
                                                           ? &EditionTexts::preReleaseNumber
                                                           : &EditionTexts::releaseNumber);
}

AString ManageProduct::getProductReleaseSubNumber() const {
    return AString().loadStr(ResourceId(u"Ascii_Bedrock_ReleaseSubNumOstin", 9501));
}

AString ManageProduct::getProductTLA() const {
    return textOf(requireEdition(configuredProduct()), &EditionTexts::threeLetters);
}

AString ManageProduct::getContentSearchProdID() const {
    AString id = getProductReleaseName(/*releasedForm=*/true);
    id.replace(u' ', u':');
    return id;
}

AString ManageProduct::removeVerticalName(AString text) {
    text.replace(u"LT ", u"");
    return text;
}

AString ManageProduct::getProductURL() const {
    return productPage(configuredProduct()) + u"-" + lowerCaseLanguage();
}

AString ManageProduct::getProductSupportURL() const {
    return productPage(configuredProduct()) + u"-support-" + lowerCaseLanguage();
}

AString ManageProduct::getProductCommunityURL() const {
    const DeploymentSettings settings;
    const AString page =
        configuredProduct() == AccessProduct::OstinLT
            ? settings.getAddress(u"CommunityLT", u"https://www.corvanta.example/ostinlt-community-")
            : settings.getAddress(u"Community", u"https://www.corvanta.example/ostin-community-");
    return page + lowerCaseLanguage();
}

AString ManageProduct::getProductEssentialSkillsURL() const {
    AString server = getOptions()->getOnlineHelpServer();
    if (server.right(1) != u"/") server += u"/";
    return AString().format("%sOstin_LT/enu/Community/Videos/Essential_Skills/", server);
}

AString ManageProduct::getProductGraphicsHardwareURL() const {
    return textOf(EditionTexts::find(configuredProduct()), &EditionTexts::graphicsHardwareURL);
}

AString ManageProduct::getProductWebContentLibraryURL() const {
    return AString().loadStr(ResourceId(u"IDS_ASCII_WEB_CONTENT_LIBRARY_URL", 1999));
}

AString ManageProduct::getCorvantaBuildingSolutionsURL() const {
    return DeploymentSettings().getAddress(u"BuildingSolutions", u"https://www.corvanta.example/videos");
}

AString ManageProduct::getProductStructuralSubscriptionExtensionsURL() const {
    return DeploymentSettings().getAddress(u"StructuralExtensions",
                                           u"https://www.corvanta.example/extensions");
}

AString ManageProduct::getProductThirdPartyLearningContentURL() const {
    return DeploymentSettings().getAddress(u"LearningContent", u"https://www.corvanta.example/learning");
}

bool ManageProduct::isRealInstall() const { return bootstrapInfo().realInstall; }
bool ManageProduct::isRealUIlessInstall() const { return bootstrapInfo().realUIlessInstall; }
bool ManageProduct::isHostedEnvironment() const {
    return bootstrapInfo().hosted || DebugModes::ForceHostedEnvironment.isSet();
}

AString ManageProduct::getBinaryName() const { return AutoName::installedDirectory() + u"\\TarnDriverN.dll"; }

AString ManageProduct::getDeskWardenControlRegistryPath() const {
    return bootstrapInfo().registryRoot + u"\\Components\\DeskWardenControl";
}

AString ManageProduct::getServicePackID() const {
    const AString id = latestInstalled(u"R", u"OzID");
    return id.isEmpty() ? latestInstalled(u"ServicePack", u"ServicePackID") : id;
}

int ManageProduct::getInstalledHotFixes(Arr<AString>* list) const {
    if (!list) return 0;
    if (!isRealInstall()) return list->size();
    const AString& path = bootstrapInfo().identityIniPath;
    Arr<AString> sections;
    managePrivateProfiles().getPrivateProfileSectionNames(&sections, path);
    for (const AString& section : sections) {
        if (section.left(2).compareNoCase(u"HF") != 0) continue;
        const auto valueOf = [&](const TCHAR* key) {
            return managePrivateProfiles().getPrivateProfileString(section, key, u"", path);
        };
        const AString description = valueOf(u"description");
        const bool isHotFix = valueOf(u"hotfix").compareNoCase(u"yes") == 0;
        const bool isSuperseded = valueOf(u"superseded").compareNoCase(u"yes") == 0;
        if (isHotFix && !isSuperseded && !description.isEmpty())
            list->appendOne(AString().format("%s: %s", section, description));
    }
    return list->size();
}

void ManageProduct::setZQHSessionId(const AString& id) {
    if (!m_usageSessionId.isLatched()) m_usageSessionId.latch(id);
}

void ManageProduct::setZQHUserId(const AString& id) {
    if (!m_usageUserId.isLatched()) m_usageUserId.latch(id);
}

const SystemSettings& ManageProduct::systemSettings() const {
    std::call_once(m_systemSettingsRead, [this] { m_systemSettings.emplace(); });
    return *m_systemSettings;
}

void ManageProduct::noteSystemSettings() const {
    const SystemSettings& system = systemSettings();
    FYI::fyiComment(u"SystemSettings:");
    noteNumber(system.usableProcessors, u"multiCoreCharacteristic");
    noteFlag(system.isDotNetInstalled, u"isDotNetInstalled");
    noteText(system.dotNetVersion, u"dotNetInstalledVersionString");
    if (FYI::isVerboseFyi()) {
        noteNumber(int(system.windowsVersion), u"vmkGetWindowsVersion");
        noteFlag(system.isUACOn, u"isUACOn");
        noteFlag(system.isWin2000orNewer, u"isWin2000orNewer");
        noteFolder(system.windowsDirectory, u"windowsDirectory");
        noteFolder(system.systemDirectory, u"systemDirectory");
    }
    noteFlag(system.isCallbackFilterDisabled, u"isProcessUserModeExceptionPolicyDisabledForCallbackFilter");
}

bool ManageProduct::launchExecutable(const AString& commandLine, bool /*show*/, bool wait) const {
    if (FYI::g_FyiFilter & FYI::VerboseNotes)
        FYI::fyiComment(AString().format("launch-> %s", commandLine), /*timeStamped=*/false, /*bare=*/false,
                        JournalCommentOutput::WhenVerbose);
    const std::vector<CString> arguments = CommandLineToArgvW(commandLine);
    if (arguments.empty() || AutoName::installedDirectory().isEmpty()) return false;
    platform::ChildProcess child(AutoName::unrelativizePath(arguments[0]), arguments);
    if (!child.isStarted()) return false;
    return !wait || child.wait().value_or(0) == 0;
}

void ManageProduct::recomputeDorrelStringsIfNeeded(bool force) {
    if (force || !m_crashReportSwitches.isPrepared) m_crashReportSwitches = DorrelStrings::prepare();
}

bool ManageProduct::sendMiniDump(const AString& dumpPath, const Arr<AString>& extraFiles, bool wait,
                                 AString* productName) {
    recomputeDorrelStringsIfNeeded(/*force=*/false);
    SessionMetrics::onCrashedSession();
    const AString commandLine =
        CrashReportCommand::compose(m_crashReportSwitches, dumpPath, extraFiles, productName);
    return launchExecutable(commandLine, /*show=*/true, wait);
}
