/*
 * Checks walks that change identifiers inside object graphs: remapIdentifiers, given a map or a
 * function, and visitors derived from SpecificFieldTypeVisitor. The classes at the top supply the
 * hard layouts: sets ordered by ids that lie in their targets, nested maps that own further maps,
 * and copy-on-write objects held from several places. The tests build such a graph, change its
 * ids, and expect containers in the new order, pointers that still agree, and outside holders of
 * copy-on-write objects that still see the old ids. Later tests break walks off and use the same
 * visitor again.
 */
#include "WalkModel.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Walks/IdentifierRemapper.h"
#include "Bedrock/Archive/Walks/SpecificFieldTypeVisitor.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Testing/Refusal.h"
#include "Testing/SetMode.h"

#include <gtest/gtest.h>

namespace {

// Keys at both levels are identifiers and the values own further assemblies, so keys that become
// equal cost whole subtrees.
struct Assembly : AObject {
    BEDROCK_PERSISTENT(Assembly, AObject)
    vmk::Map<ElementId, vmk::Map<ElementId, Owner<Assembly>>> m_parts;
};
BEDROCK_DEFINE_PERSISTENT(Assembly) { DD_ENTRY(m_parts); }

// Compares ids that lie outside the container, so a change to a target can spoil the order without
// touching the set. Null pointers are not allowed.
struct ById {
    template <class T> bool operator()(const T& a, const T& b) const { return a->m_id < b->m_id; }
};

struct Style : Shared {
    BEDROCK_PERSISTENT(Style, Shared)
    COWPtr<Style> m_parent;
};
BEDROCK_DEFINE_PERSISTENT(Style) { DD_ENTRY(m_parent); }

struct BoldStyle : Style {
    BEDROCK_PERSISTENT(BoldStyle, Style)
};
BEDROCK_DEFINE_PERSISTENT(BoldStyle) {}

struct Sealed : Shared {
    BEDROCK_PERSISTENT(Sealed, Shared)
    Owner<Leaf> m_leaf;
};
BEDROCK_DEFINE_PERSISTENT(Sealed) { DD_ENTRY(m_leaf); }

struct Screw : AObject {
    BEDROCK_PERSISTENT(Screw, AObject)
    ElementId m_id;
};
BEDROCK_DEFINE_PERSISTENT(Screw) { DD_ENTRY(m_id); }

// Its clone has copies also of what it shares.
struct Kit : Shared {
    BEDROCK_PERSISTENT(Kit, Shared)
    Kit* clone() const { return copyOf(*this).relinquish(); }

