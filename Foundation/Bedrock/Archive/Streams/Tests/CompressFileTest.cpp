/*
 * Sends data through CompressFile into an in-memory file and back, and checks bytes, positions and
 * warnings on the way. compress() yields the finished bytes of a stream and Reader opens such
 * bytes again, so a test can damage, cut or extend them in between. Tests of
 * CompressFileOnEitherThread run once with the worker modes off and once with them on. Those modes
 * and the compression parameters are shared by the whole process, so they have to be set before
 * the stream that depends on them is opened.
 */
#include "Bedrock/Archive/Streams/CompressFile.h"

#include "Bedrock/Archive/Streams/CompressionParameters.h"
#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Storage/MemoryFiles/MemFileHandle.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Bedrock/Tasks/Timing/AProgressCtrl.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"
#include "Testing/ThrownCause.h"

#include <gmock/gmock.h>
#include <list>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Keeps the two low bits of each random byte, so 0xFF becomes 'd' and the text holds only 'a' to
// 'd'. That is about two bits of content per byte: it shrinks to roughly a quarter, but not to
// nearly nothing.
std::string compressible(std::size_t size) {
    std::string text = randomBytes(size);
    for (char& letter : text) letter = char('a' + (letter & 3));
    return text;
}

std::string compress(const std::string& data, bool strong = false) {
    TestFile file;
    CompressFile compressed(&file);
    // An EXPECT and not an ASSERT, because ASSERT returns without a value and this function has
    // one to return.
    EXPECT_TRUE(compressed.OpenCompressStreamWrite(strong));
    writeAll(compressed, data);
    // The result is copied before the destructor of the stream runs, so without this Close it
    // would lack whatever the stream still holds back.
    compressed.Close();
    return file.bytes;
}

void useWorkers(bool on) {
    ManageThreadPool::singleton().onApplicationOpen();
    // Both directions are switched together, so a test that writes and then reads uses the same
    // setting for both.
    for (const TCHAR* mode : {u"CompressAsynchronously", u"DecompressAsynchronously"})
        DebugModes::DebugModeManager::getInstance().setMode(mode, on);
}

// The order of the members matters: the stream takes the address of the file, so the file must be
// built before it and destroyed after it.
struct Reader {
    explicit Reader(const std::string& bytes) : file(bytes) { EXPECT_TRUE(stream.OpenCompressStreamRead()); }
    TestFile file;
    CompressFile stream{&file};
};

class CompressFileOnEitherThread : public testing::TestWithParam<bool> {
    void SetUp() override { useWorkers(GetParam()); }
};
INSTANTIATE_TEST_SUITE_P(OnWorker, CompressFileOnEitherThread, testing::Bool());

TEST_P(CompressFileOnEitherThread, MoreStreamsCanBeOpenThanThePoolHasWorkers) {
    std::list<TestFile> files(ManageThreadPool::singleton().getSlotCount());
    // A list builds each stream in place and never moves it, so the streams need not be movable.
    std::list<CompressFile> streams;
    // All streams are opened before the first one is written, so an open that waited for another
    // stream to finish would hang here.
    for (TestFile& file : files) ASSERT_TRUE(streams.emplace_back(&file).OpenCompressStreamWrite());
    for (CompressFile& stream : streams) {
        writeAll(stream, "abc");
        stream.Close();
    }
    Reader last(files.back().bytes);
    EXPECT_EQ(readAll(last.stream), "abc");
}

