/*
 * Copies an object graph while a structure walk reads the source. A heap object is made when the
 * walk meets its first owning pointer and filled later, when the walk visits it; the record under
 * its tag joins the two moments. A stack of cursors tells where in the copy the current source
 * element belongs, so each push needs its pop. Plain pointers and further shared owners are kept
 * as links until their targets have copies. The final step sets the remaining links, then restores
 * the order of containers sorted by pointers.
 */
#include "Bedrock/Archive/Walks/StructureCopier.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Fields/FieldSerializer.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"
#include "Bedrock/Tasks/Threads/TaskingServices.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <ranges>

namespace {

constexpr std::size_t largestCachedCopy = 0x10000; // in objects

[[noreturn]] void refuse(const AString& problem, SourcePlace place = SourcePlace::current()) {
    dbgAssertionFailed(place);
    Archive::throwException(Archive::SoftwareProblem, problem, nullptr, place);
}

// Returns null where a load would.
void* copyByArchiveManager(const void* source, const ARuntimeClass* cls) {
    A3Party::ArchiveMgr& manager = A3Party::ArchiveMgr::of(cls);
    // Declared before both archives, so that it outlives them.
    const MemFileHandle handle;
    MyArchive out(handle.getFile(), MyArchive::store | MyArchive::bNoFlushOnDelete);
    manager.storeObject(source, out);
    // Must come before the length is read, since the archive may still hold buffered bytes.
    out.Close();
    if (handle.getFile()->GetLength() == 0) return nullptr;
    handle.getFile()->SeekToBegin();
    MyArchive in(handle.getFile(), MyArchive::load | MyArchive::bNoFlushOnDelete);
    return manager.loadObject(cls, in);
}

// An object from the archive manager arrives with its contents, or is null. Any other is only
// constructed here, and the walk fills its fields later.
void* createCopy(const void* source, const ARuntimeClass* cls) {
    if (cls->hasFlag(ClassFlag::KindOfA3PartyObject)) return copyByArchiveManager(source, cls);
    void* const copy = cls->createObject();
    if (!copy) refuse("no object of class " + cls->getName() + " can be made");
    return copy;
}

// Only sets and maps have an order, and only pointers change it in a copy.
bool mayBeOrderedByPointers(const ADDEntry& entry, void* field) {
    // Until the analysis is complete, any container without contiguous storage is a candidate,
    // even a set of numbers. That costs at most a needless check in finish.
    const bool holdsPointers =
        entry.innermostEntry().IsPtrType() ||
        (entry.IsEmbeddedObject() && !entry.GetRefClass()->hasFlag(ClassFlag::PointerFree));
    return (holdsPointers || !dictionaryAnalysis().isComplete()) &&
           !entry.getContainerManager()->contiguousStorage(field);
}

} // namespace

void* copyObject(const AObject* object, const CopyObjectOptions& options) {
    return copyObject(object, object ? object->getRuntimeClass_() : nullptr, options);
}

void* copyObject(const void* object, const ARuntimeClass* objectClass, const CopyObjectOptions& options) {
    StructureCopier copier(StructureTraversal::AsAnalysed, /*rootClass=*/nullptr, options.pExcludedFields,
                           options.pCopyObserver);
    return copier.copy(object, objectClass, options.pUnvisitedTargets);
}

StructureCopier::StructureCopierCache& StructureCopier::getStructureCopierCache() {
    return ThreadLocal<StructureCopierCache>::ofThisThread();
}

StructureCopier::StructureCopier(StructureTraversal::Enum traversal, const ARuntimeClass* rootClass,
                                 const vmk::Set<const ADDEntry*>* excludedFields, CopyObserver* copyObserver)
    : m_traversal(traversal), m_rootClass(rootClass), m_excludedFields(excludedFields),
      m_copyObserver(copyObserver) {
    StructureCopierCache& cache = getStructureCopierCache();
    // The flag shows that another copier on this thread holds the cached stacks. A nested one
    // works with its own empty stacks and leaves the flag to the outer one.
    m_isNested = std::exchange(cache.isActive, true);
    if (m_isNested) {
        dbgWarn(AString().format("illegal nested StructureCopier on call with MT scope value %d",
                                 int(isMultithreadedScope())));
    } else {
        m_stacks = std::move(cache.stacks);
    }
}

