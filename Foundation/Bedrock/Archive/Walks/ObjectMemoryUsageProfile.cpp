/*
 * Builds a tree of the memory that an object takes, with nodes for container fields and for the
 * classes of the objects below them; objects met at the same place in the tree share a node.
 * During the walk the profiler keeps a stack of open levels, whose top is the parent of the next
 * node. The direct figures come from sizes and counts met on the walk, the container figures from
 * merged statistics. After the walk the constructor totals both from the leaves to the root, and
 * the queries read the finished tree.
 */
#include "Bedrock/Archive/Walks/ObjectMemoryUsageProfile.h"

#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/ContainerMemoryStats.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <algorithm>
#include <ranges>
#include <unordered_map>

namespace {

using AllStats = ObjectMemoryUsageProfile::AllStats;

constexpr UInt64 overheadOfAllocation = 16;
// The loops in add and rollUp run over this table. A measure missing here would be neither summed
// nor passed on to the parents.
constexpr ObjectMemoryUsageProfile::Stats AllStats::* measures[] = {
    &AllStats::payload, &AllStats::allocationOverhead, &AllStats::structureOverhead};

void add(AllStats& sum, const AllStats& stats) {
    for (const auto measure : measures) {
        (sum.*measure).count += (stats.*measure).count;
        (sum.*measure).own += (stats.*measure).own;
        (sum.*measure).inclusive += (stats.*measure).inclusive;
    }
}

// `stats` has received the inclusive figures of its children already. `parent` may be null.
void rollUp(AllStats& stats, AllStats* parent) {
    // A leaf with 100 bytes of its own gets 100 inclusive and passes them on; a parent with 40 of
    // its own then goes from 100 to 140. Counts are not passed on.
    for (const auto measure : measures) {
        (stats.*measure).inclusive += (stats.*measure).own;
        if (parent) (parent->*measure).inclusive += (stats.*measure).inclusive;
    }
}

// Empty containers report 0.
template <class T> void agree(T& known, T reported) {
    if (known && reported && known != reported) dbgAssertionFailed();
    if (!known) known = reported;
}

void merge(ContainerMemoryStats& sum, const ContainerMemoryStats& stats) {
    // These three must agree among all that is merged into a node, because figuresOf later
    // multiplies the summed counts by a single element size and a single overhead.
    agree(sum.kind, stats.kind);
    agree(sum.elementSize, stats.elementSize);
    agree(sum.overheadPerElement, stats.overheadPerElement);
    sum.furtherHeapBytes += stats.furtherHeapBytes;
    sum.elements += stats.elements;
    sum.spareSlots += stats.spareSlots;
    sum.furtherHeapBlocks += stats.furtherHeapBlocks;
}

} // namespace

struct ObjectMemoryUsageProfile::Node {
    struct Key { // one of the two, or neither for the root
        const ADDEntry* field = nullptr;
        const ARuntimeClass* cls = nullptr;

        // Integers give the addresses of unrelated objects a total order. Keys of classes have a
        // zero field and so come before those of fields. Within each kind the order follows
        // addresses and can change from run to run.
        auto order() const { return std::pair(std::uintptr_t(field), std::uintptr_t(cls)); }
    };

    // Overwrites `container`, so it must run before any child adds its inclusive figures to this
    // node.
    void deriveContainerFigures() {
        container = figuresOf(memory);
        // The elements of a collection of objects count at the node of their class.
        if (key.field && key.field->IsEmbeddedObject()) container.payload = {};
    }

    // Each output may be null. The handle is the address of the node, so it is valid as long as
    // the profile lives.
    void describe(void** handle, AllStats* directOut, AllStats* containerOut) {
        if (handle) *handle = this;
        if (directOut) *directOut = direct;
        if (containerOut) *containerOut = container;
    }

    Key key;
    Node* parent = nullptr;
    std::vector<Node*> children = {}; // in the order of their keys
    AllStats direct = {};
    AllStats container = {};
    ContainerMemoryStats memory = {};
};

class ObjectMemoryUsageProfile::ObjectMemoryUsageProfiler : public StructureVisitor {
public:
    explicit ObjectMemoryUsageProfiler(ObjectMemoryUsageProfile& profile) : m_profile(profile) {}

