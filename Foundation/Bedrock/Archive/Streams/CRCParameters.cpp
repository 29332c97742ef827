#include "Bedrock/Archive/Streams/CRCParameters.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <array>

namespace {

// From the strongest to the weakest. A short block takes a weaker code, which has fewer checksum rows.
constexpr CRCParameters Codes[] = {
    {11, 0x500, 2047, 2}, // x^11 + x^2 + 1
    {9, 0x110, 511, 2},   // x^9 + x^4 + 1
    {7, 0x60, 127, 2},    // x^7 + x + 1
    {6, 0x30, 63, 2},     // x^6 + x + 1
    {5, 0x14, 31, 2},     // x^5 + x^2 + 1
    {4, 0xC, 15, 2},      // x^4 + x + 1
    {3, 0x5, 7, 2},       // x^3 + x^2 + 1
    {2, 0x3, 3, 4},       // x^2 + x + 1
};

// The largest sizes for which the weaker of two neighbouring codes is used.
struct Threshold {
    UINT blockBytes;
    UINT dataBytes;
};

// The weak code serves until the strong one's share of checksum rows has fallen to the weak one's best.
consteval Threshold thresholdBetween(const CRCParameters& strong, const CRCParameters& weak) {
    const UINT rowsOfEqualShare =
        (strong.checksumSize * weak.codewordLength + weak.checksumSize - 1) / weak.checksumSize;
    const UINT dataBytes =
        strong.capacity(CRCBlockShape{rowsOfEqualShare, CRCParameters::MinimumColumns}.bytes() - 1);
    const UINT blockBytes = weak.shapeForData(dataBytes).bytes();
    const Threshold threshold = {blockBytes, weak.capacity(blockBytes)};

    const bool isStronger =
        strong.checksumSize > weak.checksumSize &&
        strong.checksumSize * weak.codewordLength < weak.checksumSize * strong.codewordLength;
    const bool writerAndReaderAgree = threshold.dataBytes >= dataBytes &&
                                      weak.shapeForData(threshold.dataBytes).bytes() <= blockBytes &&
                                      strong.shapeForData(threshold.dataBytes + 1).bytes() > blockBytes;
    if (!isStronger || !writerAndReaderAgree) throw "these codes cannot be neighbours";
    return threshold;
}

consteval auto computeThresholds() {
    std::array<Threshold, std::size(Codes) - 1> thresholds{};
    for (std::size_t i = 0; i < thresholds.size(); ++i)
        thresholds[i] = thresholdBetween(Codes[i], Codes[i + 1]);
    return thresholds;
}

constexpr auto Thresholds = computeThresholds();
static_assert(std::ranges::is_sorted(Thresholds, std::ranges::greater(), &Threshold::blockBytes) &&
              std::ranges::is_sorted(Thresholds, std::ranges::greater(), &Threshold::dataBytes));

const CRCParameters& select(UINT size, UINT Threshold::* limit) {
    std::size_t code = 0;
    while (code < Thresholds.size() && size <= Thresholds[code].*limit) ++code;
    return Codes[code];
}

} // namespace

const CRCParameters& CRCParameters::forDataBytes(UINT dataBytes) {
    return select(dataBytes, &Threshold::dataBytes);
}
const CRCParameters& CRCParameters::forBlockBytes(UINT blockBytes) {
    return select(blockBytes, &Threshold::blockBytes);
}

void CRCParameters::warnOfTooFewRows(UINT rows) const {
    dbgWarn(formatText("[QZD] preChecksumBits: sizes.first = %d < %d = parameters.checksumSize", rows,
                       checksumSize));
}
