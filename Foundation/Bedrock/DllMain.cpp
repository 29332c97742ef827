// The last initialiser of the library, which makes the managers and is notified of threads, and its
// counterpart, which runs before all destructors.
#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/TouchEvents.h"
#include "Bedrock/Archive/Reflection/VerifyFieldProperties.h"
#include "Bedrock/Cloud/AddIns/OstinAPILinkBinder.h"
#include "Bedrock/Cloud/ManageCloud.h"
#include "Bedrock/Core/Life/DllStatics.h"
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Crashes/SystemHooks.h"
#include "Bedrock/Diagnostics/Exceptions/SafeAppExceptionScope.h"
#include "Bedrock/Diagnostics/Reports/ManageDiagnostics.h"
#include "Bedrock/Diagnostics/Reports/ReceiverForFyiPlus.h"
#include "Bedrock/Diagnostics/Reports/WDMError.h"
#include "Bedrock/Diagnostics/Stacks/CallStackUtil.h"
#include "Bedrock/Ending.h"
#include "Bedrock/ExtensibleStorage/ESSchemaManager.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"
#include "Bedrock/Journal/Records/DebugModeRecords.h"
#include "Bedrock/Managers/Events/EventDispatcherManager.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibraryMap.h"
#include "Bedrock/Managers/Libraries/ManageResourceMap.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"
#include "Bedrock/Managers/Life/APILimitationsManager.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Managers/Sessions/ManageJournals.h"
#include "Bedrock/Managers/Sessions/ManageProgressiveDisplay.h"
#include "Bedrock/Managers/Sessions/ManageTuning.h"
#include "Bedrock/Managers/Settings/Hook.h"
#include "Bedrock/Managers/Settings/ManageDebugModeInitialization.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"
#include "Bedrock/Mux/Compact/ManageCompactMemory.h"
#include "Bedrock/Mux/Objects/ManageMultiplexing.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Folders/SpecialFolders.h"
#include "Bedrock/Options/Languages/ManagePreferredLanguage.h"
#include "Bedrock/Options/Product/ManageProduct.h"
#include "Bedrock/Options/Settings/OptionBroadcasts.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Options/Settings/OptionsJournalHints.h"
#include "Bedrock/Options/Switches/ManageCustomAddinFolders.h"
#include "Bedrock/Options/Switches/ManageDPISettings.h"
#include "Bedrock/Options/Switches/ManageEnableIFC.h"
#include "Bedrock/Options/Switches/ManageForeignFileNotificationSuppression.h"
#include "Bedrock/Options/Switches/MarshallingOptions.h"
#include "Bedrock/Options/UserData/SettingsFileLocationManager.h"
#include "Bedrock/Raster/ReceiverForARasterImage.h"
#include "Bedrock/Raster/ViewRedrawEvent.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Tasks/Parallel/ThreadPoolMonitor.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Bedrock/Tasks/Timing/ManageCostAccumulation.h"
#include "Bedrock/Tasks/Timing/ProgressTracking.h"
#include "Platform/Faults/Faults.h"
#include "Platform/System/ExitWatch.h"
#include "Platform/System/Modules.h"
#include "Platform/Threads/Threads.h"

#include <dirent.h>
#include <unistd.h>

