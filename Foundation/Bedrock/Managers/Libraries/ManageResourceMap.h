// Finds the resources of a module by the module's name. Modules add their maps while they are loaded; the
// maps are deployed when the managers start, since that loads further libraries.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"

#include <mutex>
#include <vector>

class BroadcastManagerStateChange;
class ResourceMap;
class ResourceSymbolBinding;
struct ResourceName;

class ManageResourceMap : public Published<ManageResourceMap, Manage> {
public:
    ManageResourceMap();
    ~ManageResourceMap() override;
    const char* getManagerName() const override { return "ManageResourceMap"; }
    static void establishPrecursors();

    void addMap(ResourceMap* map) { m_pending.appendOne(map); }
    void acquireMap(Owner<ResourceMap> map);
    void deployMap(ResourceMap* map); // in place of an earlier one of its name
    void removeMap(ResourceMap* map); // unless another one has taken its name
    void forgetMap(ResourceMap* map); // it is being destroyed

    // The map of a module, or null. A name "ENU-Bedrock" also loads the resources of that language.
    ResourceMap* lookupDll(const AString& name);
    static AString getRawDllName(HMODULE module); // without folder and ending

    // Resources that are asked for without a module come from this library: from its map, or, while the
    // module set here is being loaded, from its binding. One of the two outputs is written.
    void getDefaultResources(ResourceMap** map, ResourceSymbolBinding** binding);
    HMODULE& bootstrapModule() { return m_bootstrapModule; }
    // The application gives the names of its own resources, before anybody asks for them.
    void defaultResourceMap(const ResourceName* localized, HMODULE instance,
                            const ResourceName* nonLocalized);
    ResourceSymbolBinding* bootstrapBinding();
    ResourceMap* resourceMap();

    bool clearMemory() override;
    unsigned processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast);

    static const ResourceName* const s_coreNames; // this library's

private:
    void processUninitializedList();

    HMODULE m_bootstrapModule = nullptr;
    Owner<ResourceSymbolBinding> m_bootstrapBinding;
    std::mutex m_defaultMapMutex; // the first text may be loaded on any thread
    Owner<ResourceMap> m_defaultMap;
    vmk::Map<AString, ResourceMap*> m_maps;
    Arr<ResourceMap*> m_pending;
    std::vector<Owner<ResourceMap>> m_acquired;
};

inline ManageResourceMap& manageResourceMap() { return ManageResourceMap::singleton(); }
