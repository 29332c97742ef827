// Containers of containers of owners, and containers whose order depends on addresses.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Archive/Walks/ObjectDifferences.h"
#include "Bedrock/Archive/Walks/Tests/WalkModel.h"

#include <gtest/gtest.h>

namespace {

// A key that does not begin with its pointer.
struct Place {
    BEDROCK_PERSISTENT_VALUE(Place)
    int m_row = 0;
    Stem* m_stem = nullptr;
    // Sorts by the address of the stem first and by row only within one stem, so the order of a
    // set of places changes when the stems are allocated elsewhere.
    friend bool operator<(const Place& a, const Place& b) {
        return std::tie(a.m_stem, a.m_row) < std::tie(b.m_stem, b.m_row);
    }
};
BEDROCK_DEFINE_PERSISTENT(Place) {
    DD_ENTRY(m_row);
    DD_ENTRY(m_stem);
}

struct Note : AObject {
    BEDROCK_PERSISTENT(Note, AObject)
    int m_value = 0;
};
BEDROCK_DEFINE_PERSISTENT(Note) { DD_ENTRY(m_value); }

// Only the pointers tell two links apart.
struct Link : AObject {
    BEDROCK_PERSISTENT(Link, AObject)
    Stem* m_from = nullptr;
    Note* m_to = nullptr;
};
BEDROCK_DEFINE_PERSISTENT(Link) {
    DD_ENTRY(m_from);
    DD_ENTRY(m_to);
}

// Has pointers as keys in many forms: bare, in pairs, inside a value class, and as owners. Several
// of these containers are entered before the field that owns their targets, so a walk meets the
// keys first.
struct Warehouse : AObject {
    BEDROCK_PERSISTENT(Warehouse, AObject)
    vmk::Set<Note*> m_marked; // some of the notes, and before them
    vmk::Set<Owner<Link>> m_links;
    vmk::Map<Stem*, Owner<Note>> m_notes;
    vmk::Map<std::pair<Stem*, Stem*>, int> m_routes;
    vmk::Map<std::pair<int, Stem*>, vmk::Set<Stem*>> m_groups;
    vmk::Set<Place> m_places;
    vmk::Map<Stem*, int> m_stock; // before the owners of its keys
    vmk::Map<Shared*, int> m_orders;
    Arr<Arr<Owner<Stem>>> m_racks;
    Arr<vmk::Map<int, Owner<Leaf>>> m_drawers;
    vmk::Set<RefPtr<Shared>> m_suppliers;
    vmk::Set<Owner<Leaf>> m_spares;
};
BEDROCK_DEFINE_PERSISTENT(Warehouse) {
    DD_ENTRY(m_marked);
    DD_ENTRY(m_links);
    DD_ENTRY(m_notes);
    DD_ENTRY(m_routes);
    DD_ENTRY(m_groups);
    DD_ENTRY(m_places);
    DD_ENTRY(m_stock);
    DD_ENTRY(m_orders);
    DD_ENTRY(m_racks);
    DD_ENTRY(m_drawers);
    DD_ENTRY(m_suppliers);
    DD_ENTRY(m_spares);
}

constexpr int count = 100; // more pointers than the copier sets at a time

// Allocates first and shuffles afterwards, so an index says nothing about an address. Equal seeds
// give equal permutations.
template <class T> std::vector<Owner<T>> makeShuffled(unsigned seed) {
    std::vector<Owner<T>> objects(count);
    for (Owner<T>& object : objects) object = new T;
    std::ranges::shuffle(objects, std::mt19937(seed));
    return objects;
}

// The seed changes nothing but addresses.
Owner<Warehouse> makeWarehouse(unsigned seed) {
    auto house = makeOwner<Warehouse>();
    auto stems = makeShuffled<Stem>(seed);
    auto suppliers = makeShuffled<Shared>(seed);
    auto spares = makeShuffled<Leaf>(seed);
    auto notes = makeShuffled<Note>(seed);
    auto links = makeShuffled<Link>(seed);
    house->m_racks.resize(3);
    house->m_drawers.resize(2);
    house->m_drawers[1][7] = new BigLeaf;
    for (int i = 0; i < count; ++i) {
        Stem* const stem = stems[i].get();
        // 7 and 100 have no common factor, so each stem is the other one exactly once; for i = 15
        // it is 105 % 100 = 5.
        Stem* const other = stems[i * 7 % count].get();
        house->m_routes[{stem, other}] = i;
        // Never hits the key of the line above: 7i and i + 1 would have to agree modulo 100, so 6i
        // would have to end in 01, but it is even. The map thus gets 200 routes.
        house->m_routes[{stem, stems[(i + 1) % count].get()}] = -i;
        // No two rounds have the same other stem, so each group holds a single stem.
        house->m_groups[{i % 3, other}].insert(stem);
        house->m_places.insert({.m_row = i % 5, .m_stem = stem});
        // Gives the same row as the line above when i % 20 is below 4, and the set then keeps one
        // place. For i = 4 the rows are 4 and 0, which makes two places of one stem.
        house->m_places.insert({.m_row = i % 4, .m_stem = stem});
        house->m_notes[stem] = notes[i].relinquish();
        // Each value occurs ten times, so a note cannot be recognised by its value alone.
        house->m_notes[stem]->m_value = i % 10;
        if (i % 3 == 0) house->m_marked.insert(house->m_notes[stem].get());
        links[i]->m_from = other;
        links[i]->m_to = house->m_notes[stem].get();
        // Comes after the fields are set, since the move leaves links[i] empty.
        house->m_links.insert(std::move(links[i]));
    }
    // A loop of its own, because the first one reaches for stems at other indices and therefore
    // needs all of them still in place. This one moves them out.
    for (int i = 0; i < count; ++i) {
        // Has to come before the move in the next line, after which stems[i] no longer gives the
        // address.
        house->m_stock[stems[i].get()] = i;
        house->m_racks[i % 3].appendOne(std::move(stems[i]));
        suppliers[i]->m_id = ElementId(i);
        house->m_orders[suppliers[i].get()] = 100 + i;
        house->m_suppliers.insert(RefPtr(suppliers[i].relinquish()));
        spares[i]->m_value = i;
        house->m_spares.insert(std::move(spares[i]));
    }
    return house;
}

AString differences(const Warehouse& left, const Warehouse& right) {
    AString report;
    debugObjectDifferences("old", "new", &left, &right, classOf<Warehouse>(), /*warn=*/false, nullptr,
                           &report);
    return report;
}

TEST(PointerContainers, AreTheSameWhereverTheirTargetsLie) {
    const Owner<Warehouse> house = makeWarehouse(1);
    for (const Owner<Warehouse>& other : {makeWarehouse(2), copyOf(*house), storedAndLoaded(*house)}) {
        EXPECT_TRUE(same(*house, *other));
        EXPECT_EQ(differences(*house, *other), "");
        for (const RefPtr<Shared>& supplier : other->m_suppliers) {
            // Finds the element only if the set is sorted by the addresses of its own objects.
            EXPECT_TRUE(other->m_suppliers.contains(supplier));
            EXPECT_FALSE(house->m_suppliers.contains(supplier));
            // The set is the only counted holder, as m_orders has plain pointers, so no reference
            // may be left over from copying or loading.
            EXPECT_EQ(supplier->getRefCt().get(), 1);
        }
    }
}

struct Corner {
    BEDROCK_PERSISTENT_VALUE(Corner)
    int m_number = 0;
};
BEDROCK_DEFINE_PERSISTENT(Corner) { DD_ENTRY(m_number); }

struct Wall : AObject {
    BEDROCK_PERSISTENT(Wall, AObject)
    Corner m_corners[2];
    double m_x = 0, m_y = 0;
};
BEDROCK_DEFINE_PERSISTENT(Wall) {
    DD_ENTRY(m_corners);
    DD_ENTRY(m_x);
    DD_ENTRY(m_y);
}

struct Storey : AObject {
    BEDROCK_PERSISTENT(Storey, AObject)
    vmk::Set<Corner*> m_marked; // before the owners of its keys
    vmk::Set<Owner<Wall>> m_walls;
    vmk::Set<Place> m_places;
    // Leads to an element inside the set, which has to be matched by its position and not by its
    // address.
    Place* m_entrance = nullptr; // one of them
    Stem m_stem;
};
BEDROCK_DEFINE_PERSISTENT(Storey) {
    DD_ENTRY(m_marked);
    DD_ENTRY(m_walls);
    DD_ENTRY(m_places);
    DD_ENTRY(m_entrance);
    DD_ENTRY(m_stem);
}

Owner<Storey> makeStorey(unsigned seed, double shift) {
    auto storey = makeOwner<Storey>();
    auto walls = makeShuffled<Wall>(seed);
    for (int i = 0; i < count; ++i) {
        // Spreads the walls over a grid of ten by ten, so that no two share both coordinates; wall
        // 37 stands at 7 and 3. The shift moves x and y in opposite directions.
        walls[i]->m_x = i % 10 + shift;
        walls[i]->m_y = i / 10 - shift;
        // Moving the owner in the next line does not move the wall, so the pointer to its corner
        // stays good.
        if (i % 3 == 0) storey->m_marked.insert(&walls[i]->m_corners[i % 2]);
        storey->m_walls.insert(std::move(walls[i]));
        storey->m_places.insert({.m_row = i, .m_stem = &storey->m_stem});
    }
    // The places all have the same stem and so are sorted by row, which makes this the one of row
    // 5 whatever the seed. The cast only removes the const of set elements.
    storey->m_entrance = const_cast<Place*>(&*std::next(storey->m_places.begin(), 5));
    return storey;
}

TEST(PointerContainers, AreTheSameIfTheirElementsHoldTargetsOrDifferInDoublesOnly) {
    const Owner<Storey> storey = makeStorey(1, 0);
    const Owner<Storey> close = makeStorey(2, 1e-9);
    EXPECT_TRUE(same(*storey, *makeStorey(2, 0)));
    EXPECT_FALSE(same(*storey, *close));
    const auto areClose = [&] {
        return areObjectsSame(storey.get(), close.get(), classOf<Storey>(), /*tolerance=*/1e-6);
    };
    EXPECT_TRUE(areClose());
    // Now leads to row 0 and not to row 5. That is another target, and no tolerance makes up for
    // it.
    close->m_entrance = const_cast<Place*>(&*close->m_places.begin());
    EXPECT_FALSE(areClose());
}

TEST(PointerContainers, OneChangeIsOneDifference) {
    // Each entry changes one value. Where begin() is used, the addresses decide which element it
    // hits, so the outcome must not depend on the choice.
    const std::function<void(Warehouse&)> changes[] = {
        [](Warehouse& house) { house.m_stock[house.m_racks[1][2].get()] = -1; },
        [](Warehouse& house) { house.m_racks[1][2]->m_value = -1; },
        [](Warehouse& house) { house.m_orders.begin()->second = -1; },
        [](Warehouse& house) { (*house.m_suppliers.begin())->m_id = ElementId(-1); },
        [](Warehouse& house) { (*house.m_spares.begin())->m_value = -1; },
        [](Warehouse& house) { house.m_routes.begin()->second = -1000; },
        [](Warehouse& house) { house.m_notes.begin()->second->m_value = -1; },
    };
    const Owner<Warehouse> house = makeWarehouse(1);
    for (const auto& change : changes) {
        const Owner<Warehouse> changed = makeWarehouse(2);
        change(*changed);
        EXPECT_FALSE(same(*house, *changed));
        const AString report = differences(*house, *changed);
        // m_routes already holds -1, so its change uses -1000, which this search finds as well.
        EXPECT_GE(report.find(u"to -1"), 0) << &change - changes;
        // No line break means a single entry: the changed element was paired with its old self and
        // not reported as one lost and one gained.
        EXPECT_LT(report.find(u"\n"), 0) << &change - changes;
    }
}

TEST(PointerContainers, KeepElementsTogetherThatAgreeInMostFields) {
    Warehouse left, right;
    for (Warehouse* const house : {&left, &right}) {
        auto leaves = makeShuffled<BigLeaf>(house == &left ? 1 : 2);
        for (int i = 0; i < count; ++i) {
            leaves[i]->m_ids = {ElementId(i)};
            // Only the first two leaves on the right get another value, 1000 and 1001, while their
            // ids stay as on the left. Pairing by what still agrees must bring 0 together with
            // 1000 and 1 with 1001.
            leaves[i]->m_value = house == &right && i < 2 ? 1000 + i : i;
            house->m_spares.insert(std::move(leaves[i]));
        }
    }
    const AString report = differences(left, right);
    EXPECT_GE(report.find(u"from 0 to 1000"), 0);
    EXPECT_GE(report.find(u"from 1 to 1001"), 0);
    // The first and the last line break are the same one, so the report has no entries beyond
    // these two.
    EXPECT_EQ(report.find(u"\n"), report.reverseFind(u'\n'));
}

} // namespace
