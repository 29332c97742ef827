#include "Bedrock/Options/Folders/AutoName.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Options/Folders/FolderName.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Bedrock/Options/Languages/National.h"
#include "Bedrock/Options/Product/DeploymentSettings.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Product/ManageProductDisciplines.h"
#include "Bedrock/Options/Product/UIlessClientUtil.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Base/Exceptions.h"
#include "Platform/Faults/Debugger.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

#include <algorithm>

namespace {

AString resourceText(const TCHAR* name, int id) { return AString().loadStr(ResourceId(name, id)); }

// Without a folder there is no path, instead of one at the root.
AString below(const AString& folder, const AString& name) {
    return folder.isEmpty() ? folder : folder + u"\\" + name;
}

// A special folder that the command line never redirects.
AString systemFolder(int csidl, int flags = 0) {
    return specialFolders().getSpecialFolderPath(csidl, flags | FolderSpec::NoOverride);
}

// `subfolder` of the maker's folder in a special folder. A redirected folder stands for all of that.
AString makersFolder(int csidl, const AString& subfolder, int flags = 0) {
    bool isRedirected = false;
    const AString folder =
        specialFolders().getSpecialFolderPath(csidl, flags | FolderSpec::CreateIfNeeded, &isRedirected);
    return isRedirected ? folder : below(folder, AutoName::getCorvanta() + u"\\" + subfolder);
}

AString releaseSubfolder() {
    return UIlessClientUtil::getProductRootName(/*lt=*/false) + u"\\" +
           asFolderName(UIlessClientUtil::getProductReleaseName());
}

AString addinsFolder(int csidl) {
    const AString root = UIlessClientUtil::getUniqueProductRootName(getManageProductDisciplines().isLT());
    return makersFolder(
        csidl, asFolderName(root) + u"\\Addins\\" + asFolderName(UIlessClientUtil::getProductReleaseNumber()),
        FolderSpec::NoOverride);
}

AString languageFolder(const TCHAR* subfolder) {
    for (const AString& locale : {National::getOstinLanguageName(), AString(u"en-US")}) {
        const AString folder = AutoName::installedDirectory() + subfolder + locale;
        if (!locale.isEmpty() && FileUtil::dirExists(folder)) return folder;
    }
    return AutoName::installedDirectory();
}

AString topFolder(const TCHAR* name) {
    const AString installation = AString(AutoName::installedDirectory()).trimRight(u"\\/");
    const AString folder = installation.left(std::max(installation.reverseFind(u'\\'), 0)) + u"\\" + name;
    return FileUtil::dirExists(folder) ? folder : AString();
}

AString findDataFile(const AString& name) {
    return below(product().isInstalled() ? AutoName::getCurrentUsersDataFilePath()
                                         : AutoName::installedDirectory(),
                 name);
}

// Empty if the variable is missing or too long for a folder.
AString folderFromEnvironment(const TCHAR* variable) {
    constexpr int longest = 1023;
    AString folder;
    folder.getEnvironmentVariable(variable);
    if (folder.getLength() > longest) return {};
    return folder[0] == u'/' ? AString(GetFullPathNameW(folder)) : folder;
}

AString firstDataLibrary() {
    NamedPaths libraries;
    getOptions()->getDataLibraryLocations(libraries);
    return libraries.empty() ? FileUtil::currentDirectory() : libraries[0].second;
}

} // namespace

AutoName::Cache AutoName::recall(Cache AutoName::* cache) {
    AutoName& self = singleton();
    const std::lock_guard lock(self.m_mutex);
    return self.*cache;
}

void AutoName::remember(Cache AutoName::* cache, const AString& path) {
    AutoName& self = singleton();
    const std::lock_guard lock(self.m_mutex);
    self.*cache = path;
}

template <class Find> AString AutoName::cached(Cache AutoName::* cache, Find find) {
    if (const Cache known = recall(cache); known && !known->isEmpty()) return *known;
    const AString path = find(); // without the lock: one folder builds on another
    remember(cache, path);
    return path;
}

