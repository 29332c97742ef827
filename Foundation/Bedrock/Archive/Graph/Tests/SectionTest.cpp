// Framed sections: checksums, passing over them, and stores that do not reach their end.
#include "Bedrock/Archive/Graph/ByteBucket.h"
#include "Bedrock/Archive/Graph/Tests/TestModel.h"
#include "Bedrock/Archive/Streams/CompressFile.h"
#include "Bedrock/Archive/Streams/CRCFile.h"
#include "Bedrock/Tasks/Parallel/ThrowOnCancel.h"
#include "Bedrock/Tasks/Timing/AProgressCtrl.h"

using namespace spelled;
using Archive::Integrity;

namespace {

using Section = ArchiveTest;

constexpr Integrity checksummed = Integrity::Checksummed;

// With 5000 characters the section reaches past byte 5000, which a test damages, and arrives in
// several pieces at a Bucket that reserves nothing.
std::string longNote() { return stored(Note(AString(u'x', 5000)), {.m_integrity = checksummed}); }

// Records how a section is handed over. With reserves set, the bytes are written straight into the
// string; otherwise reserve returns null and they come piece by piece through append. As reserve
// leaves no trace in calls, a lone "commit " means that nothing was appended.
struct Bucket : Archive::ByteBucket {
    BYTE* reserve(int, std::uint32_t count) override {
        if (!reserves) return nullptr;
        bytes.resize(count);
        return reinterpret_cast<BYTE*>(bytes.data());
    }
    void append(int streamId, std::uint32_t count, const BYTE* piece) override {
        bytes.append(reinterpret_cast<const char*>(piece), count);
        calls += "append" + std::to_string(streamId) + " ";
    }
    void commit() override { calls += "commit "; }
    void discard() override { calls += "discard "; }

    bool reserves = false;
    std::string bytes;
    std::string calls;
};

TEST_F(Section, AWrongChecksumIsReportedOrIfAskedRefused) {
    std::string bytes = longNote();
    // Flips one bit and keeps the length, so the byte counts still agree and the checksum alone is
    // wrong.
    bytes[5000] ^= 1;
    TestReader reader(bytes);
    EXPECT_TRUE(reader.load<Note>({.m_integrity = checksummed, .m_streamName = "elements"}));
    EXPECT_TRUE(reader.isCorrupted);
    EXPECT_TRUE(mentions(reports.warnings, "[QZD] bad elements checksum during read"));

    // With this mode the same bytes are refused with CorruptData; without it they loaded above,
    // with a warning and isCorrupted set.
    setMode("DeleteTaintedElements");
    EXPECT_EQ(TestReader(bytes).loadFailure({.m_integrity = checksummed}), Archive::CorruptData);
}

TEST_F(Section, ABrokenFrameIsRefused) {
    const std::string graph = stored(Note("hi"));
    // Adds the count that has to follow the bytes and repeat their length: u32(20) after a graph
    // of 20 bytes. The cases that are wrong inside the graph use it, so that their frame is not
    // the reason for the refusal.
    const auto framed = [](const std::string& bytes) {
        return narrow(bytes) + u32(std::uint32_t(bytes.size()));
    };
    const struct {
        const char* name;
        std::string bytes;
        int cause;
    } cases[] = {
        {"empty", u32(0) + u32(0), NothingThrown},
        {"empty with another trailing count", u32(0) + u32(1), Archive::InconsistentByteCount},
        {"another trailing count", narrow(graph) + u32(1), Archive::InconsistentByteCount},
        {"no trailing count", narrow(graph), Archive::CorruptData},
        {"a count beyond the file", u32(0xFFFFFFF0) + graph, Archive::BadHeader},
        {"bytes left over", framed(graph + "x"), Archive::CorruptData},
        {"a root of an unknown class", framed(define({.name = "Gone"})), Archive::CorruptData},
    };
    for (const auto& test : cases) {
        TestReader reader(test.bytes);
        EXPECT_EQ(reader.loadFailure({.m_integrity = Integrity::ByteCounted}), test.cause) << test.name;
        // Closing comes after refused loads too, and must add nothing to reports.crashes, which is
        // checked after the loop.
        reader.archive.Close();
    }
    EXPECT_TRUE(mentions(journal.comments, "due to lack of runtime class Gone."));
    EXPECT_TRUE(reports.crashes.empty());
}

TEST_F(Section, ThatIsDamagedIsReportedWithTheNameOfItsFile) {
    // The frame's counts agree, so the refusal comes from the graph inside, where a Bool field
    // holds the byte 7.
    const std::string graph = define({.name = "Model", .fields = {field("m_isOpen", Bool)}}) + u8(7);
    TestFile file(narrow(graph) + u32(std::uint32_t(graph.size())));
    file.SetFilePath(u"house.ozn");
    MyArchive stream(&file, MyArchive::load);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream,
                     TestReader::headerOf(Archive::Version::Current));
    // Caught by hand because the test needs the file name in the exception and not just its cause.
    // The exception arrives as a pointer, which OwnedException takes over.
    try {
        archive.LoadModel({.m_integrity = Integrity::ByteCounted});
        ADD_FAILURE();
    } catch (Archive::Exception* failure) {
        const OwnedException owned(failure);
        EXPECT_EQ(AString(failure->m_strFileName), u"house.ozn");
    }
}

