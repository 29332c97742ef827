/*
 * Writes a graph of objects in the order in which the loader reads it. `storeGraph` gives tags to
 * the excluded objects and the root, then takes objects from a queue and writes the fields of
 * each, base classes first. An owner writes its object's tag and class at once and queues the
 * object, so the record follows later; a plain pointer writes just a tag, whether or not its
 * target has been stored. What can only be judged with the whole graph known is checked at the
 * end: pointers into values, and targets that no owner has stored.
 */
#include "Bedrock/Archive/Graph/GraphStorer.h"

#include "Bedrock/Archive/ClassMaps/ArchiveClassMaps.h"
#include "Bedrock/Archive/Dictionary/ADDTable.h"
#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Archive/Fields/ContainerManager.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Graph/ISegmentedBlockWriter.h"
#include "Bedrock/Archive/Graph/PlainPointerSearch.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"
#include "Bedrock/Tasks/Parallel/ThrowOnCancel.h"
#include "Bedrock/Tasks/Timing/AProgressCtrl.h"

#include <limits>

namespace {

// Serves twice: as the range of the control and as the least number of objects that progress is
// measured against.
constexpr int progressRange = 10000;
// The loader may have to enter objects that the store copies as one block.
constexpr int maxStoredDepth = AArchiveImpl::s_maxDepth - 100;
// Sizes are written as 32 bits, so larger data has to be refused before the cast.
constexpr UInt64 maxSize = std::numeric_limits<std::uint32_t>::max();

// A bool that was never set may hold any byte, and a load refuses most of them. The serializer of bools
// stores such a value as true.
bool holdsUnsetBool(const void* bytes, UInt64 size, const ADDTable::NewBlob& blob) {
    if (blob.bools.empty()) return false;
    const BYTE* const end = static_cast<const BYTE*>(bytes) + size;
    // An array is checked element by element with the same offsets: a blob of 24 bytes and a size
    // of 72 make three rounds.
    for (const BYTE* block = static_cast<const BYTE*>(bytes); block < end; block += blob.size)
        for (const std::uint16_t offset : blob.bools)
            if (block[offset] > 1) return true;
    return false;
}

} // namespace

GraphStorer::GraphStorer(AArchiveImpl& archive)
    : m_archive(archive), m_stream(archive.getStream(ArchiveStream::Contents)),
      m_classMaps(*archive.getClassMaps()), m_options{.classMaps = archive.getClassMaps()} {}

bool GraphStorer::storeGraph(const void* root, const ARuntimeClass* rootClass,
                             const AArchive::StoreModelOptions& options) {
    // The tags of the excluded objects have to be taken before the root's, as the loader binds its
    // externals first. If both lists are given, only the tags count.
    if (options.m_excludedTags)
        m_objects.exclude(*options.m_excludedTags);
    else if (options.m_excludedObjects)
        for (const void* object : *options.m_excludedObjects) reserveTag(object);
    if (options.m_progress) options.m_progress->SetRange(0, progressRange);
    m_document = options.m_document;

    // With an implied class the loader goes by the class that its caller names, so the actual one
    // is not looked up.
    if (!options.m_rootClassImplied) rootClass = Archive::actualClassOf(root, rootClass);
    reserveTag(root);
    if (!rootClass->hasFlag(ClassFlag::KindOfAObject))
        noteValue(root, *rootClass, m_objects.GetStoredObject(root));
    m_queue.push({root, {rootClass}});
    storeRootClass(root, rootClass, options.m_rootClassImplied);

    while (!m_queue.empty()) {
        const auto [object, context] = m_queue.pop();
        // `storeOwner` derives the depth of the objects found in this record from it.
        m_schemaDepth = context.schemaDepth;
        if (const auto coming = m_queue.peek(LookAhead::s_distance); coming.object)
            m_lookAhead.announce(coming.object, coming.context.cls, m_objects);
        // Before the record, so that a cancelled store never leaves a whole graph in the stream.
        if (options.m_progress) showProgress(*options.m_progress);
        // The tag and class are already in the stream, written by the owner or for the root, so
        // just the fields follow.
        StoreObject(object, *context.cls);
    }

    checkValuePointers();
    // A plain pointer gives its target a tag, and storing the target marks it as visited. What is
    // left unvisited has been pointed to but never stored. The stream is complete even so; the
    // result tells the caller.
    if (!m_objects.hasUnvisited()) return true;
    if (DebugModes::DebugUnresolvedReferencesOnSave.isSet())
        reportUnresolved(root, rootClass, options.m_excludedObjects);
    return false;
}

