/*
 * Exercises container managers on local containers: resizing, storing and loading the count,
 * stepping over the elements, and checking or repairing their order. `fill` plays the loader,
 * writing elements through field locations instead of the container's own insertion, which is how
 * a set can get into a wrong order. The tests at the end turn to the locations themselves, whose
 * owner may get its address late or have none at all.
 */
#include "Bedrock/Archive/Fields/CollectionManagers.h"

#include "Bedrock/Archive/Fields/Tests/StoredBytes.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Values/ElementId.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

using namespace std::string_literals;
using testing::ElementsAre;

namespace {

// Replaces the elements of a field as a loader does.
template <class T> void fill(const ContainerManager& manager, void* field, std::initializer_list<T> values) {
    // Comes first because the locations below address existing elements; they do not add any.
    manager.clearAndResize(field, values.size());
    // The owner is placed 16 bytes before the field, so that the offset 16 given to `begin_` leads
    // back to the field.
    const SimpleFieldLocation<0> owner(static_cast<char*>(field) - 16);
    Polymorphic<FieldLocation> room;
    FieldLocation& element = *manager.begin_(owner, 16, /*lazy=*/false, &room);
    for (const T& value : values) {
        // The value goes in through a copy taken before the step, so `fill` works only if a copy
        // addresses the same element as its source.
        Polymorphic<FieldLocation> roomOfCopy;
        *static_cast<T*>(element.copy(&roomOfCopy)->address()) = value;
        ++element;
    }
}

int causeOfResizing(const ContainerManager& manager, void* field, std::size_t count) {
    return thrownCause<CArchiveException>([&] { manager.clearAndResize(field, count); });
}

TEST(ContainerManager, FixedArrayStoresNoCountAndCannotGrow) {
    const ContainerManager& manager = *FixedSizedArrayContainerManager<sizeof(float), 3>::Instance();
    // The 9 lies behind the three managed elements and shows whether `fill` writes too far.
    float values[4] = {0, 0, 0, 9};
    fill(manager, values, {1.f, 2.f, 3.f});
    EXPECT_THAT(values, ElementsAre(1, 2, 3, 9));
    // The count 3 comes from the manager's type, so it is returned although nothing is stored.
    EXPECT_EQ(bytesStoredBy([&](MyArchive& ar) { EXPECT_EQ(manager.Serialize(values, ar), 3u); }), "");
    EXPECT_EQ(causeOfResizing(manager, values, 4), Archive::InvalidDD);
    EXPECT_EQ(manager.getName(), u"array[3]");
}

TEST(ContainerManager, ArrStoresItsCountAndIsLoadedWithDefaultElements) {
    const ContainerManager& manager = *ArrCollectionManager<Arr<ElementId>>::Instance();
    Arr<ElementId> ids;
    fill(manager, &ids, {ElementId(4), ElementId(5), ElementId(6)});
    EXPECT_THAT(ids, ElementsAre(ElementId(4), ElementId(5), ElementId(6)));
    // Three ids leave just the four bytes of their count; the manager does not store the elements.
    EXPECT_EQ(bytesStoredBy([&](MyArchive& ar) { manager.Serialize(&ids, ar); }), "\3\0\0\0"s);
    // The new count replaces the old contents: three ids become two default ones, ready to be
    // filled.
    loadFrom("\2\0\0\0"s, [&](MyArchive& ar) { manager.Serialize(&ids, ar); });
    EXPECT_THAT(ids, ElementsAre(ElementId(), ElementId()));
    // One more than the largest signed 32-bit integer.
    EXPECT_EQ(causeOfResizing(manager, &ids, 0x80000000), Archive::CorruptData);
}

TEST(ContainerManager, RefusesACountThatTheStreamCannotHoldBeforeTakingMemory) {
    Arr<double> arr;
    vmk::Set<int> set;
    AString text;
    const std::pair<const ContainerManager*, void*> fields[] = {
        {ArrCollectionManager<Arr<double>>::Instance(), &arr},
        {OrderedContainerCollectionManager<vmk::Set<int>>::Instance(), &set},
        {AStringCollectionManager::Instance(), &text}};
    for (const auto& [manager, field] : fields) {
        const auto load = [manager = manager, field = field](MyArchive& ar) {
            manager->Serialize(field, ar);
        };
        // The count is 0x10000, but only 0xFFFF bytes follow: one too few even at one byte per
        // element.
        EXPECT_EQ(loadFrom("\0\0\1\0"s + std::string(0xFFFF, 0), load), Archive::CorruptData);
        EXPECT_EQ(loadFrom("\xFF\xFF\xFF\xFF", load), Archive::CorruptData);
        // The refused counts must not have enlarged the container.
        EXPECT_EQ(manager->size(field), 0u);
        // With one byte per element the same count passes, even for doubles, which take eight
        // bytes each in memory. The check is a lower bound that knows nothing of the element's
        // size.
        EXPECT_EQ(loadFrom("\0\0\1\0"s + std::string(0x10000, 0), load), NothingThrown);
        // The set, too, takes all 65536 elements before they have their values, so unique keys are
        // not ensured by loading but by a later repair.
        EXPECT_EQ(manager->size(field), 0x10000u);
    }
}

TEST(ContainerManager, ReportsLackOfMemoryAsCorruptData) {
    struct Greedy {
        Greedy() { throw std::bad_alloc(); }
    };
    Arr<Greedy> arr;
    EXPECT_EQ(
        loadFrom("\1\0\0\0"s,
                 [&](MyArchive& ar) { ArrCollectionManager<Arr<Greedy>>::Instance()->Serialize(&arr, ar); }),
        Archive::CorruptData);
}

TEST(ContainerManager, LoadingAStringLeavesItsCopiesAlone) {
    const ContainerManager& manager = *AStringCollectionManager::Instance();
    AString text = u"abc";
    const AString copy = text;
    // The length stays 3, yet this call must give the text characters of its own: the next line
    // writes through a raw pointer, and shared characters would change the copy as well.
    manager.clearAndResize(&text, 3);
    std::copy_n(u"xyz", 3, static_cast<TCHAR*>(manager.firstElement(&text)));
    EXPECT_EQ(text, u"xyz");
    EXPECT_EQ(copy, u"abc");
}

TEST(ContainerManager, LimitsTheLengthOfAString) {
    const ContainerManager& manager = *AStringCollectionManager::Instance();
    AString text;
    // 2 to the power of 24 is the longest length accepted; the next line goes one beyond it.
    EXPECT_EQ(causeOfResizing(manager, &text, 16'777'216), NothingThrown);
    EXPECT_EQ(causeOfResizing(manager, &text, 16'777'217), Archive::CorruptData);

    // With this mode on, exceeding the limit is only worth a warning, and the string gets its full
    // length.
    DebugModes::DebugModeManager::getInstance().setMode("DontAbortLoadForTooManyExceptions", true);
    ReportRecorder reports;
    EXPECT_EQ(causeOfResizing(manager, &text, 16'777'217), NothingThrown);
    EXPECT_EQ(text.getLength(), 16'777'217);
    // The mode does not lift this bound: the count does not fit a signed 32-bit length. It adds no
    // warning either, so just one is expected below.
    EXPECT_EQ(causeOfResizing(manager, &text, 0x80000000), Archive::CorruptData);
    EXPECT_THAT(reports.warnings,
                ElementsAre(u"String is too long; 16777217 exceeds max length of 16mb characters."));
}

TEST(ContainerManager, RepairsTheOrderOfALoadedSet) {
    const ContainerManager& manager = *OrderedContainerCollectionManager<vmk::Set<AString>>::Instance();
    vmk::Set<AString> set;
    fill<AString>(manager, &set, {u"b", u"A"});
    EXPECT_FALSE(manager.checkOrdering(&set));
    EXPECT_TRUE(manager.fixOrdering(&set));
    EXPECT_TRUE(manager.checkOrdering(&set));
    EXPECT_THAT(set, ElementsAre(u"A", u"b"));

    // These keys are equal to the set, whose comparison ignores case. Sorting cannot put equal
    // keys in order, so `fixOrdering` fails and keeps both.
    fill<AString>(manager, &set, {u"a", u"A"});
    EXPECT_FALSE(manager.checkOrdering(&set));
    EXPECT_FALSE(manager.fixOrdering(&set));
    EXPECT_EQ(set.size(), 2u);
    // The hard repair gets its order by dropping elements: of the equal keys, the first one stays.
    EXPECT_TRUE(manager.fixOrderingHard(&set));
    EXPECT_THAT(set, ElementsAre(u"a"));
}

TEST(ContainerManager, OrdersAMapByItsKeysAndItsOwnComparison) {
    using Falling = vmk::Map<int, int, std::greater<int>>;
    const ContainerManager& manager = *OrderedContainerCollectionManager<Falling>::Instance();
    Falling map;
    // 2 before 1 is right for `std::greater`. The values rise from 0 to 5, which must not matter.
    fill<std::pair<int, int>>(manager, &map, {{2, 0}, {1, 5}});
    EXPECT_TRUE(manager.checkOrdering(&map));
    // As whole pairs these would be in falling order, 5 before 0. They are refused because the key
    // 1 occurs twice.
    fill<std::pair<int, int>>(manager, &map, {{1, 5}, {1, 0}});
    EXPECT_FALSE(manager.checkOrdering(&map));
}

// The location of an object that is still being loaded.
class PendingObject : public FieldLocation {
public:
    explicit PendingObject(void* const* object) : m_object(object) {}
    bool isAvailable() const override { return *m_object; }
    void* address() const override { return *m_object; }
    std::size_t elemSize() const override { return 0; }
    FieldLocation* copy(Polymorphic<FieldLocation>* storage) const override {
        return make<PendingObject>(storage, m_object);
    }
    // The owner is a single object, so there is no next element to step to.
    void operator++() override {}
    std::size_t memSize() const override { return sizeof(*this); }

private:
    // Points to the caller's pointer, not to the object, so copies see the object as soon as that
    // pointer is set. The pointer must outlive them all.
    void* const* m_object;
};

TEST(FieldLocation, CopyOfADeferredLocationOutlivesItsSourceAndFollowsTheObject) {
    void* object = nullptr;
    std::unique_ptr<FieldLocation> second;
    {
        const PendingObject pending(&object);
        const LazyFieldLocationCopier owner(pending);
        Polymorphic<FieldLocation> room;
        FieldLocation& element =
            *FixedSizedArrayContainerManager<4, 3>::Instance()->begin_(owner, 8, /*lazy=*/true, &room);
        ++element;
        // Without storage to use, the copy goes on the heap, where `second` owns it. It must not
        // refer to `pending`, `owner` or `room`, which end with this block.
        second.reset(element.copy(nullptr));
    }
    EXPECT_FALSE(second->isAvailable());
    char memory[24];
    object = memory;
    // The offset 8 plus one step of 4. The step was taken while there was no object, so the
    // location has to remember it until an address exists.
    EXPECT_EQ(second->address(), memory + 12);
    ++*second;
    // The offset 8 plus two steps of 4.
    EXPECT_EQ(second->address(), memory + 16);
    EXPECT_EQ(thrownCause<CArchiveException>([&] { second->copy(nullptr); }), Archive::CorruptData);
}

TEST(FieldLocation, FieldOfAnObjectWithoutAPlaceHasNone) {
    const ContainerManager* const managers[] = {SimpleFieldContainerManager::Instance(),
                                                AStringCollectionManager::Instance(),
                                                ArrCollectionManager<Arr<int>>::Instance(),
                                                OrderedContainerCollectionManager<vmk::Set<int>>::Instance(),
                                                ByteEatingCollectionManager::Instance()};
    for (const ContainerManager* manager : managers) {
        Polymorphic<FieldLocation> room;
        // Adding the offset to a null owner would give the address 8, which no longer looks like
        // null, so each manager has to pass the null on.
        EXPECT_EQ(manager->begin_(NullFieldLocation(), 8, /*lazy=*/false, &room)->address(), nullptr);
    }
}

} // namespace
