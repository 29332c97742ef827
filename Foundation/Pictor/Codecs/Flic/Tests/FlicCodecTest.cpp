/*
 * Builds small FLIC animations byte by byte and checks what the library reads back: pixels,
 * palette, frame count and whether damage was met. Some chunks run past the 4 x 3 frame or leave
 * pixels alone, so the expected rows show clipping and drawing order together.
 */
#include "Pictor/Codecs/Flic/FlicDecoder.h"
#include "Pictor/Codecs/Tests/FileBuilder.h"
#include "Pictor/Pixels/ColorModels.h"

namespace Pictor {
namespace {

using Flic::Chunk;

Bytes chunkOf(Chunk type, const Bytes& data) {
    return FileBuilder()
        .little<std::uint32_t>({std::ssize(data) + 6})
        .little<std::uint16_t>({int(type)})
        .add(data);
}

// Of 4 x 3 pixels, with a prefix chunk before the frame.
Bytes animationOf(const std::vector<Bytes>& chunks, int frames = 1) {
    FileBuilder frame;
    frame.little<std::uint16_t>({std::ssize(chunks)}).zeros(8);
    for (const Bytes& chunk : chunks) frame.add(chunk);
    FileBuilder file;
    // 4 + 8 + 116 bytes fill the 128-byte header exactly; with another sum the first chunk would
    // be sought at the wrong place.
    file.zeros(4).little<std::uint16_t>({0xAF12, frames, 4, 3}).zeros(116);
    return file.add(chunkOf(Chunk(0xF100), {9, 9})).add(chunkOf(Chunk::Frame, frame));
}

const Bytes colors = chunkOf(Chunk::Colors64, {1, 0, 2, 1, 63, 0, 32, /* padding: */ 0});
// Each row starts with a count byte, here 0, that does not limit its runs. 9, 1 repeats 1 nine
// times, of which four fit; 0xFE is -2 and copies 2, 3; 2, 4 repeats 4 twice.
const Bytes runs = chunkOf(Chunk::ByteRuns, {0, 9, 1, 0, 0xFE, 2, 3, 2, 4, 0, 4, 5});
// From row 2 on, two rows. Skip 1, copy 7 to column 1; skip 1, repeat 8 sixteen times (0xF0 is
// -16) from column 3, where one fits. The 9 falls on row 3, below the frame.
const Bytes byteDelta = chunkOf(Chunk::ByteDelta, {2, 0, 2, 0, 2, 1, 1, 7, 1, 0xF0, 8, 1, 0, 1, 9});
// One row: 0xFFFE skips two rows, 0x8006 sets the last pixel to 6, and 1 announces one packet,
// which skips a column and repeats the pair 7, 8 once.
const Bytes wordDelta = chunkOf(Chunk::WordDelta, {1, 0, 0xFE, 0xFF, 6, 0x80, 1, 0, 1, 0xFF, 7, 8});

using FlicCodec = CodecTest;

TEST_F(FlicCodec, ChunksDrawOverEachOther) {
    const Bytes blank(4);
    const struct {
        const char* name;
        std::vector<Bytes> chunks;
        Rows rows;
        bool isDamaged = false;
    } cases[] = {
        {"runs", {colors, runs}, {{1, 1, 1, 1}, {2, 3, 4, 4}, {5, 5, 5, 5}}},
        {"byte delta past the frame", {runs, byteDelta}, {{1, 1, 1, 1}, {2, 3, 4, 4}, {5, 7, 5, 8}}},
        {"black and word delta", {runs, chunkOf(Chunk::Black, {}), wordDelta}, {blank, blank, {0, 7, 8, 6}}},
        {"damage that black covers",
         {chunkOf(Chunk::ByteRuns, {0, 0xFC, 1, 2}), chunkOf(Chunk::Black, {}), wordDelta},
         {blank, blank, {0, 7, 8, 6}}},
        {"copy", {chunkOf(Chunk::Copy, Bytes(12, 3))}, Rows(3, Bytes(4, 3))},
        {"end inside a run",
         {chunkOf(Chunk::ByteRuns, {0, 0xFC, 1, 2})},
         {{1, 2, 0, 0}, blank, blank},
         /*isDamaged=*/true},
        {"chunk of size 0", {Bytes(6), runs}, Rows(3, blank), /*isDamaged=*/true},
    };
    for (const auto& test : cases) {
        const FileReadDescriptor file(fileOf("film.flc", animationOf(test.chunks)));
        EXPECT_EQ(rowsOf(file.createRowProvider()), test.rows) << test.name;
        EXPECT_EQ(file.hasMetDamage(), test.isDamaged) << test.name;
    }
}

TEST_F(FlicCodec, ServesTheFirstFrameWithItsColors) {
    FileReadDescriptor file(fileOf("film.fli", animationOf({colors, runs}, /*frames=*/100)));
    // Six-bit levels are shifted left by 2, with red in the lowest byte: 63 becomes 0xFC and 32
    // becomes 0x80.
    EXPECT_EQ(dynamic_cast<const RgbPaletteModel&>(*file.dataModel()).entry(2), 0xFF8000FC);
    EXPECT_EQ(file.frameCount(), 100);
    // The header's count is reported, yet only frame 0 can be selected.
    EXPECT_FALSE(file.selectFrame(1));
}

TEST_F(FlicCodec, DamageDoesNoHarm) {
    expectNoHarmFromDamage(animationOf({colors, runs, byteDelta, wordDelta}), CodecKind::Flic);
}

} // namespace
} // namespace Pictor
