// The libraries of the process that were loaded by name. `ADynamicLinkLibrary` is how they are used.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"

#include <mutex>

class ADynamicLinkLibraryMap {
public:
    static ADynamicLinkLibraryMap& instance();

    // Null when the library may fail to load and does.
    HMODULE loadLibrary(const AString& name, bool mayFail);
    void freeLibrary(HMODULE module);

private:
    // A name, in any letter case, and who uses it. Two names may lead to one module.
    struct Entry {
        HMODULE module = nullptr;
        int users = 0;
    };
    HMODULE addUser(const AString& name, HMODULE loaded = nullptr);

    // Never held while a library is loaded or unloaded: its own initialisers load others.
    std::mutex m_lock;
    vmk::Map<AString, Entry> m_entries;
};