StructureCopier::~StructureCopier() {
    if (m_isNested) return;
    StructureCopierCache& cache = getStructureCopierCache();
    if (!std::exchange(cache.isActive, false)) {
        dbgWarn(
            AString().format("StructureCopier active flag mysteriously false on call with MT scope value %d",
                             int(isMultithreadedScope())));
    }
    if (m_stacks.copies.size() + m_stacks.links.size() > largestCachedCopy) return;
    // Clearing keeps the capacity for the next copy. No record may stay, since tags start again
    // with the next walk and would find the old objects.
    m_stacks.copies.clear();
    m_stacks.locations.clear();
    m_stacks.tokens.clear();
    m_stacks.links.clear();
    m_stacks.orderedByPointers.clear();
    cache.stacks = std::move(m_stacks);
}

// Characters can be skipped because pushContainer assigns strings whole. Null is returned if no
// root was made. Until the last line m_root owns the copy, so an exception from finish frees it
// and leaves `unvisited` untouched.
void* StructureCopier::copy(const void* object, const ARuntimeClass* cls, Owner<ObjectsByTag>* unvisited) {
    Owner<ObjectsByTag> outside;
    visitModelInMemory(object, cls, this,
                       StructureVisitingOptions().blobs(true).skipCharacters(true).setTraversal(m_traversal),
                       &outside);
    if (!m_root) return nullptr;
    finish(*outside);
    if (unvisited) *unvisited = std::move(outside);
    return m_root.relinquish();
}

bool StructureCopier::beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass* cls) {
    // Pushed before the root is made: if the observer stops the walk from within copyRoot, the
    // leftover entry lets finish see that the copy is incomplete.
    m_stacks.locations.emplace_back();
    const bool isRoot = !m_root;
    if (isRoot) copyRoot(*address, cls);
    const Copy copy = recordOf(address->tag);
    m_embedded.note(address->object, copy.object, cls);
    // With m_rootClass the copy may be of a more derived class than the source, and its token goes
    // by that class.
    if (isRoot) cls = m_root.getClass();
    m_stacks.locations.back() = Archive::ElementCursor(copy.object);
    pushToken(copy.object, cls, copy.ownerToken);
    return true;
}

void StructureCopier::endHeapObject() {
    m_stacks.tokens.pop_back();
    m_stacks.locations.pop_back();
}

// False keeps the walk out of this class and its bases, as the archive manager has already loaded
// such an object with its contents.
bool StructureCopier::pushBaseClass(const ARuntimeClass* cls, const ADetached*) {
    return !cls->hasFlag(ClassFlag::KindOfA3PartyObject) || !isA3PartyObjectClass(cls);
}

// A null location marks a field without a place in the copy. It passes down to all that lies in
// the field, so values are dropped and pointers are not followed. False tells the guide that its
// count of the source still holds.
bool StructureCopier::pushContainer(const ADDEntry* entry, bool, void* const* sourceField,
                                    std::size_t count) {
    void* field = destination() && !isLeftOut(*entry) ? Archive::fieldOf(destination(), *entry) : nullptr;
    if (!field || !entry->IsCollType()) {
        m_stacks.locations.emplace_back(field);
    } else if (Archive::isString(*entry)) {
        *static_cast<AString*>(field) = *static_cast<const AString*>(*sourceField);
        m_stacks.locations.emplace_back();
    } else {
        // The full size is set before any element is visited, since links keep the addresses of
        // the pointers in it until finish.
        entry->getContainerManager()->clearAndResize(field, count);
        if (entry->IsOwner()) reserveMore(m_stacks.copies, count);
        if (count > 0 && mayBeOrderedByPointers(*entry, field))
            m_stacks.orderedByPointers.push_back({entry, field});
        m_stacks.locations.push_back(count > 0 ? Archive::ElementCursor(*entry, field)
                                               : Archive::ElementCursor());
    }
    return false;
}

void StructureCopier::popContainer() { m_stacks.locations.pop_back(); }

void StructureCopier::nextMember() { ++m_stacks.locations.back(); }

// No location is pushed, because the fields of an embedded object are found from the current
// element. The token is pushed even if the result is false, as popObject follows either way.
bool StructureCopier::pushObject(const ADDEntry* entry, void* const*) {
    pushToken(destination(), entry->GetRefClass(), m_stacks.tokens.back());
    return destination() != nullptr;
}

void StructureCopier::popObject() { m_stacks.tokens.pop_back(); }

