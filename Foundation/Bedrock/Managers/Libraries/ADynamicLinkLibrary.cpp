#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibraryMap.h"
#include "Platform/System/Resources.h"

bool ADynamicLinkLibrary::loadLibrary(const AString& name, bool mayFail) {
    if (!m_module) m_module = ADynamicLinkLibraryMap::instance().loadLibrary(name, mayFail);
    return isLoaded();
}

void ADynamicLinkLibrary::backgroundLoadLibrary(const AString& name) {
    if (!m_module) getBackgroundLoader().backgroundLoadLibrary(name);
}

void ADynamicLinkLibrary::freeLibrary() {
    if (m_module) ADynamicLinkLibraryMap::instance().freeLibrary(std::exchange(m_module, nullptr));
}

FARPROC ADynamicLinkLibrary::getProcAddress(const char* procName, bool mayFail) const {
    if (!m_module) {
        dbgAssertionFailed();
        return nullptr;
    }
    const FARPROC function = GetProcAddress(m_module, procName);
    if (!function && !mayFail) dbgAssertionFailed();
    return function;
}

FARPROC ADynamicLinkLibrary::getProcAddress(const char* libraryName, const char* procName) {
    loadLibrary(libraryName, false);
    return getProcAddress(procName, false);
}

void ADynamicLinkLibrary::lockResource(unsigned id, const void** data, int* size) const {
    const Resource* const resource = m_module ? FindResourceW(m_module, id & 0xFFFF, RT_RCDATA) : nullptr;
    if (data) *data = resource ? resource->data : nullptr;
    if (size) *size = resource ? int(resource->size) : 0;
}

OstinBackgroundLoaderInterface& ADynamicLinkLibrary::getBackgroundLoader() {
    return ADynamicLinkLibraryMap::instance();
}
