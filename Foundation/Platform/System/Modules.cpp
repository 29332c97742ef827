#include "Platform/System/Modules.h"

#include "Platform/Base/Utf8.h"
#include "Platform/Faults/Debugger.h"
#include "Platform/Files/Paths.h"

#include <bit>
#include <cstdlib>
#include <dlfcn.h>
#include <fstream>
#include <link.h>
#include <memory>
#include <mutex>
#include <string>

namespace {

// The file name without folder and ending.
CString moduleName(const CString& path) {
    const CString name = path.Mid(path.ReverseFind(u'\\') + 1);
    const int ending = name.ReverseFind(u'.');
    return ending < 0 ? name : name.Left(ending);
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

// Each library adds its destructors to the end of the process, which begins with the newest: this one comes
// before.
void holdOthersAtEnd() {
    std::atexit([] { g_loading.lock(); });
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
    const std::unique_ptr<char, void (*)(void*)> path(realpath(*name ? name : "/proc/self/exe", nullptr),
                                                      free);
    return path ? platform::fromNative(path.get()) : CString();
}

HMODULE LoadLibraryW(const TCHAR* name) {
    const CString text = name;
    const CString path = GetModuleFileNameW(nullptr);
    const bool isBare = text.FindOneOf(u"\\/") < 0;
    std::vector<std::string> candidates{
        platform::toNative(isBare ? path.Left(path.ReverseFind(u'\\') + 1) + text : GetFullPathNameW(name))};
    if (isBare) candidates.push_back(platform::utf8(name));
    const std::lock_guard turn(g_loading);
    for (const std::string& candidate : candidates) {
        if (void* const module = dlopen(candidate.c_str(), RTLD_NOW)) {
            holdOthersAtEnd();
            return static_cast<HMODULE>(module);
        }
        OutputDebugStringW(CString(dlerror()) + u"\n"); // tells also what a library lacks that is there
    }
    SetLastError(ERROR_MOD_NOT_FOUND);
    return nullptr;
}

BOOL FreeLibrary(HMODULE module) {
    const std::lock_guard turn(g_loading);
    if (module && dlclose(module) == 0) return true;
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
    const char* const path = module ? reinterpret_cast<link_map*>(module)->l_name : "";
    if (void* const opened = *path ? dlopen(path, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE) : nullptr)
        dlclose(opened);
}

HMODULE platform::moduleAt(const void* address) {
    dl_find_object module;
    return _dl_find_object(const_cast<void*>(address), &module)
               ? nullptr
               : reinterpret_cast<HMODULE>(module.dlfo_link_map);
}

constinit platform::CommandLine platform::commandLine = readCommandLine;
