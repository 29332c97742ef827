/*
 * Swaps the resource handle in the constructor and restores the earlier one in the destructor, so
 * nested scopes have to end in reverse order.
 */
#include "Bedrock/Options/Languages/ResourceScope.h"

#include "Bedrock/Storage/Resources/ResourceSelector.h"
#include "Platform/System/Resources.h"

SatelliteScope::SatelliteScope(HINSTANCE module) : m_module(module), m_previous(AfxGetResourceHandle()) {
    if (m_module) AfxSetResourceHandle(m_module);
}

SatelliteScope::~SatelliteScope() {
    if (m_module) AfxSetResourceHandle(m_previous);
}

ResourceScope::ResourceScope(const ResourceSelector& selector, UINT systemType)
    : SatelliteScope(selector.findResource(systemType)) {}
