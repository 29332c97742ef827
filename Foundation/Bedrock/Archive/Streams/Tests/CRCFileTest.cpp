/*
 * Tests CRCFile and its block codes by writing data through one stream into memory and reading it
 * back through another. `encoded` and `decoded` are the two halves of that round trip, and damage
 * is put in between them. Fixed expected bytes pin the format down, since a round trip alone would
 * also pass if writer and reader changed together. Further tests cover flushing, seeking and
 * arbitrary input.
 */
#include "Bedrock/Archive/Streams/CRCFile.h"

#include "Bedrock/Archive/Streams/Adler32.h"
#include "Bedrock/Archive/Streams/CRCBlock.h"
#include "Bedrock/Archive/Streams/CRCParameters.h"
#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

using namespace std::string_literals;
using CRCBlock::FullCapacity;

namespace {

// The file is declared before the stream that points to it, so it is also destroyed after it.
struct Checked {
    explicit Checked(const std::string& bytes = {}) : file(bytes) { stream.startCheckingCRC(true); }
    TestFile file;
    CRCFile stream{&file};
};

std::string encoded(const std::string& data) {
    Checked writer;
    writeAll(writer.stream, data);
    // The last block is complete only after closing, so the bytes are taken afterwards.
    writer.stream.Close();
    return writer.file.bytes;
}

std::string decoded(const std::string& bytes) {
    Checked reader(bytes);
    return readAll(reader.stream);
}

// Counts bits from the lowest of each byte: bit 10 is bit 2 of byte 1.
void flip(std::string& bytes, std::size_t bit) { bytes[bit / 8] ^= char(1 << bit % 8); }

// Rows are not aligned to bytes. The second starts at bit 65, so 'a' (0x61) appears shifted by one
// as 0xC2. The third starts at bit 130: shifted by two, 'a' gives 0x84 in its first byte, and the
// last set bit of the second row makes that 0x85.
TEST(CRCFile, WritesTheDocumentedBlocks) {
    // Three rows of 65 bits: the data with 4 bytes of padding, then two checksum rows, which both repeat it.
    EXPECT_EQ(encoded("abc"), "abc\0\0\0\0\x80"
                              "\xC2\xC4\xC6\0\0\0\0\0"
                              "\x85\x89\x8D\x01\0\0\0\0"
                              "\x02"s);

    // The largest block of each code, as an independent bit-by-bit encoder makes it.
    const struct {
        UINT dataBytes, blockBytes, adler;
    } cases[] = {{64896, 65249, 0x950C94BA}, {5081, 5174, 0x8F2A50A1}, {1274, 1350, 0xACAE6901},
                 {548, 607, 0xD3521711},     {256, 307, 0x94A08C15},   {105, 145, 0x1457435C},
                 {40, 71, 0xC7541BE1},       {7, 25, 0x15CF027E}};
    for (const auto& test : cases) {
        std::string data;
        for (UINT i = 0; i < test.dataBytes; ++i) data += char(i * i % 251);
        const std::string block = encoded(data);
        EXPECT_EQ(block.size(), test.blockBytes);
        // A checksum stands in for the expected block, which would be too long to list.
        EXPECT_EQ(Adler32::accumulate(1, block.data(), UINT(block.size())), test.adler) << test.dataBytes;
    }
}

// A reader knows only the size of a block, so that size alone must lead to the code and the shape
// that the writer chose.
TEST(CRCParameters, AReaderFindsTheWritersCodeAndShapeForEverySize) {
    UINT previous = 0;
    for (UINT size = 1; size <= FullCapacity; ++size) {
        const CRCParameters& code = CRCParameters::forDataBytes(size);
        const CRCBlockShape written = code.shapeForData(size);
        const CRCBlockShape read = code.shapeOfBlock(written.bytes());
        ASSERT_EQ(&CRCParameters::forBlockBytes(written.bytes()), &code) << size;
        ASSERT_EQ(std::pair(read.rows, read.columns), std::pair(written.rows, written.columns)) << size;
        // The unused capacity must be small enough for the block's length field.
        ASSERT_LT(code.capacity(written.bytes()) - size, 1u << code.lengthFieldBits) << size;
        // The exchange hands over the previous block size and stores this one for the next round.
        ASSERT_GE(written.bytes(), std::exchange(previous, written.bytes()))
            << "a flushed block must be covered";
    }
    EXPECT_EQ(CRCParameters::forBlockBytes(65536).capacity(65536), FullCapacity);
}

TEST(CRCFile, CorrectsTheDamageThatItsTestModeInjectsAtEverySize) {
    // The recorder must stay empty to the end: damage injected by the test mode is corrected
    // without a warning.
    const ReportRecorder reports;
    std::vector<UINT> sizes = {256,   257, 548, 549, 1274, 1275, 5081, 5082, FullCapacity, FullCapacity + 1,
                               200000};
    // Besides all small sizes, the list has those on both sides of the points where the code or
    // the number of blocks changes.
    for (UINT size = 0; size <= 200; ++size) sizes.push_back(size);
    for (const bool inject : {false, true}) {
        DebugModes::DebugModeManager::getInstance().setMode(u"TestCRCFile", inject);
        for (const UINT size : sizes)
            ASSERT_TRUE(decoded(encoded(randomBytes(size))) == randomBytes(size)) << size;
        // Shows that the mode really changes the written bytes; otherwise the round trips would
        // prove nothing.
        EXPECT_EQ(encoded("abc")[0] != 'a', inject);
    }
    EXPECT_TRUE(reports.warnings.empty());
}

TEST(CRCFile, RepairsOneBitInEveryColumnBehindAPreamble) {
    const std::string data = randomBytes(100000);
    std::string bytes = encoded(data);
    // A row has 255 bits, so this hits column c in row 7 * c: one bad bit per column, which is
    // what the code can repair. The last hit is at bit 453644, still in the first block.
    for (std::size_t column = 0; column < 255; ++column) flip(bytes, column * 7 * 255 + column);
    // Lies at the very end, among the checksum rows of the last block, and so gives the one
    // warning about a checksum.
    flip(bytes, 8 * bytes.size() - 10);

    const ReportRecorder reports;
    TestFile file("twelve bytes" + bytes);
    CRCFile stream(&file);
    // The preamble has no checksums, so it is read with checking off. Its size is set before
    // checking starts, so that the blocks are counted from behind it.
    stream.startCheckingCRC(false);
    char preamble[12];
    EXPECT_EQ(std::string(preamble, stream.Read(preamble, 12)), "twelve bytes");
    stream.setPreambleSize(12);
    stream.startCheckingCRC(true);
    EXPECT_TRUE(readAll(stream) == data);
    EXPECT_EQ(stream.GetLength(), 100282u);
    std::vector<AString> expected(255, u"Error-correcting codes rescued 1 bit(s)!");
    expected.push_back(u"Error-correcting codes detect bad bits, but only in a checksum.");
    EXPECT_EQ(reports.warnings, expected);
}

TEST(CRCFile, WritesOnAfterAFlush) {
    const std::string data = randomBytes(140000);
    Checked writer;
    std::size_t done = 0;
    // The repeated 3 flushes with nothing new; the later values stop just before, at and just
    // after a full block.
    for (const std::size_t end : {3, 3, 300, 64890, 64896, 64897, 140000}) {
        writeAll(writer.stream, data.substr(done, end - done));
        done = end;
        writer.stream.actuallyFlush();
        EXPECT_EQ(writer.stream.GetPosition(), done);
        // The file must equal one written in a single go, so a flushed partial block has to be
        // replaced when more data follows.
        EXPECT_TRUE(writer.file.bytes == encoded(data.substr(0, done))) << done;
    }
    EXPECT_EQ(thrownCause<CFileException>([&] { writer.stream.Seek(-1, CFile::current); }),
              CFileException::badSeek);
}

TEST(CRCFile, SeeksWithinTheDataOnly) {
    const std::string data = randomBytes(200000);
    for (const bool absolute : {false, true}) {
        DebugModes::DebugModeManager::getInstance().setMode(u"CRCUseAbsoluteSeek", absolute);
        Checked reader(encoded(data));
        // The targets go back and forth across blocks and include both block boundaries. At
        // 200000, the end, the read gives nothing, and at 199999 one byte.
        for (const UINT target :
             {150000u, 149000u, 5u, 200000u, 2 * FullCapacity, FullCapacity, 0u, 199999u, 70000u}) {
            ASSERT_EQ(reader.stream.Seek(target, CFile::begin), target);
            char bytes[3];
            EXPECT_EQ(std::string(bytes, reader.stream.Read(bytes, 3)), data.substr(target, 3));
        }
        // The last read ended at 70003, so this aims one byte before the start. The failed seek
        // must leave the position alone.
        EXPECT_EQ(thrownCause<CFileException>([&] { reader.stream.Seek(-70004, CFile::current); }),
                  CFileException::badSeek);
        EXPECT_EQ(reader.stream.GetPosition(), 70003u);
        EXPECT_EQ(thrownCause<CFileException>([&] { reader.stream.Seek(200001, CFile::begin); }),
                  CFileException::badSeek);
        reader.stream.restartCRC();
        // After the restart the stream delivers the file's bytes as they are, checksums included.
        EXPECT_TRUE(readAll(reader.stream) == reader.file.bytes);
    }
}

TEST(CRCFile, AnyBytesGiveDataOrAnException) {
    const ReportRecorder reports;
    // Sizes grow by about a twentieth, which covers small ones densely and large ones in few
    // steps.
    for (UINT size = 1; size < 70000; size += 1 + size / 20) {
        const int cause =
            thrownCause<CFileException>([&] { EXPECT_LT(decoded(randomBytes(size, size)).size(), size); });
        // The smallest block has 25 bytes, so shorter input must end in an exception. Longer input
        // may pass as data, but then has to be shorter than what was read.
        EXPECT_TRUE(cause == CFileException::endOfFile || (cause == NothingThrown && size >= 25)) << size;
    }
}

} // namespace
