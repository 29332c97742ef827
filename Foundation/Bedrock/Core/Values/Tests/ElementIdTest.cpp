// Element ids, what is made of them, and the sets that map them to indices.
#include "Bedrock/Core/Values/ElementIdPlus.h"
#include "Bedrock/Core/Values/ElemIdUtil.h"
#include "Bedrock/Core/Values/HostOrLinkElementId.h"
#include "Bedrock/Core/Values/ReferenceEdge.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Testing/DumpedText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>

#include <limits>

namespace {

using testing::ElementsAre;

// Plain numbers can be compared with ElementsAre(4, -1, 6) and are readable when a test fails.
std::vector<int> numbers(const Arr<ElementId>& ids) {
    std::vector<int> result;
    for (const ElementId id : ids) result.push_back(id.asInteger());
    return result;
}

// A reservation returns the first of its block: three from 11 take 11 to 13, so 14 is next.
// Reserving none names the next free identifier without using it up.
TEST(IdentifierSource, HandsOutEachIdentifierOnce) {
    IdentifierSource source(10);
    EXPECT_EQ(source.next(), Identifier(10));
    EXPECT_EQ(source.reserveSequential(3), Identifier(11));
    EXPECT_EQ(source.reserveSequential(0), Identifier(14));
    EXPECT_EQ(source.next(), Identifier(14));
    EXPECT_EQ(IdentifierSource().next(), Identifier(0));
    // Before anything is handed out, last() lies one below the start, here at the highest int, and
    // one step further is the lowest again.
    EXPECT_EQ(IdentifierSource(std::numeric_limits<int>::min()).last().after(1).asInteger(),
              std::numeric_limits<int>::min())
        << "they wrap";
}

// In the table -1 stands for an id that does not apply. The last case has a reference but no link
// instance: the reference alone rules out a host id, while a linked element needs both.
TEST(HostOrLinkElementId, IsOfTheHostUnlessItRefersIntoALink) {
    const ElementId none;
    struct Case {
        HostOrLinkElementId id;
        int host, link, element;
        bool isLinked;
    } cases[] = {
        {HostOrLinkElementId(), -1, -1, -1, false},
        {HostOrLinkElementId(none, ElementId(7)), 7, -1, -1, false},
        {HostOrLinkElementId(ElementId(3), ElementId(7)), -1, 3, 7, true},
        {HostOrLinkElementId(none, ForeignElemRef(ElementId(7))), -1, -1, 7, false},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(c.id.getHostElementId(), ElementId(c.host));
        EXPECT_EQ(c.id.getLinkInstanceId(), ElementId(c.link));
        EXPECT_EQ(c.id.getLinkElementRef().id(), ElementId(c.element));
        EXPECT_EQ(c.id.isIdOfLinkedElement(), c.isLinked);
    }
    const ElementId five(5);
    // The first id decides and the reference breaks ties. A host element has the reference -1 and
    // so precedes linked ones under the same id; 5 precedes 6 whatever the reference.
    EXPECT_LT(HostOrLinkElementId(five), HostOrLinkElementId(five, ElementId(2)));
    EXPECT_LT(HostOrLinkElementId(five, ElementId(9)), HostOrLinkElementId(ElementId(6)));
}

TEST(ForeignElemRef, IsConvertedInMapsAndBack) {
    // The second value is the invalid id, which has to survive the round trip too.
    const vmk::Map<ElementId, ElementId> ids = {{ElementId(1), ElementId(40)}, {ElementId(2), ElementId()}};
    EXPECT_EQ(ForeignElemRefMapUtil::toIdMap(ForeignElemRefMapUtil::fromIdMap(ids)), ids);
    EXPECT_TRUE(ForeignElemRefMapUtil::fromIdMap({}).empty());
}

TEST(ElementIdIndexPairSet, KeepsOneIndexForEachId) {
    ElementIdIndexPairSet set;
    // Erasing an id from an empty set is allowed and changes nothing.
    set.erase(ElementId(5));
    EXPECT_TRUE(ElementIdIndexPairSetIter(set).isDone());
    EXPECT_TRUE(set.insert(ElementId(5), 1));
    // Pairs compare by id alone, so (5, 2) counts as present and the index stays 1.
    EXPECT_FALSE(set.insert(ElementId(5), 2));
    int index = 77;
    EXPECT_EQ(set.lookupIndex(ElementId(5), &index), Err::Success);
    EXPECT_EQ(index, 1);
    set.setOrInsert(ElementId(5), 2);
    EXPECT_EQ(set.size(), 1u);
    EXPECT_EQ(set.lookupIndex(ElementId(6), &index), Err::Failure);
    // The 1 comes from the lookup made before setOrInsert; the failed lookup has written nothing.
    EXPECT_EQ(index, 1) << "it is left alone";
}

TEST(ElementIdIndexPairSet, FindsTheSameIdsWithAnInverseAndWithout) {
    ElementIdIndexPairSet set;
    set.insert(ElementId(3), 9);
    set.insert(ElementId(4), 9);
    set.insert(ElementId(-2), 8);
    Owner<vmk::Set<IndexPlusElementId>> inverse;
    // The first pass fills the inverse in its first lookup and searches it in the others; the
    // second pass walks the set. The cast gives both list entries one type, which the loop needs.
    for (auto* const help : {&inverse, static_cast<decltype(&inverse)>(nullptr)}) {
        ElementId id;
        EXPECT_EQ(set.lookupId(9, &id, help), Err::Success);
        // Ids 3 and 4 share the index 9, and the lower one is returned.
        EXPECT_EQ(id, ElementId(3));
        // Failure does not mean that nothing was found: the id -2 is written out, yet only the
        // index 9 with its valid id counts as a success.
        EXPECT_EQ(set.lookupId(8, &id, help), Err::Failure);
        EXPECT_EQ(id, ElementId(-2));
        EXPECT_EQ(set.lookupId(1, &id, help), Err::Failure);
        EXPECT_EQ(id, ElementId());
    }
}

TEST(IndexElementIdPairSet, FindsWhatItHoldsAndReportsIt) {
    IndexElementIdPairSet set;
    set.insert(2, ElementId(6));
    set.insert(1, ElementId());
    set.insert(0, ElementId(4));
    // Had this pair been stored, the lookup of id 6 below would give 0, its lowest index, instead
    // of 2.
    EXPECT_FALSE(set.insert(0, ElementId(6)));
    int index = 77;
    EXPECT_EQ(set.lookupIndex(ElementId(6), &index), Err::Success);
    EXPECT_EQ(index, 2);
    EXPECT_EQ(set.lookupIndex(ElementId(7), &index), Err::Failure);
    // The 0 of a miss is also a real index in this set, so callers must go by the returned code.
    EXPECT_EQ(index, 0);
    // The old content shows that getIds replaces the array instead of adding to it.
    Arr<ElementId> ids = {ElementId(1)};
    set.getIds(&ids);
    // The pairs went in with the indices 2, 1, 0 but come out by ascending index.
    EXPECT_THAT(numbers(ids), ElementsAre(4, -1, 6));
    set.getIds(&ids, true);
    EXPECT_THAT(numbers(ids), ElementsAre(4, 6));

    EXPECT_EQ(dumpedText([&](ADumpContext& dc) { set.dump(dc); }),
              "IndexElementIdPairSet::dump() size=3\n   0) index=0 id=4\n   1) index=1 id=-1\n"
              "   2) index=2 id=6\n");
}

TEST(IndexElementIdPairSet, RefusesThePositionOfAnotherWalk) {
    ReportRecorder reports;
    IndexElementIdPairSet set, other;
    set.insert(1, ElementId(7));
    IndexElementIdPairSetIter walk(set);
    EXPECT_THROW(walk.assign(IndexElementIdPairSetIter(other)), DbgCrashException);
    // The refused walk must keep its old position, so the sets have to be compared before anything
    // is taken over.
    EXPECT_EQ(walk.getElementId(), ElementId(7));
}

// Ids named in the order trade places only among themselves. In 5, 1, 7, 3 the ids 3 and 5 hold
// the first and last places; the order 3, 5 puts 3 first and 5 last, while 1 and 7 stay.
TEST(ElemIdUtil, OrdersTheChosenIdsAmongTheirOwnPlaces) {
    const ElementId one(1), three(3), five(5), nine(9);
    const auto ordered = [](const std::vector<ElementId>& order) {
        Arr<ElementId> ids = {ElementId(5), ElementId(1), ElementId(7), ElementId(3)};
        ElemIdUtil::orderArr(ids, order.data(), int(order.size()));
        return numbers(ids);
    };
    EXPECT_THAT(ordered({three, five}), ElementsAre(3, 1, 7, 5));
    // An id that the array lacks, 9, and the repeated 3 make no difference to the result.
    EXPECT_THAT(ordered({three, nine, three, five}), ElementsAre(3, 1, 7, 5));
    // A single chosen id has only its own place to go to.
    EXPECT_THAT(ordered({one}), ElementsAre(5, 1, 7, 3));
    EXPECT_THAT(ordered({}), ElementsAre(5, 1, 7, 3));
}

} // namespace
