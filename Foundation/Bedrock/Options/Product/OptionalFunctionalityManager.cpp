#include "Bedrock/Options/Product/OptionalFunctionalityManager.h"

#include "Bedrock/Core/Life/Singleton.h"
#include "Platform/System/Services.h"

#include <utility>

using Corvanta::Platform::Core::IService;
using Corvanta::Platform::Core::ServiceProvider;
using Corvanta::Platform::Runtime::RuntimeExtensionFramework;

namespace {

struct ProcessWideManager : OptionalFunctionalityManager {
    ProcessWideManager() {}
};

IService* findService(const AString& name) {
    return ServiceProvider::defaultProvider().getService(name.astr());
}

} // namespace

OptionalFunctionalityManager* OptionalFunctionalityManager::getOptionalFunctionalityManager() {
    return &sharedInstance<ProcessWideManager>();
}

void OptionalFunctionalityManager::rememberService(const AString& name) {
    getOptionalFunctionalityManager()->m_serviceNames.insert(name);
}

void OptionalFunctionalityManager::initialize() { RuntimeExtensionFramework::initialize(); }

void OptionalFunctionalityManager::deleteService(const AString& name) {
    IService* const service = findService(name);
    if (!service) return;
    getOptionalFunctionalityManager()->m_serviceNames.erase(AString(service->name().string()));
    delete service;
}

void OptionalFunctionalityManager::terminate() {
    // A service may delete others while it ends.
    const vmk::Set<AString> names =
        std::exchange(getOptionalFunctionalityManager()->m_serviceNames, vmk::Set<AString>());
    for (const AString& name : names) delete findService(name);
    RuntimeExtensionFramework::terminate();
}
