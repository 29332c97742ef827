// Owns the schemas of the process. Callers use it through the static functions of `ESSchema`.
//
// A GUID is either registered, with one schema for all documents, or in conflict: then some documents have
// definitions of their own, and the one that was registered before, if any, applies to the others. All
// operations are thread-safe, and finding a registered schema takes no lock.
#pragma once

#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Core/Life/Singleton.h"
#include "Bedrock/ExtensibleStorage/ESSchema.h"

#include <map>
#include <mutex>
#include <set>
#include <vector>

class ESSchemaManager : public Published<ESSchemaManager> {
public:
    using Grants = bool (ESSchema::*)() const;

    ESSchemaManager();
    ~ESSchemaManager() override;

    // The registry, then the sources.
    ESSchema* lookup(const GUIDvalue& guid) const;
    // The schema with which the entities of the document, or of the token's document, are loaded. With an own
    // id, an erased schema is registered again if nothing has taken its place; if it was in conflict, it is
    // so again.
    ESSchema* lookupForLoad(const GUIDvalue& id, ADocument* document);
    ESSchema* lookupForLoad(const GUIDvalue& id, const DataAccessTokenBase& token);
    // See SchemaClasses.h. If a load would find no definition, this one applies from now on.
    std::unique_ptr<Archive::SchemaConversion> convertForLoad(const ESSchema& schema, ADocument* document);
    // Another id under which `lookup` finds a definition with the same fields, whatever becomes of the GUID.
    // Such definitions have the same one, in other processes too.
    GUIDvalue ownIdOf(const ESSchema& schema) const;
    // Whether the GUID is registered with other fields, as when the schema was erased and defined anew.
    bool isSuperseded(const ESSchema& schema) const;
    Arr<ESSchema*> listRegistered() const;
    void install(const WeakPointer<LookupSource>& source);

    // Returns the schema that is registered for the GUID afterwards; null if it is in conflict. The owner
    // keeps its schema unless that is the result.
    ESSchema* add(Owner<ESSchema>& schema);
    // Also ends a conflict: no document keeps a definition of its own.
    void unregister(const GUIDvalue& guid);

    void deposit(Owner<ESSchema> schema, ADocument* document);
    bool isInConflict(const GUIDvalue& guid) const;
    // The document's own definition, else the formerly registered one, else null.
    ESSchema* findConflicting(const GUIDvalue& guid, ADocument* document) const;
    Arr<ESSchema*> listConflicting(ADocument* document) const; // the same for each GUID in conflict
    // Returns false if a formerly registered schema could not be registered again.
    bool release(ADocument* document);

    // Whether what `lookup` finds, and every definition in conflict, grants an access.
    bool allDefinitionsGrant(const GUIDvalue& guid, Grants grants) const;
    Arr<ESSchema*> superSchemasOf(const ESSchema& schema, ADocument* document) const;

private:
    struct Registry;
    // The last one is current. Blocks may still use those that it has replaced.
    using Definitions = std::vector<Owner<ESSchema>>;
    // Under null lies the schema that was registered.
    using Conflict = std::map<ADocument*, Definitions>;
    // The definitions of a GUID that was erased in a conflict. Some are in `m_retired`.
    struct ErasedConflict {
        std::map<ADocument*, ESSchema*> applied; // to the documents that are still open
        // These, and those of closed documents with the same fields. Their entities may lead to either, since
        // such definitions share an own id.
        std::set<const ESSchema*> known;
    };

    static const Definitions* definitionsFor(const Conflict& conflict, ADocument* document);
    static void collect(const Conflict& conflict, ADocument* document, Arr<ESSchema*>& schemas);
    static GUIDvalue deriveOwnId(const ESSchema& schema);
    ESSchema* findRegistered(const GUIDvalue& guid) const;
    ESSchema* askSources(const GUIDvalue& guid) const;
    ESSchema* findSupplied(const GUIDvalue& ownId) const;
    template <class Context> ESSchema* findForLoad(const GUIDvalue& id, const Context& context);
    ESSchema* restore(const ESSchema& schema);
    void restoreConflict(const ESSchema& schema);
    // These need the lock.
    void giveOwnId(ESSchema& schema);
    ESSchema* putIntoRegistry(Owner<ESSchema>& schema);
    Owner<ESSchema> takeFromRegistry(const GUIDvalue& guid);
    void retire(Conflict& conflict, ADocument* document);

    Owner<Registry> m_registry;
    std::atomic<bool> m_hasConflicts = false; // or erased ones
    // For changes of the registry, and for all below. It is never held while the host is called.
    mutable std::mutex m_mutex;
    std::map<GUIDvalue, Conflict> m_conflicts;
    std::vector<Owner<ESSchema>> m_retired; // erased or released; blocks may still point to them
    std::map<GUIDvalue, ErasedConflict> m_erased;
    std::vector<WeakPointer<LookupSource>> m_sources;
    mutable std::set<GUIDvalue> m_supplied; // that a source has once had a schema for
};

inline ESSchemaManager& getSchemaManager() { return ESSchemaManager::singleton(); }
