/*
 * Reads a stored graph and makes its objects. Externals and the root take the first tags, then the
 * root's record is read, and the records of the objects that it owns wait in m_queue until the
 * loop in `readGraph` takes them, so that a long chain of owners does not recurse. An owner's tag
 * is read by `loadOwner`; `attachObject` makes the object and hands it to the owner before its
 * record is read. m_position describes the object whose record is being read and has to be set
 * before its fields are. What is dropped is still read, because nothing else would move the stream
 * past it.
 */
#include "Bedrock/Archive/Graph/GraphLoader.h"

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Storage/MemoryFiles/MemFile.h"

#include <ranges>

namespace {

using Role = LoadedObject::Role;
namespace Version = Archive::Version;

// An owner chain is cut each time its depth gets here. With plain owners in a row, the 1000th
// object below the root has depth 1000, so its pointer joins m_cuts and its own depth becomes 0;
// the next object has depth 1 again.
constexpr int depthBetweenCuts = 1000;

// The stored field and the entry of the program can differ in kind, so `loadOwner` asks both.
bool isShared(FieldType type) { return type.getPointerType() == APointerType::RefCounted; }
bool isShared(const ADDEntry& entry) { return isShared(entry.getFieldDetails()); }
// The object that its constructor made is relied on to be there.
bool isNeverNull(const ADDEntry& entry) { return entry.getPointerType() == APointerType::ConstructedOwner; }

} // namespace

GraphLoader::GraphLoader(AArchiveImpl& archive, const AArchive::LoadModelOptions& options)
    : m_archive(archive), m_stream(archive.getStream(ArchiveStream::Contents)), m_loadOptions(options),
      m_fieldOptions{archive.IsCharConverting(), archive.getClassMaps()}, m_version(archive.getVersion()),
      m_readsImages(archive.useBlobs() && !archive.IsCharConverting() &&
                    m_version >= Version::UntaggedPlainEmbeddedObjects),
      m_schemaLayouts(archive), m_linker(archive) {}

GraphLoader::~GraphLoader() {
    // A later cut can lie inside an object that an earlier one holds. Released first to last, the
    // earlier cut would destroy the very pointer that a later one is about to read. The members
    // are still alive here, m_root among them.
    for (const Cut& cut : m_cuts | std::views::reverse) Archive::releaseOwned(cut.pointer, *cut.entry);
}

void GraphLoader::readGraph(const ARuntimeClass* impliedRootClass) {
    // The order is part of the format: tags are given by position. After two externals, the root
    // has the third tag, and a pointer in the stream relies on that.
    bindExternals();
    loadRoot(impliedRootClass);
    while (!m_queue.empty()) loadQueued(m_queue.pop());
    m_linker.settleRecentLinks();
}

void GraphLoader::bindExternals() {
    if (!m_loadOptions.m_externals) return;
    m_linker.expectObjects(m_loadOptions.m_externals->size());
    // No entry is skipped, not even a null one, since that would shift the tags of those behind
    // it.
    for (const void* external : *m_loadOptions.m_externals)
        m_linker.GetLoadedObject(m_linker.nextTag()) = {.object = const_cast<void*>(external),
                                                        .role = Role::External};
}

void GraphLoader::loadRoot(const ARuntimeClass* impliedClass) {
    ArchiveClassMaps& classMaps = *m_archive.getClassMaps();
    // Only without an implied class does the stream name one, and only then is it read here.
    m_rootClass = impliedClass ? classMaps.findLoadedClass(impliedClass)
                               : classMaps.loadClass(m_archive, {nullptr, ClassPlace::Root});
    if (!m_rootClass && impliedClass)
        m_archive.fail(Archive::BadClass,
                       "the file does not define the root class " + impliedClass->getName());
    // Reached without a class only if the stream names none. No root is made, the queue stays
    // empty, and `hasRoot` returns false.
    if (!m_rootClass) return;

    const ARuntimeClass* const cls = m_rootClass->runtimeClass;
    if (void* const root = allocateObject(*m_rootClass, /*isWanted=*/cls != nullptr)) {
        m_root = GenericOwner(root, cls, m_rootClass->getVersion());
        // Until `finish`, so that a part which lets go of the root does not destroy it.
        if (ThreadSafeReferenceCount* const count = Archive::referenceCountOf(root, cls))
            count->addReference();
    }
    // Done even if no root could be made, as the tag is taken either way, and before the fields
    // are read, since they may point back to the root.
    m_linker.GetLoadedObject(m_linker.nextTag()) = {.object = m_root.get(), .cls = cls, .role = Role::Root};
    LoadObject(m_root.get(), *m_rootClass, Token());
}

