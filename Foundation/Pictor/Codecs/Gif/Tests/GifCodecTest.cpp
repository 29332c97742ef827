/*
 * Tests the GIF codec on small files that are put together in memory. `compressed` turns pixels
 * into LZW codes, and `GifFile` packs codes into bits and wraps them in the blocks of a file. The
 * tests change just the fields they are about, open the result through a FileReadDescriptor and
 * compare rows, palette, damage flag or failure. Some code lists are written by hand to reach
 * cases that `compressed` does not produce.
 */
#include "Pictor/Codecs/Gif/GifCodec.h"

#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Pixels/ColorModels.h"

#include <map>

namespace Pictor {
namespace {

// The codes below depend on this width: 1 << 4 is the clear code, the next one ends the image, and
// 18 is the first free entry. Pixels must stay below 16.
constexpr int rootBits = 4;
constexpr int clear = 16;
constexpr int end = 17;

// Never clears its table.
std::vector<int> compressed(const Bytes& pixels) {
    // Needs at least one pixel. The pixels 1, 1, 1 give 16, 1, 18, 17: the first pair becomes
    // entry 18, which then stands for the other two pixels.
    std::vector<int> codes = {clear};
    std::map<std::pair<int, int>, int> table;
    int prefix = pixels[0];
    for (const int pixel : std::span(pixels).subspan(1)) {
        if (const auto known = table.find({prefix, pixel}); known != table.end()) {
            prefix = known->second;
            continue;
        }
        // Codes have at most 12 bits, so entries stop at 4095 while the output goes on with the
        // full table.
        if (const int next = end + 1 + int(table.size()); next < 4096) table[{prefix, pixel}] = next;
        codes.push_back(std::exchange(prefix, pixel));
    }
    codes.insert(codes.end(), {prefix, end});
    return codes;
}

// Converts itself to the bytes of a complete file; the defaults describe one pixel of index 0.
struct GifFile {
    operator Bytes() const {
        Bytes file = bytesOfText("GIF89a");
        file.insert(file.end(), {0, 0, 0, 0, 0x80, 0, 0, /* two colors: */ 1, 2, 3, 4, 5, 6});
        file.insert(file.end(), extensions.begin(), extensions.end());
        // The image is placed at 9, 9, which the reader has to skip without any effect on the
        // size.
        file.insert(file.end(), {',', 9, 0, 9, 0});
        for (const int side : {width, height})
            file.insert(file.end(), {std::uint8_t(side), std::uint8_t(side >> 8)});
        file.push_back(flags);
        file.insert(file.end(), localColors.begin(), localColors.end());
        file.push_back(storedRootBits);

        Bytes data;
        // Follows the highest entry a decoder has to expect, since that sets the width of the next
        // code. After a clear code it is 17, so 15 codes take 5 bits each; it is then 32, and the
        // next code takes 6. The cap at 4095 keeps the width at 12 bits.
        unsigned bit = 0, highestCode = end;
        for (const int code : codes) {
            for (int i = 0; i < int(std::bit_width(std::min(highestCode, 4095u))); ++i, ++bit) {
                // Bits fill each byte from the lowest up. A byte added by `resize` is zero, so
                // setting bits is enough.
                data.resize(bit / 8 + 1);
                data.back() |= std::uint8_t((code >> i & 1) << bit % 8);
            }
            highestCode = code == clear ? end : highestCode + 1;
        }
        for (std::size_t i = 0; i < data.size(); ++i) {
            // A size byte goes before each block of up to 255 bytes: 300 bytes become blocks of
            // 255 and 45.
            if (i % 255 == 0) file.push_back(std::uint8_t(std::min<std::size_t>(data.size() - i, 255)));
            file.push_back(data[i]);
        }
        file.insert(file.end(), {0, ';'});
        return file;
    }