TEST_P(CompressFileOnEitherThread, GunzipReadsAStreamThatWasFlushedBeforeItsClose) {
    const std::string data = compressible(200000);
    const CString path = inTestFolder(u"data.gz");
    CFile file(path, CFile::modeCreate | CFile::modeWrite);
    CompressFile compressed(&file);
    ASSERT_TRUE(compressed.OpenCompressStreamWrite());
    // The stream has an asynchronous part exactly when the parameter asked for a worker.
    EXPECT_EQ(compressed.async() != nullptr, GetParam());
    writeAll(compressed, data);
    compressed.Flush();
    // With nothing new written since the first Flush, the second one must do no harm to the
    // stream.
    compressed.Flush();
    EXPECT_EQ(compressed.nUncompressedBytes(), data.size());
    // While writing, GetLength tells the compressed size in the file, whereas nUncompressedBytes
    // counts the 200000 bytes put in.
    EXPECT_EQ(compressed.GetLength(), file.GetLength());
    compressed.Close();

    // gunzip checks the CRC and the length in the trailer itself and replaces data.gz by data, so
    // a zero exit status already means that the stream was complete.
    ASSERT_EQ(std::system(("gunzip '" + platform::toNative(path) + "'").c_str()), 0);
    // Comparing inside EXPECT_TRUE keeps a failure from printing 200000 characters.
    EXPECT_TRUE(contentOf(inTestFolder(u"data")) == data);
}

TEST(CompressFile, AWorkerChangesNoByte) {
    const ReportRecorder reports;
    const std::string data = compressible(300000);
    const std::string expected = compress(data);
    useWorkers(true);
    EXPECT_TRUE(compress(data) == expected);
    Reader reader(expected);
    EXPECT_TRUE(readAll(reader.stream, 777) == data);
    EXPECT_THAT(reports.warnings, IsEmpty());
    EXPECT_EQ(thrownCause<CFileException>([&] { reader.stream.Seek(1, CFile::current); }),
              CFileException::badSeek);
}

TEST_P(CompressFileOnEitherThread, DamagedDataIsNotTakenForTheEnd) {
    const ReportRecorder reports;
    TestFile file;
    CompressFile writer(&file);
    writer.OpenCompressStreamWrite();
    writeAll(writer, "before");
    // The Flush brings all of "before" into the file and the Abort leaves out the regular end, so
    // the bytes appended next stand where a further deflate block would start.
    writer.Flush();
    writer.Abort();
    // The byte 7 is binary 111: the lowest bit marks a final block and the other two give block
    // type 3, which deflate reserves. The decoder must fail there instead of reporting the end of
    // the data.
    const std::string damaged = file.bytes + "\7 is no block type";

    Reader reader(damaged);
    char text[6];
    // Six bytes are exactly "before", so this read succeeds and only the next one meets the
    // damage.
    ASSERT_EQ(reader.stream.Read(text, 6), 6u);
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { reader.stream.Read(text, 6); }), Archive::CorruptData);

    Reader checker(damaged);
    checker.stream.dbgStreamName(u"Walls");
    checker.stream.setCRC32Confidence(ReliableCRC32);
    // Nothing has been read from this stream, so the close itself has to come upon the damage. It
    // turns the error into a warning and still closes the file, once.
    checker.stream.closeExposeChecksumErrors(/*alreadyClosedIsFine=*/false, /*onlyBecauseDebugMode=*/true);
    EXPECT_THAT(reports.warnings,
                ElementsAre(AString("Problem closing Walls compression stream with ReliableCRC32 "
                                    "onlyBecauseDebugMode: decompression data error")));
    EXPECT_EQ(checker.file.closes, 1);
}

TEST(CompressFile, ReportsAWrongChecksumByTheConfidenceInTheFileVersion) {
    std::string damaged = compress("abc");
    // A gzip stream ends with four bytes of CRC and four of length, so this is the first byte of
    // the CRC. The data stays intact, which is why every reader below still gets "abc".
    damaged[damaged.size() - 8] ^= 1;
    const AString problem = u": recorded pre-compression CRC mismatch";
    const ReportRecorder reports;
    const CommentRecorder journal;
    // The three versions yield rising confidence: 15 and 16 lead only to a comment in the journal,
    // 17 to a warning. Each Reader is destroyed at the end of its turn, so its stream is gone
    // before the lists are compared.
    for (const ULONG version : {15, 16, 17}) {
        Reader reader(damaged);
        reader.stream.dbgStreamName(u"S");
        reader.stream.setCRC32Confidence(CompressFile::getCRC32Confidence(version));
        EXPECT_EQ(readAll(reader.stream), "abc");
    }
    EXPECT_THAT(
        journal.comments,
        ElementsAre(u"Ignoring problem #1 closing S compression stream with UnreliableCRC32" + problem,
                    u"Problem closing S compression stream with SomewhatReliableCRC32" + problem));
    EXPECT_THAT(reports.warnings,
                ElementsAre(u"Problem closing S compression stream with ReliableCRC32" + problem));
}