void GraphLoader::loadQueued(QueuedObject queued) {
    // A reference, so that it shows the new context once `queued` is replaced below. That is why
    // the position is set a second time.
    const RecordContext& context = queued.context;
    m_position = context.position;
    if (!context.cls) {
        // Each entry here was pushed together with one queue item that has no class, so a running
        // index pairs them. Both lists have to be used up in the same order.
        const auto [owning, cls] = m_lateOwners[m_nextLateOwner++];
        queued = attachObject(owning, cls ? *cls : loadClassOf(*owning.field, context.token), context.token);
        m_position = context.position;
    }
    LoadObject(queued.object, *context.cls, context.token);
}

void GraphLoader::LoadObject(void* object, const LoadedClass& cls, const Token& ownerToken) {
    const Token token = DataAccessTokenHelper::tradeDataAccessTokenBase(object, cls.runtimeClass, ownerToken);
    // A null object has its fields read and dropped, and has nothing to upgrade.
    if (!object || !cls.requiresUpgrade()) return LoadFields(object, cls, {}, token);

    if (m_loadOptions.m_upgradedOut) *m_loadOptions.m_upgradedOut = true;
    if (m_depth == 0 || cls.containsPointers) {
        // Entered before its fields are read, so an outer object precedes those inside it. Values
        // go the other way: they are entered after their fields, which puts inner ones first.
        m_upgrades.push_back({UpgradableObject(object, cls), m_position.group});
        return LoadFields(object, cls, m_upgrades.back().object.detachedBlocks(), token);
    }
    UpgradableObject upgradable(object, cls);
    LoadFields(object, cls, upgradable.detachedBlocks(), token);
    if (cls.isCompleteLate)
        m_values.push_back({std::move(upgradable), m_position.group});
    else
        upgradable.upgrade({}); // sees nothing but the value
}

void GraphLoader::loadOwner(const StoredField& field, void** pointer, const Token& token) {
    const ADDEntry& entry = *field.entry;
    std::uint32_t tag = 0;
    m_stream >> tag;
    if (tag == Archive::Tag::Null) {
        // A constructor may have filled the pointer, so a stored null has to empty it.
        if (pointer && !isNeverNull(entry)) Archive::releaseOwned(pointer, entry);
        return;
    }
    if (pointer && !entry.IsOwner())
        m_archive.fail(Archive::InvalidDD, entry.getName() + " is no longer an owner");

    // Before UntaggedOwnedObjects the same number is looked up like an ordinary tag.
    const bool isUntagged =
        tag == Archive::Tag::Unreferenceable && m_version >= Version::UntaggedOwnedObjects;
    if (isShared(field.type) && !pointer && (isUntagged || field.loadsOwnedInPlace))
        m_archive.fail(Archive::CorruptData, "corrupt pointer tag");
    if (isUntagged) return loadOwnedObject({pointer, &field, 0}, token);

    LoadedObject& record = m_linker.GetLoadedObject(tag);
    if (record.role == Role::Unowned) {
        // This is the first owner met. The entry decides where there is a place for the object,
        // else the stored field does.
        record.role = isShared(pointer ? entry.getFieldDetails() : field.type) ? Role::Shared : Role::Sole;
        return loadOwnedObject({pointer, &field, tag}, token);
    }
    // A second owner of the same tag is acceptable only if both the file and the program count
    // references; otherwise two owners would destroy one object.
    if (!isShared(field.type) || (pointer && !isShared(entry)))
        m_archive.fail(Archive::CorruptData, "corrupt pointer tag");
    if (!pointer) return;
    Archive::releaseOwned(pointer, entry);
    // The object may not exist yet, as its first owner can still wait in m_lateOwners. The linker
    // therefore gets the pointer instead of it being set here.
    m_linker.addReferrer({pointer, &entry, tag, m_position.group});
}

