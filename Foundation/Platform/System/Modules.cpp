#include "Platform/System/Modules.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Faults/Debugger.h"
#include "Platform/Faults/Faults.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/Resources.h"

#include <atomic>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <fstream>
#include <link.h>
#include <memory>
#include <mutex>
#include <pthread.h>
#include <set>
#include <string>
#include <unistd.h>
#include <utility>

namespace {

// The file name without folder and ending.
CString moduleName(const CString& path) {
    const CString name = path.Mid(path.ReverseFind(u'\\') + 1);
    const int ending = name.ReverseFind(u'.');
    return ending < 0 ? name : name.Left(ending);
}

// Found once: the link of the system leads nowhere when an update has replaced the program's file.
const CString& programPath() {
    static const NeverDestroyed<CString> path([] {
        const std::unique_ptr<char, void (*)(void*)> real(realpath("/proc/self/exe", nullptr), free);
        return real ? platform::fromNative(real.get()) : CString();
    }());
    return *path;
}
[[gnu::constructor]] void findProgramPath() { programPath(); }

// The linker maps what the headers promise, and the process would die of a page beyond the end of the file.
// What is no library at all is left to the linker, which refuses it.
bool isCutShort(const std::string& path) {
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    const std::streamoff size = file.tellg();
    const auto read = [&](std::uint64_t offset, auto& part) {
        file.seekg(std::streamoff(offset));
        return bool(file.read(reinterpret_cast<char*>(&part), sizeof part));
    };
    ElfW(Ehdr) header;
    if (!read(0, header) || std::memcmp(header.e_ident, ELFMAG, SELFMAG) != 0) return false;
    for (unsigned i = 0; i < header.e_phnum; ++i) {
        ElfW(Phdr) segment;
        if (!read(header.e_phoff + i * sizeof segment, segment)) return true;
        const std::uint64_t end = segment.p_offset + segment.p_filesz;
        if (segment.p_type == PT_LOAD && end > std::uint64_t(size)) return true;
    }
    return false;
}

// What the linker says of a library that is there, without the paths of the library's own folder.
CString problemOf(const std::string& library, CString text) {
    const std::size_t nameStart = library.rfind('/') + 1; // 0 for a bare name
    const CString prefix = CString(library.c_str() + nameStart) + u": ";
    const bool isThere = nameStart ? access(library.c_str(), F_OK) == 0 : text.Find(prefix) != 0;
    if (!isThere) return {};
    if (nameStart) text.Replace(CString(library.substr(0, nameStart).c_str()), u"");
    return text.Find(prefix) == 0 ? text.Mid(prefix.GetLength()) : text;
}

struct ModuleSearch {
    const TCHAR* name;
    link_map* found;
};

// Called with the list of modules locked. The dynamic linker's record of a module is its handle too.
int findModule(dl_phdr_info*, std::size_t, void* context) {
    ModuleSearch& search = *static_cast<ModuleSearch*>(context);
    const CString wanted = search.name ? moduleName(search.name) : CString();
    for (link_map* module = _r_debug.r_map; module && !search.found; module = module->l_next)
        if (moduleName(platform::fromNative(module->l_name)).CompareNoCase(wanted) == 0)
            search.found = module;
    return 1;
}

// Threads load and free one after the other, and none but the ending one once the process ends: the linker
// would start anew whatever the library needs and has already ended, or take away the code of a destructor
// that runs.
constinit std::recursive_mutex g_loading;
constinit thread_local int g_loadingDepth = 0; // initialisers may load further libraries
constinit std::atomic<pthread_t> g_endingThread = 0;

// The calling thread's turn to load or free.
class Turn {
public:
    Turn() : m_lock(g_loading) { begin(); }
    explicit Turn(std::try_to_lock_t) : m_lock(g_loading, std::try_to_lock) { begin(); }
    ~Turn() {
        if (m_lock) --g_loadingDepth;
    }
    explicit operator bool() const { return m_lock.owns_lock(); }

private:
    void begin() {
        if (m_lock && g_loadingDepth == 0 && platform::isLoadingOver()) m_lock.unlock();
        if (m_lock) ++g_loadingDepth;
    }

