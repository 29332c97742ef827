#include "Bedrock/ExtensibleStorage/ESSchemaManager.h"

#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Exceptions/SafeAppExceptionScope.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/ExtensibleStorage/ESBlob.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <tbb/concurrent_unordered_map.h>

namespace {

struct GuidHash {
    std::size_t operator()(const GUIDvalue& guid) const { return guid.hash(); }
};

[[noreturn]] void refuseToStore(const ESSchema& schema, const char* reason) {
    Archive::throwException(Archive::SoftwareProblem,
                            AString().format("Schema %s %s.", schema.getSchemaName(), reason), nullptr);
}

} // namespace

// The map cannot erase beside lookups, so a GUID that is taken out keeps a null entry. Every definition that
// the manager owns, registered or not, also lies there under its own id.
struct ESSchemaManager::Registry {
    ~Registry() {
        for (ESSchema* const schema : list) delete schema;
    }

    tbb::concurrent_unordered_map<GUIDvalue, std::atomic<ESSchema*>, GuidHash> schemas;
    std::set<ESSchema*> list; // the registered ones, which it owns; needs the manager's lock
};

ESSchemaManager::ESSchemaManager() : m_registry(makeOwner<Registry>()) {}

ESSchemaManager::~ESSchemaManager() = default;

ESSchema* ESSchemaManager::findRegistered(const GUIDvalue& guid) const {
    const auto found = m_registry->schemas.find(guid);
    return found == m_registry->schemas.end() ? nullptr : found->second.load();
}

// The 128-bit FNV-1a hash of what `hasSameFields` compares. Another release of the add-in may have changed
// the rest of the definition, and must find the data all the same.
GUIDvalue ESSchemaManager::deriveOwnId(const ESSchema& schema) {
    AString definition = schema.m_guid.asAString();
    for (const ESField& field : schema.m_fields) {
        const ARuntimeClass* const type = field.getFieldType();
        definition += AString().format("\n%s\n%s\n%s\n%d %d %d", field.getFieldName(),
                                       type ? type->getClassPersistentName() : field.getFieldTypeName(),
                                       field.getSubSchemaGUID().asAString(), field.getEntryIndex(),
                                       field.getContainerType(), field.getUnitType());
    }

    __extension__ using UInt128 = unsigned __int128;
    constexpr UInt128 prime = UInt128(1) << 88 | 0x13b;
    UInt128 hash = UInt128(0x6c62272e07bb0142) << 64 | 0x62b821756295c58d;
    for (int i = 0; i < definition.getLength(); ++i) hash = (hash ^ definition.astr()[i]) * prime;
    return std::bit_cast<GUID>(hash);
}

void ESSchemaManager::giveOwnId(ESSchema& schema) {
    if (schema.m_ownId.isNull()) schema.m_ownId = deriveOwnId(schema);
    m_registry->schemas[schema.m_ownId] = &schema;
}

ESSchema* ESSchemaManager::putIntoRegistry(Owner<ESSchema>& schema) {
    std::atomic<ESSchema*>& registered = m_registry->schemas[schema->getGUID()];
    if (registered) return registered;
    giveOwnId(*schema);
    m_registry->list.insert(registered = schema.relinquish());
    return registered;
}

Owner<ESSchema> ESSchemaManager::takeFromRegistry(const GUIDvalue& guid) {
    const auto found = m_registry->schemas.find(guid);
    Owner<ESSchema> schema(found == m_registry->schemas.end() ? nullptr : found->second.exchange(nullptr));
    m_registry->list.erase(schema.get());
    return schema;
}

ESSchema* ESSchemaManager::lookup(const GUIDvalue& guid) const {
    ESSchema* const registered = findRegistered(guid);
    return registered ? registered : askSources(guid);
}

