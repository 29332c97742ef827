// Tagged record extensions. An extension area of a header is a row of records: a tag of 6 characters, a
// length of 5 digits, and that many bytes. Members stand in the order of their fields, with name and width.
#pragma once

#include "Pictor/Codecs/Nitf/NITFFields.h"

#include <array>
#include <optional>

namespace Pictor {

struct NITFImageHeader;

// The data of the first record with that tag, in any letter case. A record whose length is no count, or
// leaves the area, ends the search.
std::optional<std::string_view> findTre(std::string_view area, std::string_view tag);

// ICHIPB: which part of a larger image this one is.
struct NITFChip {
    struct Corner {
        double row = 0, column = 0; // 12 each
    };

    int transformFlag = 0;                       // XFRM_FLAG 2; unless it is 0 nothing else is read
    double scaleFactor = 0;                      // SCALE_FACTOR 10
    int anamorphicCorrection = 0;                // ANAMRPH_CORR 2
    int scanBlockNumber = 0;                     // SCANBLK_NUM 2
    std::array<Corner, 4> chipCorners = {};      // OP_ROW_11 to OP_COL_22
    std::array<Corner, 4> fullImageCorners = {}; // FI_ROW_11 to FI_COL_22
    int fullImageRows = 0, fullImageColumns = 0; // FI_ROW 8, FI_COL 8
};

// RPC00B: line and sample as ratios of cubic polynomials of the normalized longitude, latitude and height.
struct NITFRpc {
    struct Axes {
        double line = 0, sample = 0, latitude = 0, longitude = 0, height = 0; // 6, 5, 8, 9, 5
    };
    using Polynomial = std::array<double, 20>; // 12 each

    int success = 0;                       // SUCCESS 1
    double biasError = 0, randomError = 0; // ERR_BIAS 7, ERR_RAND 7
    Axes offset = {};                      // LINE_OFF to HEIGHT_OFF
    Axes scale = {};                       // LINE_SCALE to HEIGHT_SCALE
    Polynomial lineNumerator = {}, lineDenominator = {}, sampleNumerator = {}, sampleDenominator = {};
};

// --- Each looks in the image's user-defined data, then in its extended data. A record of the wrong length
// counts as absent.

// These two print a line on the standard output for a record that says that it has no values.
std::optional<NITFChip> readIchipb(const NITFImageHeader& image);
std::optional<NITFRpc> readRpc00b(const NITFImageHeader& image);
// Keys are those like "NITF_STDIDC_MISSION" and "NITF_USE00A_SUN_EL". Empty when the record is absent.
NITFMetadata readStdidc(const NITFImageHeader& image);
NITFMetadata readUse00a(const NITFImageHeader& image);

} // namespace Pictor
