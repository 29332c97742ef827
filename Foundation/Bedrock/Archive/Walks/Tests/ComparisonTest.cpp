/*
 * Checks what comes out when two object graphs are walked in step: the trace of a tandem visit,
 * the yes-or-no answer on sameness with or without a tolerance, and the report that names a
 * difference by its path. A test builds two roots, changes one or both, and compares the outcome
 * with a piece of trace, a bool, an enum value or report text. The helper templates pass the
 * static class of the roots, so a derived object has to be recognised by the walk itself.
 * Recorders catch the warnings, crashes and comments that the calls give off.
 */
#include "WalkModel.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Walks/ObjectDifferences.h"
#include "Bedrock/Archive/Walks/TandemVisit.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Testing/CommentRecorder.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <cmath>
#include <functional>

#include <gtest/gtest.h>

namespace {

template <class T> std::string tandemCallsOf(const T& left, const T& right) {
    CallRecorder recorder;
    tandemVisitModelsInMemory(&left, &right, classOf<T>(), &recorder);
    return recorder.calls;
}

// With a null report and no warning asked for, the text goes out as a comment instead, which the
// test of roots of different classes relies on.
template <class T>
ObjectDifferences differences(const T& left, const T& right, AString* report,
                              const vmk::Set<const ADDEntry*>* ignored = nullptr) {
    return debugObjectDifferences("old", "new", &left, &right, classOf<T>(), /*warn=*/false, ignored, report);
}

TEST(TandemVisit, ShowsEachKindOfDifferenceSideBySide) {
    const struct {
        std::function<void(Twig& left, Twig& right)> prepare;
        // A fragment that the trace must contain somewhere, not the whole trace.
        const char* calls;
    } cases[] = {
        {[](Twig&, Twig& right) { right.m_value = 1; }, "m_value:1(L|.R|.=|)"},
        {[](Twig&, Twig& right) { right.m_rows = {Arr<int>{5}}; },
         "}L| m_rows:0()R| m_rows:1( _:1(.))=| m_leaf"},
        {[](Twig& left, Twig&) { left.m_leaf = new Leaf; }, "m_leaf:1(L|*2R|*0=|)"},
        {[](Twig& left, Twig&) { left.m_leaf = new Leaf; }, ">L|<Leaf#2{Leaf m_value:1(.)}>R|=|"},
        {[](Twig& left, Twig& right) {
             // The classes differ, so the trace shows the two leaves entered one after the other,
             // each with the fields of its own class, and not as a pair.
             left.m_leaf = new Leaf;
             right.m_leaf = new BigLeaf;
         },
         ">L|<Leaf#2{Leaf m_value:1(.)}>R|<BigLeaf#2{BigLeaf{Leaf m_value:1(.)} m_ids:0()}>=|"},
        {[](Twig& left, Twig& right) {
             // Static, because the twigs still point here after the lambda has returned, when the
             // visit runs.
             static Shared outside[2];
             left.m_other = &outside[0];
             right.m_other = &outside[1];
         },
         "m_other:1(?*2)"},
    };
    // Each case starts from two fresh twigs, and what shows up in the trace must also make the two
    // count as not the same.
    for (const auto& one : cases) {
        Twig left, right;
        one.prepare(left, right);
        const std::string calls = tandemCallsOf(left, right);
        EXPECT_NE(calls.find(one.calls), calls.npos) << calls;
        EXPECT_FALSE(same(left, right)) << one.calls;
    }
}

TEST(TandemVisit, EndsWhenASharedObjectWasMetAloneBefore) {
    Node left, right;
    addChild(left);
    addChild(right);
    // On the left the root and its child share one object. On the right the root has none and the
    // child has its own, so the left object has no partner at one place and a partner at the
    // other. The walk must still end, and report the difference without a crash.
    left.m_shared = new Shared;
    left.m_children[0]->m_shared = left.m_shared;
    right.m_children[0]->m_shared = new Shared;
    AString report;
    const ReportRecorder reports;
    EXPECT_EQ(differences(left, right, &report), ObjectDifferences::Reported);
    EXPECT_TRUE(reports.crashes.empty());
}

TEST(TandemVisit, RefusesAnObjectWithTwoSoleOwners) {
    Node root;
    root.m_leaf = new Leaf;
    // Makes the map a second sole owner of the leaf that m_leaf already owns.
    root.m_named["again"] = root.m_leaf.get();
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { tandemCallsOf(root, root); }), Archive::InvalidDD);
    // Takes the leaf from one of its two owners without deleting it; otherwise the destructor of
    // the root would delete it twice.
    static_cast<void>(root.m_leaf.relinquish());
}

