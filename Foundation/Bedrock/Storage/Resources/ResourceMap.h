// Where a module's resources are: those of its own file, and those of the libraries that hold its translated
// texts and dialogs, one a language. `ManageResourceMap` finds the map of a module by name.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"

#include <mutex>
#include <vector>

// A row of a module's table of resource names, which ends with a null name.
struct ResourceName {
    const char* name;
    unsigned id;
};

class ResourceSymbolBinding {
public:
    ResourceSymbolBinding(HMODULE instance, const ResourceName* symbols)
        : m_instance(instance), m_symbols(symbols) {}

    unsigned getSymbolId(const AString& name) const; // in any letter case; 0 when there is none
    AString getSymbolName(unsigned id) const;        // the first of several

    void setInstance(HMODULE instance);
    HMODULE getInstance() const { return m_instance; }
    bool isDeployed() const { return m_isDeployed; }
    const ResourceName* symbols() const { return m_symbols; }

private:
    void buildIndexes() const;

    HMODULE m_instance;
    bool m_isDeployed = false;
    const ResourceName* m_symbols;
    mutable std::once_flag m_indexed;
    mutable vmk::Map<unsigned, AString> m_names;
    mutable vmk::Map<AString, unsigned> m_ids;
};

class ResourceMap {
public:
    // Each part is there only when its table, or its instance, is.
    ResourceMap(const ResourceName* resourceOnly, HMODULE instance, const ResourceName* nonLocalized);
    ~ResourceMap();
    ResourceMap(const ResourceMap&) = delete;
    ResourceMap& operator=(const ResourceMap&) = delete;

    // For a module that is being loaded. The map is deployed when the managers start.
    static Owner<ResourceMap> createFileBasedResourceMap(const ResourceName* resourceOnly, HMODULE instance,
                                                         const ResourceName* nonLocalized);

    ResourceSymbolBinding* getResourceOnly() const { return m_resourceOnly.get(); }
    ResourceSymbolBinding* getNonLocalized() const { return m_nonLocalized.get(); }
    ResourceSymbolBinding* getOtherLocalizedResourceOnly(const AString& language) const;
    // Returns a binding that has no module yet; null for a map without translated resources.
    ResourceSymbolBinding* addOtherLocalizedResourceOnly(const AString& language);

    const AString& getProjectSetName() const { return m_projectSetName; }
    // Of several maps named "Ostin" the first stays, and takes over the others' own resources.
    void setProjectSetName(const AString& name);

    // Names the map after its module if it has no name yet, and makes it known.
    void deploy();
    // Loads the library with the resources of the preferred language, or of the one before a '-' in the name.
    void initializeResourceOnly(const AString& name);

private:
    void replace(Owner<ResourceSymbolBinding>& binding, Owner<ResourceSymbolBinding> successor);

    AString m_projectSetName;
    Owner<ResourceSymbolBinding> m_resourceOnly;
    Owner<ResourceSymbolBinding> m_nonLocalized;
    vmk::Map<AString, Owner<ResourceSymbolBinding>> m_otherLocalized;
    std::vector<Owner<ResourceSymbolBinding>> m_replaced; // selectors may still point to them
};
