// Stands in for the service provider and the runtime-extension framework, through which optional features of
// the application are found by name. No extension is loaded here: a service is there once somebody registers
// it. Use these on the main thread.
#pragma once

#include "Platform/Base/Text.h"

#include <map>
#include <string>

namespace Corvanta::Platform::Core {

class WString {
public:
    WString(const TCHAR* text) : m_text(text) {}
    const TCHAR* string() const { return m_text; }

private:
    CString m_text;
};

class IService {
public:
    virtual ~IService(); // takes the service out of the default provider
    virtual WString name() const = 0;
};

class ServiceProvider {
public:
    static ServiceProvider& defaultProvider();

    // The provider does not own the service.
    void registerService(const WString& name, IService* service) { m_services[name.string()] = service; }
    IService* getService(const WString& name) const; // null if there is none

private:
    friend IService;
    std::map<std::u16string, IService*> m_services;
};

} // namespace Corvanta::Platform::Core

namespace Corvanta::Platform::Runtime {

class RuntimeExtensionFramework {
public:
    static void initialize();
    static void terminate();
    static bool isInitialized(); // more often than it was terminated
};

} // namespace Corvanta::Platform::Runtime
