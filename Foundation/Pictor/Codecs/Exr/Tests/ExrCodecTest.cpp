/*
 * Writes small OpenEXR files with the library itself, reads them back through the codec and
 * compares rows, levels and properties. The helpers write to one path, a.exr, so a later call
 * replaces the earlier image, and tests of damage take its bytes, change a few and store them
 * under another name. Such tests mostly read the sound file first, so that a failure can only come
 * from the change.
 */
#include "Pictor/Codecs/Exr/ExrProperties.h"
#include "Pictor/Codecs/Tests/FileBuilder.h"

#include <gmock/gmock.h>
#include <ImfChannelList.h>
#include <ImfFrameBuffer.h>
#include <ImfOutputFile.h>
#include <ImfRgbaFile.h>
#include <ImfStandardAttributes.h>
#include <ImfTiledRgbaFile.h>

namespace Pictor {
namespace {

using Imath::half;

// Several bands high, and away from the origin.
const Imath::Box2i window({6, -12}, {7, 59});
// Both edges of the window count: 59 + 12 + 1.
constexpr int rowCount = 72;

// Its samples are `first` in the top row, and grow by `step` from row to row.
struct Channel {
    const char* name;
    Imf::PixelType type;
    float first;
    float step = 0;
    // In both directions. A sampled channel has fewer stored rows, and `step` then counts from one
    // stored row to the next.
    int sampling = 1;
};

FileSpecifier imageOf(const std::vector<Channel>& channels, Imf::LineOrder order = Imf::INCREASING_Y,
                      Imf::Compression compression = Imf::NO_COMPRESSION) {
    Imf::Header header(window, window, 1, {0, 0}, 1, order, compression);
    Imf::addEnvmap(header, Imf::ENVMAP_LATLONG);
    Imf::FrameBuffer buffer;
    std::vector<Bytes> planes;
    for (const Channel& channel : channels) {
        std::vector<float> samples;
        for (int row = 0; row < rowCount; ++row)
            samples.insert(samples.end(), 2, channel.first + float(row) * channel.step);
        const bool isHalf = channel.type == Imf::HALF;
        planes.push_back(isHalf ? rowOf(std::vector<half>(samples.begin(), samples.end())) : rowOf(samples));
        const std::size_t bytes = isHalf ? 2 : 4;
        header.channels().insert(channel.name, {channel.type, channel.sampling, channel.sampling});
        buffer.insert(channel.name, Imf::Slice::Make(channel.type, planes.back().data(), window, bytes,
                                                     2 * bytes, channel.sampling, channel.sampling));
    }
    Imf::OutputFile file(testPath("a.exr").c_str(), header);
    file.setFrameBuffer(buffer);
    file.writePixels(rowCount);
    return specifierOf(testPath("a.exr"));
}

// Of 16 x 4 pixels; red is the x level, green the y level.
FileSpecifier levelsOf(Imf::LevelMode mode) {
    // Tiles of 3 x 3 do not divide 16 x 4, so the tiles at the right and bottom edges are cut.
    Imf::TiledRgbaOutputFile file(testPath("a.exr").c_str(), 16, 4, 3, 3, mode, Imf::ROUND_DOWN,
                                  Imf::WRITE_RGB, 1, {0, 0}, 1, Imf::INCREASING_Y, Imf::NO_COMPRESSION);
    for (int y = 0; y < file.numYLevels(); ++y)
        for (int x = 0; x < file.numXLevels(); ++x) {
            // A mipmap has only the levels whose x and y numbers are equal.
            if (!file.isValidLevel(x, y)) continue;
            // As large as the full size, so one buffer and a stride of 16 serve the smaller levels
            // as well.
            const std::vector<Imf::Rgba> pixels(16 * 4, Imf::Rgba(float(x), float(y), 0));
            file.setFrameBuffer(pixels.data(), 1, 16);
            file.writeTiles(0, file.numXTiles(x) - 1, 0, file.numYTiles(y) - 1, x, y);
        }
    return specifierOf(testPath("a.exr"));
}

// It follows the last attribute of the header.
std::size_t chunkTableOf(const Bytes& file) {
    // After the name come its zero byte, the type name "float" with its zero (6), the size (4),
    // the value (4) and the zero byte that ends the header: 1 + 6 + 4 + 4 + 1 = 16.
    return std::size_t(std::ranges::search(file, bytesOfText("screenWindowWidth")).end() - file.begin()) + 16;
}

// Goes by the class alone, as these properties have no names, and throws if the current frame has
// none of that class.
template <class Property> auto valueOf(const FileReadDescriptor& file) {
    for (const auto list = file.properties(); !list->isDone(); list->next())
        if (const auto* const property = dynamic_cast<const Property*>(list->current()))
            return property->value();
    throw std::logic_error("no such property");
}

using ExrCodec = CodecTest;

TEST_F(ExrCodec, TheTopRowComesFirstAndDepthIsAFrameOfItsOwn) {
    for (const Imf::LineOrder order : {Imf::INCREASING_Y, Imf::DECREASING_Y}) {
        FileReadDescriptor file(
            imageOf({{"R", Imf::HALF, 0, 1}, {"G", Imf::HALF, 2}, {"Z", Imf::FLOAT, 100, 1}}, order));
        Rows colors, depths;
        for (float y = 0; y < rowCount; ++y) {
            // Two pixels a row. The file has neither blue nor alpha, which come out as 0 and 1.
            colors.push_back(rowOf<half>({y, 2.f, 0.f, 1.f, y, 2.f, 0.f, 1.f}));
            depths.push_back(rowOf<float>({100 + y, 100 + y}));
        }
        EXPECT_EQ(file.orientation(), Orientation::TopLeft);
        EXPECT_EQ(rowsOf(file.createRowProvider()), colors);
        EXPECT_EQ(valueOf<EXRFrameType>(file), ExrContent::LatitudeLongitudeMap);
        EXPECT_EQ(valueOf<EXRDisplayWindow>(file).minimum, Point2d(6, -12));
        ASSERT_EQ(file.frameCount(), 2);
        // Frame 0 is the composite of R and G, so the only other channel, Z, is frame 1.
        ASSERT_TRUE(file.selectFrame(1));
        EXPECT_EQ(rowsOf(file.createRowProvider()), depths);
        EXPECT_EQ(valueOf<EXRFrameUsage>(file), ExrUsage::Depth);
        EXPECT_EQ(valueOf<EXRFrameName>(file), "Z");
    }
}

// In the sampled case RY grows by 1/35 over 36 stored rows, so it reaches 35/35 = 1 in the last
// one, while BY is -1. With Y = 1 this gives red 2 and blue 0. The last case shows that Y is
// ignored when all three colors are there.
TEST_F(ExrCodec, FloatCompositesAreCompleted) {
    const struct {
        const char* name;
        std::vector<Channel> channels;
        std::vector<float> lastPixel;
    } cases[] = {
        {"red alone", {{"R", Imf::FLOAT, 0, 1}}, {71, 71, 71, 1}},
        {"luminance alone", {{"Y", Imf::FLOAT, 3}, {"A", Imf::FLOAT, 0.5}}, {3, 3, 3, 0.5}},
        {"sampled chroma",
         {{"Y", Imf::FLOAT, 1}, {"RY", Imf::FLOAT, 0, 1 / 35.f, 2}, {"BY", Imf::FLOAT, -1, 0, 2}},
         {2, 0.8036f, 0, 1}},
        {"colors beside luminance",
         {{"R", Imf::FLOAT, 1}, {"G", Imf::FLOAT, 2}, {"B", Imf::FLOAT, 3}, {"Y", Imf::FLOAT, 9}},
         {1, 2, 3, 1}},
    };
    for (const auto& test : cases) {
        const Bytes row = rowsOf(FileReadDescriptor(imageOf(test.channels)).createRowProvider()).back();
        // The second pixel of the row starts after four floats of 4 bytes. With sampled chroma it
        // has no sample of its own, so this also checks the repetition.
        EXPECT_THAT((littleEndian<std::array<float, 4>>(&row[16])),
                    testing::Pointwise(testing::FloatNear(1e-3f), test.lastPixel))
            << test.name;
    }
}

// The colors tell which level was really read. The mipmap has 16 x 4, 8 x 2, 4 x 1, 2 x 1 and 1 x
// 1 pixels, so 5 x 1 lies between levels 2 and 1. In the ripmap width and height are chosen apart:
// 2 x 2 is x level 3 with y level 1. With one level both answers are the full size.
TEST_F(ExrCodec, DeliversTheNearestStoredLevels) {
    const struct {
        Imf::LevelMode mode;
        Size2i wanted, coarser, finer;
        float xLevel, yLevel;
    } cases[] = {
        {Imf::MIPMAP_LEVELS, {5, 1}, {4, 1}, {8, 2}, 2, 2},
        {Imf::MIPMAP_LEVELS, {8, 2}, {8, 2}, {8, 2}, 1, 1},
        {Imf::RIPMAP_LEVELS, {2, 3}, {2, 2}, {2, 4}, 3, 1},
        {Imf::ONE_LEVEL, {2, 2}, {16, 4}, {16, 4}, 0, 0},
    };
    for (const auto& test : cases) {
        const FileReadDescriptor file(levelsOf(test.mode));
        Size2i coarser, finer;
        ASSERT_TRUE(file.chooseSubSampling(file.size(), test.wanted, coarser, finer));
        EXPECT_EQ(coarser, test.coarser);
        EXPECT_EQ(finer, test.finer);
        const Bytes row =
            rowOf(std::vector(std::size_t(coarser.width), Imf::Rgba(test.xLevel, test.yLevel, 0)));
        EXPECT_EQ(rowsOf(file.subSampledRowProvider(file.size(), {0, 0}, coarser)),
                  Rows(std::size_t(coarser.height), row));
    }
}

TEST_F(ExrCodec, ALargeImageGoesOnAfterItsFirstBand) {
    constexpr int width = 1 << 16, height = 70; // a band holds 64 such rows
    {
        Imf::RgbaOutputFile file(testPath("a.exr").c_str(), Imf::Header(width, height), Imf::WRITE_R);
        for (int y = 0; y < height; ++y) {
            const std::vector<Imf::Rgba> pixels(width, Imf::Rgba(float(y), 0, 0));
            // A stride of 0 lets each row written be taken from the same vector, whatever its
            // number.
            file.setFrameBuffer(pixels.data(), /*xStride=*/1, /*yStride=*/0);
            file.writePixels(1);
        }
    }
    const RowProviderPtr rows = FileReadDescriptor(specifierOf(testPath("a.exr"))).createRowProvider();
    DataBuffer row(int(rows->rowBytes()));
    // Rows 64 to 69 come from the second band; their red values would betray rows left over from
    // the first.
    for (int y = 0; y < height; ++y) {
        rows->nextRow(row);
        EXPECT_EQ(row.as<half>()[0], float(y));
    }
}

TEST_F(ExrCodec, MissingRowsAreAnError) {
    imageOf({{"Z", Imf::FLOAT, 1}});
    Bytes bytes = bytesOf("a.exr");
    // A row is a chunk of 16 bytes: its number, its size and two floats. Cutting 20 bytes removes
    // the last row and the end of the one before it, while the header still opens.
    bytes.resize(bytes.size() - 20);
    const FileReadDescriptor file(fileOf("cut.exr", bytes));
    EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { rowsOf(file.createRowProvider()); }),
              CodecFailure::CorruptFile);
}