// The loader numbers the externals and the root by position, so each takes a tag, even if null or named
// twice.
void GraphStorer::reserveTag(const void* object) {
    // A first lookup takes a tag by itself; a null or repeated object needs one skipped. For the
    // externals A, null, A, the first A takes a tag, the other two skip one each, and the root
    // gets the fourth. The visit also keeps a later owner of A from storing it.
    if (!object || !m_objects.isFirstVisit(m_objects.GetStoredObject(object))) m_objects.SkipStoredObjects(1);
}

void GraphStorer::storeRootClass(const void* root, const ARuntimeClass* cls, bool isImplied) {
    if (!isImplied) return storeClassOf(root, *cls, nullptr);
    // No class is written, so a load has to find it in the class maps and fails if it is not
    // there.
    if (!m_classMaps.lookupClass(cls))
        m_archive.fail(Archive::InvalidDD, "the class maps lack the implied root class " + cls->getName());
    // `storeClassOf` would have done this. The loader reads the component's data before the root's
    // fields, whether the class is implied or not.
    if (cls->hasFlag(ClassFlag::KindOfA3PartyObject)) Store3PObject(root, *cls);
}

// The objects found so far are those stored, the present one and the queue. While they are few, many
// more may follow.
void GraphStorer::showProgress(AProgressCtrl& progress) {
    const UInt64 found = m_storedCount + 1 + m_queue.size();
    // With 50 objects stored and 200 found, this gives 50 of 10000, not a quarter. With 20000 of
    // 40000 it gives 5000.
    const UInt64 position = m_storedCount * progressRange / std::max<UInt64>(found, progressRange);
    ++m_storedCount;
    // Newly found objects can lower the estimate: 20000 of 40000 is 5000, but soon after, 20000 of
    // 100000 is 2000. The bar stays where it was.
    m_progressPosition = std::max(m_progressPosition, int(position));
    ThrowOnCancel cancel(nullptr);
    progress.SetPos(m_progressPosition, cancel.userCancelledFlagPointer());
    cancel.afterSetPos(m_archive.getFileName());
}

// A value shares its address with its first member. A pointer to that member has taken the tag of the whole,
// which no load accepts. Pointers to AObjects are too many to be kept for this; the records tell about them.
void GraphStorer::checkValuePointers() const {
    // This waits for the end because a pointer may be written before the value that it points to.
    // A target that is not a value has no entry in m_valueClasses and is passed over.
    for (const auto& [target, entry] : m_valuePointers) {
        const auto found = m_valueClasses.find(target);
        if (found != m_valueClasses.end() && !found->second->isDerivedFrom(entry->GetRefClass()))
            m_archive.fail(Archive::BadReference, entry->getName() + " points into another object");
    }
}

void GraphStorer::noteValue(const void* object, const ARuntimeClass& cls, MemoryObjectRecord& record) {
    // The flag comes from an earlier plain pointer that expects an AObject at this address, which
    // a value is not. If the value comes first, `storePlainPointer` sees isValue and leaves the
    // case to `checkValuePointers`.
    if (record.isAwaitedAsAObject)
        m_archive.fail(Archive::BadReference, "a pointer points into an object of class " + cls.getName());
    record.isValue = true;
    m_valueClasses.emplace(object, &cls);
}

void GraphStorer::reportUnresolved(const void* root, const ARuntimeClass* cls,
                                   const Arr<const void*>* excluded) const {
    const std::vector<const void*> unvisited = m_objects.findUnvisited();
    std::unordered_map<const void*, AString> paths;
    // Makes an entry with an empty path for each object, so that the search below can tell these
    // targets from others. An object whose pointer the search does not meet is reported with that
    // empty path.
    for (const void* object : unvisited) paths[object];
    forEachPlainPointer(root, cls, excluded, [&](void* const* pointer, const PathOfPointer& path) {
        // The path is only built for a match. If several pointers lead to the same object, the
        // last one met is reported.
        if (const auto found = paths.find(*pointer); found != paths.end()) found->second = path();
    });
    for (const void* object : unvisited)
        FYI::fyiComment(AString().format("Unresolved reference at %s", paths[object]));
}

