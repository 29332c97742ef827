/*
 * Checks the CALS codec by saving a small picture and reading it back. Some tests compare the
 * saved bytes with expected ones; others overwrite a header record, or cut or replace the code,
 * and look at what the reader makes of it. The fixture saves the picture anew for each test, so
 * changes to the file do not carry over.
 */
#include "Pictor/Codecs/Cals/CalsCodec.h"

#include "Pictor/Codecs/Cals/CalsProperties.h"
#include "Pictor/Codecs/Tests/Saving.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

// Index 0 is white and index 1 black, so a set bit in the rows below is black.
constexpr std::uint32_t whiteAndBlack[] = {0xFFFFFFFF, 0xFF000000};

// Padding to 128 bytes makes the new text replace the whole record. An empty text therefore blanks
// the keyword too.
Bytes withRecord(Bytes file, CalsRecord record, std::string text) {
    text.resize(128, ' ');
    std::ranges::copy(text, &file[128 * std::size_t(record)]);
    return file;
}

// In a blank record nothing is found, and npos + 1 wraps to 0, which gives an empty string.
std::string recordOf(const Bytes& file, CalsRecord record) {
    const std::string text(reinterpret_cast<const char*>(&file[128 * std::size_t(record)]), 128);
    return text.substr(0, text.find_last_not_of(' ') + 1);
}

class CalsCodec : public CodecTest {
protected:
    // The order of these members matters: the picture needs the model, and the saved bytes need
    // the picture. At 12 pixels a row, the low four bits of every second byte lie outside the
    // picture and are 0.
    const BitonalModel model{2, whiteAndBlack};
    const PictureToSave picture{model, 12, {{0xF0, 0x30}, {0x81, 0x80}, {0x00, 0x10}, {0xFF, 0xF0}}};
    const Bytes saved = picture.savedAs(CodecKind::Cals);
};

TEST_F(CalsCodec, AWhitePageTakesOneBitARow) {
    const Bytes file = PictureToSave{model, 1, Rows(8, Bytes{0})}.savedAs(CodecKind::Cals);
    EXPECT_EQ(recordOf(file, CalsRecord::Orientation), "rorient: 000, 270");
    EXPECT_EQ(recordOf(file, CalsRecord::PixelCount), "rpelcnt: 000001, 000008");
    EXPECT_EQ(recordOf(file, CalsRecord::Density), "rdensty: 0300");
    // Each white row equals the white row above and takes the single bit 1, so eight rows give
    // 0xFF. The two closing EOLs are 24 bits: 0x00, 0x10, 0x01.
    EXPECT_EQ(Bytes(file.begin() + 2048, file.end()), (Bytes{0xFF, 0x00, 0x10, 0x01}));
}

TEST_F(CalsCodec, PixelsTextsAndDensityComeBack) {
    const Bytes bytes = picture.savedAs(CodecKind::Cals, [](FileWriteDescriptor& writer) {
        const auto figure = writer.property(u"figid:");
        // Longer than a record. The keyword and a blank take 7 of the 128 bytes, so 121 characters
        // come back.
        dynamic_cast<FormatCodecStringProperty&>(*figure).setValue(
            AsciiStringBuffer(std::string(200, 'x').c_str()));
        EXPECT_TRUE(writer.setProperty(*figure));
        const auto density = writer.property(PropertyId::Density);
        EXPECT_FALSE(dynamic_cast<FormatCodecDensity&>(*density).setDensity(200, 300));
        EXPECT_TRUE(dynamic_cast<FormatCodecDensity&>(*density).setDensity(12345, 12345));
        EXPECT_TRUE(writer.setProperty(*density));
    });
    EXPECT_EQ(recordOf(bytes, CalsRecord::SourceGraphics), "srcgph: NONE"); // follows the long text

    const FileReadDescriptor file(fileOf("drawing.bin", bytes));
    EXPECT_EQ(rowsOf(file.createRowProvider()), picture.rows);
    EXPECT_FALSE(file.hasMetDamage());
    EXPECT_EQ(dynamic_cast<CalsDensityProperty&>(*file.property(PropertyId::Density)).pixelsPerInch(), 12345);
    StringBuffer figure;
    dynamic_cast<CalsStringProperty&>(*file.property(AsciiStringBuffer("figid:"))).getValue(figure);
    EXPECT_EQ(figure.utf8(), std::string(121, 'x'));
    const auto copyProperties = [&](FileWriteDescriptor& writer) {
        EXPECT_TRUE(writer.copyProperties(file));
    };
    // Copying the properties must carry over the long text and the density, or the bytes would
    // differ.
    EXPECT_EQ(picture.savedAs(CodecKind::Cals, copyProperties), bytes);
}

