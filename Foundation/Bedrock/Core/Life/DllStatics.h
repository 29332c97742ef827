// What a library built like this one does when it is loaded and unloaded, and when threads start and end.
// Each has one constant-initialised record of this, and calls it from its last initialiser (see DllMain.cpp).
#pragma once

#include "Bedrock/Core/Life/Singleton.h"
#include "Platform/System/Resources.h"

struct ResourceName;

struct DllStatics {
    enum Reason : unsigned { ProcessDetach, ProcessAttach, ThreadAttach, ThreadDetach };

    const char* libraryName;
    AFX_EXTENSION_MODULE extensionModule;
    DllRoots* roots;
    bool deferLinkLibrary; // until the application asks for it
    const char* projectSetName;
    const ResourceName* primaryResourceNames;
    HMODULE instance;
    const ResourceName* resourceNames;

    int DllMainFunc(HMODULE module, unsigned reason); // returns 0 if the library cannot be used
    static void ThreadFunc(unsigned reason);
    void makeNewLinkLibrary();
    // Drops what the thread-local singletons keep for the calling thread.
    void detachThreadLocals(bool isLast);

private:
    int initExtensionModule(HMODULE module);
    void termExtensionModule();
};

// The application calls it once after loading the library, so that the library's resources are found.
extern "C" void InitBedrockDLL();