// The frame read here holds only Y, but a chunk stores the rows of all channels, so a wrong size
// of Z must be noticed as well.
TEST_F(ExrCodec, ChunksThatAreTooShortForTheirPixelsAreAnError) {
    for (const Imf::Compression compression :
         {Imf::NO_COMPRESSION, Imf::RLE_COMPRESSION, Imf::ZIP_COMPRESSION, Imf::DWAA_COMPRESSION}) {
        const FileSpecifier sound =
            imageOf({{"Y", Imf::HALF, 0}, {"Z", Imf::HALF, 0}}, Imf::INCREASING_Y, compression);
        EXPECT_EQ(std::ssize(rowsOf(FileReadDescriptor(sound).createRowProvider())), rowCount);
        Bytes bytes = bytesOf("a.exr");
        // In the channel list the type follows the name and its zero byte. Calling Z a float
        // doubles the bytes its rows should have, while the chunks stay as they are.
        std::ranges::search(bytes, Bytes{'Z', 0, Imf::HALF}).back() = Imf::FLOAT;
        const FileReadDescriptor file(fileOf("wider.exr", bytes));
        EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { rowsOf(file.createRowProvider()); }),
                  CodecFailure::CorruptFile)
            << compression;
    }
}

TEST_F(ExrCodec, AnEmptyChunkAmongSoundOnesIsAnError) {
    // Those whose chunks are smaller than what is decoded at once: the library then reads on without the
    // table.
    for (const Imf::Compression compression :
         {Imf::NO_COMPRESSION, Imf::RLE_COMPRESSION, Imf::ZIPS_COMPRESSION, Imf::ZIP_COMPRESSION,
          Imf::PXR24_COMPRESSION}) {
        SCOPED_TRACE(compression);
        const FileSpecifier sound = imageOf({{"Z", Imf::HALF, 1}}, Imf::INCREASING_Y, compression);
        EXPECT_EQ(rowsOf(FileReadDescriptor(sound).createRowProvider()).size(), rowCount);

        // The chunk of row 16 is put in a second time, without pixels, where the library reads on. The table
        // of chunks still leads to the sound ones.
        Bytes bytes = bytesOf("a.exr");
        const std::size_t table = chunkTableOf(bytes);
        // The chunks start right behind the table, so the first entry, which leads to the top
        // chunk, also marks the table's end.
        const auto tableEnd = littleEndian<std::uint64_t>(&bytes[table]);
        // A chunk's head alone: the row number in the file's coordinates, -12 + 16 = 4, and a data
        // size of 0.
        const Bytes empty = rowOf<std::int32_t>({window.min.y + 16, 0});
        std::uint64_t place = 0;
        for (std::size_t entry = table; entry < tableEnd; entry += 8) {
            const auto offset = littleEndian<std::uint64_t>(&bytes[entry]);
            if (littleEndian<std::int32_t>(&bytes[offset]) == window.min.y + 16) place = offset;
            // From the chunk of row 16 on, the chunks move back by the 8 bytes put in before them,
            // and their entries move along. The earlier entries stay right.
            if (place) putLittleEndian<std::uint64_t>(&bytes[entry], offset + empty.size());
        }
        ASSERT_NE(place, 0u);
        bytes.insert(bytes.begin() + std::ptrdiff_t(place), empty.begin(), empty.end());
        const RowProviderPtr rows = FileReadDescriptor(fileOf("hollow.exr", bytes)).createRowProvider();
        DataBuffer row(int(rows->rowBytes()));
        // The first row already fails, because it is decoded in one part with rows 0 to 31, which
        // include row 16.
        EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { rows->nextRow(row); }),
                  CodecFailure::CorruptFile);
    }
}