template <class Find> AString AutoName::cachedEvenIfEmpty(Cache AutoName::* cache, Find find) {
    const Cache known = recall(cache);
    return known ? *known : cached(cache, find);
}

void AutoName::establishPrecursors() {
    specialFolders();
    BroadcastType::addReceiver<&AutoName::processBroadcastManagerStateChange>();
}

unsigned AutoName::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    return broadcast.state() == ManagerState::InitManagers;
}

// --- Names and versions

const AString& AutoName::getProductExecutableName() { return bootstrapInfo().executableName; }
const AString& AutoName::getProductExecutablePath() { return bootstrapInfo().executablePath; }
const AString& AutoName::vmkVersionString() { return bootstrapInfo().versionString; }
const AString& AutoName::vmkBranchString() { return bootstrapInfo().branchString; }
AString AutoName::getProductInternalName() { return product().getProductInternalName(); }
AString AutoName::getProductMarketingName() { return product().getProductMarketingName(); }
AString AutoName::getProductReleaseName(bool releasedForm) {
    return product().getProductReleaseName(releasedForm);
}
AString AutoName::getProductReleaseNumber(bool releasedForm) {
    return product().getProductReleaseNumber(releasedForm);
}
AString AutoName::getProductReleaseSubNumber() { return product().getProductReleaseSubNumber(); }
AString AutoName::getProductTLA() { return product().getProductTLA(); }

AString AutoName::getCorvanta() {
    const AString name = resourceText(u"Ascii_Bedrock_ProductNamePrefix", 9470);
    if (name.isEmpty()) dbgAssertionFailed();
    return name;
}

AString AutoName::getCorvantaProductReleaseName(bool releasedForm) {
    AString name = getProductReleaseName(releasedForm);
    name.replace(getCorvanta(), u"");
    return name.trim();
}

// --- Registry paths

AString AutoName::getMaterialLibraryRegistryPath() {
    return getWow6432RegistryRootPath() + u"\\Corvanta\\CRVNAssetLibrary\\2019";
}
AString AutoName::getTextureLibraryRegistryPath() {
    return getWow6432RegistryRootPath() + u"\\Corvanta\\CRVNTextureLibrary";
}
AString AutoName::getProductReleaseRegistryRelativePath() {
    return AString().format("Software\\Corvanta\\Ostin\\%s", getProductReleaseName(/*releasedForm=*/true));
}

// --- The installation

const AString& AutoName::installedDirectory() { return bootstrapInfo().installedDirectory; }
AString AutoName::samplesDirectory() { return installedDirectory() + u"\\Samples"; }
AString AutoName::getInternalAddinsDedicatedPath() { return installedDirectory() + u"\\AddIns"; }
AString AutoName::getConceptualEnergyAnalysisLibPath() {
    return getInternalAddinsDedicatedPath() + u"\\EnergyAnalysis";
}
AString AutoName::getFamilyDumpDirectory() {
    return unrelativizePath(u"..\\Data\\") + resourceText(u"IDS_FOLDER_FAMILY_DUMPS", 790);
}
AString AutoName::getLanguageResourceDirectory() { return languageFolder(u"\\"); }
AString AutoName::getHelpDirectory() { return languageFolder(u"\\Help\\"); }

// --- Folders beside the installation

AString AutoName::getProjectsTopDir() {
    return cachedEvenIfEmpty(&AutoName::m_journalsTop, [] {
        const AString folder = topFolder(u"Journals");
        return folder.isEmpty() ? FileUtil::currentDirectory() : folder;
    });
}

AString AutoName::getMacrosTopDir() {
    return cachedEvenIfEmpty(&AutoName::m_macrosTop, [] { return topFolder(u"Macros"); });
}

AString AutoName::getDataTopDir() {
    return cachedEvenIfEmpty(&AutoName::m_dataTop, [] { return topFolder(u"Data"); });
}

AString AutoName::getRegressionTopDir() {
    return cachedEvenIfEmpty(&AutoName::m_regressionTop, [] { return topFolder(u"Regression"); });
}

AString AutoName::getLegacyDataTopDir() { return getRegressionTopDir() + u"\\Legacy Data"; }