TEST_F(Section, NeedsAHeaderToLoadAndABlockWriterToStore) {
    TestReader reader(stored(Note()));
    reader.archive.ForgetHeader();
    EXPECT_EQ(reader.loadFailure(), Archive::BadHeader);

    const Note note;
    // The options name no m_blockWriter, which a checksummed section cannot be stored without. The
    // cause is SoftwareProblem, as the caller is wrong and not the file.
    EXPECT_EQ(thrownCause<Archive::Exception>(
                  [&] { TestWriter().archive.StoreModel(&note, {.m_integrity = checksummed}); }),
              Archive::SoftwareProblem);
}

TEST_F(Section, IsEatenIntoABucketAndStoredAgainUnchanged) {
    for (const bool reserves : {false, true}) {
        Bucket bucket;
        bucket.reserves = reserves;
        // The note is followed by a section with nothing in it, for which the second EatModel
        // returns false. That call must leave the bucket as it was, or the calls compared below
        // would differ.
        TestReader reader(longNote() + u32(1) + u32(0) + u32(0));
        EXPECT_TRUE(reader.archive.EatModel({.m_integrity = checksummed, .m_streamId = 7}, nullptr, nullptr,
                                            &bucket));
        EXPECT_FALSE(reader.archive.EatModel({.m_integrity = checksummed}, nullptr, nullptr, &bucket));
        // The 7 is the m_streamId passed to EatModel. A commit follows a reserved buffer but not
        // appended pieces.
        EXPECT_EQ(bucket.calls, reserves ? "commit " : "append7 append7 append7 ");

        TestWriter writer;
        writer.archive.StoreRaw(bucket.bytes.data(), std::uint32_t(bucket.bytes.size()),
                                {.m_integrity = checksummed, .m_blockWriter = &writer.sections});
        // Equality byte for byte shows that nothing is lost or changed on the way through the
        // bucket, by either route.
        EXPECT_EQ(writer.close(), longNote());
    }
}

TEST_F(Section, AFailedEatDiscardsTheBuffer) {
    std::string bytes = longNote();
    // The last byte belongs to the trailing count, so the mistake shows after the contents have
    // been read. The reserved buffer is in use by then and has to be discarded, not committed.
    bytes.back() ^= 1;
    Bucket bucket;
    bucket.reserves = true;
    EXPECT_EQ(thrownCause<Archive::Exception>([&] {
                  TestReader(bytes).archive.EatModel({.m_integrity = checksummed}, nullptr, nullptr, &bucket);
              }),
              Archive::InconsistentByteCount);
    EXPECT_EQ(bucket.calls, "discard ");
}