    Owner<Screw> m_spare;
    vmk::Set<Owner<Screw>> m_screws;
    COWPtr<Style> m_style;
    COWPtr<Kit> m_next;
};
BEDROCK_DEFINE_PERSISTENT(Kit) {
    DD_ENTRY(m_spare).noncopied();
    DD_ENTRY(m_screws);
    DD_ENTRY(m_style);
    DD_ENTRY(m_next);
}

struct Toolbox : AObject {
    BEDROCK_PERSISTENT(Toolbox, AObject)
    Arr<COWPtr<Kit>> m_kits;
    // Leads to screws that the kits own, so it has to follow when a kit is replaced by its copy.
    Arr<const Screw*> m_loose;
    const Style* m_style = nullptr;
};
BEDROCK_DEFINE_PERSISTENT(Toolbox) {
    DD_ENTRY(m_kits);
    DD_ENTRY(m_loose);
    DD_ENTRY(m_style);
}

// Holds no id itself.
struct Selection : AObject {
    BEDROCK_PERSISTENT(Selection, AObject)
    vmk::Set<Shared*, ById> m_shared;
};
BEDROCK_DEFINE_PERSISTENT(Selection) { DD_ENTRY(m_shared); }

struct Drawing : AObject {
    BEDROCK_PERSISTENT(Drawing, AObject)
    vmk::Set<RefPtr<Shared>, ById> m_shared;
    Selection m_selection;
    vmk::Map<int, RefPtr<Style>> m_live; // its pairs are of the class of the next ones
    vmk::Map<int, COWPtr<Style>> m_named;
    Arr<std::pair<int, COWPtr<Style>>> m_ranked;
    Arr<COWPtr<Style>> m_styles;
    Arr<const Style*> m_chosen;
    COWPtr<Sealed> m_sealed;
};
BEDROCK_DEFINE_PERSISTENT(Drawing) {
    DD_ENTRY(m_shared);
    DD_ENTRY(m_selection);
    DD_ENTRY(m_live);
    DD_ENTRY(m_named);
    DD_ENTRY(m_ranked);
    DD_ENTRY(m_styles);
    DD_ENTRY(m_chosen);
    DD_ENTRY(m_sealed);
}

vmk::Set<ElementId> ids(std::initializer_list<int> numbers) {
    vmk::Set<ElementId> set;
    for (const int number : numbers) set.insert(ElementId(number));
    return set;
}

// Identifiers that the map lacks stay as they are. The class handed to the walk is T itself,
// whatever the object's run-time class.
template <class T> void remap(T& object, std::initializer_list<std::pair<int, int>> pairs) {
    vmk::Map<Identifier, Identifier> map;
    for (const auto& [from, to] : pairs) map[Identifier(from)] = Identifier(to);
    remapIdentifiers(&object, classOf<T>(), map);
}

TEST(IdentifierRemapper, ChangesEachIdentifierOnceWhereverItLies) {
    const auto build = [](Node& root, int first, int second) {
        root.m_box.m_id = ElementId(first);
        root.m_ids = ids({first, second, 6});
        // Root and child hold the same object, so its id is reachable twice but must change once.
        root.m_shared = addChild(root).m_shared = new Shared;
        root.m_shared->m_id = ElementId(first);
        root.m_children[0]->m_groups = {ids({first, 6}), ids({second, 8})};
        root.m_shelves[1].appendOne(makeOwner<BigLeaf>());
        root.m_shelves[1][0]->m_ids = {ElementId(second)};
        // An equal number that is not an identifier, which has to stay 5.
        root.m_shelves[1][0]->m_value = 5;
    };
    Node remapped, expected;
    build(remapped, 5, 7);
    build(expected, 7, 9);
    // Each id is looked up once: 5 becomes 7 and must not go on to 9, so the set {5, 7, 6} turns
    // into {7, 9, 6}.
    remap(remapped, {{5, 7}, {7, 9}});
    EXPECT_TRUE(same(remapped, expected));

    const RefPtr<Shared> ring = new Shared;
    // The object holds itself, so the walk must notice that it was here before; the link is cut at
    // the end to let the object go.
    ring->m_next = ring;
    ring->m_id = ElementId(5);
    remap(*ring, {{5, 7}, {7, 9}});
    EXPECT_EQ(ring->m_id, ElementId(7));
    ring->m_next = nullptr;
}

TEST(IdentifierRemapper, OrdersContainersByTheNewIdsOfTheirTargets) {
    Drawing drawing;
    for (int i = 0; i < 10; ++i) {
        const RefPtr<Shared> shared = new Shared;
        shared->m_id = ElementId(i);
        drawing.m_shared.insert(shared);
        drawing.m_selection.m_shared.insert(shared.get());
    }
    // Permutes 0 to 9, as in 0 to 3, 1 to 0 and 2 to 7: no two ids meet, but their order changes.
    remapIdentifiers(&drawing, classOf<Drawing>(),
                     vmk::closure<vmk::Closure1<Identifier, Identifier>>(
                         [](Identifier id) { return Identifier((7 * id.asInteger() + 3) % 10); }));
    for (const RefPtr<Shared>& shared : drawing.m_shared) {
        // The lookup compares by id and finds its object reliably only if the set was put in the
        // new order.
        EXPECT_TRUE(drawing.m_shared.contains(shared));
        EXPECT_TRUE(drawing.m_selection.m_shared.contains(shared.get()));
    }
}

template <class T = Style> T* withId(int id) {
    T* const object = new T;
    object->m_id = ElementId(id);
    return object;
}

TEST(IdentifierRemapper, CopiesOnceWhatOthersHoldAndOnlyIfItChanges) {
    enum { Changing, Heir, Constant, Private };
    Style* const heir = withId(6);
    heir->m_parent = withId(5);
    Drawing drawing;
    drawing.m_styles = {withId(5), heir, withId(6), withId(5)};
    // These extra references make the first three styles shared with the outside. The fourth is
    // left out and watched through a plain pointer, which adds no reference, so it may change in
    // place.
    const Arr<COWPtr<Style>> before = {drawing.m_styles[Changing], heir, drawing.m_styles[Constant]};
    const Style* const ownStyle = drawing.m_styles[Private].get();
    // Held through RefPtr and not COWPtr, so it changes in place although it is also held outside
    // the drawing.
    const RefPtr<Style> live = withId(5);
    drawing.m_live[0] = live;
    for (int i = 0; i < 4; ++i) {
        drawing.m_named[i] = drawing.m_styles[i];
        drawing.m_ranked.appendOne({i, drawing.m_styles[i]});
        drawing.m_chosen.appendOne(drawing.m_styles[i].get());
    }
    remap(drawing, {{5, 7}});

    EXPECT_EQ(drawing.m_styles[Changing]->m_id, ElementId(7));
    EXPECT_EQ(before[Changing]->m_id, ElementId(5));
    // The heir's own id 6 is not in the map, but its parent's is: a new parent needs a new heir,
    // or the old one would show the change.
    EXPECT_EQ(drawing.m_styles[Heir]->m_parent->m_id, ElementId(7));
    EXPECT_EQ(before[Heir]->m_parent->m_id, ElementId(5));
    EXPECT_EQ(drawing.m_styles[Constant], before[Constant]);
    EXPECT_EQ(drawing.m_styles[Private].get(), ownStyle);
    EXPECT_EQ(ownStyle->m_id, ElementId(7));
    EXPECT_EQ(drawing.m_live[0], live);
    EXPECT_EQ(live->m_id, ElementId(7));
    // Had each holder made its own copy, these pointers would differ.
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(drawing.m_named[i], drawing.m_styles[i]);
        EXPECT_EQ(drawing.m_ranked[i].second, drawing.m_styles[i]);
        EXPECT_EQ(drawing.m_chosen[i], drawing.m_styles[i].get());
    }
}