AString AutoName::macrosDirectory() {
    const AString folder = getMacrosTopDir();
    return folder.isEmpty() ? FileUtil::currentDirectory() : folder;
}

AString AutoName::getQATestDataTopDir() {
    return cached(&AutoName::m_testDataTop, [] {
        const AString folder = folderFromEnvironment(u"OSTINQATESTDATAPATH");
        return folder.isEmpty() ? AString(u"\\\\testdata.corvanta.example\\QA_TestData") : folder;
    });
}

// --- Folders of all users

AString AutoName::allUsersAppDataDirectory() {
    return cached(&AutoName::m_allUsersData, [] {
        const AString folder =
            makersFolder(CSIDL_COMMON_APPDATA, asFolderName(UIlessClientUtil::getProductTLAAndNumber()));
        if (!FileUtil::dirExists(folder)) FileUtil::createDirectory(folder);
        return folder;
    });
}

AString AutoName::allUsersAppDataDirectoryIfPossible() {
    const int flags = FolderSpec::CreateIfNeeded | FolderSpec::FailureAllowed;
    if (specialFolders().getSpecialFolderPath(CSIDL_COMMON_APPDATA, flags).isEmpty()) return {};
    try {
        return allUsersAppDataDirectory();
    } catch (CFileException* failure) {
        const OwnedException owned(failure);
        return {};
    }
}

AString AutoName::getAllUsersAddinsDedicatedPath() {
    return cached(&AutoName::m_allUsersAddins, [] {
        const AString folder = addinsFolder(CSIDL_COMMON_APPDATA);
        if (!FileUtil::createDirectoryIfPossible(folder))
            dbgWarn(AString().format("Problems with creating addins dedicated folder for - %s.", folder));
        return folder;
    });
}

AString AutoName::getMacroPath() {
    return cached(&AutoName::m_macros, [] {
        const AString subfolder = asFolderName(UIlessClientUtil::getUniqueProductRootName(/*lt=*/false)) +
                                  u"\\Macros\\" + getProductReleaseNumber(/*releasedForm=*/true) + u"\\" +
                                  getProductMarketingName();
        return makersFolder(CSIDL_COMMON_APPDATA, subfolder, FolderSpec::NoOverride);
    });
}

// The system's own folder is always there; the one that stands in for it here may have to be created.
AString AutoName::getSystemDataPath() {
    return systemFolder(CSIDL_COMMON_APPDATA, FolderSpec::CreateIfNeeded);
}

AString AutoName::getCorvantaSharedDirectory() {
    return cached(&AutoName::m_makerShared, [] {
        return below(systemFolder(CSIDL_PROGRAM_FILES_COMMON),
                     resourceText(u"Ascii_Bedrock_CorvantaSharedFolder", 9482));
    });
}

AString AutoName::getOstinSharedDirectory() {
    return below(getCorvantaSharedDirectory(), resourceText(u"Ascii_Bedrock_OstinSharedFolder", 9483));
}

AString AutoName::getSystemDirectory() { return GetSystemDirectoryW(); }
AString AutoName::getWindowsDirectory() { return GetWindowsDirectoryW(); }

AString AutoName::contentDirectory() {
    return cached(&AutoName::m_content, [] {
        return below(folderFromEnvironment(u"SystemDrive"),
                     u"ProgramData\\" + getCorvanta() + u"\\" + getProductTLA() + u" " +
                         getProductReleaseNumber(/*releasedForm=*/true));
    });
}

// --- The user's data folder

AString AutoName::getCurrentUsersDataFilePath() {
    return cached(&AutoName::m_currentUsersData,
                  [] { return makersFolder(CSIDL_APPDATA, releaseSubfolder(), FolderSpec::FailureAllowed); });
}

void AutoName::createCurrentUsersDataFolder() {
    const AString webServicesFolder = makersFolder(CSIDL_APPDATA, u"WebServices", FolderSpec::FailureAllowed);
    for (const AString& folder : {getCurrentUsersDataFilePath(), webServicesFolder})
        if (!folder.isEmpty()) FileUtil::createDirectoryIfPossible(folder);
}

