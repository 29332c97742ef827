/*
 * Tests the bitmap codec through its public classes: reading, decoding of runs, refusals, regions,
 * writing and the handling of damaged files. Input is mostly put together by BmpFile, whose rows
 * are given as the file stores them, bottom row first and with their padding, while expected rows
 * are in the order of delivery. Writing is tested by reading the result back, so a failure there
 * can come from either side. OneRow and SlowServer stand in for a source of rows and for a stream
 * that counts its requests.
 */
#include "Pictor/Codecs/Bmp/BmpCodec.h"

#include "Pictor/Codecs/Bmp/BmpProperties.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Testing/PeakMemory.h"

namespace Pictor {
namespace {

using enum Bmp::Compression;

// A file put together field by field. Headers of 12 bytes take no compression.
struct BmpFile {
    int headerBytes = 40;
    std::int32_t width = 0;
    std::int32_t height = 0;
    int bitCount = 0;
    Bmp::Compression compression = None;
    Bytes afterHeader = {}; // palette, and masks, which longer headers count as their own
    Bytes data = {};

    // Appends the fields in file order, so the position of each follows from the sizes before it.
    // The data offset is known only once header and palette are in place, and is filled in then.
    operator Bytes() const {
        Bytes file;
        const auto put = [&](int bytes, std::int64_t value) {
            for (int i = 0; i < bytes; ++i) file.push_back(std::uint8_t(value >> 8 * i));
        };
        const int sideBytes = headerBytes == 12 ? 2 : 4;
        // The signature, 8 bytes left at 0, and room for the data offset at byte 10.
        put(2, 0x4D42), put(8, 0), put(4, 0);
        put(4, headerBytes), put(sideBytes, width), put(sideBytes, height), put(2, 1), put(2, bitCount);
        // These 24 bytes bring the header to 40: compression, image size, both densities, and 8
        // bytes of 0 that begin with the number of colors, so the palette counts as full. The
        // density of 2835 per metre is about 72 per inch.
        if (headerBytes > 12) put(4, int(compression)), put(4, 0), put(4, 2835), put(4, 2835), put(8, 0);
        file.insert(file.end(), afterHeader.begin(), afterHeader.end());
        // A longer header counts the masks as its own, so just the rest is filled with zeros. With
        // 56 bytes the file has 14 + 40 + 12 = 66 bytes here and grows to 70.
        file.resize(std::max(file.size(), 14 + std::size_t(headerBytes)));
        // Two bytes are enough while header and palette stay below 65536 bytes. A palette of 1024
        // bytes puts the rows at 1078, stored as 0x36, 0x04.
        file[10] = std::uint8_t(file.size());
        file[11] = std::uint8_t(file.size() >> 8);
        file.insert(file.end(), data.begin(), data.end());
        return file;
    }
};

Bytes masks(std::uint32_t red, std::uint32_t green, std::uint32_t blue) {
    Bytes bytes;
    for (std::uint32_t mask : {red, green, blue})
        for (int i = 0; i < 4; ++i) bytes.push_back(std::uint8_t(mask >> 8 * i));
    return bytes;
}

const Bytes blackAndWhite = {0, 0, 0, 0, 255, 255, 255, 0};
const Bytes whiteAndBlack = {255, 255, 255, 0, 0, 0, 0, 0};
// Sixteen entries of 4 bytes: entry 1 is blue, 2 green, 3 red, and the others are black. As this
// is no gray ramp, the reader delivers the indexes as they are and does not multiply them by 17.
const Bytes fourColors = [] {
    Bytes palette(64);
    palette[4] = palette[9] = palette[14] = 255;
    return palette;
}();

// Delivers the same row however often it is asked, one byte for each pixel, so the width equals
// the row's size. nextRow does not report an end; the height of 1 tells the caller when to stop.
class OneRow : public RowIteratorInterface {
public:
    explicit OneRow(Bytes row) : m_row(std::move(row)) {}
    int rowBytes() const override { return int(m_row.size()); }
    void copyRow(DataBuffer& row) override { std::copy(m_row.begin(), m_row.end(), row.as<std::uint8_t>()); }
    bool nextRow() override { return true; }
    int height() const override { return 1; }
    int width() const override { return int(m_row.size()); }
    void begin() override {}
    void end() override {}

private:
    Bytes m_row;
};

// Fails one request when it is told to.
struct SlowServer : MemoryStream {
    using MemoryStream::MemoryStream;
    void read(int count, void* destination, int& delivered) override {
        ++requests;
        // The exchange clears the flag before the throw, so that one request fails and the next
        // succeeds. The failed one is counted too.
        if (std::exchange(isDown, false)) throw std::runtime_error("down");
        MemoryStream::read(count, destination, delivered);
    }
    int requests = 0;
    bool isDown = false;
};

class BmpCodec : public CodecTest {
protected:
    // Goes through a real file and the descriptor, so the choice of the codec is tested as well.
    // The orientation is an argument because top-down and run-length files are delivered from the
    // bottom.
    static Rows read(const BmpFile& file, Orientation orientation = Orientation::TopLeft) {
        const FileReadDescriptor descriptor(fileOf("image.bmp", file));
        EXPECT_EQ(descriptor.orientation(), orientation);
        return rowsOf(descriptor.createRowProvider());
    }
};

TEST_F(BmpCodec, ReadsEveryPixelFormat) {
    // Two rows of 6 bytes, padded to 8. The first one stored is the bottom row, so the delivered
    // image begins with 9, 8, 7: the second row's first pixel turned into red, green, blue.
    const Bytes bgr = {1, 2, 3, 4, 5, 6, 0, 0, 7, 8, 9, 10, 11, 12, 0, 0};
    const Bytes twoTimesTwo[] = {{9, 8, 7, 255, 12, 11, 10, 255}, {3, 2, 1, 255, 6, 5, 4, 255}};
    // Read as a little-endian number this is 0x78563412, which the masks then take apart.
    const Bytes word = {0x12, 0x34, 0x56, 0x78};
    // Some expected values are computed. The 5-bit mask 0x1F00 picks 20 out of 31 from the word,
    // which becomes 165 of 255. A 5-5-5 pixel gets its top bit set as opaque, so 0x34 turns into
    // 0xB4. In the bitonal cases 10 pixels leave just the top 2 bits of the second byte in use,
    // and a palette with black first has its bits complemented: 0xA5 becomes 0x5A.
    const struct {
        const char* name;
        BmpFile file;
        Rows rows;
        Orientation orientation = Orientation::TopLeft;
    } cases[] = {
        {"24 bits", {.width = 2, .height = 2, .bitCount = 24, .data = bgr}, {twoTimesTwo[0], twoTimesTwo[1]}},
        {"top-down",
         {.width = 2, .height = -2, .bitCount = 24, .data = bgr},
         {twoTimesTwo[0], twoTimesTwo[1]},
         Orientation::BottomLeft},
        {"core header",
         {.headerBytes = 12, .width = 2, .height = 2, .bitCount = 24, .data = bgr},
         {twoTimesTwo[0], twoTimesTwo[1]}},
        {"32 bits", {.width = 1, .height = 1, .bitCount = 32, .data = word}, {{0x56, 0x34, 0x12, 255}}},
        {"masks after the header",
         {.width = 1,
          .height = 1,
          .bitCount = 32,
          .compression = BitFields,
          .afterHeader = masks(0xFF, 0xFF00, 0xFF0000),
          .data = word},
         {{0x12, 0x34, 0x56, 255}}},
        {"masks in the header",
         {.headerBytes = 56,
          .width = 1,
          .height = 1,
          .bitCount = 32,
          .compression = BitFields,
          .afterHeader = masks(0xFF000000, 0xFF0000, 0x1F00),
          .data = word},
         {{0x78, 0x56, 165, 255}}},
        {"5-5-5", {.width = 1, .height = 1, .bitCount = 16, .data = {0x12, 0x34, 0, 0}}, {{0x12, 0xB4}}},
        {"5-6-5",
         {.width = 1,
          .height = 1,
          .bitCount = 16,
          .compression = BitFields,
          .afterHeader = masks(0xF800, 0x7E0, 0x1F),
          .data = {0x12, 0x34, 0, 0}},
         {{0x12, 0x34}}},
        {"4 bits, odd width",
         {.width = 3, .height = 1, .bitCount = 4, .afterHeader = fourColors, .data = {0x12, 0x3F, 0, 0}},
         {{1, 2, 3}}},
        {"8 bits",
         {.width = 3, .height = 1, .bitCount = 8, .afterHeader = Bytes(1024, 9), .data = {5, 6, 7, 0}},
         {{5, 6, 7}}},
        {"white and black",
         {.width = 10, .height = 1, .bitCount = 1, .afterHeader = whiteAndBlack, .data = {0xA5, 0xFF, 0, 0}},
         {{0xA5, 0xC0}}},
        {"black and white",
         {.width = 10, .height = 1, .bitCount = 1, .afterHeader = blackAndWhite, .data = {0xA5, 0xFF, 0, 0}},
         {{0x5A, 0}}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        EXPECT_EQ(read(test.file, test.orientation), test.rows);
    }
}

// The reader may complement the bits to suit its model, so the test compares colors, not bits. In
// 0x0F the first pixel is 0 and the last is 1; they must show entries 0 and 1 of the stored
// palette, whichever of them is white.
TEST_F(BmpCodec, ABitOfAnyPaletteKeepsItsColor) {
    for (const Bytes& palette : {blackAndWhite, whiteAndBlack}) {
        const FileReadDescriptor file(fileOf(
            "bits.bmp",
            BmpFile{
                .width = 8, .height = 1, .bitCount = 1, .afterHeader = palette, .data = {0x0F, 0, 0, 0}}));
        const Rows rgb = rowsOf(createRgbConversion(file.createRowProvider()));
        EXPECT_EQ(rgb[0][0], palette[0]);
        EXPECT_EQ(rgb[0][4 * 7], palette[4]);
    }
}

TEST_F(BmpCodec, DecodesRunsByTheRulesOfTheFormat) {
    // A palette in which all bytes are 9 is not a gray ramp, so the rows hold plain indexes. It
    // has all 256 entries, since the header gives no smaller number.
    const auto rle8 = [](int width, int height, const Bytes& data) {
        return BmpFile{.width = width,
                       .height = height,
                       .bitCount = 8,
                       .compression = Rle8,
                       .afterHeader = Bytes(1024, 9),
                       .data = data};
    };
    const auto rle4 = [](int width, int height, const Bytes& data) {
        return BmpFile{.width = width,
                       .height = height,
                       .bitCount = 4,
                       .compression = Rle4,
                       .afterHeader = fourColors,
                       .data = data};
    };
    // Each pair is a count and a value, or 0 and an escape. In the delta case 1, 7 writes one
    // pixel, then 0, 2, 1, 1 moves right and up by one, so the 8 lands in column 2 of row 1. Up to
    // 3 surplus pixels are dropped if an end of line follows them. Without it they go on in the
    // next row: 3, 5, 1, 6 in a width of 2 gives 5, 5 and then 5, 6.
    const struct {
        const char* name;
        BmpFile file;
        Rows rows;
    } cases[] = {
        {"early end of line", rle8(4, 2, {2, 7, 0, 0, 4, 8, 0, 0, 0, 1}), {{7, 7, 0, 0}, {8, 8, 8, 8}}},
        {"blank rows", rle8(2, 4, {2, 7, 0, 0, 0, 0, 0, 0, 2, 8, 0, 1}), {{7, 7}, {0, 0}, {0, 0}, {8, 8}}},
        {"delta", rle8(4, 3, {1, 7, 0, 2, 1, 1, 1, 8, 0, 1}), {{7, 0, 0, 0}, {0, 0, 8, 0}, {0, 0, 0, 0}}},
        {"literal with padding", rle8(4, 1, {0, 3, 1, 2, 3, 0, 1, 4, 0, 1}), {{1, 2, 3, 4}}},
        {"run over two rows", rle8(2, 2, {4, 5, 0, 1}), {{5, 5}, {5, 5}}},
        {"padding as a run and in one",
         rle8(3, 2, {3, 1, 1, 0, 0, 0, 4, 1, 0, 0, 0, 1}),
         {{1, 1, 1}, {1, 1, 1}}},
        {"padding in a literal and a run",
         rle8(2, 2, {0, 3, 1, 2, 9, 0, 1, 9, 0, 0, 2, 3, 0, 1}),
         {{1, 2}, {3, 3}}},
        {"four pixels are no padding",
         rle8(4, 3, {8, 5, 0, 0, 4, 6, 0, 1}),
         {{5, 5, 5, 5}, {5, 5, 5, 5}, {6, 6, 6, 6}}},
        {"a short run without end of line", rle8(2, 2, {3, 5, 1, 6, 0, 1}), {{5, 5}, {5, 6}}},
        {"end of the file", rle8(3, 2, {2, 5}), {{5, 5, 0}, {0, 0, 0}}},
        {"half bytes",
         rle4(5, 2, {3, 0x12, 0, 0, 0, 5, 0x12, 0x31, 0x20, 0, 0, 1}),
         {{1, 2, 1, 0, 0}, {1, 2, 3, 1, 2}}},
        {"half bytes, rounded up", rle4(3, 2, {4, 0x11, 0, 0, 3, 0x22, 0, 1}), {{1, 1, 1}, {2, 2, 2}}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        // The expected rows are in the order of the file, bottom row first, as the orientation
        // says.
        EXPECT_EQ(read(test.file, Orientation::BottomLeft), test.rows);
    }
}

TEST_F(BmpCodec, TellsWhatItCannotRead) {
    // Four rows of 4 RGB pixels need 48 of these bytes, which makes the first case readable; six
    // rows need 72 and are cut off. The blank run-length case claims 64 million million pixels,
    // far more than runs in 64 bytes could cover.
    const Bytes pixels(64);
    const struct {
        const char* name;
        BmpFile file;
        FileTest test;
    } cases[] = {
        {"good", {.width = 4, .height = 4, .bitCount = 24, .data = pixels}, FileReadable},
        {"no width", {.width = 0, .height = 4, .bitCount = 24, .data = pixels}, FileOfOtherFormat},
        {"lowest height",
         {.width = 4, .height = INT32_MIN, .bitCount = 24, .data = pixels},
         FileOfOtherFormat},
        {"2 bits", {.width = 4, .height = 4, .bitCount = 2, .data = pixels}, FileEncodingUnsupported},
        {"runs of 1 bit",
         {.width = 4, .height = 4, .bitCount = 1, .compression = Rle8, .data = pixels},
         FileEncodingUnsupported},
        {"another format inside",
         {.width = 4, .height = 4, .bitCount = 24, .compression = Bmp::Compression(4), .data = pixels},
         FileEncodingUnsupported},
        {"odd masks",
         {.width = 4,
          .height = 4,
          .bitCount = 16,
          .compression = BitFields,
          .afterHeader = masks(0xF00, 0xF0, 0xF),
          .data = pixels},
         FileEncodingUnsupported},
        {"side too long",
         {.width = 8388481, .height = 1, .bitCount = 1, .compression = Rle8, .data = pixels},
         FileEncodingUnsupported},
        {"cut off", {.width = 4, .height = 6, .bitCount = 24, .data = pixels}, FileTruncated},
        {"size that wraps", {.width = 65536, .height = 65536, .bitCount = 32, .data = pixels}, FileTruncated},
        {"huge and blank",
         {.width = 8000000, .height = 8000000, .bitCount = 8, .compression = Rle8, .data = pixels},
         FileTruncated},
    };
    for (const auto& test : cases) {
        const FileSpecifier file = fileOf("tested.bmp", test.file);
        EXPECT_EQ(codecByKind(CodecKind::Bmp)->testFile(file, nullptr), test.test) << test.name;
        // Testing and opening have to agree: what testFile calls readable must open without an
        // exception. A file of another format finds no codec, while a bitmap that is damaged or
        // not supported is recognized but cannot be opened.
        const auto failure = failureThrownBy<FileDescriptorException>([&] { FileReadDescriptor open(file); });
        const auto expected =
            test.test == FileOfOtherFormat ? DescriptorFailure::NoCodec : DescriptorFailure::CannotOpen;
        EXPECT_EQ(failure, test.test == FileReadable ? std::nullopt : std::optional(expected)) << test.name;
    }
}

TEST_F(BmpCodec, ARegionHoldsItsPartOfTheRows) {
    Bytes data(8 * 4);
    for (std::size_t i = 0; i < data.size(); ++i) data[i] = std::uint8_t(i * 37);
    for (const int bits : {4, 8, 24}) {
        SCOPED_TRACE(bits);
        // Makes a row 8 bytes long at each depth: 16, 8 or 2 pixels. Two RGB pixels take 6 bytes
        // and 2 of padding.
        const int width = 8 * 8 / bits;
        const FileReadDescriptor file(fileOf(
            "region.bmp",
            BmpFile{
                .width = width, .height = 4, .bitCount = bits, .afterHeader = Bytes(1024, 9), .data = data}));
        const Rows whole = rowsOf(file.createRowProvider());
        // The region leaves out the first column and the first and last rows. With 4 bits it thus
        // begins in the middle of a byte, which the reader has to split.
        const Rows part = rowsOf(file.regionRowProvider({width - 1, 2}, {1, 1}));
        const std::ptrdiff_t pixelBytes = bits == 24 ? 4 : 1;
        ASSERT_EQ(part.size(), 2u);
        for (std::size_t y = 0; y < 2; ++y)
            EXPECT_EQ(part[y], Bytes(whole[y + 1].begin() + pixelBytes, whole[y + 1].end()));
    }
}

TEST_F(BmpCodec, ARequestBringsManyRows) {
    Bytes data(64 * 100);
    // The values change from row to row, so a row taken from the wrong place in the block that was
    // read ahead does not pass as the right one.
    for (std::size_t i = 0; i < data.size(); ++i) data[i] = std::uint8_t(i * i / 64);
    SlowServer server(
        BmpFile{.width = 64, .height = 100, .bitCount = 8, .afterHeader = Bytes(1024, 9), .data = data});
    const BmpFormatCodec codec;
    const auto file = codec.openRead(&server);
    const auto frame = file->frame(0);
    const auto rows = frame->createRowIterator();
    auto& region = dynamic_cast<SubRegionRowIteratorInterface&>(*rows);
    // Requests made for the headers do not count.
    server.requests = 0;
    // The middle pass starts with a failed request. The three together show that rows read ahead
    // in one region do no harm in the next, and that begin() turns reading ahead on again after a
    // failure.
    for (const int firstRow : {0, 90, 20}) {
        SCOPED_TRACE(firstRow);
        // From column 8 on, 56 of the 64 bytes in a row are read. That is at least half, the share
        // from which the iterator fetches the following rows too.
        region.setRegionStart(firstRow, 8);
        rows->begin();
        DataBuffer row(rows->rowBytes());
        if (firstRow == 90) {
            server.isDown = true;
            EXPECT_THROW(rows->copyRow(row), std::runtime_error);
        }
        // After the failure the same row is asked for again without a new begin(), and must arrive
        // intact.
        for (int y = firstRow; y < 100; ++y, rows->nextRow()) {
            rows->copyRow(row);
            const auto* const stored = &data[std::size_t(99 - y) * 64 + 8];
            ASSERT_TRUE(std::equal(stored, stored + 56, row.as<std::uint8_t>())) << y;
        }
    }
    // A request for each row would make 190. Rows come singly just after the failure, where 10 are
    // left.
    EXPECT_LT(server.requests, 20);
}

TEST_F(BmpCodec, WhatIsWrittenReadsTheSame) {
    const std::uint32_t colors[] = {0xFF00FF00, 0xFF0000FF, 0xFF123456};
    const struct {
        const char* name;
        std::unique_ptr<DataModel> model;
        Rows rows;
        // The writer takes a density without a unit as per inch, so one expected value serves all
        // cases.
        DensityUnits units = DensityUnits::PerInch;
    } cases[] = {
        {"RGB", RgbModel(24).clone(), {{1, 2, 3, 255, 4, 5, 6, 255, 7, 8, 9, 255}, Bytes(12, 255)}},
        {"palette", RgbPaletteModel(2, 3, colors).clone(), {{0, 1, 2}, {2, 1, 0}}},
        {"gray", RgbGrayModel().clone(), {{0, 100, 255}, {1, 2, 3}}},
        {"bits, without a unit", BitonalModel(2, colors).clone(), {{0xA0}, {0x40}}, DensityUnits::None},
    };
    const ImageFormatCodec* const codec = codecByKind(CodecKind::Bmp);
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        MemoryStream stream;
        FileWriteDescriptor writer(codec);
        writer.setOutputStream(&stream);
        writer.createImageFrame(*test.model, {3, 2});
        EXPECT_TRUE(writer.setProperty(FormatCodecDensity(96, 96, test.units)));
        EXPECT_EQ(writer.writeRows(std::make_unique<RowsInMemory>(*test.model, 3, test.rows)), 1);

        const FileReadDescriptor reader(&stream, codec);
        // A bitmap has no field for gray, and the reader infers it from the palette. So this also
        // checks that the writer's ramp is one the reader knows.
        EXPECT_EQ(reader.dataModel()->kind(), test.model->kind());
        EXPECT_EQ(rowsOf(reader.createRowProvider()), test.rows);
        double x = 0, y = 0;
        dynamic_cast<FormatCodecDensity&>(*reader.property(PropertyId::Density)).getDensity(x, y);
        // 96 per inch is stored as 3780 per metre and read as 37.8 per centimetre, which makes
        // 96.012. The tolerance covers this rounding.
        EXPECT_NEAR(x * 2.54, 96, 0.02);
        if (const auto* const palette = dynamic_cast<const RgbPaletteModel*>(reader.dataModel())) {
            EXPECT_EQ(palette->entry(2), colors[2]);
        }
    }
}

TEST_F(BmpCodec, CopiedPropertiesKeepTheResolution) {
    const ImageFormatCodec* const codec = codecByKind(CodecKind::Bmp);
    MemoryStream original, copy;
    FileWriteDescriptor writer(codec);
    writer.setOutputStream(&original);
    writer.createImageFrame(RgbGrayModel(), {1, 1});
    // The two densities differ so that an exchange of x and y would show.
    writer.setProperty(FormatCodecDensity(40, 30, DensityUnits::PerCentimetre));
    writer.writeRows(std::make_unique<RowsInMemory>(RgbGrayModel(), 1, Rows{{1}}));
    const FileReadDescriptor source(&original, codec);
    writer.setOutputStream(&copy);
    writer.createImageFrame(*source.dataModel(), source.size());
    // True requires that the writer also accepts the channel order, which it does not store.
    EXPECT_TRUE(writer.copyProperties(source));
    writer.writeRows(source.createRowProvider());
    EXPECT_EQ(copy.bytes, original.bytes);
}

TEST_F(BmpCodec, GrayOfFewBitsIsStoredInFour) {
    for (const int bits : {2, 4}) {
        MemoryStream stream;
        const auto file = BmpFormatCodec().createWriteFile(&stream);
        const auto frame = file->createFrame();
        frame->setModelKind(ModelKind::Gray);
        frame->setBitsPerPixel(bits);
        // Height first, then width: one row of the 3 pixels below.
        frame->setSize(1, 3);
        OneRow rows({0, 1, 3});
        EXPECT_EQ(file->writeFrame(frame.get(), &rows), 1);
        // The file takes one frame, and a second call with the same one must be refused.
        EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { file->writeFrame(frame.get(), &rows); }),
                  CodecFailure::MultipleFrames);
        const FileReadDescriptor reader(&stream, codecByKind(CodecKind::Bmp));
        EXPECT_EQ(reader.dataModel()->kind(), ModelKind::Gray);
        // In 2 bits, level 1 is a third of full gray: written as 5 of 15, read as 5 * 17 = 85. In
        // 4 bits it is a fifteenth, 17. Level 3 accordingly comes back as 255 or 51.
        const std::uint8_t step = bits == 2 ? 85 : 17;
        EXPECT_EQ(rowsOf(reader.createRowProvider()), (Rows{Bytes{0, step, std::uint8_t(3 * step)}}));
    }
}

TEST_F(BmpCodec, RefusesWhatDoesNotFitAndLeavesFilesAlone) {
    const FileSpecifier existing = fileOf("existing.bmp", {1, 2, 3});
    const auto write = [&](const FileSpecifier& target, int frameWidth, ModelKind kind) {
        const auto file = BmpFormatCodec().createWriteFile();
        const auto frame = file->createFrame();
        file->setFileSpecifier(target);
        frame->setModelKind(kind);
        frame->setSize(1, frameWidth);
        OneRow rows({1});
        file->writeFrame(frame.get(), &rows);
    };
    const FileSpecifier target = specifierOf(testPath("refused.bmp"));
    // The row has one pixel and the frame two. This must be noticed before the target is opened,
    // as the check for the missing file below shows.
    EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { write(target, 2, ModelKind::Rgb); }),
              CodecFailure::RowsMismatch);
    EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { write(target, 1, ModelKind::Rgb16i); }),
              CodecFailure::InvalidBitsPerPixel);
    EXPECT_NE(access(testPath("refused.bmp").c_str(), F_OK), 0);
    // The exception arrives as a pointer, which the handler hands to an owner. Without an
    // exception ADD_FAILURE reports the error, and the comparison after it still shows whether the
    // file was changed.
    try {
        write(existing, 1, ModelKind::Gray);
        ADD_FAILURE();
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
    }
    EXPECT_EQ(bytesOf("existing.bmp"), (Bytes{1, 2, 3}));
}

