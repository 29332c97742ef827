// The two initialisers that run before all others of the library, and whose destructors run after all others.
#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Ending.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Managers/Libraries/ManageResourceMap.h"
#include "Bedrock/Managers/Sessions/SessionMetrics.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Options/Folders/FolderName.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Tasks/Parallel/TuningConfiguration.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Files/Environment.h"
#include "Platform/System/Resources.h"

// The steps build on each other: paths first, then tuning, the log, the special folders and the
// profiles. The phase tells which step is under way; an exception leaves it at that number, and
// only a full run sets it to 0.
void BootstrapInfo::run() {
    getJournalMgr(); // makes the one that is current until the application has its own
    startDirectory = FileUtil::currentDirectory();
    journalFolderArg = FileUtil::getJournalFolderFromCommandLine();
    installedDirectory = FileUtil::determineInstallationFolder(FileUtil::getBootstrapHandle(), false);
    executablePath = FileUtil::determineInstallationFolder(nullptr, true);
    const FileUtil::Split executable(executablePath);
    executableName = executable.name + executable.extension;

    phase = 2;
    getMainThreadInfo().bootstrap();
    phase = 3;
    // The file is looked for in installedDirectory, so that has to be set by now.
    TuningConfiguration::loadFromIni(installedDirectory + u"\\debug.ini");
    TuningConfiguration::applySoftHeapLimit();
    phase = 4;
    ManageLogging::changeActiveLog({}); // from here on comments are recorded
    // The sink is set only after the active log, so the first comment has somewhere to go.
    FYI::setCommentSink(ActiveLog::writeComment);
    FYI::fyiComment("bootstrap: switchable allocators configured");
    testConfigFolderArg = FileUtil::getTestConfigFolderFromCommandLine();
    bool hasLocalBasePath = false;
    AString localBasePath;
    // Settles hasLocalBasePath and localBasePath, which configurePathOverriding() needs further
    // down.
    FileUtil::evaluateCommandLinePaths(hasLocalBasePath, SessionMetrics::areMetricsNeeded(), localBasePath);
    FileUtil::evaluateCommandLineOptions(hosted);

    versionString = u"20190808_0900(x64)";
    branchString = u"RELEASE_2019";
    // versionString keeps the value above if the executable has no product version. repositoryKey
    // is built from it below.
    readProductVersion(versionString, executablePath);
    identityIniPath = installedDirectory + u"\\Identity.ini";
    realInstall = FileUtil::fileExists(identityIniPath);
    clientIniPath = installedDirectory + u"\\OzClient.ini";
    realUIlessInstall = FileUtil::fileExists(clientIniPath);

    TuningConfiguration::publishElemTable();

    // Stays in force until run() returns or throws, so the steps below see the bootstrap module.
    const TemporaryValueSetter<HMODULE> bootstrapModule(manageResourceMap().bootstrapModule(),
                                                        FileUtil::getBootstrapHandle());
    phase = 5;
    specialFoldersModify().configurePathOverriding(hasLocalBasePath, localBasePath);
    phase = 6;
    FYI::fyiComment("bootstrap: special folders configured");
    {
        // The block ends the flag as soon as the profiles are loaded, even if loading throws.
        const TemporaryValueSetter<bool> startingUp(managePrivateProfiles().isStartingUp(), true);
        managePrivateProfiles().loadAllProfiles(installedDirectory, configurationFolder());
        phase = 7;
        FYI::fyiComment("bootstrap: private profiles loaded");
    }
    phase = 8;
    makeJournalsFolder();
    registryRoot = u"Software\\Corvanta\\Ostin\\" + product().getProductReleaseName(true);
    FYI::fyiComment(AString().format("bootstrap: %s", registryRoot));
    repositoryKey = registryRoot + u"\\" + versionString + u"\\Repository";
    phase = 0;
}

// Only composes the path of the journals below the user's local data. If that folder is not
// available, journalsFolder is left as it was and the start goes on.
void BootstrapInfo::makeJournalsFolder() {
    const AString userData = specialFolders().getSpecialFolderPath(
        {CSIDL_LOCAL_APPDATA,
         FolderSpec::NoOverride | FolderSpec::CreateIfNeeded | FolderSpec::FailureAllowed});
    if (userData.isEmpty()) return;
    journalsFolder = userData + u"\\Corvanta\\Ostin\\" + asFolderName(product().getProductReleaseName(true)) +
                     u"\\Journals";
}

void BootstrapInfo::readProductVersion(AString& version, const AString& path) {
    const AString found = platform::productVersionOf(path);
    if (!found.isEmpty()) version = found;
}

namespace {

// Runs in destructors, where an exception that escapes would end the process.
void nukeSingletons() noexcept {
    // Nobody is left to report a failure to.
    ignoreFailure([] { Singleton::_nukeAllFromOneDll(&DllBasedSingleton::dllRoots()); });
}

// Destroys what the destructors of others have made meanwhile.
struct LastTeardown {
    ~LastTeardown() { nukeSingletons(); }
};

class Bootstrap {
public:
    Bootstrap() {
        // Published before run(), so that what run() calls can already find it.
        publishBootstrapInfo(m_info.get());
        try {
            m_info->run();
        } catch (const ApplicationException& exception) {
            tellWhy(exception.getClassName() + u": " + exception.getMessage());
            throw;
        } catch (CException* exception) {
            // Starts empty, so there is a text to print even if the exception has none.
            TCHAR reason[256] = u"";
            exception->GetErrorMessage(reason, 256);
            tellWhy(reason);
            throw;
        }
        // Reached only if run() succeeded.
        SessionMetrics::onStartedSession();
    }
    ~Bootstrap() {
        // The order matters: objects of the thread go first, then the singletons, while the log is
        // still open and the information still published.
        ThreadLocalSingleton::detachAllFromThread(&DllBasedSingleton::dllRoots(), true);
        nukeSingletons();
        closeSession();
        publishBootstrapInfo(nullptr);
    }

private:
    // An exception that leaves an initialiser ends the process without a word.
    static void tellWhy(const AString& reason) { dbg::printToStderr(u"Bedrock cannot start: " + reason); }

    Owner<BootstrapInfo> m_info = makeOwner<BootstrapInfo>();
};

// Lower priorities are constructed first and destroyed last, so 101 makes this object outlive
// g_bootstrap with its 102.
[[gnu::init_priority(101)]] const LastTeardown g_lastTeardown;
[[gnu::init_priority(102)]] const Bootstrap g_bootstrap;

} // namespace

// The log closes last, so closing the metrics can still write to it.
void closeSession() {
    SessionMetrics::onClosedSession();
    ActiveLog::close();
}
