#include "Bedrock/Managers/Libraries/ADynamicLinkLibraryMap.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/Diagnostics/Crashes/SystemHooks.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Storage/FileUtil.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/MessageBoxHook.h"
#include "Platform/Faults/Faults.h"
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
    if (!getMainThreadInfo().isNonInteractive()) getUIIFunInst_displayMessageBox()(message, 0, 0);
    ExitProcess(SystemHooks::latchExitCode(SystemHooks::Crash));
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
    if (const HMODULE module = addUser(name)) return module;
    const AString path = pathToLoad(name);
    if (const HMODULE loaded = LoadLibraryW(path)) return addUser(name, loaded);
    if (!mayFail) endWithout(path);
    return nullptr;
}

void ADynamicLinkLibraryMap::freeLibrary(HMODULE module) {
    if (!module) return dbgAssertionFailed(__LINE__, u"ADynamicLinkLibraryMap");
    {
        const std::lock_guard lock(m_lock);
        const auto entry = std::find_if(m_entries.begin(), m_entries.end(),
                                        [&](const auto& named) { return named.second.module == module; });
        if (entry == m_entries.end() || --entry->second.users > 0) return;
        m_entries.erase(entry);
    }
    if (!FreeLibrary(module))
        dbgWarn(__LINE__, u"ADynamicLinkLibraryMap",
                AString().format("Couldn not unload dll: [%d].", GetLastError()));
}
