/*
 * Tests the DOQ codec on small files built in memory from keyword records. doqOf pads the records,
 * closes the header and appends 24 letters as samples, which make 8 by 3 gray pixels or 4 by 2
 * color pixels, so expected rows can be read off the alphabet. The fixture writes these bytes to a
 * file and opens it through the codec, while some tests go through FileReadDescriptor to check
 * whole rows and regions.
 */
#include "Pictor/Codecs/Doq/DoqProperties.h"
#include "Pictor/Codecs/Tests/GeoImages.h"

#include <filesystem>

namespace Pictor {
namespace {

using testing::ElementsAre;
using Records = std::vector<std::string>;

const Records gray = {"SAMPLES_AND_LINES 8 3", "BAND_ORGANIZATION \"SINGLE FILE\"",
                      "BAND_CONTENT BLACK&WHITE"};
const Records color = {"SAMPLES_AND_LINES 4 2", "BAND_ORGANIZATION BIP", "BAND_CONTENT RED",
                       "BAND_CONTENT GREEN", "BAND_CONTENT BLUE"};
const Records placed = {"XY_ORIGIN 500 900 upper left",     "HORIZONTAL_RESOLUTION 2",
                        "HORIZONTAL_UNITS METERS",          "HORIZONTAL_DATUM nad83",
                        "HORIZONTAL_COORDINATE_SYSTEM utm", "COORDINATE_ZONE 18"};

Records operator+(Records first, const Records& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// The first record of a keyword counts, so `records` can override the bits.
Bytes doqOf(const Records& records, const std::string& lineBreak = "\n") {
    // Starts with a remark, a short record without a keyword, so each test also covers records
    // that are not 78 characters long.
    std::string text = " a short remark*" + lineBreak;
    for (std::string record :
         records + Records{"BEGIN_USGS_DOQ_HEADER", "RASTER_ORDER", "BITS_PER_PIXEL 8", "END_USGS_HEADER"}) {
        record.resize(78, ' ');
        text += record + '*' + lineBreak;
    }
    return bytesOfText(text + "abcdefghijklmnopqrstuvwx");
}

class DoqCodec : public CodecTest {
protected:
    // Looks the codec up by its kind, so the tests also depend on its registration.
    static const ImageFormatCodec& codec() { return *codecByKind(CodecKind::Doq); }
    std::unique_ptr<ReadImageFileFrameInterface> frameOf(const Records& records) {
        m_file = codec().openRead(fileOf("x.doq", doqOf(records)));
        return m_file->frame(0);
    }

    std::unique_ptr<ReadImageFileInterface> m_file;
};

TEST_F(DoqCodec, GrayRowsFollowTheHeaderWhateverItsLineBreaks) {
    for (const char* lineBreak : {"\n", "\r", "\r\n", "\n\n"}) {
        const FileReadDescriptor file(fileOf("x.doq", doqOf(gray, lineBreak)));
        // The region is 3 wide and 2 high, from column 2 of row 1. Row 1 is "ijklmnop", which
        // gives "klm"; row 2 is "qrstuvwx", which gives "stu".
        EXPECT_THAT(rowsOf(file.regionRowProvider({3, 2}, {2, 1})),
                    ElementsAre(bytesOfText("klm"), bytesOfText("stu")));
    }
}

TEST_F(DoqCodec, DarkFirstSamplesAreNoLineBreaks) {
    // Either the byte count is right, or the file ends with its pixels.
    for (const auto& [byteCount, bytesBehind] : {std::pair("657", 9u), {"000", 0}}) {
        Bytes bytes = doqOf(gray + Records{std::string("BYTE_COUNT ") + byteCount});
        // The remark and its line break take 17 bytes and the eight records 80 each, so the
        // samples start at 17 + 640 = 657. Another record or a longer remark would move this
        // offset.
        ASSERT_EQ(bytes[657], 'a');
        bytes[657] = '\r';
        bytes[658] = '\n';
        bytes.resize(bytes.size() + bytesBehind);
        const FileReadDescriptor file(fileOf("x.doq", bytes));
        EXPECT_EQ(rowsOf(file.createRowProvider()).at(0), bytesOfText("\r\ncdefgh"));
    }
}

TEST_F(DoqCodec, ColorIsWidenedAndStaysInsideTheBuffer) {
    const FileReadDescriptor file(fileOf("color.doq", doqOf(color)));
    // Row 1 is "mnopqrstuvwx", and its pixels 2 and 3 are "stu" and "vwx", each followed by an
    // opaque fourth byte.
    EXPECT_THAT(rowsOf(file.regionRowProvider({2, 1}, {2, 1})), ElementsAre(bytesOfText("stu\xFFvwx\xFF")));

    const auto frame = frameOf(color);
    const auto rows = frame->createRowIterator();
    // rowBytes counts the stored 12 bytes, while the widened row has 16. The copy has to stop at
    // the end of this buffer, after three of the four pixels.
    DataBuffer row(rows->rowBytes());
    rows->begin();
    rows->copyRow(row);
    EXPECT_EQ(std::string(row.as<char>(), 12), "abc\377def\377ghi\377");
}

TEST_F(DoqCodec, OtherBandLayoutsHavePropertiesButNoRows) {
    // The first organization record wins, so the first two replace BIP. Band contents add up
    // instead, so the third makes a mix of gray and color.
    for (const char* record :
         {"BAND_ORGANIZATION SINGLE FILE", "BAND_ORGANIZATION BIL", "BAND_CONTENT BLACK&WHITE"}) {
        const auto frame = frameOf(Records{record} + color + placed);
        EXPECT_FALSE(frame->createRowIterator()) << record;
        EXPECT_TRUE(frame->property(PropertyId::Correlation)) << record;
    }
}

TEST_F(DoqCodec, RefusesImpossibleSizesAndEndlessHeaders) {
    // 8 by 4 needs 32 samples where 24 exist. 1073741825 * 4 is 2^32 + 4, which would shrink to 4
    // in 32 bits and seem to fit.
    for (const char* size : {"-1 3", "8 4", "1073741825 4", "0 0"})
        EXPECT_FALSE(frameOf(Records{std::string("SAMPLES_AND_LINES ") + size} + gray)) << size;
    EXPECT_TRUE(frameOf(gray));
    EXPECT_FALSE(m_file->frame(1));
    Bytes cut = doqOf(gray, "\r\n");
    // Takes away the last sample, leaving 23. The LF of the last line break must not make up for
    // it.
    cut.pop_back();
    EXPECT_FALSE(codec().openRead(fileOf("x.doq", cut))->frame(0)) << "its line break is no sample";
    EXPECT_EQ(codec().testFile(fileOf("x.doq", doqOf({"BAND_CONTENT RED"})), nullptr), FileOfOtherFormat);
    // 900 records of 80 bytes are 72000 bytes, which pushes the end record beyond the first 64 KB.
    EXPECT_EQ(codec().testFile(fileOf("x.doq", doqOf(Records(900, "STATE VA") + gray)), nullptr),
              FileOfOtherFormat);
    EXPECT_EQ(codec().testFile(fileOf("x.doq", Bytes(10'000'000, ' ')), nullptr), FileOfOtherFormat);
}

TEST_F(DoqCodec, ReadsARegionBeyondFourGigabytes) {
    const Bytes bytes = doqOf(Records{"SAMPLES_AND_LINES 100000 50000"} + gray);
    const FileSpecifier path = fileOf("large.doq", bytes);
    // 24 is the number of letters doqOf appends. The file grows to the header and 5,000,000,000
    // samples less three, and "end" then fills the last three.
    std::filesystem::resize_file(testPath("large.doq"), bytes.size() - 24 + 5'000'000'000 - 3);
    std::ofstream(testPath("large.doq"), std::ios::app) << "end";
    EXPECT_THAT(rowsOf(FileReadDescriptor(path).regionRowProvider({3, 1}, {99997, 49999})),
                ElementsAre(bytesOfText("end")));
}

TEST_F(DoqCodec, IsPlacedByItsLowerLeftCornerInBothDatums) {
    const TextsById texts;
    // The frame is a temporary that is gone after this statement, so the property has to stand on
    // its own.
    const auto property =
        frameOf(gray + placed + Records{"SECONDARY_XY_ORIGIN 400 800"})->property(PropertyId::CorrelationSet);
    const auto& set = dynamic_cast<const DoqCorrelationSet&>(*property);
    // The origin is the upper left corner lowered by 3 lines of 2 metres: 900 becomes 894, and 800
    // becomes 794 in the secondary datum.
    EXPECT_THAT(numbersOf(*set.correlation(0)), ElementsAre(500, 894, 2, 2, 0));
    EXPECT_THAT(numbersOf(*set.correlation(1)), ElementsAre(400, 794, 2, 2, 0));
    StringBuffer name;
    set.correlation(0)->coordinateSystemName(name);
    EXPECT_EQ(name.utf8(), "15112 15303:18");
    // The records name no secondary datum, so its placement has no system name.
    EXPECT_FALSE(set.correlation(1)->hasCoordinateSystemName());
}

TEST_F(DoqCodec, ListsOnlyCompleteSets) {
    // NATION without a value drops the nations, and the datum lacks its corners. The 75 minutes
    // are out of range, yet that corner still counts among the four members of the quadrangle. The
    // one date serves all three images.
    const auto list =
        frameOf(gray + Records{"STATE VA", "STATE NC", "NATION US", "NATION", "HORIZONTAL_DATUM NAD83",
                               "XY_ORIGIN 1 2", "QUADRANGLE_NAME \"NORFOLK SOUTH\"", "NORTH_LATITUDE 36 75 0",
                               "SOUTH_LATITUDE 36 48 45.0", "EAST_LONGITUDE -76 18 45",
                               "WEST_LONGITUDE -76 22 30", "PRODUCTION_DATE 1997 6 26", "SOURCE_IMAGE_ID a",
                               "SOURCE_IMAGE_ID b", "SOURCE_IMAGE_ID c", "SOURCE_IMAGE_DATE 1994 3 22"})
            ->properties();
    std::vector<std::pair<DoqCode, int>> sets;
    for (list->start(); !list->isDone(); list->next()) {
        // The cast throws for any other property, so the records above must yield nothing but
        // sets.
        const auto& set = dynamic_cast<const DoqPropertySet&>(*list->current());
        sets.emplace_back(set.code(), set.count());
    }
    EXPECT_THAT(sets, ElementsAre(std::pair(DoqCode::StateList, 2), std::pair(DoqCode::Quadrangle, 4),
                                  std::pair(DoqCode::SourceImageList, 3)));
}

TEST_F(DoqCodec, DamageDoesNoHarm) {
    expectNoHarmFromDamage(doqOf(gray + placed), CodecKind::Doq);
    // Color is damaged as well because its rows take the widening path, which gray rows do not.
    expectNoHarmFromDamage(doqOf(color), CodecKind::Doq);
}

} // namespace
} // namespace Pictor