TEST_F(ExrCodec, ALossyChunkWithTooFewCoefficientsIsAnError) {
    {
        // 32 rows are one chunk in this compression, so the change below reaches the whole image.
        Imf::Header header(64, 32);
        header.compression() = Imf::DWAA_COMPRESSION;
        Imf::RgbaOutputFile file(testPath("a.exr").c_str(), header, Imf::WRITE_R);
        const std::vector<Imf::Rgba> row(64, Imf::Rgba(1, 1, 1));
        file.setFrameBuffer(row.data(), /*xStride=*/1, /*yStride=*/0);
        file.writePixels(32);
    }
    Bytes bytes = bytesOf("a.exr");
    EXPECT_EQ(rowsOf(FileReadDescriptor(fileOf("sound.exr", bytes)).createRowProvider()).size(), 32u);

    constexpr std::size_t acCount = 64, acCoding = 80, rules = 88; // offsets in the chunk's data
    const Bytes zippedEndOfOneBlock = {0x78, 1, 1, 2, 0, 0xFD, 0xFF, 0, 0xFF, 1, 1, 1, 0};
    // The first table entry leads to the chunk; the 8 bytes skipped are its row number and data
    // size.
    std::uint8_t* const data = &bytes[littleEndian<std::uint64_t>(&bytes[chunkTableOf(bytes)]) + 8];
    putLittleEndian<std::uint64_t>(data + acCount, 1);
    putLittleEndian<std::uint64_t>(data + acCoding, 1);
    // The rules start with their own length in two bytes, so adding it leads to the data that
    // follows them.
    std::ranges::copy(zippedEndOfOneBlock, data + rules + littleEndian<std::uint16_t>(data + rules));
    const FileReadDescriptor file(fileOf("hollow.exr", bytes));
    EXPECT_EQ(failureThrownBy<FormatCodecException>([&] { rowsOf(file.createRowProvider()); }),
              CodecFailure::CorruptFile);
}

