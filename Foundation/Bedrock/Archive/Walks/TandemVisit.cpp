/*
 * Walks two models together and reports to one visitor what they have in common. Each side has its
 * own StructureGuide with its own queue and tags; TandemWalk compares the two and, where they
 * differ, lets each guide walk its part alone between unsynchronize and synchronize. The table of
 * partners ties the guides together: owned objects enter it when corresponding owners meet them,
 * and it later decides whether the heads of the queues are visited jointly or apart.
 */
#include "Bedrock/Archive/Walks/TandemVisit.h"

#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Archive/Walks/ObjectSameness.h"
#include "Bedrock/Archive/Walks/StructureGuide.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <array>
#include <optional>

using enum StructureVisitor::Side;

// Walks what the sides have in common, and leaves the rest to each side's guide.
class TandemWalk {
public:
    using Pair = std::array<void*, 2>;
    using Side = StructureVisitor::Side;

    TandemWalk(Pair roots, const ADDEntry& rootEntry, StructureVisitor& visitor);
    void run();
    Owner<ObjectsByTag> collectUnvisited(Side side) const { return m_guides[side].collectUnvisited(); }

private:
    using Target = StructureGuide::Target;

    void visitPartners();
    void visitClass(Pair objects, const ARuntimeClass* cls);
    void visitField(const ADDEntry& entry, Pair fields);
    // Returns null if the elements are taken in their order.
    const Archive::ElementPairs* findElementPairs(const ADDEntry& entry, Pair fields);
    void visitElement(const ADDEntry& entry, Pair elements);
    void visitPointers(const ADDEntry& entry, Pair pointers);
    bool correspond(const ADDEntry& entry, std::uint32_t leftTag, std::uint32_t rightTag);

    // Calls visit(guide, side) for one side after the other.
    template <class Visit> void visitApart(Visit visit) {
        for (const Side side : {Left, Right}) {
            m_visitor.unsynchronize(side);
            visit(m_guides[side], side);
        }
        m_visitor.synchronize();
    }

    void pair(std::uint32_t leftTag, std::uint32_t rightTag);
    std::uint32_t partnerOf(Side side, std::uint32_t tag) const {
        return tag < m_partners[side].size() ? m_partners[side][tag] : StructureVisitor::s_nullTag;
    }
    bool isNextAlone(Side side) const {
        const StructureGuide& guide = m_guides[side];
        return !guide.m_queue.empty() && !partnerOf(side, guide.nextQueuedTag());
    }

    static StructureVisitingOptions sideOptions() {
        return StructureVisitingOptions().setTraversal(StructureTraversal::BreadthFirst);
    }

    const Pair m_roots;
    const ARuntimeClass* const m_rootClass;
    StructureVisitor& m_visitor;
    StructureGuide m_guides[2] = {StructureGuide(sideOptions()), StructureGuide(sideOptions())};
    // Grown by pair(). A zero, or a tag past the end, means no partner, which works because tags
    // start at 1.
    std::vector<std::uint32_t> m_partners[2];                               // by side and tag
    std::optional<Archive::PairedContainersByLeftField> m_pairedContainers; // found when the first is met
};

TandemWalk::TandemWalk(Pair roots, const ADDEntry& rootEntry, StructureVisitor& visitor)
    : m_roots(roots), m_rootClass(rootEntry.GetRefClass()), m_visitor(visitor) {
    // Pairs the tags that the roots are about to receive, before start() is called; otherwise both
    // roots would look alone at the heads of their queues.
    pair(m_guides[Left].nextTag(), m_guides[Right].nextTag());
    for (const Side side : {Left, Right}) {
        m_guides[side].m_isTandemSide = true;
        m_guides[side].start(roots[side], &rootEntry, &visitor, {});
    }
}

// Partners are queued in the same step, so they reach the heads of the two queues together.
void TandemWalk::run() {
    m_visitor.synchronize();
    while (true) {
        // Clears objects without a partner until each queue is empty or has a partnered object at
        // its head. Visiting them may queue more, hence the fresh test on each round of the inner
        // loop.
        if (isNextAlone(Left) || isNextAlone(Right)) {
            visitApart([&](StructureGuide& guide, Side side) {
                while (isNextAlone(side)) guide.visitHeapObject(guide.takeNext());
            });
        }
        // Partners are queued in pairs and the lone objects are gone, so one empty queue means
        // that the other is empty too.
        if (m_guides[Left].m_queue.empty() || m_guides[Right].m_queue.empty()) return;
        visitPartners();
    }
}

