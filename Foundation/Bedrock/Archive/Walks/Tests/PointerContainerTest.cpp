// Containers of containers of owners, and containers whose order depends on addresses.
#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Bedrock/Archive/Walks/ObjectDifferences.h"
#include "Bedrock/Archive/Walks/Tests/WalkModel.h"

#include <gtest/gtest.h>

namespace {

struct Warehouse : AObject {
    BEDROCK_PERSISTENT(Warehouse, AObject)
    vmk::Map<Stem*, int> m_stock; // before the owners of its keys
    vmk::Map<Shared*, int> m_orders;
    Arr<Arr<Owner<Stem>>> m_racks;
    Arr<vmk::Map<int, Owner<Leaf>>> m_drawers;
    vmk::Set<RefPtr<Shared>> m_suppliers;
    vmk::Set<Owner<Leaf>> m_spares;
};
BEDROCK_DEFINE_PERSISTENT(Warehouse) {
    DD_ENTRY(m_stock);
    DD_ENTRY(m_orders);
    DD_ENTRY(m_racks);
    DD_ENTRY(m_drawers);
    DD_ENTRY(m_suppliers);
    DD_ENTRY(m_spares);
}

constexpr int count = 100; // more pointers than the copier sets at a time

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
    house->m_racks.resize(3);
    house->m_drawers.resize(2);
    house->m_drawers[1][7] = new BigLeaf;
    for (int i = 0; i < count; ++i) {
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
            EXPECT_TRUE(other->m_suppliers.contains(supplier));
            EXPECT_FALSE(house->m_suppliers.contains(supplier));
            EXPECT_EQ(supplier->getRefCt().get(), 1);
        }
    }
}

TEST(PointerContainers, OneChangeIsOneDifference) {
    const std::function<void(Warehouse&)> changes[] = {
        [](Warehouse& house) { house.m_stock[house.m_racks[1][2].get()] = -1; },
        [](Warehouse& house) { house.m_racks[1][2]->m_value = -1; },
        [](Warehouse& house) { house.m_orders.begin()->second = -1; },
        [](Warehouse& house) { (*house.m_suppliers.begin())->m_id = ElementId(-1); },
        [](Warehouse& house) { (*house.m_spares.begin())->m_value = -1; },
    };
    const Owner<Warehouse> house = makeWarehouse(1);
    for (const auto& change : changes) {
        const Owner<Warehouse> changed = makeWarehouse(2);
        change(*changed);
        EXPECT_FALSE(same(*house, *changed));
        const AString report = differences(*house, *changed);
        EXPECT_GE(report.find(u"to -1"), 0) << &change - changes;
        EXPECT_LT(report.find(u"\n"), 0) << &change - changes;
    }
}

} // namespace
