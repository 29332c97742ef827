/*
 * Builds pseudo-random object graphs and uses them to check copying, storing and loading,
 * comparison, and walks from several threads. GraphMaker turns a seed into a tree of nodes with
 * extra pointers and shared objects, Graph owns the result, and Inventory walks a graph to note
 * where its objects and fields lie. With these addresses the tests show that equal graphs are
 * separate, or change fields in place and put them back. A Graph needs a root, since its
 * destructor walks it.
 */
#include "WalkModel.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Archive/Walks/ObjectDifferences.h"
#include "Bedrock/Archive/Walks/TandemVisit.h"

#include <latch>
#include <random>
#include <set>
#include <thread>

#include <gtest/gtest.h>

namespace {

// Everything that a graph owns, and the places of its values and plain pointers.
struct Inventory : StructureVisitor {
    explicit Inventory(const Node& root) { visitModelInMemory(&root, classOf<Node>(), this); }

    // The RefPtr raises the count of a shared object while the inventory lives, so counts can be
    // compared only between graphs that both have one.
    bool beginHeapObject(const Address* address, const ADDEntry*, const ARuntimeClass* cls) override {
        objects.insert(address->object);
        if (cls == classOf<Shared>()) shared.emplace_back(static_cast<Shared*>(address->object));
        return true;
    }
    bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField* pointer) override {
        (entry->IsOwner() ? owners : plainPointers).push_back(pointer->field);
        return true;
    }
    // Leaves out reference counts: a test flips bits in these values, and a changed count would
    // upset the lifetime of its object.
    void visitBasic(const ADDEntry* entry, void* const* value) override {
        if (!entry->getFieldDetails().hasFlag(FieldFlag::ReferenceCount))
            values.push_back(static_cast<unsigned char*>(*value));
    }

    std::set<void*> objects;
    std::vector<RefPtr<Shared>> shared;
    std::vector<void**> owners, plainPointers;
    std::vector<unsigned char*> values;
};

// Opens the rings of shared objects, which would outlive their graph.
struct Graph {
    ~Graph() {
        // The temporary inventory lives until the loop ends and keeps the objects alive, so
        // cutting one link can't destroy an object whose turn is still to come.
        for (const RefPtr<Shared>& shared : Inventory(*root).shared) shared->m_next = nullptr;
    }
    Owner<Node> root;
};

class GraphMaker {
public:
    explicit GraphMaker(unsigned seed) : m_random(seed) {}

    // Nodes are filled after the whole tree stands, so that friends and grid cells can lead to any
    // node.
    Owner<Node> make() {
        auto root = makeOwner<Node>();
        m_nodes = {root.get()};
        for (int i = below(12); i > 0; --i) m_nodes.push_back(&addChild(*anyNode()));
        for (Node* node : m_nodes) fill(*node);
        // One chain holds them all, and may lead back into itself.
        for (const RefPtr<Shared>& shared : m_shared) shared->m_next = std::exchange(root->m_shared, shared);
        // Each object was put at the head, so the first one made is the tail: with A, B and C the
        // root holds C, then B, then A. Linking A to any of the three closes a ring, at the
        // smallest of A alone.
        if (!m_shared.empty() && below(2)) m_shared.front()->m_next = anyShared();
        return root;
    }

private:
    // Gives 0 to limit - 1. The limit must not be 0, hence the checks for an empty m_shared.
    int below(std::size_t limit) { return int(m_random() % limit); }
    Node* anyNode() { return m_nodes[below(m_nodes.size())]; }
    RefPtr<Shared> anyShared() { return m_shared[below(m_shared.size())]; }
    AString text() { return below(3) ? AString().format("t%d", below(1000)) : AString(); }
    Box box() {
        return {.m_size = below(100) / 7.0, .m_id = ElementId(below(50)), .m_tint = float(below(9))};
    }

    BigLeaf* bigLeaf() {
        auto* const leaf = new BigLeaf;
        for (int i = below(3); i > 0; --i) leaf->m_ids.appendOne(ElementId(below(50)));
        return leaf;
    }
    Leaf* leaf() { return below(2) ? bigLeaf() : below(2) ? new Leaf : nullptr; }

    void fill(Node& node) {
        node.m_name = text();
        node.m_leaf = leaf();
        node.m_friend = below(3) ? anyNode() : nullptr;
        node.m_box = box();
        node.m_weights[below(2)] = below(100);
        if (below(3) == 0) m_shared.emplace_back(new Shared)->m_id = ElementId(below(50));
        // The root is passed over because make() uses its m_shared as the head of the chain, which
        // has to start out null.
        if (!m_shared.empty() && below(2) && &node != m_nodes[0]) node.m_shared = anyShared();
        for (int i = below(4); i > 0; --i) {
            node.m_shelves[below(2)].appendOne(Owner<BigLeaf>(bigLeaf()));
            node.m_named[text()] = leaf();
            node.m_ids.insert(ElementId(below(50)));
            node.m_groups.appendOne(node.m_ids);
            node.m_boxes.appendOne(box());
            node.m_grid.appendOne(Arr<Node*>());
            for (int j = below(3); j > 0; --j) node.m_grid.last().appendOne(anyNode());
        }
    }

