/*
 * Keeps one registry of managers, keyed by library identifier, and answers two kinds of lookup. A
 * lookup by identifier is a plain find in the map, while a lookup by asset asks the managers in
 * turn whether they support the asset's library name. The first accepted registration creates the
 * map, so the other operations read a missing map as an empty one.
 */
#include "Bedrock/Properties/Assets/RenderingAssetManager.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/RenderingAsset.h"

namespace {

using Registry = vmk::Map<AString, RefPtr<RenderingAssetManager>>;
constinit Owner<Registry> s_mapAssetManagers;

constexpr const char* emptyIdentifier = "Invalid Argument : Library Identifier is Empty";

// The place is a default argument, so it is taken at the call and the warning points to the check
// that refused.
RenderingAssetManager* refuse(const char* warning, SourcePlace place = SourcePlace::current()) {
    dbgWarn(warning, DbgWarnSeverity::Warn, place);
    return nullptr;
}

} // namespace

void RenderingAssetManager::registerManager(RenderingAssetManager* manager) {
    const AString identifier = manager->getLibraryIdentifier();
    // A refused manager is not stored, so no reference to it is taken.
    if (identifier.isEmpty()) return dbgWarn(emptyIdentifier);
    if (!s_mapAssetManagers) s_mapAssetManagers = makeOwner<Registry>();
    (*s_mapAssetManagers)[identifier] = manager;
}

void RenderingAssetManager::unregisterManager(const AString& identifier) {
    if (!s_mapAssetManagers) return;
    const auto entry = s_mapAssetManagers->find(identifier);
    if (entry == s_mapAssetManagers->end()) return;
    // Released after the entry is gone, since its destructor may use the registry.
    const RefPtr<RenderingAssetManager> manager = std::move(entry->second);
    s_mapAssetManagers->erase(entry);
}

RenderingAssetManager* RenderingAssetManager::getManagerFor(const AString& identifier) {
    if (identifier.isEmpty()) return refuse(emptyIdentifier);
    if (!s_mapAssetManagers) return nullptr;
    const auto entry = s_mapAssetManagers->find(identifier);
    return entry == s_mapAssetManagers->end() ? nullptr : entry->second.get();
}

RenderingAssetManager* RenderingAssetManager::getManagerFor(const RenderingAsset* asset) {
    if (!asset) return refuse("Invalid Argument : RenderingAsset is NULL");
    const AString library = asset->getLibraryName();
    if (library.isEmpty()) return refuse("Invalid Argument : Library Name is Empty");
    if (!s_mapAssetManagers) return nullptr;
    // The map is walked in key order and the first match ends the search, so the order of
    // registration has no influence on the choice.
    for (const auto& [identifier, manager] : *s_mapAssetManagers)
        if (manager->supportsLibrary(library)) return manager.get();
    return nullptr;
}