// The pairs include those that plain arithmetic gets wrong: 0.0 == -0.0 holds although an exact
// comparison must tell them apart, NAN == NAN does not hold although the two count as the same,
// and 1.7e308 + 1e308 overflows to infinity, so a tolerance scaled by that sum would accept
// anything.
TEST(ObjectSameness, AppliesTheToleranceToDoublesOnly) {
    const struct {
        double left, right, tolerance;
        bool isSame;
    } cases[] = {
        {1, 1 + 1e-12, 1e-9, true},       {1, 1 + 1e-12, 0, false},
        {1e-12, -1e-12, 1e-9, true},      {0.0, -0.0, ExactComparison, false},
        {INFINITY, INFINITY, 1e-9, true}, {INFINITY, 1, 1e-9, false},
        {NAN, NAN, 1e-9, true},           {1.7e308, 1e308, 1e-9, false},
    };
    // The answers must not depend on whether the dictionary analysis was run; the second round
    // makes sure that it was.
    for (const bool isAnalysed : {false, true}) {
        if (isAnalysed) dictionaryAnalysis().initialize();
        for (const auto& one : cases) {
            Node left, right;
            // The pair goes into a value inside a container and into a plain array slot. A pair
            // that counts as the same must pass in both places, while one failing place is enough
            // for the others.
            left.m_boxes = {Box{.m_size = one.left}};
            right.m_boxes = {Box{.m_size = one.right}};
            left.m_weights[1] = one.left;
            right.m_weights[1] = one.right;
            EXPECT_EQ(same(left, right, one.tolerance), one.isSame) << one.left << " " << one.right;
        }
        // Neighbouring floats near 1 are about 1.2e-7 apart, far less than the tolerance of 0.1,
        // and still differ, because the tolerance is not applied to floats.
        EXPECT_FALSE(same(Box{.m_tint = 1}, Box{.m_tint = std::nextafter(1.0f, 2.0f)}, 0.1));
    }
    const Box box;
    EXPECT_TRUE(areObjectsSame(nullptr, nullptr, classOf<Box>(), 0));
    EXPECT_FALSE(areObjectsSame(&box, nullptr, classOf<Box>(), 0));
}

TEST(ObjectSameness, ComparesWherePointersLead) {
    Node left, right, outside;
    for (Node* root : {&left, &right}) {
        addChild(*root);
        addChild(*root);
    }
    // Sets both friends before it compares, so each call is independent of the one before.
    const auto sameWith = [&](Node* leftFriend, Node* rightFriend) {
        left.m_friend = leftFriend;
        right.m_friend = rightFriend;
        return same(left, right);
    };
    EXPECT_TRUE(sameWith(&outside, &outside));
    EXPECT_TRUE(sameWith(&left, &right));
    // Targets inside the graphs are compared by their place: the second child matches the second
    // child, not the first, though the children have equal contents.
    EXPECT_TRUE(sameWith(left.m_children[1].get(), right.m_children[1].get()));
    EXPECT_FALSE(sameWith(left.m_children[1].get(), right.m_children[0].get()));
    // The same address on both sides is not enough: it is the root of the left graph but lies
    // outside the right one. Only a target outside both graphs, as in the first check, is compared
    // by address.
    EXPECT_FALSE(sameWith(&left, &left));
    EXPECT_FALSE(sameWith(&right, &right));
    EXPECT_FALSE(sameWith(&outside, &right));
    EXPECT_TRUE(sameWith(nullptr, nullptr));

    // The left root and child share one object, while the right ones have two with equal contents.
    // That is a difference in structure, and it must be found from either side.
    left.m_shared = left.m_children[0]->m_shared = new Shared;
    right.m_shared = new Shared;
    right.m_children[0]->m_shared = new Shared;
    EXPECT_FALSE(same(left, right));
    EXPECT_FALSE(same(right, left));
    right.m_children[0]->m_shared = right.m_shared;
    // Raises the reference count on the right only, which must not count as a difference.
    const RefPtr<Shared> heldOutside = right.m_shared;
    EXPECT_TRUE(same(left, right));
    // The one-sided visits to the left carry this mark in the traces above, so its absence shows
    // that the shared objects were walked as pairs.
    EXPECT_EQ(tandemCallsOf(left, right).find("L|"), std::string::npos);
}