void TandemWalk::visitPartners() {
    const StructureGuide::HeapObject objects[] = {m_guides[Left].takeNext(), m_guides[Right].takeNext()};
    const auto& [left, right] = objects;
    if (left.cls != right.cls && !Archive::SchemaClasses::s_hooks.areClassesAlike(left.cls, right.cls))
        return visitApart([&](StructureGuide& guide, Side side) { guide.visitHeapObject(objects[side]); });

    const StructureVisitor::Address addresses[] = {{left.tag, left.object}, {right.tag, right.object}};
    m_visitor.beginHeapObject(addresses, left.entry, left.cls);
    visitClass({left.object, right.object}, left.cls);
    m_visitor.endHeapObject();
}

// Bases come before own fields, by recursion: for C derived from B the order is push C, push B,
// fields of B, pop B, fields of C, pop C.
void TandemWalk::visitClass(Pair objects, const ARuntimeClass* cls) {
    m_visitor.pushBaseClass(cls, /*detached=*/nullptr);
    if (const ARuntimeClass* const base = Archive::walkedBaseOf(cls)) visitClass(objects, base);
    for (const ADDEntry& entry : Archive::ownFieldsOf(cls))
        visitField(entry, {Archive::fieldOf(objects[Left], entry), Archive::fieldOf(objects[Right], entry)});
    m_visitor.popBaseClass();
}

void TandemWalk::visitField(const ADDEntry& entry, Pair fields) {
    // Compared before anything is opened, because one pushContainer carries one count for both
    // sides. With 3 elements on the left and 4 on the right, the whole field is visited apart and
    // none of its elements is matched.
    const std::size_t count = Archive::countOf(entry, fields[Left]);
    if (count != Archive::countOf(entry, fields[Right]))
        return visitApart(
            [&](StructureGuide& guide, Side side) { guide.visitField(entry, fields[side], {}); });

    if (m_visitor.pushContainer(&entry, /*isDetached=*/false, fields.data(), count)) {
        dbgAssertionFailed();
    } else if (const Archive::ElementPairs* const pairs =
                   count > 1 ? findElementPairs(entry, fields) : nullptr) {
        for (std::size_t i = 0; i < count; ++i) {
            if (i > 0) m_visitor.nextMember();
            visitElement(entry, (*pairs)[i]);
        }
    } else if (count > 0) {
        Archive::ElementCursor left(entry, fields[Left]);
        Archive::ElementCursor right(entry, fields[Right]);
        for (std::size_t i = 0; i < count; ++i) {
            if (i > 0) {
                ++left;
                ++right;
                m_visitor.nextMember();
            }
            visitElement(entry, {left.address(), right.address()});
        }
    }
    m_visitor.popContainer();
}

// Pairs the keyed containers of both whole models when the first one is met, and keeps the result
// for the rest of the walk, so the returned pointer stays valid.
const Archive::ElementPairs* TandemWalk::findElementPairs(const ADDEntry& entry, Pair fields) {
    if (!Archive::isKeyedByPointers(entry, fields[Left])) return nullptr;
    if (!m_pairedContainers)
        m_pairedContainers = Archive::pairKeyedContainers(m_roots[Left], m_roots[Right], m_rootClass);
    const auto found = m_pairedContainers->find(fields[Left]);
    // Finding the left field is not enough: it may have been paired with another right container
    // than the one that the walk has reached here. The elements are then taken in their order.
    const bool isPaired = found != m_pairedContainers->end() && found->second.rightField == fields[Right];
    return isPaired ? &found->second.elements : nullptr;
}

