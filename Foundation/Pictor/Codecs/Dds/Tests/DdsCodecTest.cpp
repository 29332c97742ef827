/*
 * Checks the DDS codec on small textures built in memory, comparing decoded rows or thrown
 * failures with values worked out by hand. Read tests turn a header and pixel bytes into a test
 * file with textureOf and open it through a FileReadDescriptor. Write tests go through save, then
 * load the file again or compare its bytes. A cube map is handled as one image whose rows run
 * through its six faces in turn.
 */
#include "Pictor/Codecs/Dds/DdsProperties.h"
#include "Pictor/Codecs/Tests/FileBuilder.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Testing/FullDisk.h"

namespace Pictor {
namespace {

using namespace Dds;

constexpr PixelFormat coded(const char (&name)[5]) {
    return {.flags = PixelFlag::FourCC, .fourCC = fourCC(name)};
}
constexpr PixelFormat gray = {.flags = PixelFlag::Luminance, .bits = 8, .masks = {0xFF}};
constexpr std::uint32_t everyFlag =
    std::uint32_t(HeaderFlag::Pitch) | HeaderFlag::MipCount | HeaderFlag::Depth;

// Sets the pitch, mip count and depth flags for each texture, so a case only has to fill in the
// header fields that it is about.
Bytes textureOf(Header header, const Bytes& data) {
    header.flags |= everyFlag;
    return FileBuilder().add(rowOf<Header>({header})).add(data);
}

// Each byte equals its own offset (modulo 256), so a decoded pixel tells where in the data it was
// read.
Bytes counting(std::size_t count) {
    Bytes bytes(count);
    for (std::size_t i = 0; i < count; ++i) bytes[i] = std::uint8_t(i);
    return bytes;
}

// A 6 x 6 level takes 2 x 2 blocks of 16 bytes, or 64 bytes, and the 3 x 3 level takes one block
// more. That makes 80 bytes for a face. 0xFE00 is the cube map bit 0x200 together with the six
// face bits.
const Bytes compressedCube =
    textureOf({.height = 6, .width = 6, .mipCount = 2, .pixelFormat = coded("DXT5"), .caps2 = 0xFE00},
              counting(6 * 80));

class DdsCodec : public CodecTest {
protected:
    // The height is the number of rows, so a cube map needs the rows of its six faces here.
    static void save(const std::string& name, const DataModel& model, int width, const Rows& rows,
                     const FormatCodecPropertyInterface* property = nullptr) {
        FileWriteDescriptor writer(codecByKind(CodecKind::Dds));
        writer.setFileSpecifier(specifierOf(testPath(name)));
        writer.createImageFrame(model, {width, int(rows.size())});
        if (property) writer.setProperty(*property);
        EXPECT_EQ(writer.writeRows(std::make_unique<RowsInMemory>(model, width, rows)), 1);
    }
    static Rows load(const std::string& name) {
        return rowsOf(FileReadDescriptor(specifierOf(testPath(name))).createRowProvider());
    }
};

TEST_F(DdsCodec, DecodesBlocksAndMasks) {
    // Block indices start at the lowest bit. 0xE4 holds 0, 1, 2, 3, which selects white, black and
    // the two blends 170 and 85. When the first color is not the greater one, index 2 is the
    // middle, 127, and index 3 is transparent black.
    const struct {
        const char* name;
        PixelFormat format;
        // For DXT5 alpha, the bytes 0xAA, 0x0F hold the three-bit indices 2, 5, 6, 7. With the
        // ends 0 and 255 in rising order these give 51, 204 and the fixed values 0 and 255. With
        // 100 and 0 in falling order, 0x3A holds 2 and 7, which give 600 / 7 = 85 and 100 / 7 =
        // 14.
        Bytes data;
        // Masked channels are stretched to eight bits: in 3-3-2, 0xA1 has red 5 of 7, which is
        // 182, and blue 1 of 3, which is 85.
        Bytes row;
    } cases[] = {
        {"four colors",
         coded("DXT1"),
         {255, 255, 0, 0, 0xE4, 0, 0, 0},
         {255, 255, 255, 255, 0, 0, 0, 255, 170, 170, 170, 255, 85, 85, 85, 255}},
        {"three colors", coded("DXT1"), {0, 0, 255, 255, 0x0E, 0, 0, 0}, {127, 127, 127, 255, 0, 0, 0, 0}},
        {"explicit alpha", coded("DXT3"), FileBuilder().add({0x1F}).zeros(15), {0, 0, 0, 255, 0, 0, 0, 17}},
        {"alpha in five steps",
         coded("DXT5"),
         FileBuilder().add({0, 255, 0xAA, 0x0F}).zeros(12),
         {0, 0, 0, 51, 0, 0, 0, 204, 0, 0, 0, 0, 0, 0, 0, 255}},
        {"alpha in seven steps",
         coded("DXT5"),
         FileBuilder().add({100, 0, 0x3A}).zeros(13),
         {0, 0, 0, 85, 0, 0, 0, 14}},
        {"5-6-5", {PixelFlag::Rgb, 0, 16, {0xF800, 0x7E0, 0x1F, 0}}, {0x20, 0xF8}, {255, 4, 0, 255}},
        {"3-3-2", {PixelFlag::Rgb, 0, 8, {0xE0, 0x1C, 3, 0}}, {0xA1}, {182, 0, 85, 255}},
        {"gray with alpha", {PixelFlag::Luminance, 0, 8, {0xF, 0, 0, 0xF0}}, {0x8F}, {255, 255, 255, 136}},
        {"extension", coded("DX10"), FileBuilder().add({28}).zeros(19).add({1, 2, 3, 4}), {1, 2, 3, 4}},
    };
    for (const auto& test : cases) {
        // The width follows from the expected row at four bytes a pixel. It may be less than a
        // block, whose other pixels are then dropped.
        fileOf(
            "a.dds",
            textureOf({.height = 1, .width = std::uint32_t(test.row.size() / 4), .pixelFormat = test.format},
                      test.data));
        EXPECT_EQ(load("a.dds"), Rows{test.row}) << test.name;
    }
}

TEST_F(DdsCodec, FindsTheSlicesOfTheSecondLevel) {
    // The expected values are offsets. With width 3 and pitch 4 the first level fills 16 bytes,
    // and the padding also holds for the second, so its rows start at 16 and 20. A pitch of 1
    // cannot hold four pixels and is passed over. 0x2A00 names the second and fourth faces only:
    // each stores 4 + 1 bytes, so their small levels lie at 4 and 9, and absent faces read as
    // zeros.
    const struct {
        const char* name;
        Header header;
        Rows rows;
    } cases[] = {
        {"odd width", {.height = 4, .width = 3, .pitchOrLinearSize = 3}, {{12}, {13}}},
        {"pitch too small", {.height = 4, .width = 4, .pitchOrLinearSize = 1}, {{16, 17}, {18, 19}}},
        {"padded rows", {.height = 4, .width = 3, .pitchOrLinearSize = 4}, {{16}, {20}}},
        {"volume", {.height = 2, .width = 2, .depth = 4, .caps2 = Caps2::Volume}, {{16}, {17}}},
        {"two faces", {.height = 2, .width = 2, .caps2 = 0x2A00}, {{0}, {4}, {0}, {9}, {0}, {0}}},
    };
    for (auto test : cases) {
        test.header.mipCount = 2;
        test.header.pixelFormat = gray;
        FileReadDescriptor file(fileOf("a.dds", textureOf(test.header, counting(30))));
        ASSERT_TRUE(file.selectFrame(1)) << test.name;
        EXPECT_EQ(rowsOf(file.createRowProvider()), test.rows) << test.name;
        // A region of one pixel in the second row must find the same offset without the rows above
        // it being asked for.
        EXPECT_EQ(rowsOf(file.regionRowProvider({1, 1}, {0, 1})), (Rows{{test.rows[1][0]}})) << test.name;
    }
}

TEST_F(DdsCodec, RefusesWhatItCannotDecode) {
    EXPECT_EQ(
        testAs(CodecKind::Dds, textureOf({.height = 1, .width = 1, .pixelFormat = coded("ATI1")}, Bytes(8))),
        FileEncodingUnsupported);
    // After the 20 bytes of the extension 21 are left, so a lack of data is not what makes the
    // test refuse these codes.
    for (const std::uint8_t dxgiCode : {6, 98})
        EXPECT_EQ(testAs(CodecKind::Dds, textureOf({.height = 1, .width = 1, .pixelFormat = coded("DX10")},
                                                   FileBuilder().add({dxgiCode}).zeros(40))),
                  FileEncodingUnsupported);
    // Four pixels need four bytes and there are three, which has to surface as an exception from
    // load and not as a short image.
    fileOf("cut.dds", textureOf({.height = 2, .width = 2, .pixelFormat = gray}, Bytes(3)));
    EXPECT_EQ(failureThrownBy<FormatCodecException>([] { load("cut.dds"); }), CodecFailure::CorruptFile);
}

TEST_F(DdsCodec, WrittenKindsComeBack) {
    const auto roundTrip = [](const DataModel& model) {
        const std::string name = std::to_string(int(model.kind())) + ".dds";
        // Two equal rows of three pixels; 16-bit gray, for example, gets the bytes 0 to 5 in each.
        const Rows rows(2, counting(std::size_t(3 * model.bitsPerPixel() / 8)));
        save(name, model, 3, rows);
        EXPECT_EQ(FileReadDescriptor(specifierOf(testPath(name))).dataModel()->kind(), model.kind());
        EXPECT_EQ(load(name), rows) << name;
    };
    roundTrip(RgbModel());
    roundTrip(RgbGrayModel());
    roundTrip(RgbModel16i());
    roundTrip(RgbModel16f());
    roundTrip(RgbModel32f());
    roundTrip(RgbGrayModel16i(SampleFormat::Unsigned, 16));
    roundTrip(RgbGrayModel16f());
    roundTrip(RgbGrayModel32f());

    // The fourth byte is padding in this model, so the 0 must come back as an opaque 255.
    save("opaque.dds", RgbModel(24), 1, {{1, 2, 3, 0}});
    EXPECT_EQ(load("opaque.dds"), (Rows{{1, 2, 3, 255}}));
    // The bytes make 0xFC00: the top bit is alpha, and the five bits below it are full red.
    save("red.dds", RgbModel5b(1, ChannelOrder::BlueFirst, PackedLayout::Rgb555), 1, {{0, 0xFC}});
    EXPECT_EQ(load("red.dds"), (Rows{{255, 0, 0, 255}}));
    EXPECT_FALSE(codecByKind(CodecKind::Dds)
                     ->canWrite(RgbModel5b(0, ChannelOrder::BlueFirst, PackedLayout::Rgb565), {1, 1}));
}

TEST_F(DdsCodec, TheRowsOfACubeMapAreDividedAmongItsFaces) {
    const DDSImageTypeProperty cube(ImageType::CubeMap);
    const Rows faces = {{1}, {2}, {3}, {4}, {5}, {6}};
    save("cube.dds", RgbGrayModel(), 1, faces, &cube);
    EXPECT_EQ(load("cube.dds"), faces);
    // Six rows went in, but the header must hold the height of one face.
    EXPECT_EQ(littleEndian<Header>(bytesOf("cube.dds").data()).height, 1u);
    // One row cannot be shared out among six faces.
    EXPECT_EQ(
        failureThrownBy<FormatCodecException>([&] { save("odd.dds", RgbGrayModel(), 1, {{1}}, &cube); }),
        CodecFailure::ParametersMismatch);
}

TEST_F(DdsCodec, CopiedPropertiesMakeAnotherCubeMap) {
    const DDSImageTypeProperty cube(ImageType::CubeMap);
    save("cube.dds", RgbModel(), 1, Rows(6, {1, 2, 3, 4}), &cube);
    const FileReadDescriptor source(specifierOf(testPath("cube.dds")));
    FileWriteDescriptor writer(codecByKind(CodecKind::Dds));
    writer.setFileSpecifier(specifierOf(testPath("copy.dds")));
    writer.createImageFrame(*source.dataModel(), source.size());
    EXPECT_TRUE(writer.copyProperties(source));
    writer.writeRows(source.createRowProvider());
    EXPECT_EQ(bytesOf("copy.dds"), bytesOf("cube.dds"));
}

TEST_F(DdsCodec, CopiesCompressedBlocksOfAFileThatIsClosedAlready) {
    // The descriptor is a temporary that is gone after this statement, so the properties must keep
    // what they need of the file themselves.
    const auto properties = FileReadDescriptor(fileOf("source.dds", compressedCube)).properties();
    properties->next();
    ASSERT_NE(dynamic_cast<const DDSEncodedDataProperty*>(properties->current()), nullptr);
    // The model and the single row are dummies: size and pixels of the copy come from the blocks
    // in the property.
    save("copy.dds", DataModel(SampleFormat::Unsigned, PixelSize::Bits8, 8), 1, {{0}}, properties->current());
    // The signature and header take 128 bytes. Each face keeps the 64 bytes of its first level,
    // while the 16 of the second are not copied.
    EXPECT_EQ(bytesOf("copy.dds").size(), 128u + 6 * 64);
    EXPECT_EQ(load("copy.dds"), load("source.dds"));
}

TEST_F(DdsCodec, AFailedSaveLeavesTheFolderAsItWas) {
    // The target exists already, so save must throw and leave its three bytes alone.
    fileOf("precious.dds", {1, 2, 3});
    try {
        save("precious.dds", RgbGrayModel(), 1, {{1}});
        ADD_FAILURE();
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
    }
    EXPECT_EQ(bytesOf("precious.dds"), (Bytes{1, 2, 3}));

    const auto failure = failureThrownBy<FileIOException>([] {
        // 128 bytes are just the signature and header, so the limit is reached at the single
        // pixel, when a file has already been started.
        const FullDisk disk(128);
        save("full.dds", RgbGrayModel(), 1, {{1}});
    });
    EXPECT_EQ(failure, FileIOFailure::WriteFailed);
    EXPECT_NE(access(testPath("full.dds").c_str(), F_OK), 0);
}

TEST_F(DdsCodec, DamageDoesNoHarm) {
    // Both layouts are covered, blocks and plain rows. The volume needs 3 x 3 x 2 bytes and one
    // more for its second level, which makes 19.
    expectNoHarmFromDamage(compressedCube, CodecKind::Dds);
    expectNoHarmFromDamage(
        textureOf(
            {.height = 3, .width = 3, .depth = 2, .mipCount = 2, .pixelFormat = gray, .caps2 = Caps2::Volume},
            counting(19)),
        CodecKind::Dds);
}

} // namespace
} // namespace Pictor