TEST_F(Section, ThatWasEatenOrRefusedLeavesItsClassTagsToNoOtherClass) {
    TestWriter writer;
    writer.store(Note(), {.m_integrity = checksummed});
    writer.store(Part(), {.m_integrity = checksummed});
    std::string bytes = writer.close();
    bytes[10] = 1; // the first definition is from the future

    for (const bool isEaten : {true, false}) {
        TestReader reader(bytes);
        if (isEaten)
            reader.archive.EatModel({.m_integrity = checksummed});
        else
            EXPECT_EQ(reader.loadFailure({.m_integrity = checksummed}), Archive::FutureFile);
        // However the first section was passed, the second has to fail with BadClass and not take
        // a class tag for that of another class.
        EXPECT_EQ(reader.loadFailure({.m_integrity = checksummed}), Archive::BadClass);
    }
}

TEST_F(Section, WithoutAFrameIsEatenByLoadingIt) {
    TestWriter writer;
    writer.store(*makeModel());
    writer.store(Note("next"));
    TestReader reader(writer.close());
    // Without a frame there is no byte count to skip by, so the objects themselves must be read.
    // Loading "next" afterwards shows that the reading stopped exactly at the end of the model.
    EXPECT_TRUE(reader.archive.EatModel({}));
    EXPECT_EQ(reader.load<Note>()->m_text, u"next");
}

// The user cancels at the given step.
struct Progress : AProgressCtrl {
    explicit Progress(int cancelAt) : stepsLeft(cancelAt) {}
    void SetRange(int, int upper) override { range = upper; }
    void GetRange(int&, int&) override {}
    int GetPos() override { return position; }
    // Counts down on calls that pass isCancelled: a cancelAt of 0 cancels at the first of them, 2
    // at the third. The position may neither go back nor pass the range, so SetRange has to come
    // before the first step above 0.
    int SetPos(int next, bool* isCancelled) override {
        EXPECT_TRUE(position <= next && next <= range);
        if (isCancelled) *isCancelled = stepsLeft-- == 0;
        return std::exchange(position, next);
    }
    int OffsetPos(int, bool*) override { return position; }
    bool userCancelled() override { return false; }
    bool hasUserAlreadyCancelled() const override { return false; }

    int stepsLeft;
    int range = 0;
    int position = 0;
};

TEST_F(Section, ACancelledStoreLeavesNothingThatLoadsAndCanBeRepeated) {
    // Each step from 0 to 8 must really cancel, so storing the model has to report at least nine
    // steps. If makeModel shrinks, the later rounds finish uncancelled and the test fails.
    constexpr int objectCount = 9;
    const Owner<Model> model = makeModel();
    const ThrowOnCancelScope scope(Archive::SaveCancelled);
    for (const Integrity integrity : {Integrity::Plain, checksummed}) {
        for (int step = 0; step < objectCount; ++step) {
            Progress progress(step);
            TestWriter writer;
            EXPECT_EQ(thrownCause<Archive::Exception>(
                          [&] { writer.store(*model, {.m_progress = &progress, .m_integrity = integrity}); }),
                      Archive::SaveCancelled);
            writer.stream.Flush(); // at worst, all that was written has reached the file
            writer.archive.Abort();
            EXPECT_NE(TestReader(writer.file.bytes).loadFailure({.m_integrity = integrity}), NothingThrown);

            TestWriter second;
            // The same archive is pointed at a new stream and stores again, without progress or
            // frame. The result must equal that of a fresh archive, so nothing of the cancelled
            // store may linger in it.
            writer.archive.setContents(&second.stream);
            writer.archive.setFormatArchive(&second.stream);
            writer.archive.StoreModel(model.get(), {});
            EXPECT_EQ(second.close(), stored(*model));
        }
    }
}

