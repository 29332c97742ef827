/*
 * Tracks the position as a chain of nodes, one for each open object: a node holds the field and
 * subscripts reached in its object, and its parent is the position of the object around it. An
 * owned object that is not followed at once is queued with its path under its tag, and takes the
 * path up again when it begins. Begin and end calls, and push and pop calls, must pair up, since
 * the stacks of objects and classes follow them.
 */
#include "Bedrock/Archive/Walks/AccessPathMakingVisitor.h"

#include "Bedrock/Archive/Dictionary/ADDEntry.h"

void AccessPathMakingVisitor::getCurrentPath(Archive::AccessPath* path) const {
    const Node* last = m_current.get();
    // A node without a field belongs to an object that has just begun, so the path ends at its
    // parent. For the root that is null.
    if (last && !last->accessor().fieldAccessor().field()) last = last->parent().get();
    *path = Archive::AccessPath(last);
}

bool AccessPathMakingVisitor::beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass*) {
    // With no object open, this is the root or a queued object. Otherwise a followed pointer led
    // here, and the path simply goes on from `m_current`.
    if (m_objects.empty()) {
        m_sides.forEach([&](Side side, unsigned index) {
            Node::Ptr path = takePathOfQueued(side, address[index].tag);
            // The entry is removed on each side, since each has its own tags, but the path of the
            // first one serves for both.
            if (index == 0) m_current = std::move(path);
        });
    }
    openObject();
    return true;
}

void AccessPathMakingVisitor::endHeapObject() {
    closeObject();
    // Closing a queued object leads back to the field that owns it, which is not a position of the
    // walk any more.
    if (m_objects.empty()) m_current = nullptr;
}

bool AccessPathMakingVisitor::pushBaseClass(const ARuntimeClass* cls, const ADetached*) {
    m_classes.push_back(cls);
    return true;
}

void AccessPathMakingVisitor::popBaseClass() { m_classes.pop_back(); }

bool AccessPathMakingVisitor::pushContainer(const ADDEntry* entry, bool, void* const*, std::size_t) {
    OpenObject& object = m_objects.back();
    // The count before the increment tells a field of the object from a container that is an
    // element of another. For a list of lists, the step grows from field[0] to field[0][0].
    const bool isElement = object.openContainers++ > 0;
    if (isElement && !entry->IsCollType()) dbgAssertionFailed();
    Archive::SubscriptedFieldAccessor& step = stepForWriting();
    // The first class pushed since the object was opened is its own, and the last is the base
    // being walked, which may differ.
    if (!isElement)
        step = Archive::SubscriptedFieldAccessor({m_classes[object.firstClass], m_classes.back(), entry});
    if (isElement || entry->IsCollType()) step.addSubscript(Archive::Subscript(0));
    return false;
}

void AccessPathMakingVisitor::popContainer() {
    // Dropping the inner subscript lets the next member count on in the outer container. The
    // outermost one leaves its step alone, as the next field replaces it.
    if (--m_objects.back().openContainers > 0) stepForWriting().removeSubscript();
}

void AccessPathMakingVisitor::nextMember() { ++stepForWriting(); }

bool AccessPathMakingVisitor::pushObject(const ADDEntry*, void* const*) {
    openObject();
    return true;
}

void AccessPathMakingVisitor::popObject() { closeObject(); }

bool AccessPathMakingVisitor::visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass*,
                                           AddressField* pointer) {
    // The queued path shares its node with `m_current`, which is why later steps must go through
    // `stepForWriting`.
    if (!followed && entry->IsOwner())
        m_sides.forEach(
            [&](Side side, unsigned index) { m_pathsOfQueued[side][pointer[index].tag] = m_current; });
    return true;
}

AccessPathMakingVisitor::Node::Ptr AccessPathMakingVisitor::takePathOfQueued(Side side, std::uint32_t tag) {
    // Extracting lets each queued path serve once. Only the root may come without one, and once on
    // each side.
    if (const auto queued = m_pathsOfQueued[side].extract(tag)) return queued.mapped();
    if (std::exchange(m_hasSeenRoot[side], true)) dbgAssertionFailed();
    return nullptr;
}

void AccessPathMakingVisitor::openObject() {
    m_objects.push_back({.firstClass = m_classes.size()});
    m_current = new Node({}, m_current);
}

void AccessPathMakingVisitor::closeObject() {
    m_objects.pop_back();
    m_current = m_current->parent();
}

// A node that is also a parent, the path of a queued object or a caller's is copied first.
Archive::SubscriptedFieldAccessor& AccessPathMakingVisitor::stepForWriting() {
    // `m_current` accounts for one reference, so a higher count means another holder. A path
    // queued at field[2] thus stays there while the walk moves to field[3].
    if (m_current->getRefCt().get() > 1) m_current = new Node(*m_current);
    return const_cast<Node&>(*m_current).accessor();
}