ESSchema* ESSchemaManager::askSources(const GUIDvalue& guid) const {
    // A source that makes the schema looks it up itself, to register it.
    struct Question {
        const GUIDvalue& guid;
        const Question* outer;
    };
    static constinit thread_local const Question* t_innermost = nullptr;
    for (const Question* asked = t_innermost; asked; asked = asked->outer)
        if (asked->guid == guid) return nullptr;
    const Question question{guid, t_innermost};
    const TemporaryValueSetter<const Question*> asking(t_innermost, &question);

    std::unique_lock lock(m_mutex);
    const std::vector<WeakPointer<LookupSource>> sources = m_sources;
    lock.unlock();
    std::optional<IncrementSafeAppExceptionScope> refusalIsExpected; // in a conflict, no builder can finish
    if (isInConflict(guid)) refusalIsExpected.emplace();
    for (const WeakPointer<LookupSource>& source : sources) {
        ESSchema* supplied = nullptr;
        try {
            if (source) supplied = source->lookup(guid);
        } catch (const InvalidOperationException&) {
            if (!isInConflict(guid)) throw;
        }
        if (!supplied) continue;
        lock.lock();
        m_supplied.insert(guid);
        return supplied;
    }
    return nullptr;
}

ESSchema* ESSchemaManager::lookupForLoad(const GUIDvalue& id, ADocument* document) {
    return findForLoad(id, document);
}

ESSchema* ESSchemaManager::lookupForLoad(const GUIDvalue& id, const DataAccessTokenBase& token) {
    return findForLoad(id, token);
}

template <class Context> ESSchema* ESSchemaManager::findForLoad(const GUIDvalue& id, const Context& context) {
    // The conflict comes first: a source knows nothing of the document, and might supply a foreign layout.
    if (isInConflict(id)) return ESSchema::lookupConflictingSchema(id, context);
    ESSchema* stored = lookup(id);
    if (!stored) stored = findSupplied(id);
    if (!stored || stored->m_guid == id) return stored;

    // `id` is an own id. Add-ins know the schema that their GUID leads to, so that one applies if it can.
    const GUIDvalue& guid = stored->m_guid;
    restoreConflict(*stored);
    ESSchema* current = findForLoad(guid, context);
    if (!current && !isInConflict(guid)) current = restore(*stored);
    return current && current->hasSameFields(*stored) ? current : stored;
}

// For data of another process, in which the schema was registered.
ESSchema* ESSchemaManager::findSupplied(const GUIDvalue& ownId) const {
    std::unique_lock lock(m_mutex);
    const std::set<GUIDvalue> guids = m_supplied;
    lock.unlock();
    for (const GUIDvalue& guid : guids)
        if (ESSchema* const schema = lookup(guid); schema && deriveOwnId(*schema) == ownId) return schema;
    return nullptr;
}

bool ESSchemaManager::isSuperseded(const ESSchema& schema) const {
    const ESSchema* const registered = findRegistered(schema.getGUID());
    return registered && !registered->hasSameFields(schema);
}

GUIDvalue ESSchemaManager::ownIdOf(const ESSchema& schema) const {
    return schema.m_ownId.isNull() ? schema.m_guid : schema.m_ownId;
}

std::unique_ptr<Archive::SchemaConversion> ESSchemaManager::convertForLoad(const ESSchema& schema,
                                                                           ADocument* document) {
    if (document) restoreConflict(schema); // without one, a conflict would only stop the save
    ESSchema* definition = document ? lookupForLoad(schema.m_guid, document)
                                    : lookupForLoad(schema.m_guid, DataAccessTokenBase());
    if (!definition) definition = restore(schema);
    if (definition->hasSameFields(schema)) return nullptr;
    if (!document && ESSchema::s_lookupDocument && isInConflict(schema.m_guid))
        refuseToStore(schema, "has several definitions, and the document is not known");
    if (!definition->getImpl()) refuseToStore(schema, "has a damaged definition in this document");

    auto conversion = std::make_unique<Archive::SchemaConversion>();
    conversion->table = definition->getTable();
    conversion->sources.resize(definition->m_fields.size());
    conversion->defaults = {ESBlob::createForDD(definition), ESBlob::destroyObject};
    AString lost;
    for (const ESField& field : schema.m_fields) {
        const ESField* const same = definition->getField_(field.getFieldName());
        if (same && same->holdsTheSame(field))
            conversion->sources[same->getEntryIndex()] = field.getEntry();
        else
            lost += (lost.isEmpty() ? "" : ", ") + field.getFieldName();
    }
    if (!lost.isEmpty())
        // Under a place of its own, since each place warns only once.
        dbgWarn(/*line=*/0,
                AString().format("definition %p of schema %s in document %p", &schema, schema.m_schemaName,
                                 document),
                AString().format("Schema %s has another definition in this document. It does not have these "
                                 "fields, which are not saved: %s.",
                                 schema.m_schemaName, lost));
    return conversion;
}

