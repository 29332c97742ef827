/*
 * Tests the read and write descriptors against a fake format, so that only the descriptors' own
 * behaviour counts. The fake codec accepts whatever it is given and makes files and frames with
 * fixed sizes, palettes and failures. Since the descriptors create those objects themselves, tests
 * steer and observe them through static members: flags that force a failure, the answers to
 * nextRow and a log of the calls on a write frame. These outlive a test, so one that sets a flag
 * has to clear it again.
 */
#include "Pictor/Codecs/Framework/CodecBase.h"
#include "Pictor/Codecs/Framework/ReadFileBase.h"
#include "Pictor/Codecs/Framework/WriteFileBase.h"
#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

struct BlackRows : RowIteratorInterface {
    explicit BlackRows(int height) : rows(height) {}
    int rowBytes() const override { return 300; }
    void copyRow(DataBuffer& row) override { std::fill_n(row.data(), 300, std::byte(0)); }
    // There is no end here: whoever reads has to count the rows by height.
    bool nextRow() override { return true; }
    int height() const override { return rows; }
    int width() const override { return 300; }
    void begin() override {}
    void end() override {}
    const int rows;
};

// A format whose files are whatever a test says. Frame n is n + 1 rows high; the first cannot be read.
struct FakeFrame : ReadFrameBase {
    // Frame 1 carries 300 colours, more than the 256 that 8 bits can index, so that a descriptor
    // has a frame to refuse. The orientation lays the image on its side, which makes size and
    // orientedSize differ.
    FakeFrame(const ReadSource& source, int index)
        : ReadFrameBase(source, {.width = 300,
                                 .height = index + 1,
                                 .modelKind = ModelKind::Palette,
                                 .pixelSizeCode = PixelSize::Bits8,
                                 .bitsPerPixel = 8,
                                 .orientation = Orientation::LeftBottom,
                                 .palette = std::vector<std::uint8_t>(index == 1 ? 3 * 300 : 3 * 256, 7)}) {}
    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        const int height = m_description.height;
        // Frame 0 is one row high and gets no iterator, which stands for a frame that opens but
        // delivers no pixels.
        return height > 1 ? std::make_unique<BlackRows>(height) : nullptr;
    }
};

struct FakeReadFile : ReadFileBase {
    using ReadFileBase::ReadFileBase;
    int frameCount() const override { return 3; }
    std::unique_ptr<ReadImageFileFrameInterface> frame(int index) override {
        // Only fetching a frame fails; the frame count is still given.
        if (failsToRead) throwCodecFailure(CodecFailure::CorruptFile);
        return std::make_unique<FakeFrame>(m_source, index);
    }
    static inline bool failsToRead = false;
};

// Writes as many rows as the test wants before it fails.
struct FakeWriteFile : WriteFileBase {
    using WriteFileBase::WriteFileBase;
    std::unique_ptr<WriteFrameBase> makeFrame() override;
    int writeFrame(WriteImageFileFrameInterface*, RowIteratorInterface* rows) override {
        // begin stands on the first row, so a height of 100 leads to 99 calls of nextRow, and
        // answers[n - 1] holds the reply to call n. A false reply is recorded but does not end the
        // loop. A late failure is thrown after all rows were fetched and before end.
        rows->begin();
        answers.clear();
        for (int row = 1; row < rows->height(); ++row) answers.push_back(rows->nextRow());
        if (failsLate) throw new FormatCodecException("Failed", CodecFailure::InvalidSize);
        rows->end();
        return 1;
    }
    static inline std::vector<bool> answers;
    static inline bool failsLate = false;
};

// Records the setters in the order of their calls, because the test compares the whole sequence.
// Of the palette only the first colour is logged.
struct FakeWriteFrame : WriteFrameBase {
    void setSize(int height, int width) override { log("size", {height, width}); }
    void setModelKind(ModelKind kind) override { log("kind", {int(kind)}); }
    void setPixelSizeBits(int bits) override { log("pixel", {bits}); }
    void setBitsPerPixel(int bits) override { log("used", {bits}); }
    void setPaletteSize(int count) override { log("colors", {count}); }
    void setPalette(const unsigned char* colors) override { log("first", {colors[0], colors[1], colors[2]}); }
    std::unique_ptr<FormatCodecPropertySetIterator> properties() const override { return nullptr; }
    bool setProperty(const FormatCodecPropertyInterface&) override { return false; }
    void resetProperties() override {}
    bool isComplete() const override { return true; }

    // An entry is the name, its numbers and a semicolon, such as "size 6 5; ". Height comes before
    // width, as in setSize.
    static void log(const char* call, std::initializer_list<int> arguments) {
        calls += call;
        for (int argument : arguments) calls += " " + std::to_string(argument);
        calls += "; ";
    }
    static inline std::string calls;
};

// Defined only here because it needs the complete FakeWriteFrame.
std::unique_ptr<WriteFrameBase> FakeWriteFile::makeFrame() { return std::make_unique<FakeWriteFrame>(); }

