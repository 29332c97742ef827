// Scopes in which resources are looked for in another module first. That holds for the whole process: use
// them on the main thread.
#pragma once

#include "Platform/Base/Types.h"

class ResourceSelector;

// For a given module. A null module changes nothing.
class SatelliteScope {
public:
    explicit SatelliteScope(HINSTANCE module);
    ~SatelliteScope();
    SatelliteScope(const SatelliteScope&) = delete;
    SatelliteScope& operator=(const SatelliteScope&) = delete;

private:
    HINSTANCE m_module;
    HINSTANCE m_previous;
};

// For the module that holds a resource; `systemType` is one of the RT_ constants.
class ResourceScope : public SatelliteScope {
public:
    ResourceScope(const ResourceSelector& selector, UINT systemType);
};

using HGLOBAL = void*;

// A handle to the memory of a resource, null at first. It does not own the memory.
class HGLOBALWrapper {
public:
    HGLOBALWrapper& operator=(HGLOBAL handle) {
        m_handle = handle;
        return *this;
    }
    operator HGLOBAL() const { return m_handle; }

private:
    HGLOBAL m_handle = nullptr;
};