TEST_F(BmpCodec, RefusesRowsThatAreNarrowerThanTheModel) {
    MemoryStream stream;
    FileWriteDescriptor writer(codecByKind(CodecKind::Bmp));
    writer.setOutputStream(&stream);
    writer.createImageFrame(RgbModel(24), {1000, 1});
    const auto write = [&] {
        // The width of 1000 agrees, so the size of a row has to give the mismatch away: gray has
        // one byte for each pixel, while packRow expects four for RGB and would read past the end.
        writer.writeRows(std::make_unique<RowsInMemory>(RgbGrayModel(), 1000, Rows{{1}}));
    };
    EXPECT_EQ(failureThrownBy<FormatCodecException>(write), CodecFailure::RowsMismatch);
}

TEST_F(BmpCodec, WritesWhateverFitsInFourGigabytes) {
    const BmpFormatCodec codec;
    // Of these sizes, one bit per pixel takes about 181 million bytes and gray 3.6 thousand
    // million, more than a signed 32-bit number holds but still below the limit. RGB rows of
    // 114000 bytes add up to 4.33 thousand million and exceed it.
    EXPECT_TRUE(codec.canWrite(BitonalModel(), {38000, 38000}));
    EXPECT_TRUE(codec.canWrite(RgbGrayModel(), {60000, 60000}));
    EXPECT_FALSE(codec.canWrite(RgbModel(24), {38000, 38000}));
}

