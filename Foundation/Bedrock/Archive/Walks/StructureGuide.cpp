/*
 * Walks a model from a root object or a single field and reports what it finds to a visitor. Each
 * pointer is examined, shown to the visitor and then admitted: its target is visited at once,
 * queued, or merely given a tag. New tags count upwards and index the progress list, which keeps a
 * recorded object from being queued twice. The address records let later pointers find the tag of
 * an object met before. External addresses must be registered before the walk, and unvisited
 * objects are collected after it.
 */
#include "Bedrock/Archive/Walks/StructureGuide.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

using Address = StructureVisitor::Address;

namespace {

// A StopStructureVisit counts as a regular end, so endWalk is still called. Any other exception
// skips endWalk and passes through, and the visitor hears of it by leaveWalk from the frame's
// destructor.
template <class Visit> void completeWalk(StructureVisitor& visitor, const Visit& visit) {
    const WalkFrame frame(visitor);
    try {
        visit();
    } catch (const StopStructureVisit&) {}
    visitor.endWalk();
}

} // namespace

StructureGuide::StructureGuide(const StructureVisitingOptions& options) : m_options(options) {
    DictionaryAnalysis& analysis = dictionaryAnalysis();
    // Blobs come from the analysis, so asking for them makes it run. Otherwise its results are
    // used only if they are already there.
    if (options.blobs()) analysis.initialize();
    m_isAnalysed = options.blobs() || analysis.isComplete();
    takeTag(); // that of null
}

// A null address uses up a tag too, which keeps the numbering in step with the list: A, null and B
// get 1, 2 and 3. An address given twice keeps its first tag. Marked as visited, none of them is
// queued later.
void StructureGuide::registerGivenExternalAddresses(const Arr<const void*>* addresses) {
    if (!addresses) return;
    for (const void* address : *addresses) {
        const std::uint32_t tag = address ? lookupRecord(address) : takeTag();
        m_progress[tag] = Progress::Visited;
    }
}

void StructureGuide::walk(void* root, const ADDEntry* rootEntry, StructureVisitor* visitor,
                          const DataAccessTokenBase* parentToken) {
    if (!root || rootEntry->IsEmbeddedObject()) return dbgAssertionFailed();
    start(root, rootEntry, visitor, parentToken ? *parentToken : Token());
    completeWalk(*visitor, [&] { visitQueued(); });
}

void StructureGuide::walkField(const ADDEntry& entry, void* field, StructureVisitor* visitor) {
    m_visitor = visitor;
    completeWalk(*visitor, [&] {
        visitField(entry, field, Token());
        visitQueued();
    });
}

Owner<ObjectsByTag> StructureGuide::collectUnvisited() const {
    auto unvisited = makeOwner<ObjectsByTag>();
    if (std::ranges::count(m_progress, Progress::Visited) == std::ssize(m_progress)) return unvisited;
    m_records.forEach([&](const void* object, std::uint32_t tag) {
        // After a stopped walk this includes objects that were queued but not reached.
        if (m_progress[tag] != Progress::Visited) (*unvisited)[tag] = const_cast<void*>(object);
    });
    return unvisited;
}

bool StructureGuide::isDepthFirst(const ADDEntry* entry) const {
    switch (m_options.getTraversal()) {
    case StructureTraversal::BreadthFirst:
        return false;
    case StructureTraversal::DepthFirst:
        return entry->IsOwner();
    default:
        return m_isAnalysed && entry->isDepthFirst();
    }
}

void StructureGuide::start(void* root, const ADDEntry* rootEntry, StructureVisitor* visitor, Token token) {
    m_visitor = visitor;
    // The root gets a record as well, so a pointer back to it finds its tag and does not queue it
    // again.
    enqueue({root, rootEntry, classOf(root, *rootEntry), token, lookupRecord(root)});
}

void StructureGuide::visitQueued() {
    while (!m_queue.empty()) visitHeapObject(takeNext());
}

void StructureGuide::enqueue(const HeapObject& heapObject) {
    const auto& [object, entry, cls, token, tag] = heapObject;
    m_progress[tag] = Progress::Queued;
    // Neighbours with consecutive tags get equal contexts this way: tags 5, 6 and 7, queued after
    // 2, 3 and 4 others, all store 3. Unsigned wrap-around does no harm, since takeNext adds the
    // same number back.
    m_queue.push({object, {entry, cls, token, tag - m_queuedCount++}});
}

StructureGuide::HeapObject StructureGuide::takeNext() {
    const auto [object, context] = m_queue.pop();
    // Relies on the queue being first in, first out: the third object taken is the third one
    // queued, so 3 + 2 gives back tag 5.
    const std::uint32_t tag = context.tagLessPosition + m_takenCount++;
    m_progress[tag] = Progress::Visited;
    if (const auto coming = m_queue.peek(LookAhead::s_distance); coming.object)
        m_lookAhead.announce(coming.object, coming.context.cls, m_records);
    return {object, context.entry, context.cls, context.token, tag};
}