constexpr CodecFacts fakeFacts = {
    .versionRecord = "", .accessModes = 3, .features = bitSet({StreamingFeature})};

struct FakeCodec : StreamingCodec<FakeReadFile, FakeWriteFile> {
    FakeCodec() : StreamingCodec(fakeFacts) {}
    // The content plays no part, so a file of a single byte will do.
    FileTest testContent(const BoundedReader&, const ReadSource&) const override { return FileReadable; }
    bool canWrite(const DataModel&, const Size2i&) const override { return true; }
};

class FileDescriptors : public CodecTest {
protected:
    const FakeCodec fake;
    const FileSpecifier file = fileOf("fake", {1});
};

TEST_F(FileDescriptors, AClosedFileOpensAgainWhenAsked) {
    FileReadDescriptor descriptor(file, &fake);
    ASSERT_TRUE(descriptor.selectFrame(2));
    EXPECT_TRUE(descriptor.isFileValid());
    descriptor.close();
    EXPECT_FALSE(descriptor.isFileValid());
    // Copying does not reopen a closed file, so the copy has no frame. Asking for the size does
    // reopen it, at frame 2 as before, which is 3 rows high; a copy made after that has the frame
    // again.
    EXPECT_EQ(FileReadDescriptor(descriptor).frameIndex(), -1);
    EXPECT_EQ(descriptor.size(), (Size2i{300, 3}));
    EXPECT_EQ(descriptor.orientedSize(), (Size2i{3, 300}));
    EXPECT_EQ(FileReadDescriptor(descriptor).frameIndex(), 2);
    descriptor.close();
    EXPECT_EQ(Image(descriptor).rep()->size(), (Size2i{3, 300}));
    EXPECT_EQ(FileReadDescriptor(file, &fake).createRowProvider(), nullptr);
}

TEST_F(FileDescriptors, ARefusedFrameLeavesTheOldOne) {
    FileReadDescriptor descriptor(file, &fake);
    const DataModel* const model = descriptor.dataModel();
    // Frames run from 0 to 2, so 3 is just past the end. An index out of range is answered with
    // false, whereas a frame that exists but cannot be used throws.
    EXPECT_FALSE(descriptor.selectFrame(-2));
    EXPECT_FALSE(descriptor.selectFrame(3));
    EXPECT_EQ(failureThrownBy<FileDescriptorException>([&] { descriptor.selectFrame(1); }),
              DescriptorFailure::InvalidFrame); // 300 colours
    EXPECT_EQ(descriptor.frameIndex(), 0);
    // Compares addresses: the old frame's model must be the very same object, as callers may still
    // hold it.
    EXPECT_EQ(descriptor.dataModel(), model);
    EXPECT_EQ(descriptor.size(), (Size2i{300, 1}));
}

TEST_F(FileDescriptors, SayWhyAFileIsRefused) {
    MemoryStream stream;
    ImageFormatCodec* codec = nullptr;
    EXPECT_EQ(FileReadDescriptor::testFile(FileSpecifier(), &codec), FileOfOtherFormat);
    EXPECT_EQ(FileReadDescriptor::testFile(specifierOf(testPath("missing")), &codec), FileOfOtherFormat);
    // Builds a descriptor from whatever arguments are given and returns the reason for which the
    // constructor threw.
    const auto refused = [](auto... arguments) {
        return failureThrownBy<FileDescriptorException>([&] { FileReadDescriptor descriptor(arguments...); });
    };
    EXPECT_EQ(refused(FileSpecifier()), DescriptorFailure::NoCodec);
    // No codec is named here, and the fake one is not found by itself; the same file opens once
    // the fake codec is passed.
    EXPECT_EQ(refused(file), DescriptorFailure::NoCodec);
    EXPECT_EQ(refused(file, static_cast<const ImageFormatCodec*>(nullptr)), DescriptorFailure::CannotOpen);
    EXPECT_EQ(refused(file, codecByKind(CodecKind::Bmp)), DescriptorFailure::CannotOpen);
    EXPECT_EQ(refused(&stream, static_cast<const ImageFormatCodec*>(nullptr)), DescriptorFailure::NoStreams);
    const FileReadDescriptor onStream(&stream, &fake);
    EXPECT_EQ(onStream.accessKind(), AccessKind::Stream);
    EXPECT_EQ(failureThrownBy<FileDescriptorException>([&] { FileReadDescriptor copy(onStream); }),
              DescriptorFailure::InvalidFrame);
}

TEST_F(FileDescriptors, KeepExceptionsOfTheCodecToThemselves) {
    // Has to be opened before the flag is set, since its constructor would throw otherwise.
    FileReadDescriptor closed(file, &fake);
    closed.close();
    FakeReadFile::failsToRead = true;
    EXPECT_EQ(failureThrownBy<FileDescriptorException>([&] { FileReadDescriptor damaged(file, &fake); }),
              DescriptorFailure::CannotOpen);
    // Reopening fails inside these calls, and they answer with 0 and null. Only the constructor
    // throws, and then with the descriptor's own exception type.
    EXPECT_EQ(closed.frameCount(), 0);
    EXPECT_EQ(closed.createRowProvider(), nullptr);
    FakeReadFile::failsToRead = false;
}

