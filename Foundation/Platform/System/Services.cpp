/*
 * Finds services by name in a table of plain pointers, which a dying service leaves by itself in
 * the default provider, and counts the framework's initializations.
 */
#include "Platform/System/Services.h"

#include "Platform/Base/NeverDestroyed.h"

namespace Corvanta::Platform::Core {

IService::~IService() {
    // Goes by pointer: name() can no longer be called here, and one service may stand under
    // several names.
    std::erase_if(ServiceProvider::defaultProvider().m_services,
                  [this](const auto& entry) { return entry.second == this; });
}

ServiceProvider& ServiceProvider::defaultProvider() {
    static NeverDestroyed<ServiceProvider> provider;
    return *provider;
}

IService* ServiceProvider::getService(const WString& name) const {
    const auto found = m_services.find(name.string());
    return found == m_services.end() ? nullptr : found->second;
}

} // namespace Corvanta::Platform::Core

namespace Corvanta::Platform::Runtime {

namespace {
constinit int g_initializations = 0;
}

void RuntimeExtensionFramework::initialize() { ++g_initializations; }

void RuntimeExtensionFramework::terminate() {
    // Surplus calls leave the count at 0, so the next initialize takes effect.
    if (isInitialized()) --g_initializations;
}

bool RuntimeExtensionFramework::isInitialized() { return g_initializations > 0; }

} // namespace Corvanta::Platform::Runtime
