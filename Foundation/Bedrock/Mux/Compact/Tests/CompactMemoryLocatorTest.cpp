/*
 * Pins down the block format and what a locator does when bytes, lengths or pointers are wrong.
 * The tests store blocks through a locator, damage the mapped bytes or the file directly, and read
 * again, comparing the payload, the exception's cause and the recorded warnings. A single flipped
 * bit in a checksum or payload must be repaired, while a wrong length or pointer must be refused.
 * Others follow the window as it moves, grows, is limited by the address space or outlives the
 * locator's use of it.
 */
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Mux/Compact/CompactMemoryView.h"
#include "Bedrock/Mux/Compact/Tests/CompactStore.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <cstring>
#include <random>
#include <sys/resource.h>

using namespace std::string_literals;

namespace {

// Attaches a locator to model 3, so pointers need index 3 to be accepted. The base class has set
// up the folder before the model is made, and the recorder is declared first so that it still
// listens while the locator and model are destroyed.
class CompactMemoryLocatorTest : public CompactStoreTest {
protected:
    CompactMemoryLocatorTest() { locator.attach(model); }

    // Builds the pointer by hand, so that it can name places where no block begins.
    int causeOfReading(UInt64 offset, BYTE index = 3) {
        CompactMemoryGenericPointer pointer;
        pointer.setCompactAddress(index, offset);
        return thrownCause<Archive::Exception>([&] { locator.getBlock(pointer); });
    }