void GraphStorer::StoreObject(const void* object, const ARuntimeClass& cls) {
    // The component's data has been written along with the class, by `Store3PObject`.
    if (cls.hasFlag(ClassFlag::KindOfA3PartyObject) && isA3PartyObjectClass(&cls)) return;
    const BYTE* const bytes = static_cast<const BYTE*>(object);
    if (const ESSchema* const schema = cls.getESSchema()) {
        // The object of a schema has no base class to store first: its fields come from the
        // conversion or from its own table.
        if (const auto* const conversion = conversionOf(*schema)) return storeConverted(bytes, *conversion);
    } else if (const ARuntimeClass* const base = cls.getBaseClass();
               base && base != AObject::s_GetARunTimeClass()) {
        // The fields of the base come first. If C derives from B and B from AObject, those of B
        // are written, then those of C; AObject itself ends the recursion and adds nothing.
        StoreObject(object, *base);
    }
    if (!cls.getDDTable())
        m_archive.fail(Archive::InvalidDD, "class " + cls.getName() + " is not persistent");
    StoreFields(bytes, *cls.getDDTable());
}

void GraphStorer::StoreFields(const BYTE* object, const ADDTable& table) {
    const std::span<const ADDEntry> entries = table.fields();
    int nextBlob = 0;
    for (std::size_t i = 0; i < entries.size(); ++i) {
        const BYTE* const field = object + entries[i].getFieldOffset();
        // One index is enough because the blobs are in the order of their first entries. It moves
        // on even if the blob cannot be used, and its entries are then stored one by one.
        if (nextBlob < table.getNumBlobs() && table.getBlob(nextBlob).firstEntry == i) {
            const ADDTable::NewBlob& blob = table.getBlob(nextBlob++);
            if (!holdsUnsetBool(field, blob.size, blob)) {
                m_stream.Write(field, blob.size);
                // The loop adds one more. After a blob of the entries 2 to 5, it goes on with 6.
                i = blob.lastEntry;
                continue;
            }
        }
        if (entries[i].IsStorable()) StoreField(entries[i], field);
    }
}

void GraphStorer::storeConverted(const BYTE* object, const Archive::SchemaConversion& conversion) {
    const BYTE* const defaults = static_cast<const BYTE*>(conversion.defaults.get());
    const std::span<const ADDEntry> entries = conversion.table->fields();
    for (std::size_t i = 0; i < entries.size(); ++i) {
        // The sources run parallel to the entries of the target table. Where the object has no
        // such field, the value is taken from the defaults, at the offset of the target's field
        // and not of a source.
        const ADDEntry* const source = conversion.sources[i];
        StoreField(entries[i],
                   source ? object + source->getFieldOffset() : defaults + entries[i].getFieldOffset());
    }
}

inline void GraphStorer::StoreField(const ADDEntry& entry, const void* field) {
    static const ContainerManager* const stringManager = AStringCollectionManager::Instance();
    if (!entry.IsCollType())
        storeElement(entry, field);
    else if (entry.getContainerManager() == stringManager)
        storeString(*static_cast<const AString*>(field));
    else
        storeElements(entry, const_cast<void*>(field));
}

void GraphStorer::storeElements(const ADDEntry& entry, void* field) {
    const ContainerManager& manager = *entry.getContainerManager();
    // Runs first, as the loader needs the count before the elements. An empty container has
    // nothing else to write, and no first element to ask for.
    const std::size_t count = manager.Serialize(field, m_stream);
    if (count == 0) return;

    const SimpleFieldLocation<sizeof(void*)> holder(field);
    Polymorphic<FieldLocation> room;
    FieldLocation& element = *manager.begin_(holder, 0, /*lazy=*/false, &room);
    const ADDTable* const embedded = entry.IsEmbeddedObject() ? entry.GetRefClass()->getDDTable() : nullptr;
    if (ADDEntry::isBlobbable(embedded && embedded->isBlobbable(), &entry, &manager, field)) {
        // Computed in 64 bits: 100 million elements of 48 bytes are 4.8 billion bytes, which
        // `writeImage` refuses. In 32 bits the product would wrap and a wrong size would pass.
        const UInt64 size = UInt64(entry.sizeOfElement()) * count;
        // If one bool is unset, the whole container takes the slower way below, where its
        // serializer sees each of them.
        if (!holdsUnsetBool(element.address(), size, entry.GetRefClass()->getDDTable()->getBlob(0)))
            return writeImage(element.address(), size);
    }
    // Just these elements are sure to look up a record each, so room is made for them in one step.
    if (entry.IsOwner() && entry.GetRefClass()->hasFlag(ClassFlag::Referenceable))
        m_objects.reserveMore(count);
    if (entry.IsPtrType() && manager.contiguousStorage(field))
        return storePointers(entry, {static_cast<const void* const*>(element.address()), count});
    for (std::size_t i = 0; i < count; ++i) {
        // Advanced before each element but the first, so the iterator is never moved behind the
        // last.
        if (i > 0) ++element;
        storeElement(entry, element.address());
    }
}

