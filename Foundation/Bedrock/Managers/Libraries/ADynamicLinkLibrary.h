// A library that is loaded by name while the program runs:
//
//     ADynamicLinkLibrary library;
//     if (library.loadLibrary("Render.dll", /*mayFail=*/true))
//         library.getProcAddress("startRendering", /*mayFail=*/false)();
//     library.freeLibrary();
//
// All who load a name share one module, which is unloaded when each of them has freed it, unless it has made
// singletons or registered callbacks that nothing removes. The destructor frees nothing: objects of the
// library may still live.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Managers/Libraries/OstinBackgroundLoaderInterface.h"
#include "Platform/System/Modules.h"

class ADynamicLinkLibrary {
public:
    ADynamicLinkLibrary() = default;
    ADynamicLinkLibrary(const ADynamicLinkLibrary&) = delete;
    ADynamicLinkLibrary& operator=(const ADynamicLinkLibrary&) = delete;

    // The installation is searched before the system. Unless the library may fail to load, that ends the
    // process; so does, in any case, an exception that leaves one of its static initialisers. Once another
    // thread is ending the process, loading just fails. The journal says why a library that is there does not
    // load.
    bool loadLibrary(const AString& name, bool mayFail);
    void backgroundLoadLibrary(const AString& name); // reads the file ahead, for a later load
    void freeLibrary();
    bool isLoaded() const { return m_module != nullptr; }

    // The library must be loaded. A missing function gives null, and a fatal diagnostic unless `mayFail` is
    // set.
    FARPROC getProcAddress(const char* procName, bool mayFail) const;
    FARPROC getProcAddress(const char* libraryName, const char* procName); // loads the library first

    // Raw data that the library carries; null and 0 when there is none. Each output may be null.
    void lockResource(unsigned id, const void** data, int* size) const;

    static OstinBackgroundLoaderInterface& getBackgroundLoader();

private:
    HMODULE m_module = nullptr;
};
