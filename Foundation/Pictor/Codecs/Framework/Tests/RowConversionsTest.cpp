/*
 * Checks the sample and channel conversions on small buffers whose results can be worked out by
 * hand. Several steps work on the output of the step before, so their order within a test matters.
 */
#include "Pictor/Codecs/Framework/RowConversions.h"

#include <gtest/gtest.h>
#include <vector>

namespace Pictor {
namespace {

using Bytes = std::vector<std::uint8_t>;

TEST(RowConversions, PackAndUnpackFromAnySample) {
    const Bytes samples = {0, 1, 2, 3, 1};
    Bytes packed(2, 0xFF), unpacked(3);
    // The first sample takes the highest bits: 0, 1, 2, 3 make 00 01 10 11 = 0x1B, and the fifth
    // makes 01 000000 = 0x40. The 0xFF in the buffer shows that unused bits are cleared.
    packSamples(samples.data(), 2, 5, packed.data());
    EXPECT_EQ(packed, (Bytes{0x1B, 0x40}));
    // Begins at sample 2 and crosses into the second byte: 2, 3, 1 times 85 are 170, 255, 85.
    unpackSamples(packed.data(), 2, 2, 3, unpacked.data(), 85);
    EXPECT_EQ(unpacked, (Bytes{170, 255, 85}));
}

TEST(RowConversions, PutChannelsInTheirPlaces) {
    const Bytes stored = {1, 2, 3, 4, 5, 6}, rgba = {1, 2, 3, 255, 4, 5, 6, 255};
    Bytes pixels(8), narrow(6);
    widenToRgba(stored.data(), StoredOrder::Rgb, 2, pixels.data());
    EXPECT_EQ(pixels, rgba);
    widenToRgba(stored.data(), StoredOrder::Bgr, 2, pixels.data());
    narrowFromRgba(pixels.data(), StoredOrder::Bgr, 2, narrow.data());
    EXPECT_EQ(narrow, stored);
    swapRedAndBlue(pixels.data(), 2);
    EXPECT_EQ(pixels, rgba);
    planesToRgba(&stored[0], &stored[2], &stored[4], nullptr, 2, pixels.data());
    EXPECT_EQ(pixels, (Bytes{1, 3, 5, 255, 2, 4, 6, 255}));
}

TEST(RowConversions, JoinPlanesOfAnyLength) {
    // No multiple of 4, 8, 16 or 32, so work done in blocks leaves a remainder.
    constexpr std::size_t count = 35;
    Bytes planes(4 * count), pixels(4 * count);
    // Each sample holds its own place in the joined pixels: index 37 is pixel 2 of plane 1, so 2 *
    // 4 + 1 = 9. The largest is 139, which fits a byte.
    for (std::size_t i = 0; i < planes.size(); ++i) planes[i] = std::uint8_t(i % count * 4 + i / count);
    for (const bool hasAlpha : {true, false}) {
        planesToRgba(&planes[0], &planes[count], &planes[2 * count], hasAlpha ? &planes[3 * count] : nullptr,
                     count, pixels.data());
        for (std::size_t i = 0; i < pixels.size(); ++i) ASSERT_EQ(pixels[i], i % 4 < 3 || hasAlpha ? i : 255);
    }
}

TEST(RowConversions, TakeEveryOtherSampleAndSwapIt) {
    const Bytes stored = {1, 2, 3, 4, 5, 6};
    Bytes samples(4);
    // Steps 4 bytes in the source and 2 in the target, so 3 and 4 are skipped.
    copySamples(stored.data(), 4, samples.data(), 2, 2, 2);
    swapBytes(samples.data(), 2, 2);
    EXPECT_EQ(samples, (Bytes{2, 1, 6, 5}));
}

} // namespace
} // namespace Pictor