TEST_F(Section, ProgressCountsTheObjectsThatAreStored) {
    Assembly assembly;
    for (int i = 0; i < 99; ++i) assembly.m_parts.appendOne(makeOwner<Part>());
    // Starting at -1, the countdown moves away from 0, so nothing is cancelled.
    Progress progress(/*cancelAt=*/-1);
    stored(assembly, {.m_progress = &progress});
    // The position ends at 99, the number of parts, and not at 100 with the assembly.
    EXPECT_EQ(progress.position, 99);
}

enum class Layers { None, CompressedAndChecked };

void save(const Model& model, CFile& file, Integrity integrity) {
    // The smallest buffer sends bytes to the file during the save and not all at its end, so that
    // a full disk is met at many different points.
    MyArchive stream(&file, MyArchive::store, MyArchive::MinimumBufferSize);
    StreamBlockWriter sections(stream);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    archive.StoreHeader(nullptr, 0);
    archive.StoreModel(&model, {.m_integrity = integrity, .m_blockWriter = &sections});
    archive.Close();
}

// Bytes pass from the archive through CompressFile and then CRCFile to the file, so the CRC covers
// the compressed bytes. The loads overload below must stack the layers in the same order. The
// compressed file is closed before the CRC file under it goes away.
void save(const Model& model, CFile& file, Integrity integrity, Layers layers) {
    if (layers == Layers::None) return save(model, file, integrity);
    CRCFile checked(&file);
    checked.startCheckingCRC(/*start=*/true);
    CompressFile compressed(&checked);
    if (!compressed.OpenCompressStreamWrite()) AfxThrowFileException(CFileException::genericException);
    save(model, compressed, integrity);
    compressed.Close();
}

// LoadModel can succeed on a wrong checksum and merely set isCorrupted, so both are asked: damage
// that was noticed counts as not loading.
bool loads(CFile& file, Integrity integrity) {
    MyArchive stream(&file, MyArchive::load);
    AArchive archive(std::make_shared<ArchiveClassMaps>(), &stream, nullptr);
    bool isCorrupted = false;
    return archive.LoadHeader(nullptr, 0) && archive.LoadModel({.m_integrity = integrity}, &isCorrupted) &&
           !isCorrupted;
}

// The try covers the whole body, so a CException from opening, reading or closing any layer gives
// false, as a refused load does.
bool loads(const std::string& bytes, Integrity integrity, Layers layers) try {
    TestFile file(bytes);
    if (layers == Layers::None) return loads(file, integrity);
    CRCFile checked(&file);
    checked.startCheckingCRC(/*start=*/true);
    CompressFile compressed(&checked);
    return compressed.OpenCompressStreamRead() && loads(compressed, integrity);
} catch (CException* failure) {
    const OwnedException owned(failure);
    return false;
}

TEST_F(Section, ADiskThatIsFullAtAnyByteFailsTheSaveAndLeavesNothingThatLoads) {
    const Owner<Model> model = makeModel();
    for (const auto& [integrity, layers] :
         {std::pair(Integrity::Plain, Layers::None), std::pair(checksummed, Layers::None),
          std::pair(checksummed, Layers::CompressedAndChecked)}) {
        TestFile whole;
        save(*model, whole, integrity, layers);
        // The undisturbed save has to load first, or the failures below would prove nothing. Its
        // size also sets the limit of the loop: for a file of 300 bytes the disk is full at 0 to
        // 299, since at 300 everything would fit.
        ASSERT_TRUE(loads(whole.bytes, integrity, layers));
        for (std::size_t size = 0; size < whole.bytes.size(); ++size) {
            TestFile file;
            file.fullAt = size;
            file.isFullOnlyOnce = true; // so that writing on after the failure would show
            ASSERT_NE(thrownCause<CFileException>([&] { save(*model, file, integrity, layers); }),
                      NothingThrown)
                << size;
            // What reached the file before and after the failure must not pass for a model. ASSERT
            // ends the test at the first size that does, and the message names it.
            ASSERT_FALSE(loads(file.bytes, integrity, layers)) << size << " of " << whole.bytes.size();
        }
    }
}

} // namespace