// Each object is looked up, and an owned one asked for its class, which would wait for memory every time.
void GraphStorer::storePointers(const ADDEntry& entry, std::span<const void* const> objects) {
    constexpr std::size_t lookAhead = 16;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        // Of 20 pointers, the first four rounds fetch numbers 16 to 19, and the rest fetch
        // nothing. The test also keeps the index inside the span.
        if (i + lookAhead < objects.size()) {
            // Only an owner reads the object itself, to learn its class. A plain pointer needs no
            // more than the record.
            if (entry.IsOwner()) __builtin_prefetch(objects[i + lookAhead]);
            m_objects.prefetch(objects[i + lookAhead]);
        }
        storeElement(entry, &objects[i]);
    }
}

void GraphStorer::storeElement(const ADDEntry& entry, const void* element) {
    if (entry.IsPtrType()) {
        const void* const object = *static_cast<const void* const*>(element);
        if (!object)
            m_stream << Archive::Tag::Null;
        else if (entry.IsOwner())
            storeOwner(entry, object);
        else
            storePlainPointer(entry, object);
    } else if (const FieldSerializer* const serializer = entry.getFieldSerializer()) {
        serializer->Serialize(const_cast<void*>(element), m_stream, m_options);
    } else if (entry.IsRecursive()) {
        const NestingLevel level = nest();
        // The element is a container itself, described by the sub-entry, so it goes back through
        // `StoreField` with its own count.
        StoreField(*entry.getSubEntry(), element);
    } else if (entry.IsEmbeddedObject()) {
        const NestingLevel level = nest();
        StoreObject(element, *entry.GetRefClass());
    } else {
        dbgAssertionFailed();
        m_archive.fail(Archive::InvalidDD, "field " + entry.getName() + " has no serializer");
    }
}

void GraphStorer::storeString(const AString& text) {
    const auto length = std::uint32_t(text.getLength());
    // Refused while storing, because a file that cannot be loaded would be noticed too late.
    if (length > AStringCollectionManager::s_maxLength &&
        !DebugModes::DontAbortLoadForTooManyExceptions.isSet())
        m_archive.fail(Archive::SoftwareProblem, "a string is too long to be loaded again");
    // The length counts characters, not bytes. An empty string is just the 0.
    m_stream << length;
    if (length > 0) m_stream.Write(text.astr(), length * sizeof(TCHAR));
}

void GraphStorer::storePlainPointer(const ADDEntry& entry, const void* target) {
    MemoryObjectRecord& record = m_objects.GetStoredObject(target);
    // Of pointers to AObjects, only those whose target is already known to be a value are kept.
    // For a target that is not stored yet a flag in its record is enough, which `noteValue`
    // checks.
    if (record.isValue || !entry.GetRefClass()->hasFlag(ClassFlag::KindOfAObject))
        m_valuePointers.push_back({target, &entry});
    else if (!record.isVisited)
        record.isAwaitedAsAObject = true;
    m_stream << record.tag;
}

void GraphStorer::storeOwner(const ADDEntry& entry, const void* object) {
    const ARuntimeClass* const declared = entry.GetRefClass();
    const ARuntimeClass* const cls = Archive::actualClassOf(object, declared);
    const bool isShared = entry.getPointerType() == APointerType::RefCounted;
    if (isShared && !Archive::isReferenceCounted(declared))
        m_archive.fail(Archive::InvalidDD, "class " + declared->getName() + " lists no reference count");

    if (cls->hasFlag(ClassFlag::Referenceable)) {
        MemoryObjectRecord& record = m_objects.GetStoredObject(object);
        m_stream << record.tag;
        // From the second owner on, the tag alone is written, as the loader finds the object by
        // it. Only owners that count references may share one.
        if (!m_objects.isFirstVisit(record)) {
            if (!isShared)
                m_archive.fail(Archive::InvalidDD, "the object in " + entry.getName() + " has two owners");
            return;
        }
        if (!cls->hasFlag(ClassFlag::KindOfAObject)) noteValue(object, *cls, record);
    } else {
        // Without a record there is no tag to refer to, so the loader has to make the object for
        // this owner alone.
        m_stream << Archive::Tag::Unreferenceable;
    }
    // Follows the tag directly, as the loader makes the object here and reads its fields only when
    // its turn in the queue comes.
    storeClassOf(object, *cls, declared);
    // The loader counts the same way and has the same limit. Below an object at depth 3, one with
    // a schema is at 4 and one without stays at 3.
    const int schemaDepth = m_schemaDepth + (cls->getESSchema() ? 1 : 0);
    if (schemaDepth > Archive::SchemaClasses::s_maxDepth)
        m_archive.fail(Archive::SoftwareProblem, "entities are nested too deeply to be loaded again");
    m_queue.push({object, {cls, schemaDepth}});
}