    bool beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass* cls) override {
        Node& node = nodeOfHeapObject(address->tag, cls);
        const auto size = UInt64(cls->getSize());
        node.direct.payload.count += 1;
        node.direct.payload.own += size;
        node.direct.allocationOverhead.own += overheadOfAllocation;
        // Enters the object a second time as a container of one element, so that the container
        // figures include its size and its block as well.
        merge(node.memory, {.elementSize = size, .elements = 1, .furtherHeapBlocks = 1});
        m_open.push_back({&node});
        return true;
    }
    void endHeapObject() override { m_open.pop_back(); }

    bool pushContainer(const ADDEntry* entry, bool, void* const* field, std::size_t count) override {
        // A container directly inside another shares the node of the outer one, so the nested
        // containers of a field add up in one place. It still opens a level of its own, which
        // popContainer removes.
        const Level outer = m_open.back();
        Node& node = outer.isContainer ? *outer.node : childOf(*outer.node, {.field = entry});
        m_open.push_back({.node = &node, .isContainer = true});
        if (!entry->IsRecursive()) measure(node, *entry, *field, count);
        return false;
    }
    void popContainer() override { m_open.pop_back(); }

    bool pushObject(const ADDEntry* entry, void* const*) override {
        Node& field = *m_open.back().node;
        // Objects in a collection get a node for their class below the field. Any other embedded
        // object repeats the node of the field, so its own containers become children of that
        // field. The open level must belong to a field, since its key is read here.
        const bool isInCollection = Archive::isCollection(*entry) || Archive::isCollection(*field.key.field);
        m_open.push_back({isInCollection ? &childOf(field, {.cls = entry->GetRefClass()}) : &field});
        return true;
    }
    void popObject() override { m_open.pop_back(); }

    bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass*,
                      AddressField* pointer) override {
        // An object that is not followed now begins later, when no level is open. Its tag then
        // leads nodeOfHeapObject back to the field that owns it.
        if (!followed && entry->IsOwner()) m_ownersOfQueued[pointer->tag] = m_open.back().node;
        return true;
    }

private:
    struct Level {
        Node* node;
        bool isContainer = false;
    };

    // An open level means that the object was reached through it. With none open, the owner
    // recorded for the tag is taken out of the map and used. If there is none either, the object
    // is taken for the root, whose node exists already.
    Node& nodeOfHeapObject(std::uint32_t tag, const ARuntimeClass* cls) {
        if (!m_open.empty()) return childOf(*m_open.back().node, {.cls = cls});
        if (const auto owner = m_ownersOfQueued.extract(tag)) return childOf(*owner.mapped(), {.cls = cls});
        m_profile.m_rootClass = cls;
        return *m_profile.m_nodes.front();
    }

    Node& childOf(Node& parent, Node::Key key) {
        // The search keeps the children sorted and finds an existing node, so the thousandth
        // object of a class at one place adds to the same node as the first.
        const auto place = std::ranges::lower_bound(parent.children, key.order(), {},
                                                    [](const Node* child) { return child->key.order(); });
        if (place != parent.children.end() && (*place)->key.order() == key.order()) return **place;
        // Each node is allocated by itself, so the pointers in the stack, the map and the tree
        // survive the growth of m_nodes. Appending also puts each parent before its children,
        // which the constructor relies on.
        Node& child = *m_profile.m_nodes.emplace_back(new Node{key, &parent});
        parent.children.insert(place, &child);
        return child;
    }

    void measure(Node& node, const ADDEntry& entry, void* field, std::size_t count) {
        const ContainerManager& manager = *entry.getContainerManager();
        std::size_t allocationOverhead = 0;
        std::size_t structureOverhead = 0;
        manager.overhead(field, &allocationOverhead, &structureOverhead);
        node.direct.allocationOverhead.own += allocationOverhead;
        node.direct.structureOverhead.own += structureOverhead;
        ContainerMemoryStats memory;
        manager.getMemoryStats(field, &memory);
        merge(node.memory, memory);
        // Other containers contribute their overhead and statistics but no payload to the direct
        // figures.
        if (!Archive::isCollection(entry) && !Archive::isString(entry)) return;

        Node& elements = entry.IsEmbeddedObject() ? childOf(node, {.cls = entry.GetRefClass()}) : node;
        // Ten embedded objects of 24 bytes put 240 bytes of payload at the node of their class,
        // while spare slots and heap blocks stay with the field.
        if (&elements != &node)
            merge(elements.memory, {.elementSize = memory.elementSize, .elements = memory.elements});
        elements.direct.payload.count += count;
        elements.direct.payload.own += Archive::heapBytesOf(entry, count);
    }

    ObjectMemoryUsageProfile& m_profile;
    std::vector<Level> m_open;
    std::unordered_map<std::uint32_t, Node*> m_ownersOfQueued; // by tag
};

