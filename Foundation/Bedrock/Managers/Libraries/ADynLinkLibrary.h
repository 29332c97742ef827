// This library, or one built like it, among those that extend the program, with the map of its resources.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Platform/System/Resources.h"

class ResourceMap;
struct ResourceName;

class ADynLinkLibrary : public CDynLinkLibrary {
    DECLARE_DYNAMIC(ADynLinkLibrary)
    // There is a map when at least one of the tables is given.
    ADynLinkLibrary(const AFX_EXTENSION_MODULE& state, const ResourceName* localized, HMODULE instance,
                    const ResourceName* nonLocalized);
    ~ADynLinkLibrary() override;

    ResourceMap* getResourceMap() const { return m_resourceMap.get(); }

private:
    Owner<ResourceMap> m_resourceMap;
};