AString AutoName::getCurrentUsersAddinsDataFilePath() {
    return below(getCurrentUsersDataFilePath(), u"AddinsData");
}
AString AutoName::getWebServicesCache() {
    return below(getCurrentUsersDataFilePath(), u"WebServicesCache\\");
}
AString AutoName::getKeyboardShortcutsFile() {
    return below(getCurrentUsersDataFilePath(), u"KeyboardShortcuts.xml");
}
AString AutoName::getConceptualEnergyAnalysisDataPath() {
    return below(getCurrentUsersDataFilePath(), u"Lumiq");
}

AString AutoName::getUIStateFilename() {
    const AString folder = below(getCurrentUsersDataFilePath(), asFolderName(National::getOstinXXX()));
    if (!folder.isEmpty()) FileUtil::createDirectoryIfPossible(folder);
    return below(folder, u"UIState.dat");
}

AString AutoName::getMaterialUIConfigFile() { return findDataFile(u"MaterialUIConfig.xml"); }
AString AutoName::getOmniClassTaxonomyFilename() { return findDataFile(u"OmniClassTaxonomy.txt"); }
AString AutoName::getUniformatClassificationsSerializedFilename() {
    return findDataFile(u"UniformatClassifications.txt");
}
AString AutoName::getZqfFontmapFilename() {
    return findDataFile(product().isInstalled() ? u"zqffontmap.txt" : u"..\\Data\\zqffontmap.txt");
}

AString AutoName::findIniFile(Cache AutoName::* cache, const TCHAR* name) {
    return cached(cache, [name] {
        const AString fileName = AString(name) + u".ini";
        const AString configured = bootstrapInfo().configurationFolder() + u"\\" + fileName;
        return forceJournalingPaths() && FileUtil::fileExists(configured) ? configured
                                                                          : findDataFile(fileName);
    });
}

AString AutoName::getOstinIniFilename() { return findIniFile(&AutoName::m_productIni, u"Ostin"); }
AString AutoName::getDebugIniFilename() { return findIniFile(&AutoName::m_debugIni, u"Debug"); }

bool AutoName::overrideOstinIniFilename(const AString& path) {
    if (!FileUtil::fileExists(path)) return false;
    // A relative path would name another file after each change of the current folder.
    remember(&AutoName::m_productIni, FileUtil::unrelativizePath(path, FileUtil::currentDirectory()));
    return true;
}

// --- Other folders of the user

AString AutoName::getCurrentUserAddinsDedicatedPath() {
    return cached(&AutoName::m_currentUsersAddins, [] {
        const AString folder = addinsFolder(CSIDL_APPDATA);
        if (!FileUtil::createDirectoryIfPossible(folder))
            dbgWarn(AString().format("Problems with creating addins dedicated folder for %s", folder));
        return folder;
    });
}

AString AutoName::myDocumentsDirectory() {
    return cached(&AutoName::m_myDocuments,
                  [] { return systemFolder(CSIDL_PERSONAL, FolderSpec::CreateIfNeeded); });
}

AString AutoName::getCloudSharedLocalFolderName() {
    return FYI::filePlaying() ? u"_CC" : u"CollaborationCache";
}

AString AutoName::getPathForCloudSharedLocalFiles() {
    const AString name = getCloudSharedLocalFolderName();
    if (FYI::filePlaying()) return AString().format("%s\\%s", journalDirectory(/*home=*/false), name);

    AString account = getOptions()->getUserId();
    if (account.isEmpty()) account = getOptions()->getUsernameAsAString();
    const AString folder = makersFolder(CSIDL_LOCAL_APPDATA, releaseSubfolder() + u"\\" + name);
    return account.isEmpty() ? folder : below(folder, asFolderName(account));
}

AString AutoName::tempDirectory() { return FileUtil::tempDirectory(); }
AString AutoName::tempFileName() { return FileUtil::tempFileName(); }
AString AutoName::getUniqueTempFolderName() { return FileUtil::getUniqueTempFolderName(); }

// --- Folders from the options

AString AutoName::getPathForUserFiles() {
    return cached(&AutoName::m_userFiles, [] { return getOptions()->getDefaultPathForUserFiles(); });
}