// Reads what follows the tag of an object that is met for the first time.
void GraphLoader::loadOwnedObject(const Owning& owning, const Token& token) {
    if (owning.field->loadsOwnedInPlace) return loadInPlace(owning, loadClassOf(*owning.field, token), token);

    const LoadedClass* const cls =
        m_version >= Version::ClassAtOwner ? &loadClassOf(*owning.field, token) : nullptr;
    // `attachObject` also reads the data of an outside component, so it may run here only if the
    // stream has that data at this place. Otherwise it has to wait until the record's turn.
    if (cls && (!cls->isOutsideKind || m_version >= Version::OutsideDataAtOwner)) {
        m_queue.push(attachObject(owning, *cls, token));
    } else {
        // The depth already includes m_depth, which is back at 0 when the item is taken. An owner
        // at depth 5 with two embeddings queues 7, and `attachObject` makes it 8, just as it would
        // have here.
        m_lateOwners.push_back({owning, cls});
        m_queue.push(
            {nullptr,
             {nullptr, token, {m_position.group, m_position.depth + m_depth, m_position.schemaDepth}}});
    }
}

void GraphLoader::loadInPlace(const Owning& owning, const LoadedClass& cls, const Token& token) {
    const NestingLevel level(m_depth, m_archive);
    const QueuedObject attached = attachObject(owning, cls, token);
    // The record stands in the middle of the owner's, whose remaining fields need the owner's
    // position again.
    const Position ownerPosition = std::exchange(m_position, attached.context.position);
    LoadObject(attached.object, cls, token);
    m_position = ownerPosition;
}

const LoadedClass& GraphLoader::loadClassOf(const StoredField& field, const Token& token) {
    const Archive::SchemaClasses& schemas = Archive::SchemaClasses::s_hooks;
    // The entry of a field that is gone names no class.
    const bool namesClass = field.entry->getRefClassRaw() || *field.entry->getRefClassName();
    const ARuntimeClass* const declared = namesClass ? field.entry->GetRefClass() : nullptr;
    // The declared class alone decides what is read: a GUID for a blob class, a class of the class
    // maps for others and for a field without one.
    if (!declared || !schemas.isBlobClass(declared)) {
        const LoadedClass* const cls = m_archive.getClassMaps()->loadClass(m_archive, {declared});
        if (!cls) m_archive.fail(Archive::CorruptData, "an owned object has no class");
        return *cls;
    }

    GUID guid = {};
    SerialSimple<GUID>::Instance()->Serialize(&guid, m_stream, m_fieldOptions);
    if (const ARuntimeClass* const cls = schemas.findClass(guid, token))
        return m_schemaLayouts.layoutOf(*cls);
    const AString problem = AString().format("Missing ESSchema: GUID %s", GUIDvalue(guid).asAString());
    dbgWarn(problem);
    Archive::throwMissingSchema(problem, m_archive.getFileName());
}