TEST_F(FileDescriptors, AnImageDescriptorStandsForItsFileAndFrame) {
    const std::string xml = "<any><image><component><data><file path='" + testPath("fake") +
                            "' frame='2'/></data></component></image></any>";
    // Widens the text character by character, which is right only for an ASCII path.
    const FileSpecifier image(StringBuffer(std::u16string(xml.begin(), xml.end())),
                              FileSpecifier::descriptor);
    const FileReadDescriptor descriptor(image, &fake);
    // The frame comes from the XML, without a call of selectFrame. The descriptor still reports
    // the specifier it was given and names the plain file separately.
    EXPECT_EQ(descriptor.frameIndex(), 2);
    EXPECT_EQ(descriptor.fileSpecifier(), image);
    EXPECT_EQ(descriptor.fileSpecifierOfFile(), file);
}

TEST_F(FileDescriptors, AFrameLearnsWhatItWillHold) {
    FakeWriteFrame::calls.clear();
    // The lowest byte is red, so 0xFF030201 is logged as "first 1 2 3".
    const std::vector<std::uint32_t> colors(16, 0xFF030201);
    FileWriteDescriptor writer(&fake);
    EXPECT_FALSE(writer.setFileSpecifier(FileSpecifier()));
    EXPECT_FALSE(writer.isFrameValid());
    EXPECT_EQ(writer.properties(), nullptr);
    writer.createImageFrame(RgbPaletteModel(4, 16, colors.data()), {5, 6});
    EXPECT_TRUE(writer.isFrameValid());
    // An image of {5, 6} is 5 wide and 6 high, hence "size 6 5". The used bits are set twice, 4
    // and then 8, and the last call counts.
    EXPECT_EQ(FakeWriteFrame::calls, "kind 2; size 6 5; pixel 8; used 4; used 8; colors 16; first 1 2 3; ");
}

TEST_F(FileDescriptors, WritingReportsProgressEveryHundredthAndPassesTheAnswerOn) {
    struct Progress : ProgressCallbackInterface {
        bool progress(int done, int) override {
            reports.push_back(done);
            // Only the second report is answered with false.
            return reports.size() != 2;
        }
        std::vector<int> reports;
    };
    const struct {
        int height;
        std::vector<int> first;
    } cases[] = {{99, {2, 4, 6}}, {100, {2, 4, 6}}, {250, {3, 6, 9}}, {1000, {11, 22, 33}}};
    for (const auto& [height, first] : cases) {
        SCOPED_TRACE(height);
        Progress progress;
        PICTORSession::instance().setProgressCallback(&progress);
        FileWriteDescriptor writer(&fake);
        writer.createImageFrame(RgbGrayModel(), {1, height});
        writer.writeRows(
            std::make_unique<RowsInMemory>(RgbGrayModel(), 1, Rows(std::size_t(height), Bytes{1})));
        // The session outlives this local callback, so it has to be taken out before the loop goes
        // on.
        PICTORSession::instance().setProgressCallback(nullptr);
        EXPECT_EQ(std::vector(progress.reports.begin(), progress.reports.begin() + 3), first);
        // The second report asks to stop, until the third.
        const std::size_t second = std::size_t(first[1]) - 1;
        // For reports at 2, 4 and 6 these look at answers 2, 3 and 5, which belong to calls 3, 4
        // and 6: true just before the second report, false at it, true at the third.
        EXPECT_TRUE(FakeWriteFile::answers[second - 1]);
        EXPECT_FALSE(FakeWriteFile::answers[second]);
        EXPECT_TRUE(FakeWriteFile::answers[std::size_t(first[2]) - 1]);
    }
}

TEST_F(FileDescriptors, AFailingCodecLeavesNoProviderBehind) {
    // Counts the living providers; a local class cannot have a static data member, so the counter
    // stands outside.
    static int alive = 0;
    struct Counted : RowsInMemory {
        Counted() : RowsInMemory(RgbGrayModel(), 1, {{1}, {2}}) { ++alive; }
        ~Counted() override { --alive; }
    };
    FakeWriteFile::failsLate = true;
    FileWriteDescriptor writer(&fake);
    writer.createImageFrame(RgbGrayModel(), {1, 2});
    EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { writer.writeRows(std::make_unique<Counted>()); }),
              CodecFailure::InvalidSize);
    FakeWriteFile::failsLate = false;
    EXPECT_EQ(alive, 0);
    // Without a codec nothing is written and 0 is returned, yet the provider that was handed over
    // must still be destroyed.
    EXPECT_EQ(FileWriteDescriptor(nullptr).writeRows(std::make_unique<Counted>()), 0);
    EXPECT_EQ(alive, 0);
}

} // namespace
} // namespace Pictor