TEST(CompressFile, ShrinksWhatIsRepeatedBetweenPhotos) {
    const std::string photo = randomBytes(200000);
    const std::string icon = randomBytes(3000, /*seed=*/2);
    std::string data = photo;
    for (int i = 0; i < 100; ++i) data += icon;
    data += photo;
    const std::string bytes = compress(data);
    // Random photos do not shrink, so they take up 400000 of the 409000 bytes allowed. The hundred
    // icons, 300000 bytes in the input, must fit into the other 9000, so the repeats have to be
    // found. The second photo lies too far behind the first for the 32 KB window of deflate.
    EXPECT_LT(bytes.size(), 2 * photo.size() + 3 * icon.size());
    Reader reader(bytes);
    EXPECT_TRUE(readAll(reader.stream) == data);
}

TEST(CompressFile, SeeksOnlyForwardInUncompressedBytes) {
    const ReportRecorder reports;
    const std::string data = compressible(9000);
    Reader reader(compress(data));
    reader.stream.Seek(3000, CFile::current);
    // The position counts uncompressed bytes: 3000 after the first Seek, so this one leads to 4000
    // from the beginning.
    reader.stream.Seek(Int64(reader.stream.GetPosition() + 1000), CFile::begin);
    // Refused are a seek from the end, one step back, and a return to 0 from 4000. None of them
    // may move the stream, as the remaining text must still start at 4000.
    for (const auto& [offset, from] : {std::pair(0, CFile::end), {-1, CFile::current}, {0, CFile::begin}})
        EXPECT_EQ(thrownCause<CFileException>([&] { reader.stream.Seek(offset, from); }),
                  CFileException::badSeek);
    EXPECT_EQ(readAll(reader.stream), data.substr(4000));
    // At the end of the data even a step forward is refused.
    EXPECT_EQ(thrownCause<CFileException>([&] { reader.stream.Seek(1, CFile::current); }),
              CFileException::badSeek);
}

TEST(CompressFile, AForgivingReadGoesOnWhenTheFileHasGrown) {
    const ReportRecorder reports;
    std::string data = compressible(9000);
    const std::string whole = compress(data);
    Reader reader(whole.substr(0, 1000));
    std::string start(data.size(), 0);
    // The 9000 letters take more than 2000 compressed bytes, so 1000 of them end in the middle.
    // The read returns what could be decoded so far, and start is cut to that count.
    start.resize(reader.stream.driveCx().Read(start.data(), UINT(start.size()), /*forgiveEnd=*/true));
    // Only the content is replaced and the file position stays, so decoding must resume at byte
    // 1000 with its state kept.
    reader.file.bytes = whole;
    EXPECT_EQ(start + readAll(reader.stream), data);
    EXPECT_THAT(reports.warnings, IsEmpty());
}

TEST_P(CompressFileOnEitherThread, ReadingAdvancesTheProgressControlAndObeysItsCancel) {
    struct Control : AProgressCtrl {
        void SetRange(int, int) override {}
        void GetRange(int&, int&) override {}
        int GetPos() override { return position; }
        int SetPos(int to, bool* cancelled) override {
            *cancelled = userCancelled();
            // Returns the position before the change, while the wish to cancel goes out through
            // the pointer.
            return std::exchange(position, to);
        }
        int OffsetPos(int delta, bool* cancelled) override { return SetPos(position + delta, cancelled); }
        bool userCancelled() override { return isCancelled; }
        bool hasUserAlreadyCancelled() const override { return isCancelled; }
        int position = 7;
        bool isCancelled = false;
    } control;
    const std::string bytes = compress(randomBytes(300000));
    Reader whole(bytes);
    whole.stream.setProgressCtrl(&control);
    readAll(whole.stream);
    // Progress counts the compressed bytes taken from the file. Starting at 7 shows that they are
    // added to the position and do not replace it.
    EXPECT_EQ(control.position, 7 + int(bytes.size()));

    control.isCancelled = true;
    Reader cancelled(bytes);
    cancelled.stream.setProgressCtrl(&control);
    EXPECT_EQ(thrownCause<Archive::Exception>([&] { readAll(cancelled.stream); }), Archive::LoadCancelled);
}

