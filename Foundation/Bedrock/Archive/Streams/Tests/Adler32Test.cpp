/*
 * Checks the Adler-32 sum against known values, then damages data or checksum and looks at which
 * repair `checkAndRepair` reports. A repair works in place, so the loops can go on with the same
 * strings.
 */
#include "Bedrock/Archive/Streams/Adler32.h"

#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

namespace {

using enum Adler32::Outcome;

UINT checksumOf(const std::string& data) { return Adler32::accumulate(1, data.data(), UINT(data.size())); }

Adler32::Outcome repair(UINT& stored, std::string& data) {
    Adler32::Correction correction;
    Adler32::checkAndRepair(&stored, data.data(), UINT(data.size()), &correction);
    return correction.outcome;
}

TEST(Adler32, ComputesTheStandardChecksum) {
    // The low sum is 1 + 97 + 98 + 99 = 295 = 0x127, the high one 98 + 196 + 295 = 589 = 0x24D.
    EXPECT_EQ(checksumOf("abc"), 0x024D0127u);
    EXPECT_EQ(Adler32::accumulate(checksumOf("a"), "bc", 2), 0x024D0127u);
    // Null data gives the start value 1, whatever was passed in.
    EXPECT_EQ(Adler32::accumulate(7, nullptr, 5), 1u);
}

TEST(Adler32, RepairsEverySingleBit) {
    // 1 + 256 * 255 + 240 is 65521, the modulus itself, so the low sum is 0.
    std::string nearModulus(258, '\xFF'); // so that flips wrap its low sum
    nearModulus[256] = '\xF0';
    nearModulus[257] = 0;
    for (const std::string& original : {randomBytes(100), nearModulus}) {
        const UINT checksum = checksumOf(original);
        std::string data = original;
        UINT stored = checksum;
        EXPECT_EQ(repair(stored, data), Matched);
        for (std::size_t bit = 0; bit < 8 * data.size(); ++bit) {
            data[bit / 8] ^= char(1 << bit % 8);
            ASSERT_EQ(repair(stored, data), RepairedData) << bit;
            ASSERT_EQ(data, original);
        }
        for (int bit = 0; bit < 32; ++bit) {
            stored ^= 1u << bit;
            ASSERT_EQ(repair(stored, data), RepairedChecksum) << bit;
            ASSERT_EQ(stored, checksum);
        }
    }
}

TEST(Adler32, LeavesDamageThatItCannotLocate) {
    const ReportRecorder reports;
    // Beyond 65521 bytes positions repeat: the last byte and the one 65521 before it change both
    // sums alike, so one flipped bit no longer has a unique place.
    std::string data(70000, 1);
    UINT stored = checksumOf(data) ^ 4;
    EXPECT_EQ(repair(stored, data), NotRepaired);
    stored ^= 4;
    data.back() = 3;
    EXPECT_EQ(repair(stored, data), NotRepaired);
    data[69996] = char(0xFF); // changes the low sum by no single bit
    data.back() = 1;
    EXPECT_EQ(repair(stored, data), NotRepaired);
    EXPECT_EQ(reports.warnings,
              (std::vector<AString>{u"Ambiguous case for one-bit correction with adler32",
                                    u"Message is too long for one-bit correction with adler32"}));
}

} // namespace
