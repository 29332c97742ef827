/*
 * Checks CNCSFile, and in one test WindowDecoder directly, against images built in memory.
 * TestCodestream makes a codestream whose samples follow a known function, optionally wrapped in
 * JP2 boxes; a test opens it, sets a view, reads lines and compares them with values computed from
 * the same function. Windows are given by their first and last pixels, both included, so {0, 0,
 * 69, 49} is the whole of the usual 70 x 50 image. Lines that fail become empty rows, which lets a
 * test expect failure with the same comparison.
 */
#include "Pictor/Codecs/Wavelet/CNCSFile.h"

#include "Pictor/Codecs/Tests/ImageFiles.h"
#include "Pictor/Codecs/Wavelet/Tests/Codestreams.h"
#include "Pictor/Codecs/Wavelet/WindowDecoder.h"

#include <filesystem>
#include <lcms2.h>

namespace Pictor {
namespace {

using namespace std::string_view_literals;

using CNCSFileTest = CodecTest;

BoundedReader readerOf(const Bytes& bytes) { return BoundedReader(std::make_shared<MemoryStream>(bytes)); }

// An empty row stands for a line that failed.
Rows linesOf(WaveletView& view, int band, const Rectangle2i& window, const Size2i& size) {
    // A refused view is recorded but does not stop the helper; the lines are still read, and those
    // that fail come back empty.
    EXPECT_EQ(view.setView({{band}, window, size}), CNCSError::Success);
    Rows lines(std::size_t(size.height), Bytes(std::size_t(size.width)));
    for (Bytes& line : lines)
        if (view.readLineBil(std::array{line.data()}) != CNCSError::Success) line.clear();
    return lines;
}

// One output pixel for each pixel of the window, so nothing is scaled.
Rows linesOf(WaveletView& view, int band, const Rectangle2i& window) {
    return linesOf(view, band, window, window.size());
}

// The expected pixels of a window. With a step of 2 each sample covers 2 x 2 pixels, so column 5
// shows sample 5 / 2 = 2.
Rows patternIn(int component, const Rectangle2i& window, int step = 1) {
    Rows lines;
    for (int y = window.minY; y <= window.maxY; ++y) {
        lines.emplace_back();
        for (int x = window.minX; x <= window.maxX; ++x)
            lines.back().push_back(std::uint8_t(TestCodestream::pattern(component, x / step, y / step)));
    }
    return lines;
}

// The tests that use these read the last band, which is the subsampled one in "coarse chroma" and
// lies beyond the first three colors in the layouts of six bands.
const struct {
    const char* name;
    TestCodestream image;
} layouts[] = {
    {"one tile", {}},
    {"tiles", {.tileSide = 16}},
    {"tiles of an odd size, off the origin", {.tileSide = 21, .offset = 5}},
    {"transformed colors", {.components = 3, .tileSide = 32, .mixesComponents = true}},
    {"coarse chroma", {.components = 3, .chromaStep = 2}},
    {"many bands", {.components = 6}},
    {"many bands, some transformed", {.components = 6, .tileSide = 32, .mixesComponents = true}},
};

TEST_F(CNCSFileTest, ReadsWindowAfterWindowOfACodestreamInsideAnotherFile) {
    for (const auto& [name, image] : layouts) {
        SCOPED_TRACE(name);
        const Bytes code = image.bytes();
        // The codestream sits at offset 1000 with 50 more bytes behind it. Reading that ignores
        // the bounds of the slice meets 0xFF filler instead of code.
        Bytes container(1000 + code.size() + 50, 0xFF);
        std::ranges::copy(code, container.begin() + 1000);
        CNCSFile file;
        ASSERT_EQ(file.open(readerOf(container).slice(1000, code.size())), CNCSError::Success);
        // Holds for the layout with an offset too: the origin of the reference grid does not count
        // towards the size.
        EXPECT_EQ(file.size(), Size2i(70, 50));
        const int band = image.components - 1;
        // One file serves a corner, then the whole image, then a single pixel, so each view must
        // replace the state of the one before, also when it goes back to earlier rows.
        for (const Rectangle2i window : {Rectangle2i(33, 21, 69, 49), {0, 0, 69, 49}, {17, 3, 17, 3}})
            EXPECT_EQ(linesOf(file, band, window), patternIn(band, window, image.chromaStep));
    }
}

// Decoding in small strips must give the same bytes as decoding with the default strip size, in
// every layout and at every scale.
TEST_F(CNCSFileTest, StripsAndPiecesEqualAWholeDecode) {
    for (const auto& [name, image] : layouts) {
        Jp2File file;
        ASSERT_TRUE(file.read(readerOf(image.bytes())) && file.codestream.findTiles());
        // The window has 67 x 49 pixels. The sizes stand for no scaling, about a half, a strong
        // reduction, a reduction of the width alone, an enlargement, and a single pixel for
        // everything.
        for (const Size2i size : {Size2i(67, 49), {34, 25}, {9, 7}, {20, 49}, {100, 80}, {1, 1}}) {
            const WaveletRequest request{{image.components - 1}, {3, 1, 69, 49}, size};
            // A strip of 100 samples is less than two full rows of this window, so the second
            // decoder has to cross many strip borders.
            WindowDecoder whole(file, request), inStrips(file, request, /*stripSamples=*/100);
            for (int y = 0; y < size.height; ++y) {
                const std::uint8_t *expected[1], *line[1];
                ASSERT_TRUE(whole.getLine(y, expected) && inStrips.getLine(y, line))
                    << name << ", " << size.width;
                ASSERT_EQ(Bytes(*line, *line + size.width), Bytes(*expected, *expected + size.width))
                    << name << ", width " << size.width << ", line " << y;
            }
        }
    }
}

// Samples are x + y, at most 127 + 95 = 222, so they fit a byte and a shifted window shows as a
// wrong value.
TEST_F(CNCSFileTest, AReducedWindowShowsTheSamePlace) {
    const TestCodestream ramp{
        .width = 128, .height = 96, .tileSide = 32, .sample = [](int, int x, int y) { return x + y; }};
    CNCSFile file;
    ASSERT_EQ(file.open(readerOf(ramp.bytes())), CNCSError::Success);
    // All four factors divide 60, so the output size is exact: 30, 20, 15 and 5 pixels.
    for (const int factor : {2, 3, 4, 12}) {
        const Rows lines = linesOf(file, 0, {40, 20, 99, 79}, {60 / factor, 60 / factor});
        // Output pixel i on the diagonal covers factor source pixels each way, with its middle (i
        // + 0.5) * factor from the corner on both axes. For factor 4 and i = 2 that is 40 + 20 + 5
        // * 4 = 80. The tolerance leaves room for the filters of the reduced resolutions.
        for (std::size_t i = 0; i < lines.size(); ++i)
            EXPECT_NEAR(lines[i].at(i), 40 + 20 + (2 * int(i) + 1) * factor, 7) << factor;
    }
}

// Signed samples are expected to be moved up by half their range first: 0 in 8 signed bits becomes
// 128. In the 16-bit case 256 + 32768 = 33024, whose high byte is 129; scaling by 255 / 65535
// would round to 128 instead.
TEST_F(CNCSFileTest, ScalesEveryDepthToBytes) {
    const struct {
        int bits;
        bool isSigned;
        std::array<int, 3> samples;
        Bytes expected;
    } cases[] = {{1, false, {0, 1, 0}, {0, 255, 0}},
                 {4, false, {0, 5, 15}, {0, 85, 255}},
                 {8, true, {-128, 0, 127}, {0, 128, 255}},
                 {12, false, {0, 2048, 4095}, {0, 128, 255}},
                 {16, true, {-32768, 256, 32767}, {0, 129, 255}}};
    for (const auto& [bits, isSigned, samples, expected] : cases) {
        // The three samples repeat along each row, so the first three columns of row 0 show them
        // all.
        const auto sample = [samples = samples](int, int x, int) { return samples[std::size_t(x % 3)]; };
        CNCSFile file;
        ASSERT_EQ(
            file.open(readerOf(TestCodestream{.bits = bits, .isSigned = isSigned, .sample = sample}.bytes())),
            CNCSError::Success);
        EXPECT_EQ(linesOf(file, 0, {0, 0, 2, 0}), Rows{expected}) << bits;
    }
}

TEST_F(CNCSFileTest, AppliesWhatTheBoxesSayAboutColors) {
    const auto box = TestCodestream::box;
    // Every pixel is the same: component 0 holds 1, component 1 holds 85 and component 2 holds
    // 255. In the image of one component the 1 serves as a palette index.
    const auto flat = [](int component, int, int) { return std::array{1, 85, 255}[std::size_t(component)]; };
    const TestCodestream indexes{.sample = flat}, three{.components = 3, .sample = flat};
    // Index 1 picks the second palette entry, 40, 50, 60. The "cdef" box names component 0 as
    // color 3 and component 2 as color 1, which swaps red and blue. For sYCC, red is 1 + 1.402 *
    // (255 - 128) = 179, while green and blue fall below 0 and are clamped. The last case maps to
    // column 1 of a palette that has just column 0.
    const struct {
        const char* name;
        Bytes file;
        Bytes pixel; // empty: refused
    } cases[] = {
        {"palette",
         indexes.inJp2(box("pclr", {0, 2, 3, 7, 7, 7, 1, 2, 3, 40, 50, 60}) +
                       box("cmap", {0, 0, 1, 0, 0, 0, 1, 1, 0, 0, 1, 2})),
         {40, 50, 60}},
        {"blue first",
         three.inJp2(box("cdef", {0, 3, 0, 0, 0, 0, 0, 3, 0, 1, 0, 0, 0, 2, 0, 2, 0, 0, 0, 1})),
         {255, 85, 1}},
        {"sYCC", three.inJp2(box("colr", {1, 0, 0, 0, 0, 0, 18})), {179, 0, 0}},
        {"CIELab", three.inJp2(box("colr", {1, 0, 0, 0, 0, 0, 14})), {}},
        {"no such palette column",
         indexes.inJp2(box("pclr", {0, 1, 1, 7, 9}) + box("cmap", {0, 0, 1, 1})),
         {}},
    };
    for (const auto& [name, bytes, expected] : cases) {
        SCOPED_TRACE(name);
        CNCSFile file;
        ASSERT_EQ(file.open(readerOf(bytes)), expected.empty() ? CNCSError::OpenFailed : CNCSError::Success);
        // A file that was refused has no view to set.
        if (expected.empty()) continue;
        Bytes pixel(3);
        ASSERT_EQ(file.setView({{0, 1, 2}, {5, 5, 5, 5}, {1, 1}}), CNCSError::Success);
        EXPECT_EQ(file.readLineRgb(pixel.data()), CNCSError::Success);
        EXPECT_EQ(pixel, expected);
    }
}

// The bytes of a profile, which is closed.
Bytes bytesOfProfile(cmsHPROFILE profile) {
    // The first call, without a buffer, just reports the size; the second one fills the bytes.
    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    Bytes bytes(size);
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);
    return bytes;
}

TEST_F(CNCSFileTest, ShowsTheColorsThatAProfileGivesTheSamples) {
    constexpr cmsCIExyY white = {0.3127, 0.3290, 1};
    // The primaries stand in reverse, so the first band of this profile is blue and the third red.
    constexpr cmsCIExyYTRIPLE blueGreenRed = {{0.15, 0.06, 1}, {0.30, 0.60, 1}, {0.64, 0.33, 1}};
    cmsToneCurve* const linear = cmsBuildGamma(nullptr, 1);
    cmsToneCurve* const linearTones[] = {linear, linear, linear};
    Bytes cmyk = bytesOfProfile(cmsCreateGrayProfile(cmsD50_xyY(), linear));
    // Bytes 16 to 19 of an ICC header name the color space of the samples. Overwriting them turns
    // a gray profile into one that claims CMYK.
    std::ranges::copy("CMYK"sv, cmyk.begin() + 16);
    // Linear 55 of 255 is 0.216, which the sRGB curve turns into 0.502, or 128. A profile that is
    // damaged or does not fit the number of bands is expected to leave the samples as they are,
    // whereas CMYK makes opening fail.
    const struct {
        const char* name;
        Bytes profile, stored, shown; // nothing shown: refused
    } cases[] = {
        {"blue comes first, tones are linear",
         bytesOfProfile(cmsCreateRGBProfile(&white, &blueGreenRed, linearTones)),
         {0, 55, 255},
         {255, 128, 0}},
        {"sRGB", bytesOfProfile(cmsCreate_sRGBProfile()), {1, 2, 250}, {1, 2, 250}},
        {"linear gray", bytesOfProfile(cmsCreateGrayProfile(cmsD50_xyY(), linear)), {55}, {128}},
        {"gray for three bands",
         bytesOfProfile(cmsCreateGrayProfile(cmsD50_xyY(), linear)),
         {1, 2, 3},
         {1, 2, 3}},
        {"damaged", Bytes(500, 9), {55}, {55}},
        {"CMYK", cmyk, {1, 2, 3, 4}, {}},
    };
    for (const auto& [name, profile, stored, shown] : cases) {
        SCOPED_TRACE(name);
        const TestCodestream image{.components = int(stored.size()),
                                   .sample = [&](int band, int, int) { return stored[std::size_t(band)]; }};
        // Both methods carry an ICC profile and must give the same result.
        for (const std::uint8_t method : {2, 3}) {
            // Method, precedence and approximation come before the profile itself.
            Bytes box = {method, 0, 0};
            box.insert(box.end(), profile.begin(), profile.end());
            CNCSFile file;
            ASSERT_EQ(file.open(readerOf(image.inJp2(TestCodestream::box("colr", box)))),
                      shown.empty() ? CNCSError::OpenFailed : CNCSError::Success);
            // Each band is requested alone, although with an RGB profile its value may depend on
            // all three stored bands. The loop does not run for a refused file.
            for (std::size_t band = 0; band < shown.size(); ++band)
                EXPECT_EQ(linesOf(file, int(band), {69, 49, 69, 49}), Rows{{shown[band]}}) << band;
        }
    }
    cmsFreeToneCurve(linear);
}

TEST_F(CNCSFileTest, DamagedProfilesDoNoHarm) {
    Bytes box = {2, 0, 0};
    std::ranges::copy(bytesOfProfile(cmsCreate_sRGBProfile()), std::back_inserter(box));
    // Three components, so that the RGB profile fits the image.
    const TestCodestream image{.width = 8, .height = 8, .components = 3};
    expectNoHarmFromDamage(image.inJp2(TestCodestream::box("colr", box)), CodecKind::Jpeg2000,
                           {.rounds = 300});
}

TEST_F(CNCSFileTest, ReadsRareFormsOfACodestream) {
    const Bytes plain = TestCodestream().bytes();
    // Finds the first tile-part by its marker and its segment length of 10; all before it is the
    // main header.
    const auto tilePart = std::ranges::search(plain, Bytes{0xFF, 0x90, 0, 10}).begin() - plain.begin();
    Bytes loneMarker = plain, openEnd = plain;
    // 0xFF30 is a marker without a length or content, so a reader that expects a length after
    // every marker would lose its place here.
    loneMarker.insert(loneMarker.begin() + tilePart, {0xFF, 0x30});
    openEnd[std::size_t(tilePart) + 11] = 0; // does not say how many parts the tile has
    openEnd.resize(plain.size() - 2);        // nor has it an end marker
    for (const Bytes& bytes : {loneMarker, openEnd}) {
        CNCSFile file;
        ASSERT_EQ(file.open(readerOf(bytes)), CNCSError::Success);
        EXPECT_EQ(linesOf(file, 0, {0, 0, 69, 49}), patternIn(0, {0, 0, 69, 49}));
    }
}

TEST_F(CNCSFileTest, ReadsWindowsOfHighThroughputCodeBlocks) {
    // 8 x 8 pixels of value 16 x + y. OpenJPEG writes no such code-blocks.
    const Bytes code = {
        0xFF, 0x4F, 0xFF, 0x51, 0x00, 0x29, 0x40, 0x00, 0x00, 0x00, 0x00, 0x08, 0x00, 0x00, 0x00, 0x08, 0x00,
        0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x08, 0x00, 0x00, 0x00, 0x08, 0x00, 0x00,
        0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x00, 0x01, 0x07, 0x01, 0x01, 0xFF, 0x50, 0x00, 0x08, 0x00, 0x02,
        0x00, 0x00, 0x00, 0x01, 0xFF, 0x52, 0x00, 0x0C, 0x00, 0x02, 0x00, 0x01, 0x00, 0x01, 0x04, 0x04, 0x40,
        0x01, 0xFF, 0x5C, 0x00, 0x07, 0x20, 0x48, 0x48, 0x48, 0x48, 0xFF, 0x90, 0x00, 0x0A, 0x00, 0x00, 0x00,
        0x00, 0x00, 0x37, 0x00, 0x01, 0xFF, 0x93, 0xC0, 0x2D, 0x60, 0xFF, 0x7D, 0xBF, 0xBB, 0x7F, 0xBF, 0xE7,
        0xFB, 0xFC, 0xED, 0xEC, 0x3E, 0x7F, 0xAD, 0xFE, 0x00, 0x41, 0x78, 0x20, 0x51, 0xB7, 0x00, 0xC0, 0x27,
        0x80, 0x4A, 0xEE, 0xEE, 0xA0, 0xA7, 0xC2, 0x75, 0x00, 0xF0, 0xC0, 0x3A, 0x94, 0x00, 0xFF, 0xD9};
    CNCSFile file;
    ASSERT_EQ(file.open(readerOf(code)), CNCSError::Success);
    // Column 2 of row 5 is 16 * 2 + 5 = 37; a step to the right adds 16, a step down adds 1.
    EXPECT_EQ(linesOf(file, 0, {2, 5, 4, 6}), (Rows{{37, 53, 69}, {38, 54, 70}}));
}

TEST_F(CNCSFileTest, RefusesAHeaderThatStatesAnotherSize) {
    // The codestream is 70 pixels wide, so a header box that says 71 contradicts it and the file
    // must be refused.
    for (const std::uint8_t width : {70, 71})
        EXPECT_EQ(CNCSFile().open(readerOf(TestCodestream().inJp2(
                      TestCodestream::box("ihdr", {0, 0, 0, 50, 0, 0, 0, width, 0, 1, 7, 7, 0, 0})))),
                  width == 70 ? CNCSError::Success : CNCSError::OpenFailed);
}

// Tiles of 32 cut the 70 x 50 image into 3 x 2. Tile 5, the last, holds columns 64 to 69 of rows
// 32 to 49.
TEST_F(CNCSFileTest, TilesThatAreCutOffFailAndTheOthersAreRead) {
    const Bytes whole = TestCodestream{.tileSide = 32}.bytes();
    // The start of the tile-part header whose tile index is 5.
    const Bytes lastTile = {0xFF, 0x90, 0, 10, 0, 5};
    const auto start = std::ranges::search(whole, lastTile).begin();
    Bytes closedEarly(whole.begin(), start);
    closedEarly.insert(closedEarly.end(), {0xFF, 0xD9});
    // The last tile is missing altogether, cut off within its data, or missing with a proper end
    // marker after the others. Opening succeeds each time, since the main header is intact.
    for (const Bytes& cut :
         {Bytes(whole.begin(), start), Bytes(whole.begin(), whole.end() - 9), closedEarly}) {
        CNCSFile file;
        ASSERT_EQ(file.open(readerOf(cut)), CNCSError::Success);
        // The window spans tiles 4 and 5, so both lines fail: two empty rows.
        EXPECT_EQ(linesOf(file, 0, {60, 40, 69, 41}), Rows(2));
        // Columns up to 63 stay clear of tile 5, and the failure before must not spoil this view.
        EXPECT_EQ(linesOf(file, 0, {0, 0, 63, 49}), patternIn(0, {0, 0, 63, 49}));
    }
}

TEST_F(CNCSFileTest, RefusesHeadersThatClaimTooMuch) {
    // Byte offsets in the codestream: its size marker segment starts at 2, and the fields of 4
    // bytes begin at 8.
    constexpr std::size_t imageWidth = 8, imageHeight = 12, tileWidth = 24, tileHeight = 28;
    // The areas of the first two exceed 32 bits, and 60,000 squared exceeds 31. Next come 64 tiles
    // of 16 million samples each, then 250 x 250 = 62,500 tiles, and last a tile size of 0, by
    // which nothing can be divided. The data behind the header stays that of a 70 x 50 image.
    const struct {
        std::uint32_t side, tileSide;
    } cases[] = {{2'000'000'000, 2'000'000'000},
                 {70'000, 70'000},
                 {60'000, 60'000},
                 {32'000, 4'000},
                 {8'000, 32},
                 {70, 0}};
    for (const auto& [side, tileSide] : cases) {
        Bytes bytes = TestCodestream().bytes();
        for (const std::size_t field : {imageWidth, imageHeight})
            putBigEndian<std::uint32_t>(&bytes[field], side);
        for (const std::size_t field : {tileWidth, tileHeight})
            putBigEndian<std::uint32_t>(&bytes[field], tileSide);
        EXPECT_EQ(CNCSFile().open(readerOf(bytes)), CNCSError::OpenFailed) << side;
    }
}

TEST_F(CNCSFileTest, RefusesRequestsOutsideTheImage) {
    CNCSFile file;
    ASSERT_EQ(file.open(readerOf(TestCodestream().bytes())), CNCSError::Success);
    // In turn: a band that does not exist, no band at all, column 70 where 69 is the last, and an
    // output width of 0.
    const WaveletRequest requests[] = {{{1}, {0, 0, 9, 9}, {10, 10}},
                                       {{}, {0, 0, 9, 9}, {10, 10}},
                                       {{0}, {0, 0, 70, 9}, {10, 10}},
                                       {{0}, {0, 0, 9, 9}, {0, 10}}};
    for (const WaveletRequest& request : requests) {
        // Room for one line of 10 pixels at 4 bytes each.
        std::uint8_t pixels[40];
        EXPECT_EQ(file.setView(request), CNCSError::InvalidArgument);
        // Without an accepted view, reading reports the same error as the request did.
        EXPECT_EQ(file.readLineRgba(pixels), CNCSError::InvalidArgument);
    }
}

TEST_F(CNCSFileTest, FindsACodestreamBeyond4GB) {
    // 5 GiB, more than an offset of 32 bits can hold.
    constexpr std::uint64_t gap = 5ULL << 30;
    const Bytes plain = TestCodestream{.tileSide = 32}.inJp2("");
    constexpr std::size_t signatureBytes = 12;
    Bytes front(plain.begin(), plain.begin() + signatureBytes);
    // A length of 1 says that the real one follows the type in 8 bytes, which are filled in below.
    // It counts the box's own header of 16 bytes, so the box ends at 12 + gap.
    front.insert(front.end(), {0, 0, 0, 1, 'f', 'r', 'e', 'e', 0, 0, 0, 0, 0, 0, 0, 0});
    putBigEndian<std::uint64_t>(&front[signatureBytes + 8], gap);
    const FileSpecifier path = fileOf("sparse.jp2", front);
    // Extends the file to the end of the "free" box without writing its content; file systems with
    // sparse files store no data for it.
    std::filesystem::resize_file(testPath("sparse.jp2"), signatureBytes + gap);
    // Appends the remaining boxes right after the gap. The temporary stream closes at the end of
    // the statement, so all is written before the file is opened.
    std::ofstream(testPath("sparse.jp2"), std::ios::app)
        << std::string(plain.begin() + signatureBytes, plain.end());
    CNCSFile file;
    ASSERT_EQ(file.open(path), CNCSError::Success);
    EXPECT_EQ(linesOf(file, 0, {30, 30, 69, 49}), patternIn(0, {30, 30, 69, 49}));
}

} // namespace
} // namespace Pictor
