/*
 * Checks the stored bytes of the map against files put together by hand. An empty map is stored to
 * get the class definitions that precede the data, and a count and pairs are appended to them.
 * Such files are also loaded and stored again, so that what loading did to the pairs shows in the
 * bytes.
 */
#include "Bedrock/Archive/Values/Int2ElementIdMapWrap.h"
#include "Bedrock/Archive/Graph/Tests/ArchiveTesting.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

namespace {

using spelled::u32;
using Pairs = std::vector<std::pair<int, int>>;

std::string storedMap(const Int2ElementIdMapWrap& map) {
    TestWriter writer;
    writer.archive.StoreModel(&map, Int2ElementIdMapWrap::s_GetARunTimeClass(), {});
    return writer.close();
}

std::string classDefinitions() {
    const std::string empty = storedMap({});
    // An empty map ends with its count of zero, so cutting off one `u32` leaves just what stands
    // before the count.
    return empty.substr(0, empty.size() - u32(0).size());
}

std::string fileOf(const Pairs& pairs) {
    std::string bytes = classDefinitions() + u32(std::uint32_t(pairs.size()));
    for (const auto& [key, id] : pairs) bytes += u32(key) + u32(id);
    return bytes;
}

std::string loadedAndStored(const Pairs& pairs) {
    return storedMap(*TestReader(fileOf(pairs)).load<Int2ElementIdMapWrap>());
}

TEST(Int2ElementIdMapWrap, IsStoredAsItsCountAndItsPairsInOrder) {
    Int2ElementIdMapWrap map;
    map[5] = ElementId(50);
    map[-2]; // takes the invalid id
    // Key -2 was inserted last but is stored first, as the map is ordered by key.
    EXPECT_EQ(storedMap(map), fileOf({{-2, -1}, {5, 50}}));
    EXPECT_NE(classDefinitions().find(spelled::field("m_map", spelled::Collection | spelled::Object)),
              std::string::npos);
    EXPECT_NE(classDefinitions().find("std::pair< int, ElementId >"), std::string::npos);
}

TEST(Int2ElementIdMapWrap, SortsWhatItLoadsAndDropsARepeatedKey) {
    const ReportRecorder reports;
    EXPECT_EQ(loadedAndStored({{5, 1}, {2, 2}, {9, 3}}), fileOf({{2, 2}, {5, 1}, {9, 3}}));
    // The first of two pairs with key 4 stays, so the id is 1 and the stored count falls from 2 to
    // 1.
    EXPECT_EQ(loadedAndStored({{4, 1}, {4, 2}}), fileOf({{4, 1}}));
}

TEST(Int2ElementIdMapWrap, RefusesACountThatTheFileCannotHold) {
    const ReportRecorder reports;
    // The count announces 2147483632 pairs, but the 8 bytes behind it make up just one.
    EXPECT_EQ(TestReader(classDefinitions() + u32(0x7FFFFFF0) + u32(1) + u32(2)).loadFailure(),
              Archive::CorruptData);
}

} // namespace
