// What a module carries besides its code: texts, pictures, raw data, its version. A module that has some
// exports a table of them, which ends with an empty row:
//
//     extern "C" const Resource platformResources[] = {
//         {RT_STRING, 1000, u"Ready"}, // a program's text replaces the library's of that number
//         {RT_RCDATA, 7, bytes, sizeof bytes},
//         {},
//     };
#pragma once

#include "Platform/Base/Exceptions.h"

#include <cstddef>

enum : UINT {
    RT_CURSOR = 1,
    RT_BITMAP = 2,
    RT_ICON = 3,
    RT_DIALOG = 5,
    RT_STRING = 6,
    RT_RCDATA = 10,
    RT_GROUP_CURSOR = 12,
    RT_GROUP_ICON = 14,
    RT_VERSION = 16,
    RT_DLGINIT = 240,
};

struct Resource {
    UINT type = 0;
    UINT id = 0;
    const void* data = nullptr;
    std::size_t size = 0; // in bytes

    constexpr Resource() = default;
    constexpr Resource(UINT type, UINT id, const void* data, std::size_t size)
        : type(type), id(id), data(data), size(size) {}
    template <std::size_t N>
    constexpr Resource(UINT type, UINT id, const TCHAR (&text)[N])
        : Resource(type, id, text, (N - 1) * sizeof(TCHAR)) {}
};

// Null module: the program. Null, with the last error set, when there is no such resource.
const Resource* FindResourceW(HMODULE module, UINT id, UINT type);

// Copies as much as fits and returns the number of characters, without the terminating zero; 0 if there is no
// such string.
int LoadStringW(HMODULE module, UINT id, TCHAR* buffer, int size);

// Returns the first module that has the resource: the one set here (the program until one is set), then the
// extension libraries with the newest first. Otherwise it returns the program.
HMODULE AfxFindResourceHandle(UINT id, UINT type);
HMODULE AfxGetResourceHandle();
void AfxSetResourceHandle(HMODULE module);

struct AFX_EXTENSION_MODULE {
    HMODULE hModule = nullptr;
};

// A library that extends the program and takes part in the search for resources. The object belongs to the
// list of them: make it with `new`, and AfxTermExtensionModule deletes it. So does FreeLibrary when it
// unloads the library.
class CDynLinkLibrary : public CObject {
    DECLARE_DYNAMIC(CDynLinkLibrary)
    explicit CDynLinkLibrary(const AFX_EXTENSION_MODULE& state);
    ~CDynLinkLibrary() override;
    CDynLinkLibrary(const CDynLinkLibrary&) = delete;
    CDynLinkLibrary& operator=(const CDynLinkLibrary&) = delete;

    const HMODULE m_hModule;
};

int AfxInitExtensionModule(AFX_EXTENSION_MODULE& state, HMODULE module); // 1
void AfxTermExtensionModule(AFX_EXTENSION_MODULE& state);

namespace platform {

// Called after a module has been unloaded, which may not have terminated itself.
void dropUnloadedExtensions();

// The text of the version row of a loaded module; empty when it has none.
CString productVersionOf(const TCHAR* modulePath);

} // namespace platform