    std::unique_lock<std::recursive_mutex> m_lock;
};

// exit() destroys the calling thread's thread-local objects before it runs any exit handler.
struct EndWatch {
    ~EndWatch() {
        platform::awaitFatalFaults();
        platform::endLoading();
    }
};

bool isLinkedToProgram() { return platform::symbolOf(nullptr, "_Z12LoadLibraryWPKDs") != nullptr; }

// Not when this library was itself loaded at run time: a thread-local object would keep it from unloading.
[[gnu::constructor]] void watchMainThread() {
    if (gettid() != getpid() || !isLinkedToProgram()) return;
    [[maybe_unused]] static thread_local const EndWatch watch;
}

// The newest module of those that were loaded before any initialiser ran. Null when this library was itself
// loaded at run time.
const link_map* const g_lastOfProgram = [] {
    const link_map* last = nullptr;
    if (isLinkedToProgram())
        for (const link_map* module = _r_debug.r_map; module; module = module->l_next) last = module;
    return last;
}();

// The modules that must stay loaded. Telling the linker takes its lock, and whoever holds that runs
// initialisers, which may wait for the caller. So during another thread's turn a module is only noted, and
// the linker is told before anything is freed.
class KeptModules {
public:
    // Returns false when the module has been noted before.
    bool note(const link_map& module) {
        const std::lock_guard lock(m_lock);
        if (!m_all.insert(module.l_name).second) return false;
        m_untold.push_back(module.l_name);
        return true;
    }
    void tellLinker(const Turn&) {
        std::unique_lock lock(m_lock);
        const std::vector<std::string> paths = std::exchange(m_untold, {});
        lock.unlock();
        for (const std::string& path : paths) {
            if (void* const opened = dlopen(path.c_str(), RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE))
                dlclose(opened);
            else
                forget(path); // it was unloaded by other means than FreeLibrary
        }
    }

private:
    void forget(const std::string& path) {
        const std::lock_guard lock(m_lock);
        m_all.erase(path);
    }

    std::mutex m_lock;
    std::set<std::string> m_all;
    std::vector<std::string> m_untold;
};

KeptModules& keptModules() {
    static NeverDestroyed<KeptModules> modules;
    return *modules;
}

std::vector<CString> readCommandLine() {
    std::vector<CString> arguments;
    std::ifstream file("/proc/self/cmdline", std::ios::binary);
    for (std::string argument; std::getline(file, argument, '\0');)
        arguments.push_back(CString(argument.c_str()));
    return arguments;
}

} // namespace

HMODULE GetModuleHandleW(const TCHAR* name) {
    ModuleSearch search = {name, nullptr};
    dl_iterate_phdr(findModule, &search);
    if (!search.found) SetLastError(ERROR_MOD_NOT_FOUND);
    return reinterpret_cast<HMODULE>(search.found);
}

CString GetModuleFileNameW(HMODULE module) {
    const char* const name = module ? reinterpret_cast<link_map*>(module)->l_name : "";
    if (!*name) return programPath();
    const std::unique_ptr<char, void (*)(void*)> path(realpath(name, nullptr), free);
    return path ? platform::fromNative(path.get()) : CString();
}

HMODULE LoadLibraryW(const TCHAR* name) {
    CString problem;
    return platform::loadLibrary(name, problem);
}