TEST_F(BmpCodec, AThinImageMayNotTakeGigabytes) {
    const auto open = [](int width, int height) {
        // An end of bitmap and nothing else, so no run writes a pixel and the whole image has
        // index 0.
        const Bytes data = {0, 1};
        const FileSpecifier file = fileOf("thin.bmp", BmpFile{.width = width,
                                                              .height = height,
                                                              .bitCount = 8,
                                                              .compression = Rle8,
                                                              .afterHeader = Bytes(1024, 9),
                                                              .data = data});
        return failureThrownBy<ImageConstructionException>([&] { Image image{FileReadDescriptor(file)}; });
    };
    EXPECT_EQ(open(1, 8388480), ConstructionFailure::InvalidSize);
    const std::int64_t before = peakMemoryKB();
    // Two very long rows are allowed and hold about 16 million pixels of one byte. The limit of
    // 128 MB leaves room for some buffers of that size, but not for an amount that grows out of
    // proportion.
    EXPECT_EQ(open(8388480, 2), std::nullopt);
    EXPECT_LT(peakMemoryKB() - before, 128 * 1024);
}

// Three files, so that damage meets different code: padded rows of fixed length, masks inside a
// longer header, and half-byte runs. The last has a run, a literal, a delta and both kinds of end
// in its few bytes.
TEST_F(BmpCodec, DamageDoesNoHarm) {
    expectNoHarmFromDamage(BmpFile{.width = 5, .height = 6, .bitCount = 24, .data = Bytes(6 * 16, 77)},
                           CodecKind::Bmp);
    expectNoHarmFromDamage(BmpFile{.headerBytes = 56,
                                   .width = 3,
                                   .height = 3,
                                   .bitCount = 32,
                                   .compression = BitFields,
                                   .afterHeader = masks(0xFF0000, 0xFF00, 0xFF),
                                   .data = Bytes(40, 77)},
                           CodecKind::Bmp);
    expectNoHarmFromDamage(BmpFile{.width = 5,
                                   .height = 4,
                                   .bitCount = 4,
                                   .compression = Rle4,
                                   .afterHeader = fourColors,
                                   .data = {5, 1, 0, 0, 0, 4, 1, 2, 0, 2, 1, 1, 4, 2, 0, 1}},
                           CodecKind::Bmp);
}

} // namespace
} // namespace Pictor