ObjectMemoryUsageProfile::ObjectMemoryUsageProfile(const void* object, const ARuntimeClass* cls) {
    // The root must be the first node and exist before the walk, because nodeOfHeapObject and
    // getRoot take it from the front.
    m_nodes.push_back(std::make_unique<Node>());
    ObjectMemoryUsageProfiler profiler(*this);
    visitModelInMemory(object, cls, &profiler, StructureVisitingOptions().skipCharacters(true));
    for (const auto& node : m_nodes) node->deriveContainerFigures();
    // Going backwards reaches children before their parents, so a node has the totals of all its
    // children when it passes on its own.
    for (const auto& node : m_nodes | std::views::reverse) {
        rollUp(node->direct, node->parent ? &node->parent->direct : nullptr);
        rollUp(node->container, node->parent ? &node->parent->container : nullptr);
    }
}

ObjectMemoryUsageProfile::~ObjectMemoryUsageProfile() = default;

AllStats ObjectMemoryUsageProfile::figuresOf(const ContainerMemoryStats& memory) {
    // With 3 elements of 8 bytes, 1 spare slot, 4 bytes of overhead per element, 1 block and no
    // further bytes, the payload is 24, the allocation overhead 16 and the structure overhead 4 *
    // 4 + 8 = 24.
    const UInt64 slots = memory.elements + memory.spareSlots;
    return {.payload = {.count = memory.elements, .own = memory.elementSize * memory.elements},
            .allocationOverhead = {.own = memory.furtherHeapBlocks * overheadOfAllocation},
            .structureOverhead = {.own = slots * memory.overheadPerElement +
                                         memory.elementSize * memory.spareSlots + memory.furtherHeapBytes}};
}

void ObjectMemoryUsageProfile::getRoot(void** node, AllStats* direct, AllStats* container,
                                       AString* name) const {
    m_nodes.front()->describe(node, direct, container);
    if (name) *name = m_rootClass->GetDebugName();
}

unsigned ObjectMemoryUsageProfile::numChildren(void* node) const {
    return unsigned(static_cast<const Node*>(node)->children.size());
}

void ObjectMemoryUsageProfile::getChild(void* node, unsigned index, void** child, AllStats* direct,
                                        AllStats* container, AString* name) const {
    // An index out of range leaves the outputs as they were.
    if (index >= numChildren(node)) return dbgAssertionFailed();
    Node& found = *static_cast<const Node*>(node)->children[index];
    found.describe(child, direct, container);
    if (name)
        *name =
            found.key.field ? found.key.field->getName() : "class " + AString(found.key.cls->GetDebugName());
}

// Steps through the classes: each call replaces *cls by the next class in the map, or by null
// after the last, and the caller passes it in again. The sums are made when the map is still empty
// and then reused.
void ObjectMemoryUsageProfile::getClassReport(const ARuntimeClass** cls, AllStats* direct,
                                              AllStats* container) {
    if (!cls || !direct || !container) return dbgAssertionFailed();
    if (m_classReport.empty()) {
        for (const auto& node : m_nodes) {
            // The root has an empty key, so its class comes from m_rootClass. Nodes of fields have
            // no class and are left out, which also keeps null free to mark the end.
            const ARuntimeClass* const nodeClass = node->parent ? node->key.cls : m_rootClass;
            if (!nodeClass) continue;
            add(m_classReport[nodeClass].first, node->direct);
            add(m_classReport[nodeClass].second, node->container);
        }
    }
    const auto next = m_classReport.upper_bound(*cls);
    const bool isAtEnd = next == m_classReport.end();
    *cls = isAtEnd ? nullptr : next->first;
    *direct = isAtEnd ? AllStats() : next->second.first;
    *container = isAtEnd ? AllStats() : next->second.second;
}

// Puts the larger inclusive payload first. The comparison is strict, as sorting requires, so of
// two equal nodes neither precedes the other.
bool ObjectMemoryUsageProfile::compare(void* a, void* b) {
    return static_cast<const Node*>(a)->direct.payload.inclusive >
           static_cast<const Node*>(b)->direct.payload.inclusive;
}