// Makes the object, unless it is dropped, and hands it to its owner.
GraphLoader::QueuedObject GraphLoader::attachObject(const Owning& owning, const LoadedClass& stored,
                                                    const Token& token) {
    void** const pointer = owning.pointer;
    const ADDEntry& entry = *owning.field->entry;
    const ARuntimeClass* cls = stored.runtimeClass;
    const bool isOfSchema = cls && cls->getESSchema();
    // An object with a schema raises schemaDepth by one, others pass it on unchanged.
    Position position = {m_position.group, m_position.depth + m_depth + 1,
                         m_position.schemaDepth + isOfSchema};
    if (position.schemaDepth > Archive::SchemaClasses::s_maxDepth)
        m_archive.fail(Archive::CorruptData, "entities are nested too deeply");
    void* object = nullptr;

    if (pointer) {
        const ARuntimeClass* const declared = entry.GetRefClass();
        if (cls && cls != declared && !cls->isDerivedFrom(declared)) {
            m_archive.refuseMisplaced(entry, *cls);
            // From here on the object is dropped, but its record is still read with the stored
            // layout.
            cls = nullptr;
        }
        if (isShared(entry) && !Archive::isReferenceCounted(declared))
            m_archive.fail(Archive::InvalidDD, "class " + declared->getName() + " lists no reference count");

        // The object of a schema may have other holders.
        const bool keepsPresent = *pointer && !isShared(entry) && !stored.isOutsideKind && !isOfSchema &&
                                  Archive::actualClassOf(*pointer, declared) == cls;
        // An object made by the owner's constructor is filled in place if it is of exactly the
        // stored class and solely owned.
        object = keepsPresent ? *pointer : allocateObject(stored, /*isWanted=*/cls != nullptr);
        // If nothing could be made, a pointer that must not be null keeps the constructor's
        // object. It still counts as dropped below, since that object is not the stored one.
        if (!keepsPresent && (object || !isNeverNull(entry))) {
            Archive::releaseOwned(pointer, entry);
            *pointer = object;
        }
        if (!cls || (!object && !stored.isOutsideKind)) m_droppedPointers.push_back(pointer);
        // A shared object is never the one already present, so this is the new object's reference
        // for this pointer.
        if (object && isShared(entry)) Archive::referenceCountOf(object, declared)->addReference();
        // Embeddings add to the depth as well, so it can jump past the limit without meeting it
        // exactly.
        if (position.depth >= depthBetweenCuts) {
            if (m_loadOptions.m_refusesLongChains)
                m_archive.fail(Archive::CorruptData, "owners are nested too deeply");
            m_cuts.push_back({pointer, &entry});
            position.depth = 0;
        }
    } else {
        // A later owner may have a place for a shared object, so it is made and left with the
        // linker. One with a sole owner is lost with that owner.
        object = allocateObject(stored, /*isWanted=*/isShared(owning.field->type) &&
                                            Archive::isReferenceCounted(cls));
        if (object) m_linker.newRefCountOrphan(object, cls);
    }

    if (owning.tag != 0) {
        LoadedObject& record = m_linker.GetLoadedObject(owning.tag);
        record.object = object;
        record.cls = cls;
        record.ownerGroup = pointer ? m_position.group : ObjectLinker::s_noGroup;
        // A shared object starts a group named by its tag; others stay in their owner's. Below
        // group 7, a shared object with tag 12 opens group 12.
        if (record.role == Role::Shared) position.group = owning.tag;
    }
    return {object, {&stored, token, position}};
}

// An outside component's data is read even if the object is not wanted, and may yield none. The component's
// manager also reads it if the class has left the component since.
void* GraphLoader::allocateObject(const LoadedClass& stored, bool isWanted) {
    const ARuntimeClass* const cls = isWanted ? stored.runtimeClass : nullptr;
    if (cls && cls->hasFlag(ClassFlag::KindOfA3PartyObject) && !stored.isOutsideKind)
        m_archive.fail(Archive::InvalidDD, "class " + cls->getName() + " has changed its kind");
    if (stored.isOutsideKind) return Load3PObject(cls);
    if (!cls) return nullptr;
    void* const object = cls->createObject();
    // For a class that the class maps call doubtful, null is returned and the caller treats the
    // object as dropped.
    if (!object && !m_archive.getClassMaps()->isDoubtful(cls)) {
        m_archive.fail(Archive::CorruptData,
                       AString().format("AArchiveImpl::allocateObject: can't create object of class %s.",
                                        cls->getName()));
    }
    return object;
}

void* GraphLoader::Load3PObject(const ARuntimeClass* cls) {
    std::uint32_t size = 0;
    m_stream >> size;
    if (size == 0) return nullptr;
    // The size comes from the file. One of 4294967295 in a short stream leaves the buffer empty
    // and fails below, instead of asking for 4 GB first.
    std::vector<BYTE> bytes(m_stream.canDeliver(size) ? size : 0);
    if (bytes.empty() || m_stream.Read(bytes.data(), size) != size) {
        m_archive.fail(
            Archive::CorruptData,
            AString().format("AArchiveImpl::Load3PObject: file is too short to read buffer with size=%u.",
                             size));
    }
    if (!cls) return nullptr;
    // The component reads from a copy, so however much of it is used, m_stream stands right behind
    // the data.
    MemFile file(bytes.data(), size);
    MyArchive data(&file, MyArchive::load);
    return A3Party::ArchiveMgr::of(cls).loadObject(cls, data);
}
