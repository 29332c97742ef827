/*
 * Finds rows in the resource tables that modules export, and keeps the list of extension libraries
 * that a search passes through. AfxFindResourceHandle picks a module; FindResourceW and
 * LoadStringW then read from the table of that module alone. The list and the module set as first
 * choice share one lock. An object joins the list in its constructor and leaves it in its
 * destructor, or just before when its module is terminated or found unloaded.
 */
#include "Platform/System/Resources.h"

#include "Platform/Base/NeverDestroyed.h"
#include "Platform/System/Modules.h"

#include <algorithm>
#include <cstring>
#include <dlfcn.h>
#include <link.h>
#include <mutex>
#include <vector>

IMPLEMENT_DYNAMIC(CDynLinkLibrary, CObject)

namespace {

// Recursive because AfxFindResourceHandle calls AfxGetResourceHandle while it holds the lock.
constinit std::recursive_mutex g_lock;
constinit HMODULE g_resourceModule = nullptr;

// Made at first use, so an extension object built during static initialization already finds the
// list.
std::vector<CDynLinkLibrary*>& extensions() {
    static NeverDestroyed<std::vector<CDynLinkLibrary*>> extensions;
    return *extensions;
}

// Takes one off the list whose module fits; null if there is none.
template <class Fits> CDynLinkLibrary* takeExtension(const Fits& fits) {
    const std::lock_guard lock(g_lock);
    const auto found = std::find_if(extensions().begin(), extensions().end(),
                                    [&](const CDynLinkLibrary* library) { return fits(library->m_hModule); });
    if (found == extensions().end()) return nullptr;
    CDynLinkLibrary* const library = *found;
    // Off the list before the caller deletes it, so the delete runs without this lock and the next
    // round cannot find the same object. The destructor's own erase then finds nothing.
    extensions().erase(found);
    return library;
}

// The module's own table, not one of a library that it needs.
const Resource* tableOf(HMODULE module) {
    void* const table = platform::symbolOf(module, "platformResources");
    dl_find_object holder;
    // The symbol may have come from a needed library, so the link map that holds the address must
    // be the module itself.
    if (!table || _dl_find_object(table, &holder)) return nullptr;
    return reinterpret_cast<HMODULE>(holder.dlfo_link_map) == module ? static_cast<const Resource*>(table)
                                                                     : nullptr;
}

} // namespace

const Resource* FindResourceW(HMODULE module, UINT id, UINT type) {
    // A missing table and the closing row of type 0 both end the walk. If a number occurs twice,
    // the first row wins.
    const Resource* row = tableOf(module ? module : GetModuleHandleW(nullptr));
    while (row && row->type && (row->type != type || row->id != id)) ++row;
    if (row && row->type) return row;
    SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
    return nullptr;
}

int LoadStringW(HMODULE module, UINT id, TCHAR* buffer, int size) {
    const Resource* const text = FindResourceW(module, id, RT_STRING);
    if (!text || size <= 0) return 0;
    // The row counts bytes: "Ready" has 10, so 5 characters. A buffer of 4 gets min(5, 3) = 3 of
    // them, "Rea", and the zero.
    const int length = std::min(int(text->size / sizeof(TCHAR)), size - 1);
    std::memcpy(buffer, text->data, std::size_t(length) * sizeof(TCHAR));
    buffer[length] = 0;
    return length;
}

HMODULE AfxFindResourceHandle(UINT id, UINT type) {
    const std::lock_guard lock(g_lock);
    const HMODULE first = AfxGetResourceHandle();
    if (FindResourceW(first, id, type)) return first;
    for (auto library = extensions().rbegin(); library != extensions().rend(); ++library)
        if (FindResourceW((*library)->m_hModule, id, type)) return (*library)->m_hModule;
    // Returned without a look at its table, so a caller must still expect FindResourceW to give
    // null.
    return GetModuleHandleW(nullptr);
}

HMODULE AfxGetResourceHandle() {
    const std::lock_guard lock(g_lock);
    return g_resourceModule ? g_resourceModule : GetModuleHandleW(nullptr);
}

void AfxSetResourceHandle(HMODULE module) {
    const std::lock_guard lock(g_lock);
    g_resourceModule = module;
}

CDynLinkLibrary::CDynLinkLibrary(const AFX_EXTENSION_MODULE& state) : m_hModule(state.hModule) {
    const std::lock_guard lock(g_lock);
    extensions().push_back(this);
}

CDynLinkLibrary::~CDynLinkLibrary() {
    const std::lock_guard lock(g_lock);
    std::erase(extensions(), this);
}

int AfxInitExtensionModule(AFX_EXTENSION_MODULE& state, HMODULE module) {
    state.hModule = module;
    return 1;
}

void AfxTermExtensionModule(AFX_EXTENSION_MODULE& state) {
    // One module may have made several objects, so this goes on until none fits.
    for (;;) {
        CDynLinkLibrary* const library =
            takeExtension([&](HMODULE module) { return module == state.hModule; });
        if (!library) return;
        delete library;
    }
}

void platform::dropUnloadedExtensions() {
    for (;;) {
        // The first word of an object points to its virtual table. If that lies in no module, the
        // destructor's code went with the library, so the object is taken off the list but not
        // deleted.
        CDynLinkLibrary* const library = takeExtension([](HMODULE module) { return !isLoaded(module); });
        if (!library) return;
        // An object of a class of the module's own can no longer be destroyed.
        if (moduleAt(*reinterpret_cast<void**>(library))) delete library;
    }
}

CString platform::productVersionOf(const TCHAR* modulePath) {
    // The linker does not know the program by its path.
    const bool isProgram = GetModuleFileNameW(nullptr).CompareNoCase(modulePath) == 0;
    const HMODULE module = GetModuleHandleW(isProgram ? nullptr : modulePath);
    // The handle is found by file name, so a library of the same name from another folder is ruled
    // out by its full path.
    const Resource* const version = module && GetModuleFileNameW(module).CompareNoCase(modulePath) == 0
                                        ? FindResourceW(module, 1, RT_VERSION)
                                        : nullptr;
    return version ? CString(static_cast<const TCHAR*>(version->data), int(version->size / sizeof(TCHAR)))
                   : CString();
}