bool StructureCopier::visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* source) {
    if (!destination()) return false;
    void*& pointer = Archive::pointerAt(destination());
    if (!entry->IsOwner()) {
        // Replaces whatever the constructor put here, so the pointer stays null until its target
        // has a copy.
        pointer = nullptr;
        if (source->tag != s_nullTag) addReferrer({&pointer, entry, source->tag});
        return true;
    }

    // An entity is known as the sole owner of its block, but may share it.
    if (pointer &&
        (Archive::isShared(*entry) || Archive::SchemaClasses::s_hooks.isBlobClass(entry->GetRefClass())))
        Archive::releaseOwned(&pointer, *entry);
    if (pointer && entry->getPointerType() == APointerType::Owner)
        refuse("the constructor has filled " + entry->getName());
    if (source->tag == s_nullTag) return true;

    if (!recordOf(source->tag).object) {
        copyOwned(*entry, *source->field, pointer);
        // The token is that of the object holding the pointer. beginHeapObject derives the
        // target's own token from it when the walk gets there.
        recordOf(source->tag) = {pointer, m_stacks.tokens.back()};
    } else if (Archive::isShared(*entry) && Archive::isReferenceCounted(entry->GetRefClass())) {
        m_stacks.links.push_back({&pointer, entry, source->tag});
    } else {
        refuse("the object in " + entry->getName() + " has two owners");
    }
    return true;
}

void StructureCopier::visitBasic(const ADDEntry* entry, void* const* value) {
    if (destination()) entry->getFieldSerializer()->copy(destination(), *value);
}

// For a run of fields the destination is the object, and `offset` leads to the first field. For a
// raw container it is already the first element, and `offset` is 0.
void StructureCopier::visitBlob(std::size_t size, std::ptrdiff_t offset, void* const* bytes) {
    if (destination()) std::memcpy(static_cast<std::byte*>(destination()) + offset, *bytes, size);
}

// Excluding a field works only if it holds pointers in the end; an excluded number is still
// copied.
bool StructureCopier::isLeftOut(const ADDEntry& entry) const {
    return entry.getFieldDetails().hasFlag(FieldFlag::Noncopied) ||
           (m_excludedFields && entry.innermostEntry().IsPtrType() && m_excludedFields->contains(&entry));
}

inline StructureCopier::Copy& StructureCopier::recordOf(std::uint32_t tag) {
    while (tag >= m_stacks.copies.size()) m_stacks.copies.emplace_back();
    return m_stacks.copies[tag];
}

// Plain pointers whose targets are copied already are set in batches, while the records of later ones are
// fetched.
void StructureCopier::addReferrer(const Link& link) {
    constexpr std::size_t batchSize = 64;
    LargeVector<Link>& links = m_stacks.links;
    // This also creates the record if need be, and the loop below relies on that when it indexes
    // `copies` directly.
    __builtin_prefetch(&recordOf(link.tag));
    links.push_back(link);
    if (links.size() - m_firstRecentLink < batchSize) return;
    // Suppose 100 links wait and 64 recent ones follow at 100 to 163. If 50 of these have copied
    // targets, the other 14 move to 100 to 113, and the size and m_firstRecentLink both become
    // 114.
    for (std::size_t i = m_firstRecentLink; i < links.size(); ++i) {
        // Owning links stay even if the target exists, since finish must also add their
        // references.
        void* const target = links[i].entry->IsOwner() ? nullptr : m_stacks.copies[links[i].tag].object;
        if (target)
            *links[i].pointer = target;
        else
            links[m_firstRecentLink++] = links[i];
    }
    links.resize(m_firstRecentLink);
}

void StructureCopier::copyRoot(const Address& source, const ARuntimeClass* cls) {
    if (m_rootClass && !m_rootClass->isDerivedFrom(cls))
        refuse("the class of the copy does not derive from " + cls->getName());
    if (m_rootClass) cls = m_rootClass;
    m_root = GenericOwner(createCopy(source.object, cls), cls);
    recordOf(source.tag).object = m_root.get();
    if (m_root) notifyObserver(source.object, m_root.get(), cls);
}