AString AutoName::getPathForPointCloudFiles() {
    return cached(&AutoName::m_pointClouds, [] { return getOptions()->getRootPathForPointClouds(); });
}

void AutoName::setPathForUserFiles(const AString& folder) { remember(&AutoName::m_userFiles, folder); }
void AutoName::setPathForPointCloudFiles(const AString& folder) {
    remember(&AutoName::m_pointClouds, folder);
}

AString AutoName::templatesDirectory() { return getOptions()->getFamilyTemplatePath(); }
AString AutoName::annotationSymbolTemplatesDirectory() {
    return templatesDirectory() + u"\\" + resourceText(u"IDS_FOLDER_ANNOTATIONS", 40373);
}
AString AutoName::conceptModelsTemplatesDirectory() {
    return templatesDirectory() + u"\\" + resourceText(u"IDS_FOLDER_CONCEPT_MODELS", 40374);
}
AString AutoName::titleblockTemplatesDirectory() {
    return templatesDirectory() + u"\\" + resourceText(u"IDS_FOLDER_TITLEBLOCKS", 40372);
}

AString AutoName::getPathKindPath(PathKind kind) {
    switch (kind) {
    case PathKind::UserFiles:
        return getPathForUserFiles();
    case PathKind::Temporary:
        return tempDirectory();
    case PathKind::AllUsersAppData:
        return allUsersAppDataDirectory();
    case PathKind::DataLibrary:
        return firstDataLibrary();
    case PathKind::Templates:
        return templatesDirectory();
    case PathKind::MyDocuments:
        return myDocumentsDirectory();
    case PathKind::Current:
        return FileUtil::currentDirectory();
    case PathKind::Installation:
        return installedDirectory();
    case PathKind::PointClouds:
        return getPathForPointCloudFiles();
    case PathKind::Samples:
        return samplesDirectory();
    }
    return {};
}

// --- Journals. Crash handling calls these, so they take no lock.

AString AutoName::journalDirectory(bool home) {
    const AString playing = !home ? getJournalMgr()->getCurrentlyPlayingFolder() : AString();
    return playing.isEmpty() ? singleton().m_journalHome : playing;
}

void AutoName::setJournalHomeDirectory(const AString& folder) { singleton().m_journalHome = folder; }

AString AutoName::dumpDirectory() {
    const AString folder = journalDirectory(/*home=*/false);
    if (!folder.isEmpty()) return folder;
    const AString& usersFolder = bootstrapInfo().journalsFolder;
    return FileUtil::dirExists(usersFolder) ? usersFolder : AString(GetTempPathW());
}

void AutoName::onStartJournaling(bool force) {
    singleton().m_forceJournalingPaths = force;
    setJournalHomeDirectory(force ? FileUtil::currentDirectory() : getProjectsTopDir());
    const AString usersFolder =
        !force && product().isInstalled() ? UIlessClientUtil::getJournalsFolder() : AString();
    if (usersFolder.isEmpty()) return;
    if (!FileUtil::dirExists(usersFolder) && FileUtil::createDirectoryIfPossible(usersFolder))
        platform::makePrivate(usersFolder);
    setJournalHomeDirectory(usersFolder);
}

bool AutoName::forceJournalingPaths() { return singleton().m_forceJournalingPaths; }
AString AutoName::recordingJournalName() {
    return FYI::fileRecording() ? getMiniDumpJournalName() : AString();
}
AString AutoName::getMiniDumpJournalName() { return logging().recordingJournalFilename(); }

// --- The account of the energy-analysis service

bool AutoName::getSubscriptionCredentials(AString& user, AString& password) {
    const DeploymentSettings defaults;
    user = getOptions()->getCEAUser();
    if (user.isEmpty()) user = defaults.get(u"EnergyAnalysis", u"Account");
    password = getOptions()->getCEAPassword();
    if (password.isEmpty()) password = defaults.get(u"EnergyAnalysis", u"Password");
    return true;
}

void AutoName::setSubscriptionCredentials(const AString&, const AString&) {
    AfxMessageBox(u"AutoName::setSubscriptionCredentials() is not implemented yet.");
}