    ReportRecorder reports;
    const std::shared_ptr<CompactMemoryModel> model = std::make_shared<CompactMemoryModel>(3);
    CompactMemoryLocator locator;
};

TEST_F(CompactMemoryLocatorTest, WritesTheDocumentedBlocks) {
    const CompactMemoryGenericPointer first = store(locator, "abc");
    EXPECT_EQ(std::pair(first.getFileOffset(), int(first.accumulatorIndex())), std::pair(4ull, 3));
    // Eight bytes of header and three of payload; the padding byte is not counted.
    EXPECT_EQ(first.tempFilespaceUsage(locator), 11u);
    store(locator, "");
    store(locator, std::string(65520, 0));
    store(locator, std::string(65520, 0) + "a");
    store(locator, "abc");

    // Length, Adler-32, payload and padding to a multiple of four. The low sum of "abc" is 1 + 97
    // + 98 + 99 = 295 = 0x127, the high one 98 + 196 + 295 = 589 = 0x24D, stored with the low byte
    // first.
    const std::string abc = "\3\0\0\0"
                            "\x27\x01\x4D\x02"
                            "abc\0"s;
    // With zeros the low sum stays 1 and the high one grows by 1 a byte, to 65520 = 0xFFF0, just
    // below the modulus 65521.
    const std::string zeros(65520, 0), checksumOfZeros = "\1\0\xF0\xFF"s;
    // The first four bytes of the file belong to no block. The empty payload adds only a length of
    // zero, without a checksum.
    std::string expected = "\0\0\0\0"s + abc + "\0\0\0\0"s;
    expected += "\xF0\xFF\0\0"s + checksumOfZeros + zeros;
    // One byte more than a chunk needs a second checksum. Both checksums precede the payload; that
    // of "a" has 1 + 97 = 98, the letter b, in both sums.
    expected += "\xF1\xFF\0\0"s + checksumOfZeros + "b\0b\0"s + zeros + "a\0\0\0"s + abc;
    expected.resize(2 * MiB);
    EXPECT_TRUE(contentOf(model->path()) == expected);
}

TEST_F(CompactMemoryLocatorTest, RepairsAnyBitOfChecksumOrPayload) {
    const std::string payload = randomBytes(50);
    const CompactMemoryGenericPointer pointer = store(locator, payload);
    // Starts after the 32 bits of the length, which has no repair. Bits 32 to 63 are the checksum,
    // and the 50 bytes of payload end at byte 58.
    for (UINT bit = 32; bit < 8 * 58; ++bit) {
        locator.locateBlock(4)[bit / 8] ^= BYTE(1 << bit % 8);
        reports.warnings.clear();
        ASSERT_EQ(fetch(locator, pointer), payload);
        // Must add no warning: the first read has already corrected the mapped bytes.
        fetch(locator, pointer);
        ASSERT_EQ(reports.warnings,
                  std::vector<AString>{bit < 64 ? u"Checksum in the temporary file fixed itself, but not data"
                                                : u"Hooray, checksums fixed the temporary file"});
    }
}

TEST_F(CompactMemoryLocatorTest, HandsOutAPayloadBeyondRepairWithAWarning) {
    const CompactMemoryGenericPointer pointers[] = {store(locator, "abc"), store(locator, "abc")};
    for (const CompactMemoryGenericPointer& pointer : pointers) {
        // Changes far more than one bit, which the checksum cannot undo.
        std::memcpy(locator.getBlock(pointer).buffer(), "xyz", 3);
        EXPECT_EQ(fetch(locator, pointer), "xyz");
    }
    EXPECT_EQ(reports.warnings, std::vector<AString>(2, u"Unfixable corruption in the temporary file"));
}

TEST_F(CompactMemoryLocatorTest, ADamagedLengthOrPointerIsCorruptDataAndHarmsNoOtherBlock) {
    store(locator, randomBytes(1000));
    store(locator, randomBytes(5 * MiB));
    const std::string before = contentOf(model->path());
    // 4,294,705,096 bytes need 65,549 checksums; with these and the length, the block takes
    // exactly 2^32 bytes, too many for a UINT. One byte fewer just fits before padding, but is far
    // longer than the file.
    std::vector<UINT> lengths = {4294705095, 4294705096, 0xFFFFFFFF};
    // Each length that differs from the true 1000 in one bit.
    for (int bit = 0; bit < 32; ++bit) lengths.push_back(1000 ^ 1u << bit);
    for (const UINT length : lengths) {
        std::memcpy(locator.addressInView(4, 4), &length, 4);
        EXPECT_EQ(causeOfReading(4), Archive::CorruptData) << length;
    }
    // 0x3E8 is 1000, the true length.
    std::memcpy(locator.addressInView(4, 4), "\xE8\3\0\0", 4);

    // The first block spans bytes 4 to 1011, so 8, 500 and 1008 lie inside it; 6 MiB is past the
    // end of the second, which holds 5 MiB.
    for (const UInt64 offset : {0ull, 8ull, 500ull, 1008ull, 6ull * MiB, 8ull * MiB - 4, 1ull << 60})
        EXPECT_EQ(causeOfReading(offset), Archive::CorruptData) << offset;
    EXPECT_EQ(causeOfReading(4, /*index=*/2), Archive::CorruptData);
    EXPECT_EQ(causeOfReading(4), NothingThrown);
    // No refused read may have altered the file in an attempt to repair it.
    EXPECT_TRUE(contentOf(model->path()) == before);
}

TEST_F(CompactMemoryLocatorTest, AFlippedLengthIsCorruptDataEvenIfItEndsOnABlockBoundary) {
    constexpr UINT Length = 1014; // with two bytes of padding, 1,024 bytes a block
    for (int i = 0; i < 4; ++i) store(locator, randomBytes(Length));
    // 1015 still pads to 1,024 bytes; 2038 and 3062 give 2,048 and 3,072, the ends of the second
    // and third blocks. The block boundary alone therefore cannot expose the wrong length.
    for (const UINT length : {Length ^ 1, Length ^ 1024, Length ^ 2048}) {
        std::memcpy(locator.addressInView(4, 4), &length, 4);
        EXPECT_EQ(causeOfReading(4), Archive::CorruptData) << length;
    }
}

TEST_F(CompactMemoryLocatorTest, TellsAFlipInTheLengthFromOneInThePayloadThatExplainsTheChecksumToo) {
    const std::string payload = "\0\0\1"s; // has the Adler-32 of "\1\0"
    const CompactMemoryGenericPointer pointer = store(locator, payload);
    BYTE* const block = locator.locateBlock(pointer.getFileOffset());
    // The length turns from 3 into 2. The payload then reads as two zeros, and flipping the lowest
    // bit of the first would satisfy the checksum, yet that repair would be wrong.
    block[0] ^= 1;
    EXPECT_EQ(causeOfReading(pointer.getFileOffset()), Archive::CorruptData);
    block[0] ^= 1;
    EXPECT_THAT(reports.warnings, testing::IsEmpty());

    // Now the length is right and the payload reads 1 0 1. A length of 2 would satisfy the
    // checksum at once, but the payload is what has to be corrected.
    block[8] ^= 1; // the first byte of the payload
    EXPECT_EQ(fetch(locator, pointer), payload);
}

TEST_F(CompactMemoryLocatorTest, RefusesWhatItCannotStoreWhole) {
    // Claims a length that its content does not have.
    struct Liar : TestFile {
        UInt64 GetLength() const override { return length; }
        UInt64 length = 10;
    } file;
    EXPECT_EQ(thrownCause<CFileException>([&] { locator.storeFile(file); }), CFileException::endOfFile);
    // The first makes a block of 2^32 bytes; the second would pass for 1 if it were cut to 32
    // bits.
    for (const UInt64 length : {4294705096ull, (1ull << 32) + 1}) {
        file.length = length;
        EXPECT_EQ(thrownCause<Archive::Exception>([&] { locator.storeFile(file); }), Archive::CorruptData);
    }
    // Only a warning: 20,971,520 bytes of payload, 321 checksums of four bytes and the length make
    // 20,972,808.
    locator.reserveBlock(20 * MiB);
    EXPECT_EQ(reports.warnings,
              std::vector<AString>{u"Unparsed element size 20972808 is bigger than the soft limit 20971520"});
}

TEST_F(CompactMemoryLocatorTest, ABlockKeepsItsWindowWhileTheLocatorMovesOn) {
    model->resizeMapping(8 * MiB);
    ReservedBlock held = locator.reserveBlock(3);
    locator.releaseView(/*giveBack=*/true);
    locator.attach(model);
    const CompactMemoryBlock alsoHeld = locator.getBlock(store(locator, "second"));
    model->reserveFileSpace(4 * MiB);
    const std::string payload(1000, 'x');
    const CompactMemoryGenericPointer far = store(locator, payload);
    // The new block lies beyond 4 MiB, so the locator's window has left the start of the file,
    // where the held block is.
    EXPECT_FALSE(locator.canAccomodateBlock(held.pointer));
    model->resizeMapping(16 * MiB);

    // Written through the old window and read back through the locator's own, although the file
    // has grown in between.
    std::memcpy(held.block.buffer(), "abc", 3);
    locator.writeChecksums(held);
    EXPECT_EQ(fetch(locator, held.pointer), "abc");
    EXPECT_EQ(fetch(locator, far), payload);
    model->close();
    EXPECT_EQ(pathOfFailure([&] { fetch(locator, far); }), model->path());
    EXPECT_TRUE(locator.releaseView(/*giveBack=*/false));
    // The block still holds its window, so its bytes stay readable after the model is closed.
    EXPECT_EQ(std::memcmp(alsoHeld.buffer(), "second", 6), 0);
}

TEST_F(CompactMemoryLocatorTest, OnlyGoingBackEnlargesTheWindow) {
    model->reserveFileSpace(15 * MiB);
    // A walk forward moves the window along without enlarging it.
    for (UInt64 offset = 0; offset < 15 * MiB; offset += MiB) locator.addressInView(offset, 4);
    EXPECT_EQ(locator.view()->window().size, 2 * MiB);
    // Alternates between 0 and 14 MiB, until one window covers both places.
    for (int i = 0; i < 10; ++i) locator.addressInView(i % 2 * 14 * MiB, 4);
    EXPECT_EQ(locator.view()->window().size, 16 * MiB);
}

#if !defined(__SANITIZE_ADDRESS__) &&                                                                        \
    !defined(__SANITIZE_THREAD__) // they need more address space than there is
TEST_F(CompactMemoryLocatorTest, ReadsAFileThatIsLargerThanTheAddressSpace) {
    const AString path = folder + u"large";
    writeContent(path, "");
    constexpr UInt64 size = 4ull << 30;
    // Extends the file without writing data, so each byte reads as zero.
    std::filesystem::resize_file(platform::toNative(path), size);
    locator.attach(std::make_shared<CompactMemoryModel>(path, 3));

    rlimit before;
    getrlimit(RLIMIT_AS, &before);
    // Lowers just the soft limit, to half the file's size; with the hard limit untouched, the old
    // value can be restored below for the rest of the process.
    const rlimit limit = {2ull << 30, before.rlim_max};
    setrlimit(RLIMIT_AS, &limit);
    // The fixed seed gives the same offsets in each run.
    std::mt19937_64 random(1);
    for (int i = 0; i < 1000; ++i) EXPECT_EQ(*locator.addressInView(random() % size, 1), 0);
    EXPECT_EQ(locator.view()->window().size, 2 * MiB);
    setrlimit(RLIMIT_AS, &before);
}
#endif

TEST_F(CompactMemoryLocatorTest, AReadOnlyFileIsRepairedInMemoryAndMayBeCutOff) {
    const CompactMemoryGenericPointer whole = store(locator, "abc");
    const CompactMemoryGenericPointer cut = store(locator, randomBytes(20000));
    // Keeps the small block, which ends at byte 16, and cuts through the one of 20,000 bytes after
    // it.
    std::string bytes = contentOf(model->path()).substr(0, 5000);
    // The first byte of "abc", after the four leading bytes and the header of eight.
    bytes[12] ^= 1;
    writeContent(folder + u"copy", bytes);

    locator.attach(std::make_shared<CompactMemoryModel>(folder + u"copy", 3));
    EXPECT_EQ(fetch(locator, whole), "abc");
    EXPECT_EQ(causeOfReading(cut.getFileOffset()), Archive::CorruptData);
    EXPECT_EQ(causeOfReading(MiB), Archive::CorruptData);
    EXPECT_THROW(locator.reserveBlock(1), DbgCrashException);
    // The repaired bit is still wrong on disk.
    EXPECT_TRUE(contentOf(folder + u"copy") == bytes);
}

TEST_F(CompactMemoryLocatorTest, TheTestModeRepairsItsOwnDamageAndCountsFreedBytes) {
    DebugModes::DebugModeManager::getInstance().setMode(u"TestCompactMemoryChecksums", true);
    {
        // A separate locator, attached after the mode is set. Its scope ends before the warnings
        // are checked, because an ErrorCorrectionTestLogger reports unrepaired damage when it is
        // destroyed.
        CompactMemoryLocator tested;
        tested.attach(model);
        // No chunk, a tiny one, eleven, and one byte more than a single chunk holds.
        for (const UINT size : {0, 1, 700000, 1, 65521}) {
            CompactMemoryGenericPointer pointer = store(tested, randomBytes(size));
            EXPECT_TRUE(fetch(tested, pointer) == randomBytes(size));
            tested.freeBlock(pointer);
            // Freeing again must not count: five blocks are expected below, not ten.
            tested.freeBlock(pointer);
        }
    }
    EXPECT_TRUE(reports.warnings.empty());
    EXPECT_EQ(model->statistics().blocksFreed, 5u);
    EXPECT_EQ(model->statistics().bytesFreed, model->statistics().bytesAllocated);
}

TEST_F(CompactMemoryLocatorTest, APointerIsNeverOverwritten) {
    CompactMemoryGenericPointer first = store(locator, "a"), second = store(locator, "b");
    EXPECT_THROW(first = std::move(second), DbgCrashException);
    EXPECT_THROW(first.assignGenericFromReusable(second), DbgCrashException);
    // Both pointers must survive the refused assignments unchanged.
    EXPECT_EQ(fetch(locator, first) + fetch(locator, second), "ab");
}

} // namespace