TEST(IdentifierRemapper, RefusesToChangeWhatOthersHoldAndCannotBeCopied) {
    Drawing drawings[2];
    drawings[0].m_sealed = withId<Sealed>(5);
    drawings[1].m_styles = {withId<BoldStyle>(5)}; // a copy would be a Style
    for (Drawing& drawing : drawings) {
        // One of the two is empty in each round. The other adds the outside reference without
        // which the object could change in place.
        const COWPtr<Sealed> sealed = drawing.m_sealed;
        const Arr<COWPtr<Style>> styles = drawing.m_styles;
        EXPECT_THROW(remap(drawing, {{5, 7}}), InternalException);
        EXPECT_EQ(sealed ? sealed->m_id : styles[0]->m_id, ElementId(5));
        EXPECT_NO_THROW(remap(drawing, {{6, 7}}));
    }
}

TEST(IdentifierRemapper, FindsThePartsOfCopiesAndKeepsSharedWhatTheyShare) {
    Toolbox toolbox;
    const COWPtr<Style> style = withId(5);
    toolbox.m_style = style.get();
    for (int i = 0; i < 2; ++i) {
        Kit* const kit = withId<Kit>(5);
        kit->m_spare = withId<Screw>(5);
        kit->m_style = style;
        for (int id = 10; id < 15; ++id) {
            Owner<Screw> screw(withId<Screw>(id));
            // Taken before the move, after which screw no longer holds the object.
            toolbox.m_loose.appendOne(screw.get());
            kit->m_screws.insert(std::move(screw));
        }
        toolbox.m_kits.appendOne(kit);
    }
    const auto setNext = [](const COWPtr<Kit>& kit, const COWPtr<Kit>& next) {
        const_cast<Kit&>(*kit).m_next = next;
    };
    setNext(toolbox.m_kits[0], toolbox.m_kits[1]);
    setNext(toolbox.m_kits[1], toolbox.m_kits[0]);
    // Keeps both kits of the ring shared, so both have to be copied.
    const Arr<COWPtr<Kit>> before = toolbox.m_kits;
    remap(toolbox, {{5, 7}});

    EXPECT_EQ(toolbox.m_style->m_id, ElementId(7));
    EXPECT_EQ(before[0]->m_style->m_id, ElementId(5));
    for (int i = 0; i < 10; ++i) {
        const Kit& kit = *toolbox.m_kits[i / 5];
        EXPECT_EQ(kit.m_style.get(), toolbox.m_style);
        EXPECT_EQ(toolbox.m_loose[i]->m_id, ElementId(10 + i % 5));
        // Searches by address, to show that the plain pointer leads to a screw of the new kit and
        // not of the old one.
        EXPECT_EQ(std::ranges::count(kit.m_screws, toolbox.m_loose[i], &Owner<Screw>::get), 1);
    }
    EXPECT_EQ(toolbox.m_kits[1]->m_next.get(), toolbox.m_kits[0].get());
    // Old and new kits form a ring each, and one cut is enough for either.
    for (const COWPtr<Kit>& kit : {before[0], toolbox.m_kits[0]}) setNext(kit, {}); // else they never go
}

