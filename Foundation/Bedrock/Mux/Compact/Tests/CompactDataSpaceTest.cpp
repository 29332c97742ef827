/*
 * Exercises a data space as the owner of eight models: sharing its files by path, refusing a wrong
 * path list, ordering models by use and withdrawing expansion archives. Blocks are written and
 * read through the calling thread's locators, so the tests also cover what those locators still
 * hold when a space goes away. The last test checks that the stored form of a pointer loses no
 * bits.
 */
#include "Bedrock/Mux/Compact/CompactDataSpace.h"

#include "Bedrock/Mux/Compact/ManageCompactMemory.h"
#include "Bedrock/Mux/Compact/SerializableCompactMemoryPointer.h"
#include "Bedrock/Mux/Compact/Tests/CompactStore.h"
#include "Testing/CommentRecorder.h"
#include "Testing/ReportRecorder.h"

#include <optional>

namespace {

using CompactDataSpaceTest = CompactStoreTest;

TEST_F(CompactDataSpaceTest, ItsEightFilesCanBeReadByPath) {
    std::optional<CompactDataSpace> space(std::in_place);
    space->engageCaching();
    CompactMemoryGenericPointer pointer = store(manageCompactMemory().getLocator(*space, 5), "abc");
    // Engaging again must keep the models, or the block just stored would be lost.
    space->engageCaching();

    Arr<AString> paths;
    space->visitDataSpacePaths([&](const AString& path) { paths.push_back(path); });
    CompactDataSpace reader;
    reader.engageCaching(&paths);
    // Taken before freeBlock() receives the original. The copy still names the block, whose bytes
    // outlast the freeing and are read at the end.
    const CompactMemoryGenericPointer copy = SerializableCompactMemoryPointer(pointer).toGenericPointer();
    manageCompactMemory().getLocator(*space, pointer).freeBlock(pointer);

    const CommentRecorder journal;
    const std::weak_ptr<CompactMemoryModel> model = space->getModel(5);
    const CompactMemoryLocator& ofReader = manageCompactMemory().getLocator(reader, copy);
    space.reset(); // while a locator holds one of its models
    EXPECT_TRUE(model.expired()) << "its file still takes disk space";
    EXPECT_TRUE(ofReader.model());
    // 12 bytes are four of length, four of checksum, "abc" and one of padding.
    EXPECT_EQ(journal.comments,
              (std::vector<AString>{u"compact data space: 1 blocks, occupying total of 12 bytes",
                                    u"freed 1 blocks"}));
    EXPECT_EQ(fetch(manageCompactMemory().getLocator(reader, copy), copy), "abc");
}

TEST_F(CompactDataSpaceTest, StaysUnengagedWithTheWrongNumberOfPaths) {
    const ReportRecorder reports;
    CompactDataSpace space;
    const Arr<AString> none;
    // An empty list is not the same as no list: null means new files, while a list must name one
    // file for each model.
    space.engageCaching(&none);
    EXPECT_FALSE(space.isCachingEngaged());
    EXPECT_FALSE(space.getModel(0));
    EXPECT_THROW(space.getModelChecked(0), DbgCrashException);
    space.invalidateArchive();
    EXPECT_EQ(reports.warnings,
              (std::vector<AString>{u"Must contain AccumulatorCount strings or be omitted entirely.",
                                    u"CompactDataSpace is not engaged; cannot invalidateArchive"}));
}

TEST_F(CompactDataSpaceTest, TheBalancerPutsTheEmptiestModelsFirst) {
    CompactDataSpace space;
    space.engageCaching();
    space.getModel(3)->reserveFileSpace(100);
    space.getModel(5)->reserveFileSpace(52);
    // Untouched models keep their numerical order; then comes 5 with 52 bytes, then 3 with 100.
    EXPECT_EQ(space.getBalancer().order, (std::array<BYTE, 8>{0, 1, 2, 4, 6, 7, 5, 3}));
}

TEST_F(CompactDataSpaceTest, InvalidatingWithdrawsTheExpansionArchivesOfAllLocators) {
    CompactDataSpace space;
    space.engageCaching();
    CompactMemoryLocator locator;
    locator.attach(space.getModel(7));
    // The int is never used as an archive; the test asks only whether the locator still has one.
    const auto standIn = std::make_shared<int>();
    locator.setExpansionArchive(std::reinterpret_pointer_cast<AArchive>(standIn));
    EXPECT_TRUE(locator.expansionArchive());
    space.invalidateArchive();
    EXPECT_FALSE(locator.expansionArchive());
}

TEST(SerializableCompactMemoryPointer, KeepsBothHalves) {
    CompactMemoryGenericPointer pointer;
    // The low half, 0xF0000004, is negative as an int, so a sign-extending conversion would spoil
    // the 5 and the model's index above it.
    pointer.setCompactAddress(3, 0x5'F000'0004);
    const CompactMemoryGenericPointer copy = SerializableCompactMemoryPointer(pointer).toGenericPointer();
    EXPECT_EQ(copy.getFileOffset(), 0x5'F000'0004u);
    EXPECT_EQ(copy.accumulatorIndex(), 3);
}

} // namespace