// For entities that have outlived their definition: an undo has brought them back, or an add-in kept them.
ESSchema* ESSchemaManager::restore(const ESSchema& schema) {
    auto copy = makeOwner<ESSchema>(schema);
    copy->setupDataDictionary();
    const std::lock_guard lock(m_mutex);
    const auto retired = std::ranges::find(m_retired, &schema, &Owner<ESSchema>::get);
    ESSchema* const applied = putIntoRegistry(retired == m_retired.end() ? copy : *retired);
    std::erase(m_retired, nullptr);
    return applied;
}

// The same if the definition was erased in a conflict: each document gets back what applied to it. What has
// been defined anew since stays, for there may be entities of it.
void ESSchemaManager::restoreConflict(const ESSchema& schema) {
    if (!m_hasConflicts) return;
    const GUIDvalue& guid = schema.m_guid;
    const std::lock_guard lock(m_mutex);
    const auto erased = m_erased.find(guid);
    if (erased == m_erased.end() || findRegistered(guid) || m_conflicts.contains(guid)) return;
    if (!erased->second.known.contains(&schema)) return;

    Conflict& conflict = m_conflicts[guid];
    for (const auto& [document, definition] : erased->second.applied) {
        const auto retired = std::ranges::find(m_retired, definition, &Owner<ESSchema>::get);
        conflict[document].push_back(std::move(*retired));
        m_retired.erase(retired);
    }
    m_erased.erase(erased);
}

Arr<ESSchema*> ESSchemaManager::listRegistered() const {
    const std::lock_guard lock(m_mutex);
    Arr<ESSchema*> schemas;
    for (ESSchema* const schema : m_registry->list) schemas.appendOne(schema);
    return schemas;
}

void ESSchemaManager::install(const WeakPointer<LookupSource>& source) {
    const std::lock_guard lock(m_mutex);
    m_sources.push_back(source);
}

ESSchema* ESSchemaManager::add(Owner<ESSchema>& schema) {
    const std::lock_guard lock(m_mutex);
    return m_conflicts.contains(schema->getGUID()) ? nullptr : putIntoRegistry(schema);
}

void ESSchemaManager::unregister(const GUIDvalue& guid) {
    const std::lock_guard lock(m_mutex);
    if (findRegistered(guid)) {
        Owner<ESSchema>& erased = m_retired.emplace_back();
        erased = takeFromRegistry(guid);
    }
    const auto conflict = m_conflicts.find(guid);
    if (conflict == m_conflicts.end()) return;
    auto& [applied, known] = m_erased[guid] = {};
    for (const auto& [document, definitions] : conflict->second) applied[document] = definitions.back().get();
    while (!conflict->second.empty()) retire(conflict->second, conflict->second.begin()->first);
    m_conflicts.erase(conflict);
    // Its own id must not lead to the definition of a document that is closed before the undo.
    if (applied.contains(nullptr)) giveOwnId(*applied[nullptr]);
    for (const Owner<ESSchema>& definition : m_retired) {
        const auto hasSameId = [&](const auto& entry) {
            return entry.second->m_ownId == definition->m_ownId;
        };
        if (std::ranges::any_of(applied, hasSameId)) known.insert(definition.get());
    }
}

void ESSchemaManager::retire(Conflict& conflict, ADocument* document) {
    const auto definitions = conflict.find(document);
    if (definitions == conflict.end()) return;
    std::ranges::move(definitions->second, std::back_inserter(m_retired));
    conflict.erase(definitions);
}

void ESSchemaManager::deposit(Owner<ESSchema> schema, ADocument* document) {
    const GUIDvalue guid = schema->getGUID();
    const std::lock_guard lock(m_mutex);
    giveOwnId(*schema);
    Conflict& conflict = m_conflicts[guid];
    m_hasConflicts = true;
    conflict[document].push_back(std::move(schema));
    if (!findRegistered(guid)) return;
    Owner<ESSchema>& former = conflict[nullptr].emplace_back();
    former = takeFromRegistry(guid);
}

bool ESSchemaManager::isInConflict(const GUIDvalue& guid) const {
    if (!m_hasConflicts) return false;
    const std::lock_guard lock(m_mutex);
    return m_conflicts.contains(guid);
}