// The new object goes into its owner at once, so that the root owns all that has been made.
void StructureCopier::copyOwned(const ADDEntry& entry, const void* source, void*& pointer) {
    const ARuntimeClass* const declared = entry.GetRefClass();
    const ARuntimeClass* const cls = Archive::actualClassOf(source, declared);
    // An object made by the constructor is filled in place only if its class is exactly that of
    // the source, because the walk goes by the fields of the source's class.
    const bool canBeFilled = pointer && Archive::actualClassOf(pointer, declared) == cls &&
                             !cls->hasFlag(ClassFlag::KindOfA3PartyObject);
    if (canBeFilled) return;
    const bool isShared = Archive::isShared(entry);
    // Checked before anything is created, so the exception leaves no object without an owner.
    if (isShared && !Archive::isReferenceCounted(declared))
        Archive::throwException(Archive::InvalidDD,
                                "class " + declared->getName() + " lists no reference count", nullptr);
    void* const copy = createCopy(source, cls);
    if (!copy) return;
    // Released only when the replacement exists, so a failure to create it leaves the pointer
    // valid.
    if (pointer) Archive::releaseOwned(&pointer, entry);
    pointer = copy;
    // Counts the first owner. With three shared owners, finish adds the other two from their
    // links.
    if (isShared) Archive::referenceCountOf(pointer, declared)->addReference();
    // The observer is told before the walk has visited the object and filled its fields.
    notifyObserver(source, pointer, cls);
}

void StructureCopier::notifyObserver(const void* source, void* copy, const ARuntimeClass* cls) const {
    if (m_copyObserver && cls->isDerivedFrom(AObject::s_GetARunTimeClass()) && !isA3PartyObjectClass(cls))
        m_copyObserver->objectCopied(static_cast<const AObject*>(source), static_cast<AObject*>(copy));
}

void StructureCopier::pushToken(void* object, const ARuntimeClass* cls, DataAccessTokenBase ownerToken) {
    // The search through the bases runs once for each class, and its outcome is kept even if there
    // is no helper. The owner's token is then passed down unchanged.
    const auto [found, isNew] = m_tokenHelpers.insert(cls);
    for (const ARuntimeClass* level = cls; isNew && level && !found.helper; level = level->getBaseClass())
        found = {DataAccessTokenHelper::getSlot(level), level};
    m_stacks.tokens.push_back(found.helper && object ? found.helper->trade(object, found.cls, ownerToken)
                                                     : ownerToken);
}

// A target that lies in a copied object has its copy in the same place. It has none in a container that is
// not copied.
void StructureCopier::findEmbeddedTargets(ObjectsByTag& unvisited) {
    if (unvisited.empty() || !m_embedded.hasNoted()) return;
    AddressMap<std::uint32_t> tags;
    for (const auto& [tag, object] : unvisited) tags.insert(object, tag);
    m_embedded.visitNoted([&](void* source, void* copy) {
        const std::uint32_t* const tag = tags.find(source);
        // The first match wins: an object and its first member can share an address, and erasing
        // the tag stops the later match from replacing the copy.
        if (tag && unvisited.erase(*tag) > 0) recordOf(*tag).object = copy;
    });
}

void StructureCopier::finish(ObjectsByTag& unvisited) {
    // A StopStructureVisit from an observer or a constructor ends the walk inside an object.
    if (!m_stacks.locations.empty()) refuse("the copy was interrupted");
    findEmbeddedTargets(unvisited);
    // What is left lies outside the copy and stands for itself, so copied pointers lead to the
    // originals.
    for (const auto& [tag, object] : unvisited) recordOf(tag).object = object;
    std::vector<const void*> cleared;
    for (const Link& link : m_stacks.links) {
        *link.pointer = recordOf(link.tag).object;
        if (!*link.pointer) cleared.push_back(link.pointer);
        if (link.entry->IsOwner())
            Archive::referenceCountOf(*link.pointer, link.entry->GetRefClass())->addReference();
    }
    RemovedEntries removed;
    // std::less orders even addresses in unrelated objects, which the built-in comparison does not
    // promise.
    std::ranges::sort(cleared, std::less<>());
    if (!cleared.empty() && removed.take(m_stacks.orderedByPointers, cleared))
        removed.clearPointersIn(m_root.get(), m_root.getClass(), /*externals=*/nullptr);
    // Inner containers first, since they may be part of the keys of outer ones.
    for (const auto& [entry, field] : m_stacks.orderedByPointers | std::views::reverse) {
        // Elements were copied in the source's order, but the new addresses may sort differently.
        // This has to wait until all links are set, as the keys are not final before. If the order
        // cannot be fixed, there is only a warning and the copy is still returned.
        const ContainerManager& manager = *entry->getContainerManager();
        if (!manager.checkOrdering(field) && !manager.fixOrdering(field))
            dbgWarn(
                AString().format("Container %s was found to contain duplicate entries!", entry->getName()));
    }
}