TEST(IdentifierRemapper, WorksDuringAFilePreview) {
    const DictionaryAnalysisDefs::PreviewModeSetter preview;
    Box box{.m_id = ElementId(5)};
    remap(box, {{5, 7}});
    EXPECT_EQ(box.m_id, ElementId(7));
}

TEST(IdentifierRemapper, RefusesKeysThatBecomeEqualUnlessRepairIsOn) {
    Node node;
    node.m_ids = ids({1, 2});
    EXPECT_EQ(refusalOf([&] { remap(node, {{1, 2}}); }).summary,
              "InternalException: Container m_ids was found to contain duplicate entries!");
    node.m_ids = ids({1, 2});
    setMode("RepairMisorderedContainers");
    remap(node, {{1, 2}});
    EXPECT_TRUE(node.m_ids == ids({2}));
}

// Gives a tree in which each inner node has a part for every pair of keys. Three keys and depth 3
// make 1 + 9 + 81 + 729 = 820 assemblies.
Owner<Assembly> makeAssembly(std::initializer_list<int> keys, int depth) {
    auto assembly = makeOwner<Assembly>();
    if (depth == 0) return assembly;
    for (const int group : keys)
        for (const int part : keys)
            assembly->m_parts[ElementId(group)][ElementId(part)] = makeAssembly(keys, depth - 1);
    return assembly;
}

TEST(IdentifierRemapper, RepairsContainersWhoseDuplicatesOwnQueuedObjects) {
    setMode("RepairMisorderedContainers");
    const Owner<Assembly> assembly = makeAssembly({1, 2, 3}, /*depth=*/3);
    // Both levels of keys go from {1, 2, 3} to {5, 5, 3}, and a duplicate that is dropped takes
    // its subtree along. The subtrees at one level are alike, so it doesn't matter which one
    // stays.
    remap(*assembly, {{1, 5}, {2, 5}});
    EXPECT_TRUE(same(*assembly, *makeAssembly({3, 5}, /*depth=*/3)));
}

TEST(SpecificFieldTypeVisitor, ServesAnotherWalkAfterAnException) {
    struct Renumberer : SpecificFieldTypeVisitor {
        Renumberer() : SpecificFieldTypeVisitor(classOf<ElementId>()) {}
        bool visitInstance(void* object) override {
            ElementId& id = *static_cast<ElementId*>(object);
            if (id == ElementId(3)) throw std::runtime_error("refused");
            // Reverses the order, as 1, 2 and 4 become 9, 8 and 6, so the set has to be sorted
            // again.
            id = ElementId(10 - id.asInteger());
            return true;
        }
    } renumberer;
    Drawing drawings[2];
    for (const int id : {1, 2, 3}) drawings[0].m_shared.insert(withId<Shared>(id));
    for (const int id : {1, 2, 4}) drawings[1].m_shared.insert(withId<Shared>(id));
    // The exception leaves in the middle of a walk; nothing left over from it may disturb the
    // next.
    EXPECT_THROW(visitModelInMemory(&drawings[0], classOf<Drawing>(), &renumberer), std::runtime_error);
    visitModelInMemory(&drawings[1], classOf<Drawing>(), &renumberer);
    EXPECT_TRUE(std::ranges::is_sorted(drawings[1].m_shared, ById()));
}

TEST(SpecificFieldTypeVisitor, ServesAnotherWalkAfterItHasStoppedOne) {
    struct Merger : SpecificFieldTypeVisitor {
        Merger() : SpecificFieldTypeVisitor(classOf<ElementId>()) {}
        bool visitInstance(void* object) override {
            // Stops at the 50th identifier. After that the counter is negative and doesn't reach 0
            // again, so the second walk runs to its end.
            if (--untilStop == 0) throw StopStructureVisit();
            ElementId& id = *static_cast<ElementId*>(object);
            if (id != ElementId(3)) id = ElementId(5);
            return true;
        }
        int untilStop = 50;
    } merger;
    setMode("RepairMisorderedContainers");
    const Owner<Assembly> assemblies[] = {makeAssembly({1, 2, 3}, /*depth=*/3),
                                          makeAssembly({1, 2, 3}, /*depth=*/3)};
    // StopStructureVisit ends the first walk without reaching the test. That assembly stays half
    // changed, so only the second is compared.
    for (const auto& assembly : assemblies) visitModelInMemory(assembly.get(), classOf<Assembly>(), &merger);
    EXPECT_TRUE(same(*assemblies[1], *makeAssembly({3, 5}, /*depth=*/3)));
}