// `declared` is the class of the owner's field; the root has none.
void GraphStorer::storeClassOf(const void* object, const ARuntimeClass& cls, const ARuntimeClass* declared) {
    // The loader knows by the field alone whether a schema's GUID follows.
    const Archive::SchemaClasses& schemas = Archive::SchemaClasses::s_hooks;
    const ESSchema* const schema = cls.getESSchema();
    // Either mismatch would make the loader take a GUID for a class or a class for a GUID, and
    // misread what follows.
    if (schemas.isBlobClass(declared) != (schema != nullptr))
        m_archive.fail(Archive::InvalidDD, "owners of ESBlob, and only they, hold the objects of schemas");

    if (schema) {
        // Leaves m_lastClass alone, so an object of the earlier class can still use its tag
        // afterwards.
        storeSchema(*schema);
    } else if (m_lastClass && m_lastClass->runtimeClass == &cls) {
        // In a run of objects of one class, only the first goes through the class maps; the others
        // repeat its tag.
        m_stream << m_lastClass->tag;
    } else {
        const PersistentClass& record = m_classMaps.storeClassOf(object, cls, m_archive);
        m_lastClass = record.holdsClassRefs ? nullptr : &record; // the next object may refer to others
    }
    // Has to stand right behind the class, where the loader makes the object from it.
    if (cls.hasFlag(ClassFlag::KindOfA3PartyObject)) Store3PObject(object, cls);
}

void GraphStorer::storeSchema(const ESSchema& schema) {
    const Archive::SchemaClasses& schemas = Archive::SchemaClasses::s_hooks;
    const GUIDvalue id = m_classMaps.isGenerated() ? schemas.ownIdOf(schema) : schemas.guidOf(schema);
    m_stream.Write(&id.asGUID(), sizeof(GUID));
}

// A file holds only the GUID, so nothing would tell a load that the fields are not those that it expects.
const Archive::SchemaConversion* GraphStorer::conversionOf(const ESSchema& schema) {
    // With generated class maps this returns before m_lastConversion is ever set, so it keeps its
    // initial value. Otherwise it answers for a run of objects with the same schema without a
    // lookup.
    if (&schema == m_lastSchema || m_classMaps.isGenerated()) return m_lastConversion;
    const auto [known, isNew] = m_conversions.try_emplace(&schema);
    // Done once for each schema. A null result is kept as well, so a schema that needs no
    // conversion is not examined again. The map owns the conversion, and callers get a bare
    // pointer.
    if (isNew) known->second = Archive::SchemaClasses::s_hooks.convertForLoad(schema, m_document);
    m_lastSchema = &schema;
    m_lastConversion = known->second.get();
    return m_lastConversion;
}

void GraphStorer::Store3PObject(const void* object, const ARuntimeClass& cls) {
    A3Party::ArchiveMgr& manager = A3Party::ArchiveMgr::of(&cls);
    const MemFileHandle handle;
    CFile& file = *handle.getFile();
    // The data goes to a file in memory first, because its size has to precede it and is not known
    // until the component has finished.
    MyArchive data(&file, MyArchive::bNoFlushOnDelete);
    manager.storeObject(object, data);
    // Has to come before the length is taken: the archive may still hold bytes that the file has
    // not received, and it does not flush them when destroyed.
    data.Close();

    if (file.GetLength() > maxSize) {
        dbgWarn("Object size exceeds UINT_MAX");
        m_archive.fail(Archive::SoftwareProblem);
    }
    file.SeekToBegin();
    ReadFromFile<ISegmentedBlockWriter::s_chunkSize> source(file, std::uint32_t(file.GetLength()));
    // The loader reads this size first. If the component has written nothing it is 0, and the
    // loader then makes no object.
    m_stream << source.size();
    source.forEachChunk([&](const BYTE* chunk, std::uint32_t count) { m_stream.Write(chunk, count); });
}

void GraphStorer::writeImage(const void* bytes, UInt64 size) {
    if (size > maxSize) m_archive.fail(Archive::SoftwareProblem, "a field is too large to be stored");
    m_stream.Write(bytes, std::uint32_t(size));
}

// The level lasts as long as the returned object, so a caller has to keep it in a local variable
// while it recurses.
NestingLevel GraphStorer::nest() { return {m_depth, m_archive, Archive::SoftwareProblem, maxStoredDepth}; }