void StructureGuide::visitHeapObject(const HeapObject& heapObject) {
    const auto& [object, entry, cls, ownerToken, tag] = heapObject;
    const Address address = {tag, object};
    // The end call follows even a refusal, so a visitor can push in one and pop in the other
    // unconditionally.
    if (obeys(m_visitor->beginHeapObject(&address, entry, cls))) {
        // This traversal follows shared owners without a record. A cycle through them would not
        // end if examine could not look up the objects still open.
        const bool mayMeetItAgain = m_options.getTraversal() == StructureTraversal::DepthFirst;
        if (mayMeetItAgain) m_openObjects.push_back(address);
        visitClass(object, cls, tokenOf(object, cls, ownerToken));
        if (mayMeetItAgain) m_openObjects.pop_back();
    }
    m_visitor->endHeapObject();
}

void StructureGuide::visitClass(void* object, const ARuntimeClass* cls, Token token) {
    // A class is pushed before its base, but its own fields come after: push D, push B, fields of
    // B, pop B, fields of D, pop D. A refusal skips the bases too.
    if (!obeys(m_visitor->pushBaseClass(cls, /*detached=*/nullptr))) return m_visitor->popBaseClass();
    if (const ARuntimeClass* const base = Archive::walkedBaseOf(cls)) visitClass(object, base, token);

    const ADDTable* const table = cls->getDDTable();
    const int blobCount = table && m_options.blobs() ? table->getNumBlobs() : 0;
    if (blobCount < 0) dbgAssertionFailed();
    const std::span<const ADDEntry> entries = Archive::ownFieldsOf(cls);
    int nextBlob = 0;
    for (std::size_t i = 0; i < entries.size(); ++i) {
        void* const field = Archive::fieldOf(object, entries[i]);
        // Blobs must be listed by ascending first entry, since only the next one is compared. One
        // that covers entries 2 to 4 is reported at i = 2; then i becomes 4 and the loop goes on
        // with 5.
        if (nextBlob < blobCount && table->getBlob(nextBlob).firstEntry == i) {
            const ADDTable::NewBlob& blob = table->getBlob(nextBlob++);
            m_visitor->visitBlob(blob.size, entries[i].getFieldOffset(), &field);
            i = blob.lastEntry;
        } else {
            visitField(entries[i], field, token);
        }
    }
    m_visitor->popBaseClass();
}

void StructureGuide::visitField(const ADDEntry& entry, void* field, Token token) {
    if (!entry.getContainerManager()) return dbgAssertionFailed();
    std::size_t count = Archive::countOf(entry, field);
    // True means that the visitor may have changed the container, so the elements are counted
    // again.
    if (m_visitor->pushContainer(&entry, /*isDetached=*/false, &field, count))
        count = Archive::countOf(entry, field);
    if (count > 0 && !(m_options.skipCharacters() && Archive::isString(entry)))
        visitElements(entry, field, count, token);
    m_visitor->popContainer();
}

inline void StructureGuide::visitElements(const ADDEntry& entry, void* field, std::size_t count,
                                          Token token) {
    Archive::ElementCursor element(entry, field);
    if (m_options.blobs() && Archive::isRawContainer(entry, field)) {
        void* const first = element.address();
        return m_visitor->visitBlob(entry.sizeOfElement() * count, /*offset=*/0, &first);
    }
    if (count > 1 && entry.IsOwner() && !Archive::isShared(entry) && !isDepthFirst(&entry))
        m_records.reserveMore(count);
    constexpr std::size_t lookAhead = 2 * LookAhead::s_distance;
    const bool looksAhead =
        count > lookAhead && entry.IsPtrType() && entry.getContainerManager()->contiguousStorage(field);
    for (std::size_t i = 0; i < count; ++i) {
        // Indexing from the current element needs contiguous storage, and the bound keeps the
        // index within it. The prefetches are mere hints and do not fault, even for a null
        // pointer.
        if (looksAhead && i + lookAhead < count) {
            const void* const coming = static_cast<void**>(element.address())[lookAhead];
            if (entry.IsOwner()) __builtin_prefetch(coming);
            m_records.prefetch(coming);
        }
        // Called between elements but not after the last, so a visitor's own cursor does not run
        // past the end.
        if (i > 0) {
            ++element;
            m_visitor->nextMember();
        }
        visitElement(entry, element.address(), token);
    }
}

void StructureGuide::visitElement(const ADDEntry& entry, void* element, Token token) {
    if (entry.IsPtrType()) return visitPointer(entry, static_cast<void**>(element), token);
    if (entry.IsRecursive()) return visitField(*entry.getSubEntry(), element, token);
    if (FieldType::IsPlainDataType(entry.getDataType())) return m_visitor->visitBasic(&entry, &element);
    if (!entry.IsEmbeddedObject()) return dbgAssertionFailed();

    if (m_isTandemSide) takeTag();
    if (obeys(m_visitor->pushObject(&entry, &element)))
        visitClass(element, entry.GetRefClass(), tokenOf(element, entry.GetRefClass(), token));
    m_visitor->popObject();
}