    Bytes extensions = {};
    int width = 1, height = 1;
    std::uint8_t flags = 0;
    Bytes localColors = {};
    std::uint8_t storedRootBits = rootBits;
    std::vector<int> codes = {clear, 0, end};
};

using GifCodec = CodecTest;

// Noise hardly compresses, so the codes outnumber the free entries, and the 40 zeros at the start
// of each row still give longer matches.
TEST_F(GifCodec, AFullTableGoesOnWithoutAClearCode) {
    std::mt19937 random(1);
    Rows rows(100, Bytes(300));
    Bytes pixels;
    for (Bytes& row : rows) {
        std::generate(row.begin() + 40, row.end(), [&] { return std::uint8_t(random() % 16); });
        pixels.insert(pixels.end(), row.begin(), row.end());
    }
    const FileReadDescriptor file(
        fileOf("noise.bin", GifFile{.width = 300, .height = 100, .codes = compressed(pixels)}));
    EXPECT_EQ(rowsOf(file.createRowProvider()), rows);
    EXPECT_FALSE(file.hasMetDamage());
}

TEST_F(GifCodec, InterlacedRowsComeInTheirNaturalOrder) {
    // Each stored pixel is the number of its natural row. The heights cover passes without rows (1
    // and 3) and a first pass with two rows, 0 and 8.
    for (const Bytes& stored : {Bytes{0}, Bytes{0, 2, 1}, Bytes{0, 8, 4, 2, 6, 1, 3, 5, 7, 9}}) {
        const GifFile gif{
            .height = int(stored.size()), .flags = Gif::Flag::Interlaced, .codes = compressed(stored)};
        Rows expected;
        for (std::uint8_t y = 0; y < stored.size(); ++y) expected.push_back({y});
        EXPECT_EQ(rowsOf(FileReadDescriptor(fileOf("rows.gif", gif)).createRowProvider()), expected);
    }
}

// Each image has 2 x 3 pixels. In the first case, 18 is the pair 1, 2 and 19 is 2, 1, which
// completes six pixels, so the lack of an end code is no damage. In the second, 18 is used at the
// moment it is defined and means the previous pixel twice. In the fourth, 19 comes when 18 is the
// next free entry, so decoding stops after one pixel.
TEST_F(GifCodec, MissingPixelsAreIndex255AndAreReported) {
    const struct {
        const char* name;
        std::vector<int> codes;
        Rows rows;
        std::uint8_t flags = 0;
        bool isDamaged = true;
    } cases[] = {
        {"no clear code", {1, 2, 18, 19}, {{1, 2}, {1, 2}, {2, 1}}, 0, false},
        {"clear codes in between", {clear, 1, 18, clear, clear, 2, 18}, {{1, 1}, {1, 2}, {2, 2}}, 0, false},
        {"early end code", {clear, 1, 2, 3, end, 4}, {{1, 2}, {3, 255}, {255, 255}}},
        {"code beyond the table", {clear, 1, 19, 1}, {{1, 255}, {255, 255}, {255, 255}}},
        {"interlaced", {clear, 1, 2, 3, end}, {{1, 2}, {255, 255}, {3, 255}}, Gif::Flag::Interlaced},
    };
    for (const auto& test : cases) {
        const FileReadDescriptor file(
            fileOf("short.gif", GifFile{.width = 2, .height = 3, .flags = test.flags, .codes = test.codes}));
        EXPECT_EQ(rowsOf(file.createRowProvider()), test.rows) << test.name;
        EXPECT_EQ(file.hasMetDamage(), test.isDamaged) << test.name;
    }
}

TEST_F(GifCodec, TakesTheLocalColorsAndTheTransparentIndex) {
    // The comment block contains ',' and '!', which must not be taken for the start of an image or
    // extension. So does the delay of the graphic control block, whose last data byte makes index
    // 2 transparent.
    MemoryStream stream(GifFile{.extensions = {'!', 0xFE, 2, ',', '!', 0, '!', 0xF9, 4, 1, ',', 0, 2, 0},
                                .flags = Gif::Flag::HasColorTable | 1,
                                .localColors = {0, 0, 0, 0x11, 0x22, 0x33, 0x44, 0x55, 0x66, 0, 0, 0}});
    const FileReadDescriptor file(&stream, codecByKind(CodecKind::Gif));
    const auto& palette = dynamic_cast<const RgbPaletteModel&>(*file.dataModel());
    EXPECT_EQ(palette.entryCount(), 4);
    // Red is in the lowest byte and alpha in the highest; entry 2 differs by its alpha of 0.
    EXPECT_EQ(palette.entry(1), 0xFF332211);
    EXPECT_EQ(palette.entry(2), 0x00665544u);
}

TEST_F(GifCodec, RefusesFilesWithoutAReadableImage) {
    const auto open = [](const Bytes& bytes) {
        return failureThrownBy<FileDescriptorException>(
            [&] { FileReadDescriptor file(fileOf("bad.gif", bytes)); });
    };
    // The block claims 200 bytes, more than the rest of the file, so the image separator is
    // swallowed with it.
    Bytes withoutImage = GifFile{.extensions = {'!', 0xFE, 200}};
    EXPECT_EQ(open(withoutImage), DescriptorFailure::InvalidFrame);
    EXPECT_EQ(open(GifFile{.storedRootBits = 12}), DescriptorFailure::InvalidFrame);
    // Here `read` returns a result instead of throwing, hence the other failure.
    EXPECT_EQ(open(GifFile{.width = 0}), DescriptorFailure::CannotOpen);
    EXPECT_EQ(open(GifFile{.width = 65535, .height = 65535}), DescriptorFailure::CannotOpen);
}

TEST_F(GifCodec, DamageDoesNoHarm) {
    Bytes pixels(20 * 9);
    for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = std::uint8_t(i * i / 50 % 16);
    for (const std::uint8_t flags : {0, int(Gif::Flag::Interlaced)})
        expectNoHarmFromDamage(GifFile{.extensions = {'!', 0xF9, 4, 1, 0, 0, 1, 0},
                                       .width = 20,
                                       .height = 9,
                                       .flags = flags,
                                       .codes = compressed(pixels)},
                               CodecKind::Gif);
}

} // namespace
} // namespace Pictor
