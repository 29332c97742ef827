/*
 * Checks how an object graph is copied: which objects are duplicated, where the pointers of the
 * copy lead, what stays as the constructor left it, and what happens when an observer throws or
 * copies in its turn. The classes defined first give the copier its hard cases, such as pointers
 * to embedded values, sets ordered by address, fields marked as noncopied and objects that only an
 * outside manager can stream. The tests build a source, copy it with options, and check single
 * pointers or compare the two graphs with same(). The last test follows access tokens from parent
 * to child, both through a copy and when they are set anew. Rings of counted references are opened
 * by hand at the end of a test, as they would keep themselves alive.
 */
#include "WalkModel.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/A3PartyObject.h"
#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Archive/Walks/StructureCopier.h"
#include "Bedrock/Archive/Walks/TokenVisitor.h"
#include "Testing/ReportRecorder.h"

#include <functional>

#include <gtest/gtest.h>

namespace {

// The constructor already fills some of the fields, so a test can tell whether the copier filled,
// replaced or left alone what it found there.
struct Furnished : AObject {
    BEDROCK_PERSISTENT(Furnished, AObject)
    Owner<Leaf> m_builtIn{new Leaf};
    RefPtr<Shared> m_shared = new Shared;
    Arr<Owner<Leaf>> m_caches[2];
    // Entered in the dictionary ahead of m_nodes, which owns the targets, so the pointers come
    // before the objects that they lead to.
    vmk::Set<Node*> m_selection;
    Arr<Owner<Node>> m_nodes;
    int m_transient = 5;
};
BEDROCK_DEFINE_PERSISTENT(Furnished) {
    // When the source holds null here, the copy keeps the Leaf that its constructor made, whereas
    // a null m_shared is carried over.
    DD_ENTRY(m_builtIn).constructedOwner();
    DD_ENTRY(m_shared);
    DD_ENTRY(m_caches).noncopied();
    DD_ENTRY(m_selection);
    DD_ENTRY(m_nodes);
    DD_ENTRY(m_transient).noncopied();
}

struct Corner {
    BEDROCK_PERSISTENT_VALUE(Corner)
    int m_x = 0;
};
BEDROCK_DEFINE_PERSISTENT(Corner) { DD_ENTRY(m_x); }

// Reads through the keys, so each key must point to a live Corner whenever the map compares it. A
// null key would be dereferenced.
struct ByX {
    bool operator()(const Corner* a, const Corner* b) const { return a->m_x < b->m_x; }
};

// Its pointers lead to values embedded in other objects: elements of an array, elements of an
// array inside a map, and a plain member. Such targets have no allocation of their own.
struct Path : AObject {
    BEDROCK_PERSISTENT(Path, AObject)
    Arr<Corner> m_corners;
    vmk::Map<Path*, Arr<Corner>> m_cornersOf;
    Arr<Corner> m_cache;
    Corner m_end;
    Arr<Corner*> m_chosen;
    vmk::Set<Corner*> m_selected;
    vmk::Map<Corner*, int, ByX> m_ranks;
    Arr<Owner<Path>> m_parts;
};
BEDROCK_DEFINE_PERSISTENT(Path) {
    DD_ENTRY(m_corners);
    DD_ENTRY(m_cornersOf);
    DD_ENTRY(m_cache).noncopied();
    DD_ENTRY(m_end);
    DD_ENTRY(m_chosen).nonsaved();
    DD_ENTRY(m_selected).nonsaved();
    DD_ENTRY(m_ranks).nonsaved();
    DD_ENTRY(m_parts);
}

// The order must name each index from 0 to its size less one exactly once, as a missing one would
// leave a null part that the second loop dereferences. With {3, 1, 0, 2} part 3 is allocated
// first, yet the parts keep their places in m_parts.
Owner<Path> makePath(const std::vector<int>& order) {
    auto path = makeOwner<Path>();
    path->m_parts.resize(int(order.size()));
    for (const int i : order) path->m_parts[i] = new Path; // in the order of their addresses
    for (const Owner<Path>& part : path->m_parts) {
        path->m_cornersOf[part.get()].resize(2);
        // The arrays get their final size before pointers to their elements are taken, since
        // growing them later could move the elements.
        part->m_corners.resize(3);
        path->m_selected.insert(&part->m_corners[2]);
        // Each part adds two pointers, so part i has its corner from the map at m_chosen[2 * i]
        // and its m_end at m_chosen[2 * i + 1].
        path->m_chosen.appendOne(&path->m_cornersOf[part.get()][1]);
        path->m_chosen.appendOne(&part->m_end);
    }
    return path;
}

struct Foreign : A3PartyObject {
    BEDROCK_PERSISTENT(Foreign, A3PartyObject)
    int secret = 0;
};
// The secret is not entered, so a copy can get it only through the manager.
BEDROCK_DEFINE_PERSISTENT(Foreign) {}

struct Keyed {
    BEDROCK_PERSISTENT_VALUE(Keyed)
    DataAccessTokenBase token;
};
BEDROCK_DEFINE_PERSISTENT(Keyed) {}

struct Keyring : AObject {
    BEDROCK_PERSISTENT(Keyring, AObject)
    DataAccessTokenBase token;
    Arr<Keyed> m_keys;
    Owner<Keyring> m_next;
    Owner<Foreign> m_foreign;
};
// The token is left out here and in Keyed, so it has to come from the helpers and not from the
// copying of fields.
BEDROCK_DEFINE_PERSISTENT(Keyring) {
    DD_ENTRY(m_keys);
    DD_ENTRY(m_next);
    DD_ENTRY(m_foreign);
}

// Keeps the owner's token, and hands down one that names it.
template <class T> struct KeepingHelper : DataAccessTokenHelper {
    KeepingHelper() : DataAccessTokenHelper(classOf<T>()) {}
    // The token returned holds the address of the token just stored in the object. Whatever lies
    // below the object therefore names that address as its parent, and the chain is good only as
    // long as the object stays where it is.
    DataAccessTokenBase trade(void* object, const ARuntimeClass*,
                              const DataAccessTokenBase& ownerToken) const override {
        static_cast<T*>(object)->token = ownerToken;
        return {&static_cast<T*>(object)->token, DataAccessTokenBase::PT_Token};
    }
};

struct Observer final : CopyObserver {
    explicit Observer(std::function<void(const AObject*, AObject*)> function) : call(std::move(function)) {}
    void objectCopied(const AObject* source, AObject* copy) override { call(source, copy); }
    std::function<void(const AObject*, AObject*)> call;
};

TEST(CopyObject, CopiesASharedObjectOnceAndLeavesOutsideTargetsAlone) {
    Node root, outside;
    // One object with two holders inside the graph: it must be copied once, and the copy must
    // again have two holders.
    root.m_shared = addChild(root).m_shared = new Shared;
    root.m_friend = &outside;
    Owner<ObjectsByTag> unvisited;
    std::vector<const AObject*> sources;
    Observer observer([&](const AObject* source, AObject*) { sources.push_back(source); });
    const Owner<Node> copy = copyOf(root, {.pUnvisitedTargets = &unvisited, .pCopyObserver = &observer});

    EXPECT_EQ(copy->m_shared, copy->m_children[0]->m_shared);
    EXPECT_EQ(copy->m_shared->getRefCt().get(), 2);
    EXPECT_EQ(root.m_shared->getRefCt().get(), 2);
    EXPECT_EQ(copy->m_friend, &outside);
    ASSERT_EQ(unvisited->size(), 1u);
    // The target outside the graph is not copied. The copy points to the same object, and the
    // caller learns of it through this map.
    EXPECT_EQ(unvisited->begin()->second, &outside);
    EXPECT_EQ(sources, (std::vector<const AObject*>{&root, root.m_children[0].get(), root.m_shared.get()}));
}

TEST(CopyObject, ClosesARingThroughTheRoot) {
    const RefPtr<Shared> root = new Shared;
    root->m_next = new Shared;
    root->m_next->m_next = root;
    const RefPtr<Shared> copy = static_cast<Shared*>(copyObject(root.get()));
    EXPECT_EQ(copy->m_next->m_next, copy);
    // One reference is held by the local pointer and one by the ring, so the copier has left none
    // of its own behind.
    EXPECT_EQ(copy->getRefCt().get(), 2);
    EXPECT_TRUE(same(*root, *copy));
    // Opens both rings; otherwise the objects in them would hold each other forever.
    root->m_next = copy->m_next = nullptr;
}

TEST(CopyObject, LeavesNoncopiedAndExcludedFieldsAsConstructed) {
    Furnished source;
    source.m_caches[0].appendOne(makeOwner<Leaf>());
    source.m_nodes.appendOne(makeOwner<Node>());
    source.m_shared->m_id = ElementId(4);
    source.m_transient = 6;
    const vmk::Set<const ADDEntry*> excluded = {fieldOf<Furnished>("m_nodes"),
                                                fieldOf<Furnished>("m_shared")};
    const Owner<Furnished> copy = copyOf(source, {.pExcludedFields = &excluded});
    // Everything set in the source above lies in a noncopied or an excluded field, so the copy
    // must match an object fresh from its constructor, with no nodes and a Shared of default id.
    EXPECT_TRUE(same(*copy, Furnished()));
}

TEST(CopyObject, FillsOrReplacesWhatTheConstructorHasMade) {
    Furnished source;
    source.m_builtIn->m_value = 3;
    source.m_shared = nullptr;
    EXPECT_TRUE(same(*copyOf(source), source));
    // The constructor of the copy makes a plain Leaf here, which has to give way to an object of
    // the derived class, ids included.
    source.m_builtIn = new BigLeaf;
    static_cast<BigLeaf&>(*source.m_builtIn).m_ids = {ElementId(1)};
    EXPECT_TRUE(same(*copyOf(source), source));
    source.m_builtIn = nullptr;
    EXPECT_TRUE(copyOf(source)->m_builtIn);
}

TEST(CopyObject, PutsASetOfPointersInItsNewOrder) {
    Furnished source;
    for (int i = 0; i < 20; ++i) source.m_nodes.appendOne(makeOwner<Node>());
    // The nodes now stand in the reverse of the order in which they were made, so the copies are
    // likely to sort differently by address than their sources.
    std::ranges::reverse(source.m_nodes);
    for (const Owner<Node>& node : source.m_nodes) source.m_selection.insert(node.get());
    const Owner<Furnished> copy = copyOf(source);
    // The lookup goes by address and would miss nodes if the set of the copy had kept the order of
    // the source.
    for (const Owner<Node>& node : copy->m_nodes) EXPECT_TRUE(copy->m_selection.contains(node.get()));

    EXPECT_TRUE(same(source, *copy));
    // Removes the fourth node on one side and the fifth on the other. The sets stay equal in size,
    // so only pairing their targets can reveal the difference.
    source.m_selection.erase(source.m_nodes[3].get());
    copy->m_selection.erase(copy->m_nodes[4].get());
    EXPECT_FALSE(same(source, *copy));
}

TEST(CopyObject, PointsToTheEmbeddedObjectsOfTheCopy) {
    Owner<Path> source = makePath({0, 1, 2, 3});
    Corner outside;
    // The four parts have filled places 0 to 7, so this pointer stands at 8 and the one into the
    // noncopied cache at 9.
    source->m_chosen.appendOne(&outside);
    source->m_cache.resize(1);
    source->m_chosen.appendOne(&source->m_cache[0]);
    Owner<ObjectsByTag> unvisited;
    const Owner<Path> copy = copyOf(*source, {.pUnvisitedTargets = &unvisited});
    for (int i = 0; i < 4; ++i) {
        Path* const part = copy->m_parts[i].get();
        EXPECT_TRUE(copy->m_selected.contains(&part->m_corners[2]));
        EXPECT_EQ(copy->m_chosen[2 * i], &copy->m_cornersOf[part][1]);
        EXPECT_EQ(copy->m_chosen[2 * i + 1], &part->m_end);
    }
    EXPECT_EQ(copy->m_chosen[8], &outside);
    // The cache belongs to the source but is not copied, so the pointer becomes null instead of
    // leading back into the source. Only one of the two strays is listed as unvisited.
    EXPECT_EQ(copy->m_chosen[9], nullptr);
    EXPECT_EQ(unvisited->size(), 1u);
}

TEST(CopyObject, DropsTheKeysWhoseTargetsAreNotCopied) {
    Path source;
    source.m_cache = {{.m_x = 1}, {.m_x = 2}};
    // Of the three keys, two lie in the noncopied cache and have no counterpart in the copy. They
    // are dropped and not turned into null, which ByX could not compare.
    for (Corner* const corner : {&source.m_cache[0], &source.m_cache[1], &source.m_end}) {
        source.m_selected.insert(corner);
        source.m_ranks[corner] = corner->m_x;
    }
    const Owner<Path> copy = copyOf(source);
    EXPECT_EQ(copy->m_selected, vmk::Set<Corner*>{&copy->m_end});
    ASSERT_EQ(copy->m_ranks.size(), 1u);
    EXPECT_EQ(copy->m_ranks.begin()->first, &copy->m_end);
}

TEST(ObjectSameness, FollowsPointersToEmbeddedObjects) {
    // The twin has the same parts in the same places but allocated in another order, so its map
    // and its set may be sorted differently.
    const Owner<Path> path = makePath({0, 1, 2, 3}), twin = makePath({3, 1, 0, 2});
    EXPECT_TRUE(same(*path, *copyOf(*path)));
    EXPECT_TRUE(same(*path, *twin));
    // Moves the pointer from the end of part 0 to that of part 1. The two corners have equal
    // contents, so only the place tells them apart.
    twin->m_chosen[1] = &twin->m_parts[1]->m_end;
    EXPECT_FALSE(same(*path, *twin));
    // The right part, but in the other graph: seen from the twin this target lies outside.
    twin->m_chosen[1] = &path->m_parts[0]->m_end;
    EXPECT_FALSE(same(*path, *twin));
    EXPECT_FALSE(same(*twin, *path));
}

TEST(CopyObject, NestsToAnyDepthAndCanMakeTheRootOfADerivedClass) {
    Node root;
    Node* last = &root;
    // Builds a chain of 60 nested children, each the child of the one before.
    for (int i = 0; i < 60; ++i) last = &addChild(*last);
    const Owner<Node> copy(
        static_cast<Node*>(StructureCopier(StructureTraversal::DepthFirst, nullptr, nullptr, nullptr)
                               .copy(&root, classOf<Node>(), nullptr)));
    EXPECT_TRUE(same(*copy, root));

    Leaf leaf;
    leaf.m_value = 3;
    // The class given to the constructor is the one made for the root, while the source is still
    // read as a Leaf.
    const Owner<Leaf> big(static_cast<Leaf*>(
        StructureCopier(StructureTraversal::AsAnalysed, classOf<BigLeaf>(), nullptr, nullptr)
            .copy(&leaf, classOf<Leaf>(), nullptr)));
    EXPECT_EQ(big->getRuntimeClass_(), classOf<BigLeaf>());
    EXPECT_EQ(big->m_value, 3);
}

TEST(CopyObject, SurvivesACopyInsideItsObserver) {
    Node root;
    root.m_friend = &addChild(root);
    // Run before the recorder starts, so that nothing the analysis may report gets among the
    // warnings counted below.
    dictionaryAnalysis().initialize();
    const ReportRecorder reports;
    // The inner copies have no observer, so the nesting stops at one level. The graph has two
    // objects, hence two calls and two warnings.
    Observer observer([&](const AObject*, AObject*) { EXPECT_TRUE(same(*copyOf(root), root)); });
    EXPECT_TRUE(same(*copyOf(root, {.pCopyObserver = &observer}), root));
    EXPECT_EQ(reports.warnings,
              std::vector<AString>(2, "illegal nested StructureCopier on call with MT scope value 0"));
}

// The address sanitizer finds what a failed copy leaves behind.
TEST(CopyObject, ReturnsNothingIfItFailsAtAnyObject) {
    Node root;
    root.m_shared = addChild(root).m_shared = new Shared;
    root.m_shared->m_next = root.m_shared;
    addChild(*root.m_children[0]).m_leaf = new BigLeaf;
    dictionaryAnalysis().initialize();
    const ReportRecorder reports;
    // The graph has five objects: the root, its child, the grandchild, the BigLeaf and the one
    // Shared. Each round lets the copy fail at the next of them.
    for (int failing = 0; failing < 5; ++failing) {
        int count = 0;
        Observer observer([&](const AObject*, AObject*) {
            if (count++ == failing) throw std::bad_alloc();
        });
        EXPECT_THROW(copyOf(root, {.pCopyObserver = &observer}), std::bad_alloc);
    }
    EXPECT_TRUE(reports.warnings.empty());

    // Gives the child a second sole owner, which the copier must refuse. One of the two lets go
    // afterwards, or the child would be deleted twice.
    root.m_children.appendOne(Owner<Node>(root.m_children[0].get()));
    EXPECT_THROW(copyOf(root), DbgCrashException);
    static_cast<void>(root.m_children[1].relinquish());
    // The object points to itself, and its count would never reach zero without this.
    root.m_shared->m_next = nullptr;
}

TEST(CopyObject, PassesObjectsOfOutsideComponentsThroughTheirManager) {
    // Static, because the finder set below is not taken back and may still return this manager
    // after the test; it also lets the lambda use the manager without a capture.
    static struct Manager final : A3Party::ArchiveMgr {
        void storeObject(const void* object, MyArchive& stream) override {
            if (const int secret = static_cast<const Foreign*>(object)->secret) stream << secret;
        }
        void* loadObject(const ARuntimeClass*, MyArchive& stream) override {
            // Held by an owner while the stream is read, so an exception does not leak it;
            // relinquish() then hands it to the caller.
            auto object = makeOwner<Foreign>();
            stream >> object->secret;
            return object.relinquish();
        }
    } manager;
    A3Party::ArchiveMgr::setFinder([](const ARuntimeClass*) -> A3Party::ArchiveMgr* { return &manager; });
    Keyring source;
    source.m_foreign = new Foreign;
    source.m_foreign->secret = 42;
    EXPECT_EQ(copyOf(source)->m_foreign->secret, 42);

    source.m_foreign->secret = 0; // of which the manager writes nothing
    EXPECT_FALSE(copyOf(source)->m_foreign);
    // The root behaves like a member: with nothing written there is no object to return.
    EXPECT_EQ(copyObject(source.m_foreign.get()), nullptr);
}

TEST(DataAccessTokens, AreHandedDownThroughACopyAndToANewParent) {
    const KeepingHelper<Keyring> keyringHelper;
    const KeepingHelper<Keyed> keyedHelper;
    // Needs a root with a next Keyring that has at least two keys. Tokens hold addresses, so the
    // root must outlive the call; a temporary copy does, as it lasts to the end of the full
    // expression.
    const auto expectChain = [](const Keyring& root) {
        EXPECT_EQ(root.m_next->token.getParent(), &root.token);
        EXPECT_EQ(root.m_next->m_keys[1].token.getParent(), &root.m_next->token);
    };
    Keyring source;
    source.m_next = new Keyring;
    source.m_next->m_keys = {Keyed(), Keyed()};
    expectChain(*copyOf(source));

    // Only the address of this variable matters: it serves as the parent that the root must name.
    const int element = 0;
    const DataAccessTokenBase token(&element, DataAccessTokenBase::PT_Element);
    setAllDataAccessTokens(&source, classOf<Keyring>(), &token);
    EXPECT_EQ(source.token.getParent(), &element);
    expectChain(source);
}

} // namespace