TEST_P(CompressFileOnEitherThread, AbortAndDetachDoNotCloseTheFile) {
    const MemFileHandle memory;
    CompressFile stream(memory.getFile());
    stream.OpenCompressStreamWrite();
    EXPECT_TRUE(stream.shouldPad_egToCompensateForZLibEndOfStreamBug());
    stream.Abort(); // a Close of the aborted memory file would be fatal

    TestFile file(compress("abc"));
    // The same stream object is used again after its Abort, now for reading another file.
    stream.setFile(&file);
    stream.OpenCompressStreamRead();
    stream.detachFile();
    EXPECT_EQ(file.closes + file.aborts, 0);

    const ReportRecorder reports;
    EXPECT_EQ(readAll(stream), "");
    EXPECT_THAT(reports.warnings, ElementsAre(AString("(unspecified) stream Read: non-open file")));
    // Without a file a read only warns and delivers nothing, but opening is treated as a
    // programming error.
    EXPECT_THROW(stream.OpenCompressStreamRead(), DbgCrashException);
}

TEST(CompressFile, ChoosesTheEngineByItsMagicBytes) {
    const std::pair<const char*, const TCHAR*> cases[] = {
        {"\x1F\x8B\x08", nullptr},
        {"BZh9", u"(unspecified) stream bzip2 not supported yet"},
        {"\x89LZO", u"(unspecified) stream LZO not supported yet"},
        {"\x1F", u"(unspecified) stream DriveCx and/or its magicHeaderID seems truncated"}};
    for (const auto& [magic, warning] : cases) {
        const ReportRecorder reports;
        TestFile file;
        // A null warning stands for a kind that opens, so the expected result is simply whether
        // there is no warning.
        EXPECT_EQ(CompressFile(&file).OpenCompressStreamWrite(/*strong=*/false, magic), !warning);
        EXPECT_EQ(reports.warnings, std::vector<AString>(warning ? 1 : 0, warning));
    }
}

TEST(CompressionParameters, TheDirectiveSetsTheLevelsAndNeverKeepsStreamsFromOpening) {
    const ReportRecorder reports;
    const std::string data = compressible(50000);
    // Both references are made before the first directive, because a directive changes the
    // parameters for all streams opened later.
    const std::string normal = compress(data);
    const std::string strong = compress(data, /*strong=*/true);
    EXPECT_LT(strong.size(), normal.size());
    for (const int refused : {570361, 560360, 573360, 570060, 570300, -570360}) {
        JournalDataCompressParam(refused).executeDirective();
        // A refused value must leave the parameters as they were, so the output stays the same to
        // the byte.
        EXPECT_TRUE(compress(data) == normal) << refused;
    }
    JournalDataCompressParam(571360).executeDirective();
    EXPECT_EQ(CompressionParameters::current().defaultKind, CompressionKind::BZ);
    // The directive chose bzip2, which cannot be opened. The stream falls back with a warning, and
    // the level set by the directive makes a normal stream equal to the strong one.
    EXPECT_TRUE(compress(data) == strong);
    EXPECT_THAT(reports.warnings, ElementsAre(AString("(unspecified) stream bzip2 not supported yet")));
    EXPECT_NE(JournalDataClass::getClass(u"ZPWCompressParams"), nullptr);
}

TEST(CompressDebugInfo, ShowsWhetherTheCountsAddUp) {
    // The three kinds add up to 1 + 1 + 0 = 2, which differs from the 3 before them, hence the
    // "!=" in the text.
    EXPECT_EQ((CompressDebugInfo{2, 3, {1, 1, 0}}.format()),
              u"CF = 2; CE = 3 != 2 = 1 + 1 + 0 = GZ + BZ + LZO1X");
}

} // namespace
