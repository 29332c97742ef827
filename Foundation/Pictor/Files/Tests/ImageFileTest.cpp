/*
 * Writes generated pictures with the real BMP and PNG codecs, to files and to streams in memory,
 * and compares what comes back byte by byte. The rows go through a write descriptor into the
 * target, a read descriptor opens it, and an image or a row provider delivers the pixels again.
 * Two-colour images are compared after a conversion to RGB, since the same bits mean different
 * colours under different models.
 */
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Images/ImageRep.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

class ImageFile : public CodecTest {};

Rows photograph(int width, int height) {
    Rows rows(static_cast<std::size_t>(height));
    // The fixed seed gives the same picture in every run. The first byte is a ramp that repeats
    // every 256 pixels and the second is noise, so shifted or swapped tiles do not go unnoticed.
    std::mt19937 random(7);
    for (Bytes& row : rows)
        for (int x = 0; x < width; ++x)
            row.insert(row.end(), {std::uint8_t(x), std::uint8_t(random()), 3, 255});
    return rows;
}

// A file of each format is opened, held in tiles and saved as the next. The picture is large enough to stay
// in its file where the format can deliver parts of it.
TEST_F(ImageFile, KeepsItsPixelsThroughTilesAndFormats) {
    // Both sizes are odd, so tiles with an even side end in partly filled ones at the right and
    // lower edge.
    const int width = 1501, height = 803;
    const Rows picture = photograph(width, height);
    RowProviderPtr rows = std::make_unique<RowsInMemory>(RgbModel(24), width, picture);
    std::unique_ptr<Image> image; // outlives the rows that are read from it
    int number = 0;
    for (const CodecKind kind : {CodecKind::Bmp, CodecKind::Png, CodecKind::Bmp}) {
        SCOPED_TRACE(++number);
        const FileSpecifier target = specifierOf(testPath("image" + std::to_string(number)));
        FileWriteDescriptor writer(codecByKind(kind));
        ASSERT_TRUE(writer.setFileSpecifier(target));
        writer.createImageFrame(*rows->dataModel(), rows->size());
        // From the second round on, these rows read from the previous image. They are used up
        // here, before that image is replaced.
        ASSERT_EQ(writer.writeRows(std::move(rows)), 1);

        image = std::make_unique<Image>(FileReadDescriptor(target));
        // The region is 600 wide and 2 high and starts at column 801, row 700.
        const Rows part = rowsOf(image->rep()->read({600, 2}, {801, 700}));
        ASSERT_EQ(part.size(), 2u);
        // The second row of the region is row 701 of the picture, pixels 801 to 1400 at 4 bytes
        // each.
        EXPECT_EQ(part[1], Bytes(picture[701].begin() + 4 * 801, picture[701].begin() + 4 * 1401));
        // Reading uses a provider up, so one is kept for the next format and another is compared.
        rows = image->rep()->read({width, height}, {0, 0});
        EXPECT_EQ(rowsOf(image->rep()->read({width, height}, {0, 0})), picture);
    }
}

TEST_F(ImageFile, MayGoWhileItsImageIsCopied) {
    // The larger size is the one that the test above expects to stay in its file, so both ways of
    // holding pixels are covered.
    for (const Size2i& size : {Size2i{30, 20}, Size2i{1501, 803}}) {
        const Rows picture = photograph(size.width, size.height);
        const FileSpecifier file = specifierOf(testPath("gone"));
        FileWriteDescriptor writer(codecByKind(CodecKind::Bmp));
        writer.setFileSpecifier(file);
        writer.createImageFrame(RgbModel(24), size);
        writer.writeRows(std::make_unique<RowsInMemory>(RgbModel(24), size.width, picture));
        const Image image{FileReadDescriptor(file)};
        // On POSIX this removes only the name; whoever has the file open can still read it. The
        // copy therefore cannot rely on opening the path again.
        unlink(testPath("gone").c_str());
        const Image copy(image);
        EXPECT_EQ(rowsOf(copy.rep()->read(size, {0, 0})), picture);
    }
}