void TandemWalk::visitElement(const ADDEntry& entry, Pair elements) {
    if (entry.IsPtrType()) {
        visitPointers(entry, elements);
    } else if (entry.IsRecursive()) {
        visitField(*entry.getSubEntry(), elements);
    } else if (entry.IsEmbeddedObject()) {
        // The guides do not walk the embedded object themselves here, so each is made to take a
        // tag for it before its contents are visited.
        for (StructureGuide& guide : m_guides) guide.takeTag();
        m_visitor.pushObject(&entry, elements.data());
        visitClass(elements, entry.GetRefClass());
        m_visitor.popObject();
    } else if (areBasicValuesSame(entry, elements[Left], elements[Right], ExactComparison)) {
        m_visitor.visitBasic(&entry, elements.data());
    } else {
        visitApart([&](StructureGuide& guide, Side side) { guide.visitElement(entry, elements[side], {}); });
    }
}

void TandemWalk::visitPointers(const ADDEntry& entry, Pair pointers) {
    // The targets are only examined at first. correspond() must run before admit(), since it asks
    // whether they are queued already.
    const Target left = m_guides[Left].examine(entry, Archive::pointerAt(pointers[Left]));
    const Target right = m_guides[Right].examine(entry, Archive::pointerAt(pointers[Right]));
    if (!correspond(entry, left.tag, right.tag))
        return visitApart(
            [&](StructureGuide& guide, Side side) { guide.visitElement(entry, pointers[side], {}); });

    StructureVisitor::AddressField fields[] = {{left.tag, static_cast<void**>(pointers[Left])},
                                               {right.tag, static_cast<void**>(pointers[Right])}};
    m_visitor.visitPointer(/*followed=*/false, &entry, /*cls=*/nullptr, fields);
    m_guides[Left].admit(entry, left, {});
    m_guides[Right].admit(entry, right, {});
}

// Decides whether two pointers agree, and makes partners of two owned targets that are both new.
// Null agrees only with null. Once either target has a partner, the two must be each other's: if
// left 5 is paired with right 7, then 5 against 8 differs, and so does an unpaired left 6 against
// 7, because 0 is not 7.
bool TandemWalk::correspond(const ADDEntry& entry, std::uint32_t leftTag, std::uint32_t rightTag) {
    if (!leftTag || !rightTag) return leftTag == rightTag;
    if (partnerOf(Left, leftTag) || partnerOf(Right, rightTag)) return partnerOf(Left, leftTag) == rightTag;
    // Plain pointers do not enter a pair in the table; that is left to the owners, so this
    // agreement is provisional.
    if (!entry.IsOwner()) {
        m_visitor.tentativelySynchronizePointers(leftTag, rightTag);
        return true;
    }
    // A shared object that one side has met alone has its place in that side's queue already.
    if (m_guides[Left].isQueued(leftTag) || m_guides[Right].isQueued(rightTag)) return false;
    pair(leftTag, rightTag);
    return true;
}

// For example, pair(3, 5) sets entry 3 of the left table to 5 and entry 5 of the right table to 3,
// growing them to at least 4 and 6 entries. Tags skipped over are filled with 0 and so have no
// partner.
void TandemWalk::pair(std::uint32_t leftTag, std::uint32_t rightTag) {
    const std::uint32_t tags[] = {leftTag, rightTag};
    for (const Side side : {Left, Right}) {
        if (tags[side] >= m_partners[side].size()) m_partners[side].resize(tags[side] + 1);
        m_partners[side][tags[side]] = tags[side == Left ? Right : Left];
    }
}

void tandemVisitModelsInMemory(const void* left, const void* right, const ARuntimeClass* cls,
                               StructureVisitor* visitor, const StructureVisitingOptions& options,
                               Owner<ObjectsByTag>* unvisited) {
    if (!left || !right || !cls || !visitor) return dbgAssertionFailed();
    if (options.setsDataAccessTokens())
        dbgWarn("setDataAccessTokens option is not supported and will be ignored");
    const ADDEntry rootEntry = makeRootEntry(cls);
    TandemWalk walk({const_cast<void*>(left), const_cast<void*>(right)}, rootEntry, *visitor);
    const WalkFrame frame(*visitor);
    try {
        walk.run();
    } catch (const StopStructureVisit&) {}
    // Also reached when the visitor has stopped the walk, so the maps then show what was left
    // unvisited at that point.
    if (!unvisited) return;
    for (const auto side : {Left, Right}) unvisited[side] = walk.collectUnvisited(side);
}