namespace {

DllStatics g_statics = {.libraryName = "Bedrock",
                        .extensionModule = {},
                        .roots = &DllBasedSingleton::dllRoots(),
                        .deferLinkLibrary = true,
                        .projectSetName = "Bedrock",
                        .primaryResourceNames = nullptr,
                        .instance = nullptr,
                        .resourceNames = ManageResourceMap::s_coreNames};

// An observer of a base class reaches only the dispatchers that exist when it registers.
template <class E> void makeEventClass() {
    E::s_GetARunTimeClass();
    E::getDispatcherStatic();
}

// The library's events can be found by name from the start.
void makeEventClasses() {
    ConstEvent::s_GetARunTimeClass();
    MutableEvent::s_GetARunTimeClass();
    ConfirmTrueEvent::s_GetARunTimeClass();
    ConfirmFalseEvent::s_GetARunTimeClass();
    UIUpdateEvent::s_GetARunTimeClass();
    makeEventClass<APIStartupCompleted>();
    makeEventClass<OptionUIUseHardwareAccelChangeEvent>();
    makeEventClass<EventPreTouchElement>();
    makeEventClass<EventMarkAtomTouched>();
    makeEventClass<ViewRedrawEvent>();
    makeEventClass<VerifyFieldProperties>();
}

// In this order they are notified of the life cycle, and in reverse they die. Making them here, on the
// loading thread, spares the first user the wait.
void makeManagers() {
    ManageManagers::singleton();
    ManageLogging::singleton();
    getSchemaManager(); // outlives the managers that may hold entities
    EventDispatcherManager::singleton();
    ManagePrivateProfiles::singleton();
    ManageResourceMap::singleton();
    ManageProduct::singleton();
    SpecialFolders::singleton();
    AutoName::singleton();
    ManagePreferredLanguage::singleton();
    getOptions();
    getSettingsFileLocationManager();
    DumpDefaultTemplate::singleton();
    ManageCustomAddinFolders::singleton();
    ManageDPISettings::singleton();
    ManageEnableIFC::singleton();
    ManageForeignFileNotificationSuppression::singleton();
    ManageHooks::singleton();
    ManageDebugModeInitialization::singleton();
    ManageThreadPool::singleton();
    ReceiverForTerminatingBackgroundLoading::singleton();
    ManageTasking::singleton();
    ManageCompactMemory::singleton();
    ManageMultiplexing::singleton(); // before those of API calls and safe exception scopes, which use it
    ProgressTracking::singleton();
    ManageWorkstationInput::singleton();
    ReceiverForMarshalling::singleton();
    ManageJournals::singleton();
    ManageCostAccumulation::singleton(); // reports to the journal before that is closed
    ManageProgressiveDisplay::singleton();
    ManageTuning::singleton();
    ReceiverForARasterImage::singleton();
    APICallDepthManager::singleton();
    APILimitationsManager::singleton();
    SafeAppExceptionScopeManager::singleton();
    ManageDumpFiles::singleton();
    ManageSystemHooks::singleton();
    ReceiverForCallStackUtil::singleton();
    ReceiverForFyiPlus::singleton();
    ReceiverForDebugModeManager::singleton();
    ReportWDMErrors::singleton();
    DictionaryAnalysis::singleton();
    ManageCloud::singleton();
    makeEventClasses();
    ManageDiagnostics::singleton(); // from here on warnings reach the journal
}

int dllMain(unsigned reason) {
    DllStatics::ThreadFunc(reason);
    return g_statics.DllMainFunc(g_statics.instance, reason);
}

void attachThread() { dllMain(DllStatics::ThreadAttach); }
void detachThread() { dllMain(DllStatics::ThreadDetach); }

int countThreads() {
    int threads = 0;
    if (DIR* const tasks = opendir("/proc/self/task")) {
        while (const dirent* const task = readdir(tasks)) threads += task->d_name[0] != '.';
        closedir(tasks);
    }
    return threads;
}

// A thread is listed for a moment after whoever waited for its end has gone on.
bool areOtherThreadsAlive() {
#ifdef __SANITIZE_THREAD__
    constexpr int ownThreads = 3; // the sanitizer has one itself, and another one after a fork
#else
    constexpr int ownThreads = 1;
#endif
    for (int i = 0; i < 10 && countThreads() > ownThreads; ++i) usleep(1000);
    return countThreads() > ownThreads;
}

// A worker that ends later no longer frees its thread-local data, which the leak checker reports on a busy
// machine.
#ifdef __SANITIZE_ADDRESS__
constexpr DWORD millisecondsForWorkersAtExit = 5000;
#else
constexpr DWORD millisecondsForWorkersAtExit = 500;
#endif

struct Attachment {
    Attachment() {
        makeManagers();
        g_statics.instance =
            FileUtil::getBootstrapHandle(); // once: a thread that starts must not look for it
        dllMain(DllStatics::ProcessAttach);
        platform::onThreadStart(attachThread);
        platform::onThreadEnd(detachThread);
    }
} const g_attachment;

const platform::ExitWatch g_exitWatch(&g_attachment);

// A failed assertion becomes a fatal fault only when its exception has found no handler.
void awaitCrashes() {
    const auto isOtherInDbgCrash = [] {
        return SystemHooks::inDbgCrash() && !SystemHooks::isThisThreadInDbgCrash();
    };
    for (int i = 0; i < 2000 && isOtherInDbgCrash(); ++i) usleep(10'000);
    platform::awaitFatalFaults();
}

} // namespace

void detachLibrary() {
    const bool isProcessEnding = platform::isKeptAtExit(&g_attachment);
    if (isProcessEnding) {
        awaitCrashes();
        platform::endLoading();
    }
    workstationInput().releaseScript(); // its engine waits for this thread
    // A library that is unloaded while the process goes on takes along the code that its workers run.
    const DWORD patience = isProcessEnding ? millisecondsForWorkersAtExit : INFINITE;
    const bool haveWorkersEnded = ManageThreadPool::singleton().fireAllWorkers(patience) &&
                                  getThreadPoolMonitor().finishTaskScheduler(patience);
    platform::forgetThreadNotice(attachThread);
    platform::forgetThreadNotice(detachThread);
    g_statics.roots->areLeftToThreads = isProcessEnding && (!haveWorkersEnded || areOtherThreadsAlive());
    if (!g_statics.roots->areLeftToThreads) dllMain(DllStatics::ProcessDetach);
}

void InitBedrockDLL() { g_statics.makeNewLinkLibrary(); }