    std::mt19937 m_random;
    std::vector<Node*> m_nodes;
    std::vector<RefPtr<Shared>> m_shared;
};

ObjectDifferences differences(const Node& left, const Node& right) {
    AString report;
    return debugObjectDifferences("a", "b", &left, &right, classOf<Node>(), /*warn=*/false, nullptr, &report);
}

TEST(RandomGraphs, ACopyAndALoadedGraphEqualTheOriginalAndShareNothingWithIt) {
    for (unsigned seed = 0; seed < 200; ++seed) {
        SCOPED_TRACE(seed);
        const Graph original = {GraphMaker(seed).make()};
        const Graph others[] = {{copyOf(*original.root)}, {storedAndLoaded(*original.root)}};
        const Inventory ofOriginal(*original.root);
        for (const Graph& other : others) {
            ASSERT_TRUE(same(*original.root, *other.root));
            CallRecorder recorder;
            tandemVisitModelsInMemory(original.root.get(), other.root.get(), classOf<Node>(), &recorder);
            ASSERT_EQ(recorder.calls.find("L|"), std::string::npos);

            const Inventory inventory(*other.root);
            ASSERT_EQ(inventory.objects.size(), ofOriginal.objects.size());
            for (void* object : inventory.objects) ASSERT_FALSE(ofOriginal.objects.contains(object));
            for (void** pointer : inventory.plainPointers)
                ASSERT_TRUE(!*pointer || inventory.objects.contains(*pointer));
            // Pairs the objects by the order of the walks. GraphMaker is gone by now, so its
            // references no longer count.
            for (std::size_t i = 0; i < inventory.shared.size(); ++i)
                ASSERT_EQ(inventory.shared[i]->getRefCt().get(), ofOriginal.shared[i]->getRefCt().get());
        }
    }
}

TEST(RandomGraphs, AnySingleChangeIsFound) {
    for (unsigned seed = 0; seed < 10; ++seed) {
        SCOPED_TRACE(seed);
        const Graph original = {GraphMaker(seed).make()};
        const Graph twin = {
            storedAndLoaded(*original.root)}; // a copy would share the characters of its strings
        const Inventory inventory(*twin.root);
        for (unsigned char* value : inventory.values) {
            *value ^= 1;
            EXPECT_FALSE(same(*original.root, *twin.root));
            EXPECT_NE(differences(*original.root, *twin.root), ObjectDifferences::None);
            *value ^= 1;
        }
        // Redirects the pointer to the root, or to null if it led there already, so that it
        // differs in either case.
        for (void** pointer : inventory.plainPointers) {
            void* const target = *pointer;
            *pointer = target == twin.root.get() ? nullptr : twin.root.get();
            EXPECT_FALSE(same(*original.root, *twin.root));
            *pointer = target;
        }
        for (void** pointer : inventory.owners) {
            // Works on the raw field, so nothing is freed and no count changes meanwhile. An owner
            // that was null before stays equal, so a difference is due only if there was a target.
            void* const target = std::exchange(*pointer, nullptr);
            EXPECT_EQ(same(*original.root, *twin.root), !target);
            EXPECT_EQ(differences(*original.root, *twin.root) == ObjectDifferences::Reported,
                      target != nullptr);
            *pointer = target;
        }
        EXPECT_TRUE(same(*original.root, *twin.root));
    }
}

// For the thread sanitizer: some threads start the analysis while others walk without it.
TEST(RandomGraphs, FirstUseMayComeFromSeveralThreads) {
    const Graph original = {GraphMaker(3).make()};
    const Node& root = *original.root;
    constexpr int threadCount = 6;
    std::latch start(threadCount);
    // Declared after the latch and the graph, so the threads are joined before either goes.
    std::vector<std::jthread> threads;
    for (int i = 0; i < threadCount; ++i) {
        threads.emplace_back([&, i] {
            start.arrive_and_wait();
            // Threads 0 and 3 keep walking until the analysis is complete; the other four go
            // straight on to a copy or a load.
            while (i % 3 == 0 && !dictionaryAnalysis().isComplete()) {
                EXPECT_TRUE(same(root, root));
                EXPECT_FALSE(Inventory(root).objects.empty());
            }
            const Graph other = {i % 2 ? copyOf(root) : storedAndLoaded(root)};
            EXPECT_TRUE(same(root, *other.root));
        });
    }
}

} // namespace
