/*
 * Exercises arrays that keep their elements in files: records of fixed size, and many growing
 * integer arrays that share storage. The tests compare contents after resizing and interleaved
 * growth, and use a simulated full disk to check that a failed append changes neither sizes nor
 * neighbouring data.
 */
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Bedrock/Storage/LargeFiles/FileBasedIntArrArr.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <array>
#include <random>

namespace {

using Five = std::array<char, 5>;

TEST(FileBasedArr, ShrinksAndGrowsWithoutLeavingAFile) {
    FileBasedArr<Five> records;
    for (char i = 0; i < 5; ++i) records.appendOne({i, 0, 0, 0, i});
    records.resize(2);
    // Fills indexes 2 to 19,999, so the records 2 to 4 cut off before must not reappear.
    records.resize(20'000, {9, 9, 9, 9, 9});
    records.setAt(2, {7});
    EXPECT_EQ(records.getAt(1), (Five{1, 0, 0, 0, 1}));
    EXPECT_EQ(records.getAt(2), Five{7});
    EXPECT_EQ(records.getAt(3), records.getAt(19'999));
    Arr<AString> files;
    FileUtil::listFileNames(FileUtil::tempDirectory(), u"OstinArr*", files);
    EXPECT_TRUE(files.empty());

    const ReportRecorder reports;
    // Index 20,000 is one past the last. Writing there is a fatal diagnostic, reading there a file
    // exception.
    EXPECT_THROW(records.setAt(20'000, {}), DbgCrashException);
    EXPECT_THROW(records.resize(-1), DbgCrashException);
    EXPECT_EQ(thrownCause<CFileException>([&] { records.getAt(20'000); }), CFileException::genericException);
}

TEST(FileBasedArr, AHalfWrittenRecordShiftsNoOther) {
    FileBasedArr<Int64> numbers;
    numbers.appendOne(1);
    {
        // The first number takes 8 bytes, which leaves 4, half of the next one. As -1 has all bits
        // set, leftovers would spoil the 2 appended later.
        const FullDisk disk(12);
        EXPECT_EQ(thrownCause<CFileException>([&] { numbers.appendOne(-1); }), CFileException::diskFull);
    }
    numbers.appendOne(2);
    EXPECT_EQ(numbers.size(), 2);
    EXPECT_EQ(numbers.getAt(1), 2);
}

TEST(FileBasedIntArrArr, ArraysGrowThroughTheirSizeClassesWithoutMixing) {
    FileBasedIntArrArr arrays;
    std::vector<Arr<int>> expected;
    std::minstd_rand random;
    for (int step = 0; step < 4000; ++step) {
        // Adds an array at steps 0, 200, up to 3800, so 20 in all, and the index below never
        // divides by zero.
        if (step % 200 == 0) {
            expected.emplace_back(step / 200);
            EXPECT_EQ(arrays.appendOne(expected.back()), int(expected.size()) - 1);
        }
        const int index = int(random() % expected.size());
        // Each step appends its own number, so an element that strayed into another array would
        // show in the final comparison.
        arrays.getAt(index).appendOne(step);
        expected[std::size_t(index)].appendOne(step);
    }
    for (int i = 0; i < arrays.size(); ++i) {
        const FileIntArrHandle array = arrays.getAt(i);
        Arr<int> values;
        for (int j = 0; j < array.size(); ++j) values.appendOne(array.getAt(j));
        EXPECT_TRUE(values == expected[std::size_t(i)]) << i;
    }
}

TEST(FileBasedIntArrArr, ReusesAFreedBlockAndSurvivesAFullDisk) {
    FileBasedIntArrArr arrays;
    FileIntArrHandle first = arrays.getAt(arrays.appendOne());
    // The ninth element outgrows the block of 8 integers (32 bytes), which becomes free for the
    // second array.
    for (int i = 0; i < 9; ++i) first.appendOne(i);
    const FullDisk disk(32); // one block of the smallest class
    FileIntArrHandle second = arrays.getAt(arrays.appendOne({0, 1, 2, 3, 4, 5, 6, 7}));
    EXPECT_EQ(thrownCause<CFileException>([&] { second.appendOne(8); }), CFileException::diskFull);
    EXPECT_EQ(arrays.getAt(1).size(), 8);
    EXPECT_EQ(second.getAt(7), 7);
    EXPECT_EQ(first.getAt(8), 8);
}

} // namespace