HMODULE platform::loadLibrary(const TCHAR* name, CString& problem) {
    problem.Empty();
    const CString text = name;
    if (text.IsEmpty()) { // the linker would return the program
        SetLastError(ERROR_MOD_NOT_FOUND);
        return nullptr;
    }
    const CString path = GetModuleFileNameW(nullptr);
    const bool isBare = text.FindOneOf(u"\\/") < 0;
    std::vector<std::string> candidates{
        platform::toNative(isBare ? path.Left(path.ReverseFind(u'\\') + 1) + text : GetFullPathNameW(name))};
    if (isBare) candidates.push_back(platform::utf8(name));
    const Turn turn;
    if (!turn) candidates.clear();
    if (turn && isCutShort(candidates.front())) {
        problem = u"it is cut short";
        OutputDebugStringW(CString(candidates.front().c_str()) + u" is cut short\n");
        candidates.clear(); // the linker might find the same file by its name
    }
    for (const std::string& candidate : candidates) {
        if (void* const module = dlopen(candidate.c_str(), RTLD_NOW)) {
            // For an exit() on another thread than the main one: this runs before the module's destructors.
            std::atexit(platform::endLoading);
            keptModules().tellLinker(turn);
            return static_cast<HMODULE>(module);
        }
        const CString failure(dlerror());
        OutputDebugStringW(failure + u"\n");
        if (problem.IsEmpty()) problem = problemOf(candidate, failure);
    }
    SetLastError(ERROR_MOD_NOT_FOUND);
    return nullptr;
}

BOOL FreeLibrary(HMODULE module) {
    const Turn turn;
    if (!turn) return true;
    keptModules().tellLinker(turn);
    if (module && dlclose(module) == 0) {
        platform::dropUnloadedExtensions();
        return true;
    }
    SetLastError(ERROR_INVALID_HANDLE);
    return false;
}

FARPROC GetProcAddress(HMODULE module, const char* name) {
    void* const address = platform::symbolOf(module, name);
    if (!address) SetLastError(ERROR_PROC_NOT_FOUND);
    return std::bit_cast<FARPROC>(address);
}

void* platform::symbolOf(HMODULE module, const char* name) {
    // The linker searches only what was opened, not what came with the program.
    const char* const path = module ? reinterpret_cast<link_map*>(module)->l_name : "";
    void* const opened = dlopen(*path ? path : nullptr, RTLD_LAZY | RTLD_NOLOAD);
    if (!opened) return nullptr;
    void* const address = dlsym(opened, name);
    dlclose(opened);
    return address;
}

void platform::keepLoaded(HMODULE module) {
    const link_map* const record = reinterpret_cast<link_map*>(module);
    if (!record || !*record->l_name || !keptModules().note(*record)) return;
    if (const Turn turn{std::try_to_lock}) keptModules().tellLinker(turn);
}

void platform::endLoading() {
    pthread_t nobody = 0;
    g_endingThread.compare_exchange_strong(nobody, pthread_self());
    const std::lock_guard lastTurn(g_loading);
}

bool platform::isLoadingModule() { return g_loadingDepth > 0; }

bool platform::isLoadingOver() {
    const pthread_t ending = g_endingThread;
    return ending && ending != pthread_self();
}

bool platform::isLoaded(HMODULE module) {
    const auto isListed = [](dl_phdr_info*, std::size_t, void* wanted) {
        const link_map* one = _r_debug.r_map;
        while (one && one != wanted) one = one->l_next;
        return one ? 1 : 2;
    };
    return dl_iterate_phdr(isListed, module) == 1;
}

bool platform::isEndingProcess() { return g_endingThread == pthread_self(); }

HMODULE platform::moduleAt(const void* address) {
    dl_find_object module;
    return _dl_find_object(const_cast<void*>(address), &module)
               ? nullptr
               : reinterpret_cast<HMODULE>(module.dlfo_link_map);
}

bool platform::cameWithProgram(HMODULE module) {
    if (!module || !g_lastOfProgram) return false;
    const link_map* one = _r_debug.r_map; // the list only changes behind these
    while (one != g_lastOfProgram && one != reinterpret_cast<link_map*>(module)) one = one->l_next;
    return one == reinterpret_cast<link_map*>(module);
}

constinit platform::CommandLine platform::commandLine = readCommandLine;
