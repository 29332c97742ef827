/*
 * Maps that modules add wait in a pending list until the managers start or a lookup fails to find
 * its name, whichever is first. Deploying then enters them by name, and lookups read that table.
 * The pending list and the table hold plain pointers, so a map that is destroyed has to be taken
 * out of both. The resources used without a module are kept apart, in a map or binding made on
 * first use.
 */
#include "Bedrock/Managers/Libraries/ManageResourceMap.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Life/Broadcasts.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Storage/Resources/ResourceMap.h"
#include "Platform/System/Modules.h"

// Defined here, where ResourceMap is a complete type, as the owning members need it to destroy
// their objects.
ManageResourceMap::ManageResourceMap() = default;
ManageResourceMap::~ManageResourceMap() = default;

void ManageResourceMap::establishPrecursors() {
    BroadcastType::addReceiver<&ManageResourceMap::processBroadcastManagerStateChange>();
}

// Answers 1 for the one state it acts on and 0 for the others.
unsigned ManageResourceMap::processBroadcastManagerStateChange(BroadcastManagerStateChange& broadcast) {
    if (broadcast.state() != ManagerState::InitManagers) return 0;
    processUninitializedList();
    return 1;
}

// Takes ownership only. The map is not found by name until it is deployed.
void ManageResourceMap::acquireMap(Owner<ResourceMap> map) { m_acquired.push_back(std::move(map)); }

void ManageResourceMap::deployMap(ResourceMap* map) {
    map->initializeResourceOnly(map->getProjectSetName());
    m_maps[map->getProjectSetName()] = map;
}

void ManageResourceMap::removeMap(ResourceMap* map) {
    const auto found = m_maps.find(map->getProjectSetName());
    // The entry stays, with null: a later lookup finds the name taken and returns null without
    // going through the pending maps.
    if (found != m_maps.end() && found->second == map) found->second = nullptr;
}

void ManageResourceMap::forgetMap(ResourceMap* map) {
    // Backwards, so that a removal does not move an entry that is still to be compared.
    for (int i = m_pending.size(); i-- > 0;)
        if (m_pending[i] == map) m_pending.remove(i);
    // Unlike removeMap, this frees the name: a module that is loaded again makes its map anew.
    for (auto named = m_maps.begin(); named != m_maps.end();)
        named = named->second == map ? m_maps.erase(named) : std::next(named);
}

ResourceMap* ManageResourceMap::lookupDll(const AString& name) {
    // For "ENU-Bedrock" the hyphen is at 3 and the key starts at 4: "Bedrock". Without a hyphen,
    // find gives -1 and the whole name is the key.
    const AString key = name.mid(name.find(u'-') + 1);
    auto found = m_maps.find(key);
    if (found == m_maps.end()) {
        // The settings are read with this library's texts, before the language of the others is known.
        if (key.compareNoCase(u"Bedrock") == 0) return nullptr;
        processUninitializedList();
        found = m_maps.find(key);
    }
    if (found == m_maps.end() || !found->second) return nullptr;
    // Gets the full name, not the key, since the part before the hyphen chooses the language.
    found->second->initializeResourceOnly(name);
    return found->second;
}

AString ManageResourceMap::getRawDllName(HMODULE module) {
    const AString name = FileUtil::Split(GetModuleFileNameW(module)).name;
    if (FYI::g_FyiFilter & FYI::VerboseNotes) FYI::fyiComment(AString().format("getRawDllName = %s", name));
    return name;
}

void ManageResourceMap::processUninitializedList() {
    if (m_pending.size() == 0) return;
    const SensitiveDiagnosticScope quiet(true);
    // Goes by index and reads the size in each round, so entries added meanwhile are deployed too,
    // before the list is cleared.
    for (int i = 0; i < m_pending.size(); ++i) m_pending[i]->deploy(); // which may add further ones
    m_pending.clear();
}

// The output that is not chosen keeps its value, so the caller should set both to null first.
void ManageResourceMap::getDefaultResources(ResourceMap** map, ResourceSymbolBinding** binding) {
    if (m_bootstrapModule)
        *binding = bootstrapBinding();
    else
        *map = resourceMap();
}

// Made at the first call and then kept: setting another module later does not renew it.
ResourceSymbolBinding* ManageResourceMap::bootstrapBinding() {
    if (!m_bootstrapBinding)
        m_bootstrapBinding = makeOwner<ResourceSymbolBinding>(m_bootstrapModule, nullptr);
    return m_bootstrapBinding.get();
}

ResourceMap* ManageResourceMap::resourceMap() {
    // Keeps two threads from both making the map. defaultResourceMap takes no lock itself, so it
    // can be called while this one is held.
    const std::lock_guard lock(m_defaultMapMutex);
    if (!m_defaultMap) defaultResourceMap(s_coreNames, nullptr, nullptr);
    return m_defaultMap.get();
}

void ManageResourceMap::defaultResourceMap(const ResourceName* localized, HMODULE instance,
                                           const ResourceName* nonLocalized) {
    m_defaultMap = makeOwner<ResourceMap>(localized, instance, nonLocalized);
    m_defaultMap->setProjectSetName(u"CoreResources");
}

bool ManageResourceMap::clearMemory() {
    // Asked before the lists are emptied. The default map and the acquired ones do not count.
    const bool hadMaps = !m_maps.empty() || !m_pending.empty();
    m_defaultMap.destroy();
    m_maps.clear();
    m_pending.clear();
    // The owned maps go after the tables that point to them.
    m_acquired.clear();
    return hadMaps;
}