// The size alone passes as plausible, but one band of 2^20 x 32 pixels at 16 bytes would take 512
// MiB, more than the 256 MiB that a small file is allowed.
TEST_F(ExrCodec, ASmallFileWithHugeRowsIsRefused) {
    Imf::Header header(1 << 20, 32);
    header.channels().insert("Y", Imf::Channel(Imf::HALF));
    { const Imf::OutputFile withoutRows(testPath("a.exr").c_str(), header); }
    // The zeros lengthen the file for the first check: at 2^14 pixels a byte, 2^25 pixels need
    // 2048 bytes. A shorter file would be refused earlier, as one of another format.
    EXPECT_EQ(testAs(CodecKind::Exr, FileBuilder().add(bytesOf("a.exr")).zeros(4096)),
              FileEncodingUnsupported);
}

// The first image leads through sampled planes, the luminance conversion and a frame of its own
// for Z; the second through tiles and levels.
TEST_F(ExrCodec, DamageDoesNoHarm) {
    imageOf({{"Y", Imf::FLOAT, 1}, {"RY", Imf::FLOAT, 0, 1, 2}, {"Z", Imf::HALF, 1, 1}});
    expectNoHarmFromDamage(bytesOf("a.exr"), CodecKind::Exr);
    levelsOf(Imf::MIPMAP_LEVELS);
    expectNoHarmFromDamage(bytesOf("a.exr"), CodecKind::Exr);
}

} // namespace
} // namespace Pictor