TEST(ObjectDifferences, ReportsEachDifferenceWithItsPath) {
    const struct {
        std::function<void(Node& left, Node& right)> prepare;
        // The cases that expect text rely on this default. A weight that differs by a mere 1e-12
        // gives Unreported and leaves the report empty.
        ObjectDifferences result = ObjectDifferences::Reported;
        AString report = {};
    } cases[] = {
        {.prepare = [](Node&, Node&) {}, .result = ObjectDifferences::None},
        {.prepare = [](Node&, Node& right) { right.m_weights[0] = 1e-12; },
         .result = ObjectDifferences::Unreported},
        {.prepare =
             [](Node& left, Node& right) {
                 addChild(left).m_weights[1] = 3;
                 // The expected text formats this value at run time, because C libraries may spell
                 // infinity differently.
                 addChild(right).m_weights[1] = INFINITY;
             },
         .report = "old;Node changed value at Node::m_children[]->Node::m_weights[]; more details: has a "
                   "changed value, "
                   "from 3 to " +
                   AString().format("%g", double(INFINITY)) +
                   " at (Node::m_children[0]->Node::m_weights[1]) new"},
        {.prepare =
             [](Node& left, Node& right) {
                 // With the six significant digits of a plain %g this would print as 100000, so
                 // the report has to use more digits to show what changed.
                 left.m_weights[0] = 100000.25;
                 right.m_weights[0] = 100000.5;
             },
         .report = "old;Node changed value at Node::m_weights[]; more details: has a changed value, from "
                   "100000.25 to 100000.5 at (Node::m_weights[0]) new"},
        {.prepare = [](Node& left, Node&) { addChild(left); },
         .report = "old;Node changed container size at Node::m_children[]; more details: has a changed "
                   "container size, "
                   "from 1 to 0 at (Node::m_children[0]) new"},
        {.prepare =
             [](Node& left, Node& right) {
                 // One pointer is lost and another gained, which gives two entries parted by a
                 // line break, in the order of the fields.
                 left.m_leaf = new Leaf;
                 right.m_shared = new Shared;
             },
         .report = "old;Node owner pointer changed at Node::m_leaf; more details: has an owner pointer "
                   "changed to NULL at "
                   "(Node::m_leaf) new\nold;Node owner pointer changed at Node::m_shared; more details: has "
                   "an owner "
                   "pointer changed from NULL at (Node::m_shared) new"},
        {.prepare =
             [](Node& left, Node& right) {
                 left.m_leaf = new Leaf;
                 right.m_leaf = new BigLeaf;
             },
         .report = "old;Node concrete type changed at Node::m_leaf; more details: has concrete type, changed "
                   "from Leaf to "
                   "BigLeaf at (Node::m_leaf) new"},
    };
    for (const auto& one : cases) {
        Node left, right;
        one.prepare(left, right);
        AString report;
        EXPECT_EQ(differences(left, right, &report), one.result);
        EXPECT_EQ(report, one.report);
    }
}

TEST(ObjectDifferences, WarnsOrCommentsWithoutAReportAlsoOfRootsOfDifferentClasses) {
    const Leaf left;
    const BigLeaf right;
    // The path is empty in both places where it would stand, because the difference lies at the
    // root itself.
    const AString line = "old;Leaf concrete type changed at ; more details: has concrete type, changed from "
                         "Leaf to BigLeaf at () new";
    const ReportRecorder reports;
    const CommentRecorder comments;
    debugObjectDifferences("old", "new", &left, &right, classOf<Leaf>(), /*warn=*/true, nullptr, nullptr);
    EXPECT_EQ(reports.warnings, std::vector{line});
    differences<Leaf>(left, right, nullptr);
    // Looks at the last comment only, so earlier ones do not disturb the check.
    EXPECT_EQ(comments.comments.back(), line);
    EXPECT_TRUE(reports.crashes.empty());
}

TEST(ObjectDifferences, IgnoresAFieldAndAllThatItOwns) {
    Node left, right;
    // Both roots get one child, so the difference lies only in the grandchildren, two levels below
    // the ignored field.
    addChild(addChild(left)).m_name = "one";
    addChild(addChild(right)).m_leaf = new Leaf;
    const vmk::Set<const ADDEntry*> ignored = {fieldOf<Node>("m_children")};
    AString report;
    EXPECT_EQ(differences(left, right, &report, &ignored), ObjectDifferences::None);
    // Now the sizes of the ignored container differ too, which must not show either.
    addChild(right);
    EXPECT_EQ(differences(left, right, &report, &ignored), ObjectDifferences::None);
    // Not reached through m_children, so this change is still found with the same set of ignored
    // fields.
    right.m_box.m_size = 1;
    EXPECT_EQ(differences(left, right, &report, &ignored), ObjectDifferences::Reported);
}

} // namespace
