/*
 * Builds small files with NitfFile, parses them through dataSetOf and checks what the data set
 * reports: how many frames the images yield, which header lengths are refused and how the fields
 * follow the version. An image that cannot be read yields no frame but keeps its segment number,
 * so frame and segment numbers can differ. The extension tests need no file: they search bare text
 * or an image header filled by hand.
 */
#include "Pictor/Codecs/Nitf/NITFExtensions.h"
#include "Pictor/Codecs/Nitf/Tests/NITFFiles.h"

namespace Pictor {
namespace {

// None of its blocks is in the file.
NitfImage blankImage(int side) {
    // An offset of 32 one bits marks a block that is not stored. The table needs one entry for
    // each of the 4 * 4 blocks.
    constexpr std::int64_t absent = 0xFFFFFFFF;
    return {.columns = side,
            .rows = side,
            .compression = "NM",
            .across = 4,
            .down = 4,
            .blockWidth = side / 4,
            .blockHeight = side / 4,
            .data = maskTable({absent, absent, absent, absent, absent, absent, absent, absent, absent, absent,
                               absent, absent, absent, absent, absent, absent})};
}

TEST(NITFDataSet, MakesFramesOfReadableImagesOnly) {
    // Some cases sit on either side of a limit. A block width of 0 is refused for 3 columns but
    // accepted for 8193, where it stands for one block over the full width. In the case beyond 64
    // bits the image would take 43 * 9999^4 * 64 bits, about 2.75e19, while 2^64 is about 1.84e19.
    const struct {
        const char* name;
        NitfImage image;
        // A case that gives no number expects its image to be left out.
        int frames = 0;
    } cases[] = {
        {"color", {.representation = "rgb", .bands = 3}, 1},
        {"color of 16 bits", {.representation = "RGB", .bands = 3, .bits = 16}, 3},
        {"extended band count", {.representation = "MULTI", .bands = 5}, 5},
        {"not to be displayed", {.representation = "NODISPLY"}, 1},
        {"four lookup tables", {.lookupTables = "400002abcdefgh"}, 1},
        {"complex", {.valueType = "C", .bits = 64}},
        {"unknown category", {.category = "NEW"}},
        {"unknown coordinates", {.coordinates = padded("P", 61)}},
        {"4 bits", {.bits = 4}},
        {"no bands", {.bands = 0, .lookupTables = ""}},
        {"block width 0", {.blockWidth = 0}},
        {"one block of a large image", {.columns = 8193, .blockWidth = 0, .blockHeight = 0}, 1},
        {"blocks too narrow", {.blockWidth = 2}},
        {"blocks too low", {.blockHeight = 1}},
        {"lookup table beyond the subheader", {.lookupTables = "199999"}},
        {"fax", {.compression = "C11D  ", .bits = 1}},
        {"JPEG by rows", {.compression = "C300.0", .interleave = 'R'}},
        {"JPEG with more blocks than bytes", {.compression = "C300.0", .across = 9999, .down = 9999}},
        {"mask longer than the data",
         {.compression = "NM", .across = 9999, .down = 9999, .data = maskTable({0})}},
        {"far more pixels than data", {.columns = 9999, .rows = 9999}},
        {"mask for a blank image", blankImage(/*side=*/16384), 1},
        {"mask for a huge blank image", blankImage(32768)},
        {"positions beyond 64 bits",
         {.bands = 43, .across = 9999, .down = 9999, .blockWidth = 9999, .blockHeight = 9999, .bits = 64}},
        {"VQ without tables", {.compression = "C40.75", .blockWidth = 256, .blockHeight = 256}},
        {"JPEG 2000 without a codestream", {.compression = "C8N001"}},
    };
    for (const auto& test : cases) {
        // The default image behind the tested one adds exactly one frame. It shows that a refused
        // image does not stop the reading of later segments, and its frame number equals the count
        // of frames before it.
        const NITFDataSet dataSet = dataSetOf(NitfFile{.images = {test.image, {}}}.bytes());
        ASSERT_EQ(dataSet.frameCount(), test.frames + 1) << test.name;
        EXPECT_EQ(dataSet.findFrameOfSegment(1), test.frames) << test.name;
        // The last frame is test.frames, so this asks for one past the end.
        EXPECT_EQ(dataSet.getFrameBand(test.frames + 1), NITFDataSet::noBand);
    }
}

TEST(NITFDataSet, RefusesAHeaderLengthThatCannotBeRight) {
    // The length field is at byte 354, where NitfFile puts it. The true value here is 404: 354
    // bytes before the field, 6 for the field and 44 for the tables. The first two values are too
    // short, the third passes the end of the file and the last is negative.
    for (const char* length : {"000353", "000370", "999999", "-00001"})
        EXPECT_FALSE(dataSetOf(bytesOfText(textOf(NitfFile().bytes()).replace(354, 6, length))).fileHeader())
            << length;
}

TEST(NITFDataSet, ReadsTheFieldsOfEachVersion) {
    // Version 2.00 has a 40 character event after the downgrade 999998 and no background color.
    // The color bytes FF 00 80 therefore fall into the originator's name, which is expected to end
    // at the zero byte. A version that is not known still gives a frame, but no fields and no
    // texts.
    const struct {
        NitfFile file;
        std::string_view event, originator, imageId;
        std::size_t texts;
    } cases[] = {
        {{.version = "NITF02.10", .downgrade = "999998"}, "", "Maker", "FIRST", 1},
        {{.version = "NITF02.00", .downgrade = padded("999998Peace", 46)}, "Peace", "\xFF", "FIRST", 1},
        {{.version = "NITF02.20"}, "", "", "", 0},
    };
    // A copy, because the text segment is added to the file here.
    for (auto test : cases) {
        SCOPED_TRACE(test.file.version);
        test.file.texts = {"Hello"};
        const NITFDataSet dataSet = dataSetOf(test.file.bytes());
        ASSERT_EQ(dataSet.frameCount(), 1);
        EXPECT_EQ(dataSet.fileHeader()->metadata.fetchNameValue("nitf_fsdevt"), test.event);
        EXPECT_EQ(dataSet.fileHeader()->metadata.fetchNameValue("NITF_ONAME"), test.originator);
        EXPECT_EQ(dataSet.getFrameImageHeader(0)->metadata.fetchNameValue("NITF_IID1"), test.imageId);
        ASSERT_EQ(dataSet.listTextSegments().size(), test.texts);
        for (const NITFText& text : dataSet.listTextSegments()) {
            EXPECT_EQ(text.format, NITFText::Format::Ut1);
            EXPECT_EQ(dataSet.readTextData(text), "Hello");
        }
    }
}

TEST(NITFExtensions, AreFoundOnlyInsideTheirArea) {
    EXPECT_EQ(findTre(tre("OTHER ", "xy") + tre("stdidc", "data"), "STDIDC"), "data");
    // The length -0011 would lead from the end of its 11 byte record head back to the start of the
    // same record, so a reader that accepted it would never advance. The other areas end before
    // the length or the data is complete.
    for (const char* area :
         {"STDIDC0000", "OTHER -0011STDIDC00000", "STDIDC00005data", "OTHER 99999STDIDC00000"})
        EXPECT_FALSE(findTre(area, "STDIDC")) << area;
}

TEST(NITFExtensions, OfTheWrongLengthAreAbsent) {
    NITFImageHeader image;
    // Each record is one byte longer or shorter than its fixed length: 89, 107, 224 and 1041. The
    // model starts with the success flag 1, so that its length is the reason for the refusal.
    image.extensionAreas[1] = tre("STDIDC", padded("", 88)) + tre("USE00A", padded("", 108)) +
                              tre("ICHIPB", padded("", 223)) + tre("RPC00B", padded("1", 1040));
    EXPECT_TRUE(readStdidc(image).isEmpty());
    EXPECT_TRUE(readUse00a(image).isEmpty());
    EXPECT_FALSE(readIchipb(image));
    EXPECT_FALSE(readRpc00b(image));
}

} // namespace
} // namespace Pictor
