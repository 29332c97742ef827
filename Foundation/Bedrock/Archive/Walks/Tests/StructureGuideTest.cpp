/*
 * Walks small models in memory and checks what the visitor was told, so each test fixes one
 * promise of the walk: its order, its tags, or how it takes changes and refusals by a visitor.
 * Some tests send a model and options through callsOf() and compare the recorded text; others pass
 * a visitor that alters or prunes the model meanwhile. Where the result depends on which classes
 * are referenceable, the test initialises the dictionary analysis before the walk.
 */
#include "WalkModel.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Walks/AccessPathMakingVisitor.h"
#include "Bedrock/Archive/Walks/MultiplexStructureVisitor.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

namespace {

using Options = StructureVisitingOptions;

template <class T> std::string callsOf(const T& root, const Options& options = {}) {
    CallRecorder recorder;
    visitModelInMemory(&root, classOf<T>(), &recorder, options);
    return recorder.calls;
}

TEST(StructureGuide, CallsTheVisitorInTheOrderOfEachTraversal) {
    Twig twig;
    twig.m_rows = {Arr<int>{1, 2}, Arr<int>()};
    twig.m_leaf = new BigLeaf;
    twig.m_shared = new Shared;
    twig.m_other = twig.m_shared.get();
    dictionaryAnalysis().initialize();

    // The root gets tag 1, and a base class stands inside the braces of the derived class, before
    // its fields. Inner arrays have no name and show as _, so {1, 2} and an empty array give
    // _:2(.,.), _:0().
    const std::string head = "<Twig#1{Twig{Stem m_value:1(.)} m_rows:2( _:2(.,.), _:0())";
    const std::string tail = " m_number:1([{Identifier m_id:1(.)}])}>";
    const std::string leaf = "<BigLeaf#2{BigLeaf{Leaf m_value:1(.)} m_ids:0()}>";
    const auto shared = [](const std::string& null) {
        return "<Shared#3{Shared m_next:1(" + null +
               ") m_refCount:1(.) m_id:1([{ElementId m_id:1([{Identifier m_id:1(.)}])}])}>";
    };
    // Breadth-first order queues the leaf and the shared object and shows them after the twig. The
    // default order follows the leaf at once and queues only the shared object.
    EXPECT_EQ(callsOf(twig, Options().setTraversal(StructureTraversal::BreadthFirst)),
              head + " m_leaf:1(*2) m_shared:1(*3) m_other:1(*3)" + tail + leaf + shared("*0"));
    EXPECT_EQ(callsOf(twig),
              head + " m_leaf:1(!2" + leaf + ") m_shared:1(*3) m_other:1(*3)" + tail + shared("*0"));
    EXPECT_EQ(callsOf(twig, Options().setTraversal(StructureTraversal::DepthFirst)),
              head + " m_leaf:1(!2" + leaf + ") m_shared:1(!3" + shared("!0") + ") m_other:1(*4)" + tail);
    // With blobs, plain values become a size and an offset: Stem::m_value is 4 bytes at offset 8,
    // behind the AObject part, and the two ints of the first row are 8 bytes at offset 0. The
    // reference count stays a value of its own, so the blob of Shared starts after it, at 20.
    EXPECT_EQ(callsOf(twig, Options().blobs(true)),
              "<Twig#1{Twig{Stem~4@8} m_rows:2( _:2(~8@0), _:0()) m_leaf:1(!2<BigLeaf#2{BigLeaf{Leaf~4@8} "
              "m_ids:0()}>)"
              " m_shared:1(*3) m_other:1(*3)~4@48}><Shared#3{Shared m_next:1(*0) m_refCount:1(.)~4@20}>");
}

TEST(StructureGuide, KnowsTheClassesOfObjectsWithoutRunningTheAnalysis) {
    Twig twig;
    twig.m_leaf = new BigLeaf;
    // Without the analysis the leaf is queued, so its text ends the walk. It is recorded as
    // BigLeaf although m_leaf is declared as an owner of Leaf.
    EXPECT_TRUE(callsOf(twig).ends_with("<BigLeaf#2{BigLeaf{Leaf m_value:1(.)} m_ids:0()}>"));
    EXPECT_FALSE(dictionaryAnalysis().isInitialized());
}

TEST(StructureGuide, VisitsEachObjectOfARingOnce) {
    const RefPtr<Shared> root = new Shared;
    root->m_next = new Shared;
    root->m_next->m_next = root;
    for (const auto traversal : {StructureTraversal::BreadthFirst, StructureTraversal::DepthFirst}) {
        const std::string calls = callsOf(*root, Options().setTraversal(traversal));
        EXPECT_EQ(std::ranges::count(calls, '<'), 2) << calls;
        EXPECT_NE(calls.find("<Shared#2{Shared m_next:1(*1)"), calls.npos) << calls;
    }
    // The two objects hold each other, so without this their counts would never reach zero and
    // both would leak.
    root->m_next = nullptr;
}

TEST(StructureGuide, NumbersExternalsFirstAndListsOnlyOtherOutsideObjects) {
    const RefPtr<Shared> given = new Shared;
    Shared stranger;
    Twig twig;
    twig.m_shared = given;
    twig.m_other = &stranger;
    // The given address takes tag 1, which leaves 2 for the twig and 3 for the stranger. Neither
    // outside object is entered, and only the stranger is reported, under its tag.
    const Arr<const void*> externals = {given.get()};
    CallRecorder recorder;
    Owner<ObjectsByTag> unvisited;
    visitModelInMemory(&twig, classOf<Twig>(), &recorder, Options().pGivenExternalAddresses(&externals),
                       &unvisited);

    EXPECT_TRUE(recorder.calls.starts_with("<Twig#2"));
    EXPECT_NE(recorder.calls.find("m_shared:1(*1) m_other:1(*3)"), std::string::npos);
    EXPECT_EQ(recorder.calls.find("<Shared"), std::string::npos);
    ASSERT_EQ(unvisited->size(), 1u);
    EXPECT_EQ((*unvisited)[3], &stranger);
}

TEST(StructureGuide, GoesOnWithWhatTheVisitorHasChanged) {
    struct Changer : CallRecorder {
        bool pushContainer(const ADDEntry* entry, bool isDetached, void* const* field,
                           std::size_t count) override {
            CallRecorder::pushContainer(entry, isDetached, field, count);
            // True tells the walk that the container was replaced. The count 0 was recorded before
            // the change, hence m_rows:0( followed by two elements in the expected text.
            if (entry != fieldOf<Twig>("m_rows")) return false;
            twig.m_rows = {Arr<int>(), Arr<int>()};
            return true;
        }
        bool visitPointer(bool, const ADDEntry* entry, const ARuntimeClass*, AddressField*) override {
            // The assignment destroys the BigLeaf, so the walk has to take address and class from
            // the field after this call.
            if (entry == fieldOf<Twig>("m_leaf")) twig.m_leaf = new Leaf;
            if (entry == fieldOf<Twig>("m_shared")) twig.m_shared = nullptr;
            return true;
        }
        Twig twig;
    };
    dictionaryAnalysis().initialize();
    for (const auto traversal : {StructureTraversal::BreadthFirst, StructureTraversal::DepthFirst}) {
        Changer changer;
        changer.twig.m_leaf = new BigLeaf;
        changer.twig.m_shared = new Shared;
        visitModelInMemory(&changer.twig, classOf<Twig>(), &changer, Options().setTraversal(traversal));
        EXPECT_NE(changer.calls.find("m_rows:0( _:0(), _:0())"), std::string::npos);
        EXPECT_NE(changer.calls.find("<Leaf#2{Leaf m_value:1(.)}>"), std::string::npos) << changer.calls;
        EXPECT_EQ(changer.calls.find("<Shared"), std::string::npos);
    }
}

TEST(StructureGuide, SkipsWhatAnyVisitorDeclinesAndEndsWhenOneStops) {
    struct Pruner : StructureVisitor {
        bool pushBaseClass(const ARuntimeClass* cls, const ADetached*) override {
            return cls != classOf<Stem>();
        }
        bool pushObject(const ADDEntry*, void* const*) override { return false; }
        bool beginHeapObject(const Address*, const ADDEntry*, const ARuntimeClass* cls) override {
            // The exception ends the walk but does not reach the test. Pruner precedes the
            // recorder in the list, so <Shared is not recorded.
            if (cls == classOf<Shared>()) throw StopStructureVisit();
            return cls != classOf<Leaf>();
        }
    } pruner;
    Twig twig;
    twig.m_leaf = new Leaf;
    twig.m_shared = new Shared;
    CallRecorder recorder;
    Arr<StructureVisitor*> visitors = {&pruner, &recorder};
    MultiplexStructureVisitor both(visitors);
    visitModelInMemory(&twig, classOf<Twig>(), &both);
    // What is declined still gets its opening and closing calls, as in {Stem}, [] and <Leaf#2>;
    // only the inside is left out.
    EXPECT_EQ(
        recorder.calls,
        "<Twig#1{Twig{Stem} m_rows:0() m_leaf:1(*2) m_shared:1(*3) m_other:1(*0) m_number:1([])}><Leaf#2>");
}

TEST(StructureGuide, LeavesUnreferenceableObjectsUncountedOnRequest) {
    struct Retagger : CallRecorder {
        bool visitPointer(bool, const ADDEntry*, const ARuntimeClass*, AddressField* pointer) override {
            // This walk drops an uncounted leaf; giving it a number brings it back, at the price
            // of a warning.
            if (pointer->tag == s_uncountedTag) pointer->tag = 2;
            return true;
        }
    } retagger;
    Twig twig;
    twig.m_leaf = new Leaf;
    dictionaryAnalysis().initialize();
    const auto options =
        Options().setTraversal(StructureTraversal::BreadthFirst).countUnreferenceableHeapObjects(false);
    EXPECT_EQ(callsOf(twig, options).find("<Leaf"), std::string::npos);

    const ReportRecorder reports;
    visitModelInMemory(&twig, classOf<Twig>(), &retagger, options);
    EXPECT_NE(retagger.calls.find("<Leaf#2"), std::string::npos);
    EXPECT_EQ(reports.warnings, std::vector<AString>{"Suspicious reassignment of tag by visitPointer()"});
}

TEST(AccessPathMakingVisitor, NamesEachPositionAndLeavesKeptPathsAlone) {
    struct Collector : AccessPathMakingVisitor {
        void visitBasic(const ADDEntry* entry, void* const* value) override {
            // The type has to be checked before the cast, as doubles and other values come here
            // too.
            if (entry->getDataType() == ADataType::Int && *static_cast<int*>(*value) == 7)
                kept.push_back(getCurrentNode());
        }
        std::vector<Node::Ptr> kept;
    } collector;
    Node root;
    addChild(root);
    Node& child = addChild(root);
    child.m_groups = {vmk::Set<ElementId>(), vmk::Set<ElementId>{ElementId(3), ElementId(7), ElementId(9)}};
    child.m_box.m_id = ElementId(7);
    root.m_leaf = new BigLeaf;
    root.m_leaf->m_value = 7;
    dictionaryAnalysis().initialize();
    visitModelInMemory(&root, classOf<Node>(), &collector);

    std::vector<AString> paths;
    for (const auto& node : collector.kept) paths.push_back(Archive::AccessPath(node.get()).debugName());
    // The leaf comes first although m_children precedes it in the dictionary, as children are
    // queued while a leaf is followed at once. Its path names BigLeaf, the class of the object,
    // not Leaf, which declares m_value. In {3, 7, 9} the 7 has index 1.
    EXPECT_EQ(paths, (std::vector<AString>{"Node::m_leaf->BigLeaf::m_value",
                                           "Node::m_children[1]->Node::m_groups[1][1].m_id.m_id",
                                           "Node::m_children[1]->Node::m_box.m_id.m_id.m_id"}));
}

} // namespace
