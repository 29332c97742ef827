/*
 * Checks the dynamic array through its typed interface and, for storage provided by an owner and
 * for damaged headers, through ArrImpl directly. The tests pin down exact capacities, what
 * survives a refused request or a throwing element, and the zeroing of vacated slots. Where a
 * fatal report is expected, a ReportRecorder is alive and the report arrives as a
 * DbgCrashException.
 */
#include "Bedrock/Core/Containers/Arr.h"

#include "Bedrock/Core/Containers/ContainerMemoryStats.h"
#include "Bedrock/Core/Containers/OwnerArr.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

TEST(Arr, GrowsByItsOwnRule) {
    Arr<double> arr;
    std::vector<int> capacities;
    for (int i = 0; i < 35; ++i) {
        arr.appendOne(i);
        if (capacities.empty() || capacities.back() != arr.capacity()) capacities.push_back(arr.capacity());
    }
    // The first block has two slots even for one element. With growBy 2 the steps are then 3, 3,
    // 3, 4, 5, 5, 6 and 7, as the factor widens with regrowCount; that makes 8 growths.
    EXPECT_THAT(capacities, ElementsAre(2, 5, 8, 11, 15, 20, 25, 31, 38));
    EXPECT_EQ(ArrImpl::header(arr.data())->regrowCount, 8);
    EXPECT_EQ(arr[34], 34);
}

// With a step that keeps widening, elements are moved about 7 times while ten million are appended.
TEST(Arr, GrowthStaysCheapForLargeArrays) {
    Arr<char> arr;
    Int64 moved = 0;
    for (int last = 0; last < 10'000'000; last = arr.size()) {
        moved += last;
        // Asks for one element more than fits, so each round forces exactly one growth and `moved`
        // adds up the elements present before it.
        arr.extend(arr.capacity() - last + 1);
    }
    EXPECT_LT(moved, 80'000'000);
}

TEST(Arr, HasRoomInItsLargestBlockForAsManyAsItCanCount) {
    for (const int elemSize : {1, 2, 4, 8, 24}) {
        const int most = ArrHdrInit::max_size(elemSize);
        // For 24-byte elements this is 3 * 1431655764 + 2 = 4294967294, which still fits the
        // 32-bit field. Nothing is allocated here.
        const UInt64 units = ArrHdrInit::sizeInDoubles(UInt64(most), elemSize);
        EXPECT_EQ(ArrHdrInit::capacity(std::uint32_t(units), elemSize), most) << elemSize;
    }
}

TEST(Arr, InsertsARunOfItselfAcrossAGrowth) {
    Arr<AString> arr = {u"a", u"b", u"c", u"d"};
    // The array has to be full, so that the insertion reallocates while its source lies in the old
    // block.
    ASSERT_EQ(arr.size(), arr.capacity());
    arr.insert(1, &arr[2], 2);
    EXPECT_THAT(arr, ElementsAre(u"a", u"c", u"d", u"b", u"c", u"d"));
    arr.shrink(2);
    while (arr.size() < arr.capacity()) arr.appendOne(arr[0]);
    // The array is full again, so appendOne must copy arr[1] before the growth moves it.
    arr.appendOne(arr[1]);
    arr.appendOne(std::move(arr[1]));
    EXPECT_EQ(arr.last(), u"c");
    arr = arr;
    EXPECT_EQ(arr.last(), u"c");
}

TEST(Arr, FailedRequestsLeaveItAsItWas) {
    ReportRecorder reports;
    Arr<int> arr = {1, 2, 3};
    const int few = 1;
    // Position -3 is the first negative one that is refused, as -1 and -2 are AtEnd and RoomOnly.
    // For remove, a negative position is valid, and the request for 4 of 3 elements fails on the
    // number.
    struct {
        const char* what;
        void (*request)(Arr<int>&, const int*);
    } const cases[] = {
        {"in front of the block", [](Arr<int>& a, const int* p) { a.insert(-3, p, 1); }},
        {"behind the end", [](Arr<int>& a, const int* p) { a.insert(4, p, 1); }},
        {"a negative number", [](Arr<int>& a, const int* p) { a.insert(0, p, -1); }},
        {"a run across the insertion point", [](Arr<int>& a, const int*) { a.insert(1, &a[0], 2); }},
        {"a negative size", [](Arr<int>& a, const int*) { a.resize(-1); }},
        {"removing more than there is", [](Arr<int>& a, const int*) { a.remove(1, 3); }},
        {"removing more than there is at the end", [](Arr<int>& a, const int*) { a.remove(-1, 4); }},
    };
    for (const auto& one : cases) {
        EXPECT_THROW(one.request(arr, &few), DbgCrashException) << one.what;
        EXPECT_THAT(arr, ElementsAre(1, 2, 3)) << one.what;
    }
    struct Large {
        char bytes[24];
    };
    Arr<Large> large;
    // Refused before a block is allocated, so the array stays null.
    EXPECT_THROW(large.resize(ArrHdrInit::max_size(24) + 1), DbgCrashException);
    EXPECT_TRUE(large.empty());
    EXPECT_EQ(ArrHdrInit::max_size(24), 1431655764);
}