const ESSchemaManager::Definitions* ESSchemaManager::definitionsFor(const Conflict& conflict,
                                                                    ADocument* document) {
    auto found = conflict.find(document);
    if (found == conflict.end()) found = conflict.find(nullptr);
    return found == conflict.end() ? nullptr : &found->second;
}

// Appends the definitions that the document's entities may have; without a document, all.
void ESSchemaManager::collect(const Conflict& conflict, ADocument* document, Arr<ESSchema*>& schemas) {
    for (const auto& [holder, definitions] : conflict) {
        if (document && &definitions != definitionsFor(conflict, document)) continue;
        for (const Owner<ESSchema>& definition : definitions) schemas.appendOne(definition.get());
    }
}

ESSchema* ESSchemaManager::findConflicting(const GUIDvalue& guid, ADocument* document) const {
    const std::lock_guard lock(m_mutex);
    const auto conflict = m_conflicts.find(guid);
    const Definitions* const definitions =
        conflict == m_conflicts.end() ? nullptr : definitionsFor(conflict->second, document);
    return definitions ? definitions->back().get() : nullptr;
}

Arr<ESSchema*> ESSchemaManager::listConflicting(ADocument* document) const {
    const std::lock_guard lock(m_mutex);
    Arr<ESSchema*> schemas;
    for (const auto& [guid, conflict] : m_conflicts)
        if (const Definitions* const definitions = definitionsFor(conflict, document))
            schemas.appendOne(definitions->back().get());
    return schemas;
}

bool ESSchemaManager::release(ADocument* document) {
    const std::lock_guard lock(m_mutex);
    bool areAllRestored = true;
    for (auto next = m_conflicts.begin(); next != m_conflicts.end();) {
        Conflict& conflict = next->second;
        retire(conflict, document);
        if (conflict.size() == 1 && conflict.contains(nullptr)) {
            Owner<ESSchema>& former = conflict[nullptr].back();
            putIntoRegistry(former);
            if (former) {
                areAllRestored = false;
                m_retired.push_back(std::move(former));
            }
            conflict.clear();
        }
        next = conflict.empty() ? m_conflicts.erase(next) : std::next(next);
    }
    for (auto& [guid, erased] : m_erased) erased.applied.erase(document);
    std::erase_if(m_erased, [](const auto& entry) {
        const auto& applied = entry.second.applied;
        return applied.size() == applied.count(nullptr);
    });
    m_hasConflicts = !m_conflicts.empty() || !m_erased.empty();
    return areAllRestored;
}

bool ESSchemaManager::allDefinitionsGrant(const GUIDvalue& guid, Grants grants) const {
    if (const ESSchema* const found = lookup(guid); found && !(found->*grants)()) return false;
    if (!m_hasConflicts) return true;

    Arr<ESSchema*> conflicting;
    std::unique_lock lock(m_mutex);
    if (const auto conflict = m_conflicts.find(guid); conflict != m_conflicts.end())
        collect(conflict->second, /*document=*/nullptr, conflicting);
    lock.unlock();
    return std::ranges::all_of(conflicting, grants);
}

// Fields name their sub-schemas by GUID, so the links are followed by GUID, each once.
Arr<ESSchema*> ESSchemaManager::superSchemasOf(const ESSchema& schema, ADocument* document) const {
    Arr<ESSchema*> candidates = listRegistered();
    const std::lock_guard lock(m_mutex);
    for (const auto& [guid, conflict] : m_conflicts) collect(conflict, document, candidates);

    std::map<GUIDvalue, std::set<ESSchema*>> parentsOf;
    for (ESSchema* const candidate : candidates)
        for (const ESField& field : candidate->m_fields)
            if (!field.getSubSchemaGUID().isNull()) parentsOf[field.getSubSchemaGUID()].insert(candidate);

    Arr<ESSchema*> result;
    std::set<const ESSchema*> seen = {&schema};
    std::vector<GUIDvalue> pending = {schema.getGUID()};
    while (!pending.empty()) {
        const std::set<ESSchema*>& parents = parentsOf[pending.back()];
        pending.pop_back();
        for (ESSchema* const parent : parents) {
            if (!seen.insert(parent).second) continue;
            result.appendOne(parent);
            pending.push_back(parent->getGUID());
        }
    }
    std::ranges::sort(result, std::less<>(), &ESSchema::getGUID);
    return result;
}
