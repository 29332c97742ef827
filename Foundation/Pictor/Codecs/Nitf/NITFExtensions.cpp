/*
 * Finds tagged records in the extension areas of an image header and turns four kinds of them into
 * values. Each reader gets its bytes from recordOf, which searches the areas in order with
 * findTre, and checks their size before it parses. ICHIPB and RPC00B are read field after field,
 * so the order of the reads is the layout of the record; STDIDC and USE00A are cut up by tables of
 * offsets. The bytes are views into the image's own strings, while the results hold copies.
 */
#include "Pictor/Codecs/Nitf/NITFExtensions.h"

#include "Pictor/Codecs/Nitf/NITFImageHeader.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <cstdio>

namespace Pictor {

namespace {

// The first two are the sums of the widths read below. ICHIPB: 2 + 10 + 2 + 2, eight corner values
// of 12, then 8 + 8, which is 224. RPC00B: 1 + 7 + 7, twice 33 for the axes, then 80 coefficients
// of 12, which is 1041.
constexpr std::size_t ichipbBytes = 224, rpc00bBytes = 1041, stdidcBytes = 89, use00aBytes = 107;

constexpr NITFField stdidcFields[] = {
    {"NITF_STDIDC_ACQUISITION_DATE", 0, 14},
    {"NITF_STDIDC_MISSION", 14, 14},
    {"NITF_STDIDC_PASS", 28, 2},
    {"NITF_STDIDC_OP_NUM", 30, 3},
    {"NITF_STDIDC_START_SEGMENT", 33, 2},
    {"NITF_STDIDC_REPRO_NUM", 35, 2},
    {"NITF_STDIDC_REPLAY_REGEN", 37, 3},
    {"NITF_STDIDC_START_COLUMN", 41, 3},
    {"NITF_STDIDC_START_ROW", 44, 5},
    {"NITF_STDIDC_END_SEGMENT", 49, 2},
    {"NITF_STDIDC_END_COLUMN", 51, 3},
    {"NITF_STDIDC_END_ROW", 54, 5},
    {"NITF_STDIDC_COUNTRY", 59, 2},
    {"NITF_STDIDC_WAC", 61, 4},
    {"NITF_STDIDC_LOCATION", 65, 11},
};
constexpr NITFField use00aFields[] = {
    {"NITF_USE00A_ANGLE_TO_NORTH", 0, 3}, {"NITF_USE00A_MEAN_GSD", 3, 5},
    {"NITF_USE00A_DYNAMIC_RANGE", 9, 5},  {"NITF_USE00A_OBL_ANG", 21, 5},
    {"NITF_USE00A_ROLL_ANG", 26, 6},      {"NITF_USE00A_N_REF", 69, 2},
    {"NITF_USE00A_REV_NUM", 71, 5},       {"NITF_USE00A_N_SEG", 76, 3},
    {"NITF_USE00A_MAX_LP_SEG", 79, 6},    {"NITF_USE00A_SUN_EL", 97, 5},
    {"NITF_USE00A_SUN_AZ", 102, 5},
};

// Empty when there is no such record.
std::string_view recordOf(const NITFImageHeader& image, std::string_view tag) {
    for (const std::string& area : image.extensionAreas)
        if (const auto record = findTre(area, tag)) return *record;
    return {};
}

NITFMetadata metadataOf(std::string_view record, std::size_t length, std::span<const NITFField> fields) {
    NITFMetadata metadata;
    // The offsets hold for this one length, so a longer record is refused too; readIchipb and
    // readRpc00b accept one and ignore its tail.
    if (record.size() == length) metadata.extractFieldValues(record, fields);
    return metadata;
}

NITFRpc::Axes readAxes(NITFFieldReader& fields) {
    // Items in braces are evaluated from left to right, so each read takes the next field.
    // Arguments of a function call would have no such order.
    return {fields.real(6), fields.real(5), fields.real(8), fields.real(9), fields.real(5)};
}

} // namespace

std::optional<std::string_view> findTre(std::string_view area, std::string_view tag) {
    for (NITFFieldReader records(area, 0);;) {
        const std::string_view name = records.bytes(6);
        // A length that is no count becomes -1, which bytes() refuses. The one check below thus
        // covers a bad length, a record that is cut off and the end of the area.
        const std::string_view data = records.bytes(parseCount(records.bytes(5)).value_or(-1));
        if (records.hasFailed()) return {};
        if (equalsNoCase(name, tag)) return data;
    }
}

std::optional<NITFChip> readIchipb(const NITFImageHeader& image) {
    const std::string_view record = recordOf(image, "ICHIPB");
    if (record.size() < ichipbBytes) return {};
    NITFFieldReader fields(record, 0);
    NITFChip chip{.transformFlag = fields.integer(2)};
    if (chip.transformFlag != 0) {
        std::fputs("Chip is already de-warpped?\n", stdout);
        return chip;
    }
    chip.scaleFactor = fields.real(10);
    chip.anamorphicCorrection = fields.integer(2);
    chip.scanBlockNumber = fields.integer(2);
    for (auto* const corners : {&chip.chipCorners, &chip.fullImageCorners})
        for (NITFChip::Corner& corner : *corners) corner = {fields.real(12), fields.real(12)};
    chip.fullImageRows = fields.integer(8);
    chip.fullImageColumns = fields.integer(8);
    return chip;
}

std::optional<NITFRpc> readRpc00b(const NITFImageHeader& image) {
    const std::string_view record = recordOf(image, "RPC00B");
    if (record.size() < rpc00bBytes) return {};
    NITFFieldReader fields(record, 0);
    NITFRpc rpc{.success = fields.integer(1),
                .biasError = fields.real(7),
                .randomError = fields.real(7),
                .offset = readAxes(fields),
                .scale = readAxes(fields)};
    // The values are still read and returned, so a caller has to look at `success`.
    if (rpc.success == 0) std::fputs("RPC Extension not Populated!\n", stdout);
    for (auto* const polynomial :
         {&rpc.lineNumerator, &rpc.lineDenominator, &rpc.sampleNumerator, &rpc.sampleDenominator})
        for (double& coefficient : *polynomial) coefficient = fields.real(12);
    return rpc;
}

NITFMetadata readStdidc(const NITFImageHeader& image) {
    return metadataOf(recordOf(image, "STDIDC"), stdidcBytes, stdidcFields);
}

NITFMetadata readUse00a(const NITFImageHeader& image) {
    return metadataOf(recordOf(image, "USE00A"), use00aBytes, use00aFields);
}

} // namespace Pictor