TEST(Arr, RemovalZeroesAndOnlyWarnsWhenEmpty) {
    Arr<int> arr = {1, 2, 3, 4, 5};
    arr.remove(1, 2);
    arr.remove(-1, 1);
    EXPECT_THAT(arr, ElementsAre(1, 4));
    // Five ints get a block of 6 slots, so this growth reuses the slots that remove vacated; the
    // zeros show that it cleared them.
    arr.expand(4);
    EXPECT_THAT(arr, ElementsAre(1, 4, 0, 0));
    arr.clear();
    ReportRecorder reports;
    arr.remove(0, 1);
    EXPECT_THAT(reports.warnings, ElementsAre(u"Can't remove the item because the array is empty."));
}

TEST(Arr, StorageOfAnOwnerNeverGrowsOrMoves) {
    ReportRecorder reports;
    // 40 bytes are the 16-byte header and three doubles, hence the max_size of 3 below.
    alignas(16) std::byte storage[5 * 8];
    ArrHdr* const header = reinterpret_cast<ArrHdr*>(storage);
    ArrHdrInit::init(header, 5, 0, sizeof(double), 0);
    void* data = header + 1;
    const ArrElementType& type = Arr<double>::elementType();
    ArrImpl::insert(&data, type, nullptr, ArrImpl::AtEnd, 3, 2);
    EXPECT_EQ(ArrImpl::max_size(data, sizeof(double)), 3);
    EXPECT_THROW(ArrImpl::insert(&data, type, nullptr, ArrImpl::AtEnd, 1, 2), DbgCrashException);
    EXPECT_EQ(ArrImpl::size(data), 3);
    EXPECT_FALSE(ArrImpl::relocatable(data));
    // Four elements exceed the three slots, and the refusal must come before the old elements are
    // removed.
    EXPECT_THROW(ArrImpl::copy(&data, type, Arr<double>(4).data()), DbgCrashException);
    EXPECT_EQ(ArrImpl::size(data), 3);
    ArrImpl::destroy(&data, type);
    EXPECT_EQ(data, nullptr);
}

TEST(Arr, ElementThatThrowsLeavesTheArrayAsItWas) {
    struct Fragile {
        Fragile(int value) : value(value) {}
        Fragile(const Fragile& other) : value(other.value) {
            if (value < 0) throw value;
        }
        int value;
    };
    Arr<Fragile> arr;
    for (int i = 0; i < 4; ++i) arr.appendOne(Fragile(i));
    // The second copy throws after the first has been made and three elements have moved up, so
    // insert has to undo both.
    const Fragile added[] = {7, -1};
    EXPECT_THROW(arr.insert(1, added, 2), int);
    ASSERT_EQ(arr.size(), 4);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(arr[i].value, i);
    EXPECT_THROW(Arr<Fragile>(added, 2), int) << "it leaves no block behind";
}

TEST(Arr, OwnsItsElements) {
    OwnerArr<AString> owned;
    owned.appendOne(makeOwner<AString>(u"x"));
    owned.resize(3);
    const OwnerArr<AString> moved = std::move(owned);
    EXPECT_EQ(*moved[0], u"x");
    EXPECT_FALSE(moved[2]);
}

TEST(Arr, ReportsADamagedHeader) {
    ReportRecorder reports;
    // All zero, so the magic number does not match.
    alignas(16) std::byte storage[32] = {};
    void* const data = storage + sizeof(ArrHdr);
    EXPECT_FALSE(ArrImpl::dbgValid(data));
    EXPECT_THROW(ArrImpl::size(data), DbgCrashException);
    EXPECT_THAT(reports.crashes, ElementsAre(HasSubstr("Invalid array at line ")));
    void* copy = data;
    ArrImpl::destroy(&copy, Arr<int>::elementType());
    // An unchanged pointer shows that destroy left the damaged block alone and let no exception
    // out.
    EXPECT_EQ(copy, data);
}

TEST(Arr, ReportsItsMemory) {
    Arr<int> arr = {1, 2, 3};
    arr.remove(0, 1);
    ContainerMemoryStats stats;
    ArrImpl::getMemoryStats(arr.data(), &stats);
    EXPECT_EQ(stats.kind, ContainerMemoryStats::Array);
    // Three ints got 4 slots; one was removed, which leaves 2 live and 2 spare. The overhead below
    // is 16 - 8 + 16 = 24.
    EXPECT_EQ(stats.elements, 2u);
    EXPECT_EQ(stats.spareSlots, 2u);
    EXPECT_EQ(stats.furtherHeapBytes, 16u);
    EXPECT_EQ(ArrHdrInit::measureOverhead(*ArrImpl::header(arr.data())), 24u);
}

} // namespace