void StructureGuide::visitPointer(const ADDEntry& entry, void** pointer, Token token) {
    // The tag is only offered here. If the visitor refuses the pointer, it stays free for the next
    // new object.
    Target target = examine(entry, *pointer);
    const std::uint32_t offeredTag = target.tag;
    StructureVisitor::AddressField field = {offeredTag, pointer};
    if (!obeys(m_visitor->visitPointer(target.isFollowed, &entry, /*cls=*/nullptr, &field))) return;

    // A replacement may lie at the address of the object that it replaces.
    if (*pointer != target.object)
        target = examine(entry, *pointer);
    else if (target.cls)
        target.cls = classOf(target.object, entry);
    if (field.tag != offeredTag) {
        if (offeredTag > nextTag()) dbgWarn("Suspicious reassignment of tag by visitPointer()");
        // A recorded object keeps its tag whatever the visitor answers, except for null, which
        // drops the target. A new object can be queued only under the next tag: if 7 was offered
        // and the visitor answers 3, the object is left alone and 7 stays free.
        const bool hasRecord = target.needsRecord && target.tag < nextTag();
        const bool staysAsRecorded = hasRecord && field.tag != StructureVisitor::s_nullTag;
        if (!staysAsRecorded && !target.isFollowed && field.tag != nextTag()) return;
        if (!staysAsRecorded) target.tag = field.tag;
    }
    admit(entry, target, token);
}

// Changes no state. A tag equal to nextTag() means that the object is new, and admit has yet to
// claim it.
StructureGuide::Target StructureGuide::examine(const ADDEntry& entry, void* object) {
    Target target = {.object = object, .isFollowed = isDepthFirst(&entry)};
    if (!object) return target;
    target.tag = nextTag();
    if (entry.IsOwner()) target.cls = classOf(object, entry);

    if (target.isFollowed) {
        if (!Archive::isShared(entry)) return target;
        const auto open = std::ranges::find(m_openObjects, object, &Address::object);
        // An object still open is returned without a class, so admit goes no further and the cycle
        // ends.
        return open == m_openObjects.end() ? target : Target{.object = object, .tag = open->tag};
    }
    // Copies of an entity share their block until one is written, but each owns it as far as walks can tell.
    if (target.cls && target.cls->getESSchema() && !Archive::isShared(entry)) return target;

    target.needsRecord = true;
    if (!m_options.countUnreferenceableHeapObjects() && m_isAnalysed &&
        !classOf(object, entry)->hasFlag(ClassFlag::Referenceable))
        target.tag = StructureVisitor::s_uncountedTag;
    else if (const std::uint32_t* const tag = m_records.find(object))
        target.tag = *tag;
    return target;
}

void StructureGuide::admit(const ADDEntry& entry, const Target& target, Token token) {
    if (!target.object || target.tag == StructureVisitor::s_nullTag) return;
    std::uint32_t tag = target.tag;
    // Claimed before a followed object is visited, or its own targets would be offered the same
    // number.
    if (tag == nextTag()) tag = target.needsRecord ? lookupRecord(target.object) : takeTag();
    // A plain pointer stops here and leaves its target as Referenced. If that got tag 9, an owner
    // met later finds 9 and queues the object under it.
    if (!target.cls) return;
    // This recurses, so the call stack grows with the length of a chain followed in this way.
    if (target.isFollowed) return visitHeapObject({target.object, &entry, target.cls, token, tag});
    if (tag == StructureVisitor::s_uncountedTag) return;

    if (!target.needsRecord || m_progress[tag] == Progress::Referenced) {
        enqueue({target.object, &entry, target.cls, token, tag});
    } else if (m_isTandemSide && !Archive::isShared(entry)) {
        Archive::throwException(Archive::InvalidDD, "the object in " + entry.getName() + " has two owners",
                                nullptr);
    }
}

// Nothing can ask again about an object without a record, so it counts as visited.
std::uint32_t StructureGuide::takeTag() {
    m_progress.push_back(Progress::Visited);
    return nextTag() - 1;
}

std::uint32_t StructureGuide::lookupRecord(const void* object) {
    const auto [tag, isNew] = m_records.insert(object, nextTag());
    // Exactly one progress entry goes with each new tag. An extra one for a known address would
    // shift all later tags from their indices.
    if (isNew) m_progress.push_back(Progress::Referenced);
    return tag;
}

const ARuntimeClass* StructureGuide::classOf(const void* object, const ADDEntry& entry) const {
    return m_isAnalysed ? Archive::actualClassOf(object, entry.GetRefClass())
                        : reconcileObjectClass(object, entry.GetRefClass());
}

StructureGuide::Token StructureGuide::tokenOf(void* object, const ARuntimeClass* cls,
                                              Token ownerToken) const {
    if (!m_options.setsDataAccessTokens()) return ownerToken;
    return DataAccessTokenHelper::tradeDataAccessTokenBase(object, cls, ownerToken);
}