TEST_F(ImageFile, TwoProvidersOnOneStreamDoNotDisturbEachOther) {
    const Rows picture = photograph(400, 200);
    for (const CodecKind kind : {CodecKind::Bmp, CodecKind::Png}) {
        MemoryStream stream;
        FileWriteDescriptor writer(codecByKind(kind));
        writer.setOutputStream(&stream);
        writer.createImageFrame(RgbModel(24), {400, 200});
        writer.writeRows(std::make_unique<RowsInMemory>(RgbModel(24), 400, picture));
        const FileReadDescriptor file(&stream, codecByKind(kind));
        // Created first but read last: the second provider runs through the whole stream in
        // between, so the first cannot count on the stream's position staying put.
        const RowProviderPtr first = file.createRowProvider();
        EXPECT_EQ(rowsOf(file.createRowProvider()), picture);
        EXPECT_EQ(rowsOf(first), picture);
    }
}

TEST_F(ImageFile, TakesNoPathOnceItIsWrittenToAStream) {
    MemoryStream stream;
    FileWriteDescriptor writer(codecByKind(CodecKind::Bmp));
    writer.setOutputStream(&stream);
    EXPECT_FALSE(writer.setFileSpecifier(specifierOf(testPath("beside.bmp"))));
}

TEST_F(ImageFile, WhiteStaysWhiteWhenBitsArePasted) {
    const std::uint32_t whiteAndBlack[] = {0xFFFFFFFF, 0xFF000000};
    // Here a clear bit is white and a set bit black, the reverse of the plain model. White then
    // black is thus 0x40 (bits 01) in this model and 0x80 (bits 10) in the plain one.
    const BitonalModel asInFiles(2, whiteAndBlack), plain;
    const RgbGrayModel gray;
    const struct {
        const DataModel& source;
        Bytes whiteThenBlack;
        const DataModel& image;
    } cases[] = {{gray, {255, 0}, asInFiles},
                 {plain, {0x80}, asInFiles},
                 {asInFiles, {0x40}, plain},
                 {asInFiles, {0x40}, asInFiles}};
    for (const auto& [source, row, model] : cases) {
        // Declared before the images because one of them works directly on this memory.
        std::uint8_t pixels[8] = {};
        Image tiled({2, 1}, model, ImagePixel(PixelType::Bitonal)), overBuffer(pixels, 8, 8, {2, 1}, model);
        for (Image* const image : {&tiled, &overBuffer}) {
            image->paste(std::make_unique<RowsInMemory>(source, 2, Rows{row}), {0, 0}, /*transparent=*/false);
            // Raw bits would depend on the image's model, so the colours are compared: one white
            // and one black pixel of 4 bytes each.
            EXPECT_EQ(rowsOf(createRgbConversion(image->rep()->read({2, 1}, {0, 0}))),
                      (Rows{Bytes{255, 255, 255, 255, 0, 0, 0, 255}}));
        }
    }
}

TEST_F(ImageFile, BitsKeepTheirColors) {
    const std::uint32_t black = 0xFF000000, white = 0xFFFFFFFF, red = 0xFF0000FF;
    for (const CodecKind kind : {CodecKind::Bmp, CodecKind::Png}) {
        // Black and white in both orders and two pairs with red, so that neither a fixed order nor
        // a fixed pair of colours can pass.
        for (const auto& [clear, set] :
             {std::pair(white, black), {black, white}, {red, white}, {black, red}}) {
            SCOPED_TRACE(testing::Message() << int(kind) << std::hex << ' ' << clear << ' ' << set);
            const std::uint32_t colors[] = {clear, set};
            const BitonalModel model(2, colors);
            MemoryStream stream;
            FileWriteDescriptor writer(codecByKind(kind));
            writer.setOutputStream(&stream);
            writer.createImageFrame(model, {2, 1});
            // 0x40 is 01 in its two highest bits: the first pixel takes the clear colour, the
            // second the set one.
            ASSERT_EQ(writer.writeRows(std::make_unique<RowsInMemory>(model, 2, Rows{{0x40}})), 1);
            const FileReadDescriptor reader(&stream, codecByKind(kind));
            EXPECT_EQ(reader.dataModel()->kind(), ModelKind::Bitonal);
            const Rows rgb = rowsOf(createRgbConversion(reader.createRowProvider()));
            // Pixels have 4 bytes, so offset 0 is the first and offset 4 the second. Read as
            // little endian they have the layout of the palette entries.
            EXPECT_EQ(littleEndian<std::uint32_t>(&rgb[0][0]), clear);
            EXPECT_EQ(littleEndian<std::uint32_t>(&rgb[0][4]), set);
        }
    }
}

} // namespace
} // namespace Pictor