TEST_F(CalsCodec, TheTwoAnglesGiveTheOrientation) {
    using enum Orientation;
    const std::pair<const char*, Orientation> cases[] = {
        {"000,270", TopLeft},     {"000,090", BottomLeft}, {"090,000", LeftBottom}, {"090,090", RightBottom},
        {"180,270", BottomRight}, {"180,090", TopRight},   {"270,270", RightTop},   {"270,090", LeftTop}};
    for (const auto& [angles, expected] : cases) {
        const Bytes bytes = withRecord(saved, CalsRecord::Orientation, std::string("rorient: ") + angles);
        EXPECT_EQ(FileReadDescriptor(fileOf("turned.cal", bytes)).orientation(), expected) << angles;
    }
}

TEST_F(CalsCodec, TellsItsFilesAndRefusesImpossibleOnes) {
    const struct {
        Bytes file;
        FileTest test;
        bool opens = false;
    } cases[] = {
        {withRecord(saved, CalsRecord::SourceDocument, ""), FileReadable, true},
        {withRecord(saved, CalsRecord::RasterType, ""), FileOfOtherFormat, true},
        {withRecord(saved, CalsRecord::RasterType, "rtype: 2"), FileEncodingUnsupported},
        {withRecord(saved, CalsRecord::PixelCount, "rpelcnt: -1,000004"), FileReadable},
        {withRecord(saved, CalsRecord::PixelCount, "rpelcnt: 900000,900000"), FileReadable},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        EXPECT_EQ(codecByKind(CodecKind::Cals)->testFile(fileOf("tested.cal", test.file), nullptr),
                  test.test);
        EXPECT_EQ(readsAnImage(test.file, CodecKind::Cals), test.opens);
    }
}

TEST_F(CalsCodec, ABlankDrawingMayBeVeryLarge) {
    Bytes blank = withRecord(saved, CalsRecord::PixelCount, "rpelcnt: 100000,100000");
    // The first resize drops the old code. The second adds one bit for each of 100000 white rows,
    // which makes 12500 bytes of 0xFF.
    blank.resize(2048);
    blank.resize(2048 + 100000 / 8, 0xFF);
    EXPECT_EQ(FileReadDescriptor(fileOf("blank.cal", blank)).size().width, 100000);
}

TEST_F(CalsCodec, RowsAfterTheEndOfTheCodeAreWhiteAndReportedIfItIsCut) {
    Rows expected = picture.rows;
    // The header now claims two rows more than were coded.
    expected.resize(6, Bytes(2));
    // Three bytes are as long as the two closing EOLs, so the second pass leaves the code without
    // its end mark.
    for (const std::size_t cutBytes : {0, 3}) {
        Bytes bytes = withRecord(saved, CalsRecord::PixelCount, "rpelcnt: 12,6");
        bytes.resize(bytes.size() - cutBytes);
        const FileReadDescriptor file(fileOf("tall.cal", bytes));
        EXPECT_EQ(rowsOf(file.createRowProvider()), expected);
        EXPECT_EQ(file.hasMetDamage(), cutBytes > 0);
    }
}

TEST_F(CalsCodec, AFullDiskFailsTheSave) { picture.expectFailureOnFullDisk(CodecKind::Cals); }

TEST_F(CalsCodec, DamageDoesNoHarm) {
    Rows rows(60, Bytes(30));
    std::mt19937 random(1);
    // Joining two random values with AND sets about a quarter of the bits. The fixed seed repeats
    // the same picture on every run.
    for (Bytes& row : rows) std::ranges::generate(row, [&] { return std::uint8_t(random() & random()); });
    expectNoHarmFromDamage(PictureToSave{model, 240, rows}.savedAs(CodecKind::Cals), CodecKind::Cals);
}

} // namespace
} // namespace Pictor