TEST(SpecificFieldTypeVisitor, GoesOnAfterAnExceptionInAWalkOfItsOwn) {
    struct Reader : SpecificFieldTypeVisitor {
        Reader() : SpecificFieldTypeVisitor(classOf<ElementId>(), Access::Read) {}
        bool visitInstance(void*) override {
            if (isInner) throw std::runtime_error("refused");
            // Marks the walk inside as the inner one and is undone on return, so the next
            // identifier of the outer walk counts again.
            const TemporaryValueSetter inner(isInner, true);
            EXPECT_THROW(visitModelInMemory(&other, classOf<Node>(), this), std::runtime_error);
            ++count;
            return false;
        }
        Node other;
        bool isInner = false;
        int count = 0;
    } reader;
    Node node;
    node.m_ids = reader.other.m_ids = ids({1, 2, 3});
    visitModelInMemory(&node, classOf<Node>(), &reader);
    EXPECT_EQ(reader.count, 4); // with that of m_box
}

TEST(SpecificFieldTypeVisitor, GoesOnAfterWalksThatFollowItsPointers) {
    struct Follower : SpecificFieldTypeVisitor {
        Follower() : SpecificFieldTypeVisitor(classOf<ElementId>()) {}
        bool visitInstance(void* object) override {
            ElementId& id = *static_cast<ElementId*>(object);
            if (id == ElementId(3)) throw StopStructureVisit();
            if (id == ElementId(4)) throw std::runtime_error("refused");
            id = ElementId(10 - id.asInteger());
            return true;
        }
        bool visitPointer(bool followed, const ADDEntry* entry, const ARuntimeClass* cls,
                          AddressField* pointer) override {
            try {
                // Starts a walk inside the walk with the same visitor. A refusal is caught here,
                // so that the outer walk can go on.
                if (!entry->IsOwner() && *pointer->field)
                    visitModelInMemory(*pointer->field, entry->GetRefClass(), this);
            } catch (const std::runtime_error&) {}
            return SpecificFieldTypeVisitor::visitPointer(followed, entry, cls, pointer);
        }
    } follower;
    Node node, targets[3];
    // One nested walk for each ending: {1, 2} runs through, {1, 3} stops and {1, 4} throws.
    for (int i = 0; i < 3; ++i) targets[i].m_ids = ids({1, 2 + i});
    node.m_grid = {{&targets[0], &targets[1]}, {&targets[2]}};
    node.m_ids = ids({1, 2});
    addChild(node);
    visitModelInMemory(&node, classOf<Node>(), &follower);
    EXPECT_TRUE(node.m_ids == ids({8, 9}));
    EXPECT_TRUE(targets[0].m_ids == ids({8, 9}));

    Drawing drawing;
    const Style style;
    drawing.m_chosen = {&style};
    for (const int id : {1, 2, 5}) drawing.m_shared.insert(withId<Shared>(id));
    visitModelInMemory(&drawing, classOf<Drawing>(), &follower);
    EXPECT_TRUE(std::ranges::is_sorted(drawing.m_shared, ById()));

    Drawing selecting; // nothing of its own changes
    Style styles[2];
    for (int i = 0; i < 2; ++i) {
        styles[i].m_id = ElementId(1 + i);
        selecting.m_chosen.appendOne(&styles[i]);
        // Plain pointers to the test's own styles: the ids that order the set are changed by
        // nested walks, not by the outer one.
        selecting.m_selection.m_shared.insert(&styles[i]);
    }
    visitModelInMemory(&selecting, classOf<Drawing>(), &follower);
    EXPECT_TRUE(std::ranges::is_sorted(selecting.m_selection.m_shared, ById()));
}

TEST(SpecificFieldTypeVisitor, EntersOnlyClassesThatCanHoldTheTarget) {
    struct Finder : SpecificFieldTypeVisitor {
        using SpecificFieldTypeVisitor::SpecificFieldTypeVisitor;
        bool visitInstance(void* object) override {
            found.push_back(object);
            return false;
        }
        void visitBasic(const ADDEntry*, void* const*) override { ++values; }
        std::vector<void*> found;
        int values = 0;
    };
    const DictionaryAnalysisDefs::RegisterAccessibleToClass registration(classOf<Shared>());
    Twig twig;
    // Holds values but can't hold a Shared, so the finder must pass it by; entering it would add
    // to the count of values.
    twig.m_leaf = new BigLeaf;
    twig.m_shared = new Shared;
    Finder finder(classOf<Shared>());
    visitModelInMemory(&twig, classOf<Twig>(), &finder);
    EXPECT_EQ(finder.found, std::vector<void*>{twig.m_shared.get()});
    EXPECT_EQ(finder.values, 1); // the count of the shared object, which can own another
}

} // namespace
