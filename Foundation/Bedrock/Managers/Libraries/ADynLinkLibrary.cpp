#include "Bedrock/Managers/Libraries/ADynLinkLibrary.h"

#include "Bedrock/Storage/Resources/ResourceMap.h"

IMPLEMENT_DYNAMIC(ADynLinkLibrary, CDynLinkLibrary)

ADynLinkLibrary::ADynLinkLibrary(const AFX_EXTENSION_MODULE& state, const ResourceName* localized,
                                 HMODULE instance, const ResourceName* nonLocalized)
    : CDynLinkLibrary(state) {
    if (localized || nonLocalized)
        m_resourceMap = ResourceMap::createFileBasedResourceMap(localized, instance, nonLocalized);
}

ADynLinkLibrary::~ADynLinkLibrary() = default;
