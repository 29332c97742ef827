#include "Bedrock/Options/AutoName.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Options/ManageProduct.h"
#include "Bedrock/Options/SpecialFolders.h"
#include "Bedrock/Options/UIlessClientUtil.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/Environment.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Files/Paths.h"

#include <algorithm>

void AutoName::establishPrecursors() { specialFolders(); }

const AString& AutoName::installedDirectory() { return bootstrapInfo().installedDirectory; }
const AString& AutoName::getProductExecutableName() { return bootstrapInfo().executableName; }
const AString& AutoName::getProductExecutablePath() { return bootstrapInfo().executablePath; }
const AString& AutoName::vmkVersionString() { return bootstrapInfo().versionString; }
const AString& AutoName::vmkBranchString() { return bootstrapInfo().branchString; }
AString AutoName::getProductReleaseName(bool releasedForm) {
    return product().getProductReleaseName(releasedForm);
}
AString AutoName::getProductReleaseNumber(bool releasedForm) {
    return product().getProductReleaseNumber(releasedForm);
}
AString AutoName::getProductTLA() { return product().getProductTLA(); }

AString AutoName::journalDirectory(bool home) {
    const AString playing = !home ? getJournalMgr()->getCurrentlyPlayingFolder() : AString();
    return playing.isEmpty() ? singleton().m_journalHome : playing;
}

AString AutoName::dumpDirectory() {
    const AString folder = journalDirectory(false);
    if (!folder.isEmpty()) return folder;
    const AString& usersFolder = bootstrapInfo().journalsFolder;
    return FileUtil::dirExists(usersFolder) ? usersFolder : AString(GetTempPathW());
}

AString AutoName::getMiniDumpJournalName() { return logging().recordingJournalFilename(); }

void AutoName::setJournalHomeDirectory(const AString& folder) { singleton().m_journalHome = folder; }

void AutoName::onStartJournaling(bool force) {
    singleton().m_forceJournalingPaths = force;
    setJournalHomeDirectory(force ? FileUtil::currentDirectory() : getProjectsTopDir());
    const bool isInstalled = product().isRealInstall() || product().isRealUIlessInstall();
    const AString usersFolder = !force && isInstalled ? UIlessClientUtil::getJournalsFolder() : AString();
    if (usersFolder.isEmpty()) return;
    if (!FileUtil::dirExists(usersFolder) && FileUtil::createDirectoryIfPossible(usersFolder))
        platform::makePrivate(usersFolder);
    setJournalHomeDirectory(usersFolder);
}

bool AutoName::forceJournalingPaths() { return singleton().m_forceJournalingPaths; }

AString AutoName::getProjectsTopDir() {
    AString& folder = singleton().m_projectsTopDir;
    if (!folder.isEmpty()) return folder;
    const AString installation = AString(installedDirectory()).trimRight(u"\\/");
    folder = installation.left(std::max(installation.reverseFind(u'\\'), 0)) + u"\\Journals";
    if (!FileUtil::dirExists(folder)) folder = FileUtil::currentDirectory();
    return folder;
}

AString AutoName::getCurrentUsersDataFilePath() {
    AString& folder = singleton().m_currentUsersDataFolder;
    if (!folder.isEmpty()) return folder;
    bool isOverridden = false;
    folder = specialFolders().getSpecialFolderPath(
        {CSIDL_APPDATA, FolderSpec::CreateIfNeeded | FolderSpec::FailureAllowed}, &isOverridden);
    if (!isOverridden && !folder.isEmpty()) folder += u"\\Corvanta\\Ostin\\" + getProductReleaseName(true);
    return folder;
}

AString AutoName::getOstinIniFilename() {
    Latch<AString>& found = singleton().m_productIni;
    if (found.isLatched()) return found.get();
    const AString besideJournal = bootstrapInfo().configurationFolder() + u"\\Ostin.ini";
    if (forceJournalingPaths() && FileUtil::fileExists(besideJournal)) {
        found.latch(besideJournal);
        return found.get();
    }
    const bool isInstalled = product().isRealInstall() || product().isRealUIlessInstall();
    const AString folder = isInstalled ? getCurrentUsersDataFilePath() : installedDirectory();
    if (folder.isEmpty()) return {};
    found.latch(folder + u"\\Ostin.ini");
    return found.get();
}

AString AutoName::newFile(const AString& folder, const AString& name, const AString& extension, int number,
                          int firstNumber) {
    if (number < 0) {
        Arr<AString> files;
        FileUtil::listFileNames(folder, name + u"*", files);
        const AString ending = AString(extension).trimLeft(u'.');
        number = 1;
        for (const AString& file : files) {
            int taken = 0, first = 0;
            if (FileUtil::splitNumberedFileName(file, name, ending, &taken, &first) && first < 0 &&
                taken < INT32_MAX)
                number = std::max(number, taken + 1);
        }
    }
    return FileUtil::unsplit(folder, name, extension, number, firstNumber);
}
