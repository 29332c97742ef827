#include "Bedrock/Managers/Libraries/ADynamicLinkLibraryMap.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Pool/Task.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/MessageBoxHook.h"
#include "Bedrock/Tasks/Timing/CostAccumulation.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/Files.h"
#include "Platform/System/Modules.h"

#include <algorithm>

namespace {

AString pathToLoad(const AString& name) {
    const AString installed = bootstrapInfo().installedDirectory + u"\\" + name;
    return FileUtil::Split(name).isRelative() && FileUtil::fileExists(installed) ? installed : name;
}

void endWithout(const AString& path) {
    const AString message = AString().format("Ostin could not load %s", path);
    FYI::fyiComment(message);
    dbg::printToStderr(message);
    if (!getMainThreadInfo().isNonInteractive()) getUIIFunInst_displayMessageBox()(message, 0, 0);
    systemHooks().crashexit(SystemHooks::Crash);
}

// Fills the system's cache.
void readThrough(const AString& path) {
    CFile file;
    std::vector<char> buffer(1 << 20);
    DWORD count = file.Open(path, CFile::modeRead | CFile::shareDenyNone);
    while (count > 0 && ReadFile(file.m_hFile, buffer.data(), DWORD(buffer.size()), &count)) {}
}

bool isReadingAheadWanted() {
    static const bool isWanted = ManageThreadPool::singleton().getSlotCount() > 0 &&
                                 !DebugModes::PerformanceStartupDisableDLLPreLoad.isSet() &&
                                 !DebugModes::StableAllocationSequence.isSet();
    return isWanted;
}

} // namespace

ADynamicLinkLibraryMap& ADynamicLinkLibraryMap::instance() {
    return sharedInstance<ADynamicLinkLibraryMap>();
}

// The first to bring the module of a name puts it into the table; what others bring of it is let go.
HMODULE ADynamicLinkLibraryMap::addUser(const AString& name, HMODULE loaded) {
    std::unique_lock lock(m_lock);
    Entry& entry = m_entries[name];
    if (!entry.module) std::swap(entry.module, loaded);
    const HMODULE module = entry.module;
    if (module) ++entry.users;
    lock.unlock();
    if (loaded) FreeLibrary(loaded);
    return module;
}

HMODULE ADynamicLinkLibraryMap::loadLibrary(const AString& name, bool mayFail) {
    awaitBackgroundLoad(name);
    if (const HMODULE module = addUser(name)) return module;
    const AString path = pathToLoad(name);
    CString problem;
    if (const HMODULE loaded = platform::loadLibrary(path, problem)) return addUser(name, loaded);
    if (!problem.IsEmpty()) FYI::fyiComment(AString().format("%s cannot be loaded: %s", name, problem));
    if (!mayFail && !platform::isLoadingOver()) endWithout(path);
    return nullptr;
}

void ADynamicLinkLibraryMap::freeLibrary(HMODULE module) {
    if (!module) return dbgAssertionFailed();
    {
        const std::lock_guard lock(m_lock);
        const auto entry = std::find_if(m_entries.begin(), m_entries.end(),
                                        [&](const auto& named) { return named.second.module == module; });
        if (entry == m_entries.end() || --entry->second.users > 0) return;
        m_entries.erase(entry);
    }
    if (!FreeLibrary(module)) dbgWarn(AString().format("Couldn not unload dll: [%d].", GetLastError()));
}

// Reads the files that are wanted from one disk, in turn, and ends.
class ADynamicLinkLibraryMap::BackgroundLoader final : public Task {
public:
    BackgroundLoader(ADynamicLinkLibraryMap& libraries, int disk) : m_libraries(libraries), m_disk(disk) {}
    unsigned produceResults() override {
        while (const std::optional<Reading> reading = m_libraries.nextReading(m_disk))
            readThrough(reading->path);
        return 0;
    }
    CostAccumulator& getCostAccumulator() const override { return costAccumulator<"bBackgroundLoader">(); }

private:
    ADynamicLinkLibraryMap& m_libraries;
    const int m_disk;
};

void ADynamicLinkLibraryMap::backgroundLoadLibrary(const AString& name) {
    AString path;
    if (!isReadingAheadWanted() || !ManageThreadPool::singleton().isOpen()) return;
    if (!FileUtil::findLibrary(name, path)) return;
    const int disk = FileUtil::getDeviceNumber(path);
    if (!queueReading(name, path, disk)) return;
    Owner<BackgroundLoader> loader(new BackgroundLoader(*this, disk));
    if (loader->tryLaunchBackgroundThread(Task::OwnsItself))
        static_cast<void>(loader.relinquish());
    else
        dropReadings(disk);
}

bool ADynamicLinkLibraryMap::queueReading(const AString& name, const AString& path, int disk) {
    const std::lock_guard lock(m_lock);
    Entry& entry = m_entries[name];
    if (m_isTerminated || entry.module || entry.isRead.valid()) return false;
    const auto [readings, needsLoader] = m_readings.try_emplace(disk);
    entry.isRead = readings->second.emplace_back(Reading{path, {}}).isRead.get_future().share();
    return needsLoader;
}

std::optional<ADynamicLinkLibraryMap::Reading> ADynamicLinkLibraryMap::nextReading(int disk) {
    const std::lock_guard lock(m_lock);
    const auto readings = m_readings.find(disk);
    if (readings->second.empty()) {
        m_readings.erase(readings);
        m_loaderHasEnded.notify_all();
        return {};
    }
    Reading next = std::move(readings->second.front());
    readings->second.pop_front();
    return next;
}

void ADynamicLinkLibraryMap::dropReadings(int disk) {
    const std::lock_guard lock(m_lock);
    m_readings.erase(disk);
    m_loaderHasEnded.notify_all();
}

void ADynamicLinkLibraryMap::awaitBackgroundLoad(const AString& name) {
    std::unique_lock lock(m_lock);
    const auto entry = m_entries.find(name);
    if (entry == m_entries.end() || !entry->second.isRead.valid()) return;
    const std::shared_future<void> isRead = entry->second.isRead;
    lock.unlock();
    isRead.wait();
}

void ADynamicLinkLibraryMap::terminateBackgroundLoading() {
    std::unique_lock lock(m_lock);
    m_isTerminated = true;
    for (auto& [disk, readings] : m_readings) readings.clear();
    m_loaderHasEnded.wait(lock, [this] { return m_readings.empty(); });
}

void ReceiverForTerminatingBackgroundLoading::establishPrecursors() {
    ManageThreadPool::singleton(); // is notified of the end later, when no loader runs any more
    BroadcastType::addReceiver<
        &ReceiverForTerminatingBackgroundLoading::processBroadcastManagerStateChange>();
}

unsigned ReceiverForTerminatingBackgroundLoading::processBroadcastManagerStateChange(
    BroadcastManagerStateChange& broadcast) {
    if (broadcast.state() != ManagerState::ExitManagers) return 0;
    ADynamicLinkLibraryMap::instance().terminateBackgroundLoading();
    return 1;
}
