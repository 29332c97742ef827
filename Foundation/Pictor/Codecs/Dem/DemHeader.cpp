/*
 * Turns the fixed-width text of records A and C into the members of a DEMHeader and back. Reading
 * record A starts with the grid, the one part that can turn the record down, and goes on to the
 * description and the optional fields. Writing fills a single Record through one put helper for
 * each of these three groups. Both directions use the same field constants, so a change to how a
 * field is read has to be matched where it is written.
 */
#include "Pictor/Codecs/Dem/DemHeader.h"

#include "Pictor/Codecs/Dem/DemFields.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <cmath>

namespace Pictor {

namespace {

using namespace DemField;
using Dem::Field;
namespace A = Dem::RecordA;

// Of the south-east corner: the longitude is angle 0, the latitude angle 1.
struct AngleFields {
    // An angle takes 13 bytes: 4 for degrees, 2 for minutes and 7 for seconds. With index 1 the
    // degrees start at byte 13 of the corner field, the minutes at 17 and the seconds at 19.
    explicit constexpr AngleFields(std::size_t index)
        : degrees{A::southEastCorner.offset + 13 * index, 4}, minutes{degrees.offset + 4, 2},
          seconds{degrees.offset + 6, 7} {}
    Field degrees, minutes, seconds;
};

struct ContourFields {
    explicit constexpr ContourFields(std::size_t index)
        : interval{A::contourIntervals[index].offset, 5}, units{interval.offset + 5, 1} {}
    Field interval, units;
};

std::optional<DEMHeader::Angle> parseAngle(std::string_view record, const AngleFields& fields) {
    const std::optional<int> degrees = parseCheckedInt(record, fields.degrees);
    if (!degrees) return {};
    return DEMHeader::Angle{*degrees, parseInt(record, fields.minutes), parseReal(record, fields.seconds)};
}

void putAngle(Record& record, const AngleFields& fields, const DEMHeader::Angle& angle) {
    record.putInt(fields.degrees, angle.degrees);
    record.putInt(fields.minutes, angle.minutes);
    record.putText(fields.seconds, formatFixed(angle.seconds, fields.seconds.width, 4));
}

std::optional<DEMHeader::Angle> angleInText(std::string_view text) {
    const std::optional<double> value = parseLatLonText(text);
    // Truncation goes towards zero, so the degrees of -79.625 are -79. The rest is taken as a
    // magnitude, 0.625 * 60 = 37.5, which gives 37 minutes and 0.5 * 60 = 30 seconds.
    const std::optional<int> degrees = value ? truncatedToInt32(*value) : std::nullopt;
    if (!degrees) return {};
    const double minutes = std::abs(*value - *degrees) * 60;
    return DEMHeader::Angle{*degrees, int(minutes), (minutes - int(minutes)) * 60};
}

// The number is not compared with the enumerators of Code, so an unknown code is kept as it is.
// Whoever uses the result must allow for such values.
template <class Code> std::optional<Code> parseCode(std::string_view record, Field field) {
    const std::optional<int> code = parseCheckedInt(record, field);
    return code ? std::optional(Code(*code)) : std::nullopt;
}

// All four or none: one field without a number makes the whole array absent.
std::optional<std::array<int, 4>> parseFourInts(std::string_view record, Field first) {
    std::array<int, 4> values;
    for (std::size_t i = 0; i < values.size(); ++i) {
        const std::optional<int> value = parseCheckedInt(record, first[i]);
        if (!value) return {};
        values[i] = *value;
    }
    return values;
}

std::optional<DEMHeader::Accuracy> parseAccuracy(std::string_view record, Field code) {
    // The code says whether the four numbers after it mean anything. Only 1 does; otherwise they
    // are not looked at.
    if (parseInt(record, code) != 1) return {};
    DEMHeader::Accuracy accuracy;
    for (std::size_t i = 0; i < accuracy.size(); ++i) accuracy[i] = parseInt(record, code[1 + i]);
    return accuracy;
}

// An absent accuracy becomes code 0 and four zeros, which parseAccuracy reads back as absent.
void putAccuracy(Record& record, Field code, const std::optional<DEMHeader::Accuracy>& accuracy) {
    record.putInt(code, accuracy ? 1 : 0);
    for (std::size_t i = 0; i < 4; ++i) record.putInt(code[1 + i], accuracy ? (*accuracy)[i] : 0);
}

bool isLength(Dem::Units units) { return units == Dem::Units::Feet || units == Dem::Units::Metres; }

void putDescription(Record& record, const DEMHeader& header) {
    record.putText(A::name, header.name);
    record.putText(A::freeText, header.freeText);
    if (header.southEastCorner) {
        putAngle(record, AngleFields(0), header.southEastCorner->longitude);
        putAngle(record, AngleFields(1), header.southEastCorner->latitude);
    } else {
        record.putText(A::southEastCorner, header.southEastCornerText);
    }
    record.putText(A::processCode, header.processCode);
    record.putText(A::filler, header.filler);
    record.putText(A::sectionalIndicator, header.sectionalIndicator);
    record.putText(A::originCode, header.originCode);
}

void putGrid(Record& record, const DEMHeader& header) {
    record.putInt(A::levelCode, header.levelCode);
    record.putInt(A::elevationPattern, header.elevationPattern);
    record.putInt(A::referenceSystem, int(header.referenceSystem));
    record.putInt(A::zone, header.zone);
    for (std::size_t i = 0; i < header.projectionParameters.size(); ++i)
        record.putReal(A::projectionParameters[i], header.projectionParameters[i]);
    record.putInt(A::planimetricUnits, int(header.planimetricUnits));
    record.putInt(A::elevationUnits, int(header.elevationUnits));
    record.putInt(A::polygonSides, header.polygonSides);
    for (std::size_t i = 0; i < header.corners.size(); ++i) {
        record.putReal(A::corners[2 * i], header.corners[i].x);
        record.putReal(A::corners[2 * i + 1], header.corners[i].y);
    }
    record.putReal(A::minElevation, header.minElevation);
    record.putReal(A::maxElevation, header.maxElevation);
    record.putReal(A::angle, header.angle);
    record.putInt(A::accuracyCode, header.hasAccuracyRecord ? 1 : 0);
    // The vertical resolution is the third element of the same field array, at the index where
    // parseGrid looks for it.
    const double resolutions[] = {header.resolution.x, header.resolution.y, header.zResolution};
    for (std::size_t i = 0; i < std::size(resolutions); ++i)
        record.putText(A::resolution[i], formatReal(resolutions[i], A::resolution.width, 6, 'E'));
    record.putInt(A::profileRows, header.profileRows);
    record.putInt(A::profileColumns, header.profileColumns);
}

void putOptionalFields(Record& record, const DEMHeader& header) {
    for (std::size_t i = 0; i < header.contourIntervals.size(); ++i) {
        if (!header.contourIntervals[i]) continue;
        record.putInt(ContourFields(i).interval, header.contourIntervals[i]->interval);
        record.putInt(ContourFields(i).units, header.contourIntervals[i]->units);
    }
    record.putInt(A::sourceDate, header.sourceDate);
    record.putInt(A::revisionDate, header.revisionDate);
    record.putText(A::inspectionFlag, header.inspectionFlag);
    record.putInt(A::validationFlag, header.validationFlag);
    // The suspect bit is passed on, but the void bit is made anew from percentVoid: a stored void
    // bit is dropped when percentVoid is absent or 0.
    if (header.mayHaveVoids())
        record.putInt(A::suspectAndVoidFlag, (header.voidFlags() & Dem::suspectAreas) |
                                                 (header.percentVoid > 0 ? Dem::voidAreas : 0));
    record.putInt(A::verticalDatum, header.verticalDatum);
    record.putInt(A::horizontalDatum, header.horizontalDatum);
    record.putInt(A::dataEdition, header.dataEdition);
    record.putInt(A::percentVoid, header.percentVoid);
    for (std::size_t i = 0; header.edgeMatchFlags && i < 4; ++i)
        record.putInt(A::edgeMatchFlags[i], (*header.edgeMatchFlags)[i]);
    if (header.verticalDatumShift)
        record.putText(A::verticalDatumShift,
                       formatFixed(*header.verticalDatumShift, A::verticalDatumShift.width, 2));
}

} // namespace

bool DEMHeader::parseRecordA(std::string_view record) {
    // The grid comes first, so that a record that is no DEM header fails before any text is taken
    // from it. Start from a fresh header: the corner, the contour intervals and the datum shift
    // are assigned only where the record has them, and would otherwise keep earlier values.
    if (!parseGrid(record)) return false;
    parseDescription(record);
    parseOptionalFields(record);
    return true;
}

void DEMHeader::parseRecordC(std::string_view record) {
    datumAccuracy = parseAccuracy(record, Dem::RecordC::datumAccuracy);
    demAccuracy = parseAccuracy(record, Dem::RecordC::demAccuracy);
}

void DEMHeader::parseDescription(std::string_view record) {
    descriptiveText = copyTrimmed(record, A::descriptiveText);
    const bool isAllText = takeSdtsCorner();
    // Trimming, and takeSdtsCorner too, may have shortened the text. The added blanks make it at
    // least as wide as its field again, so that name and freeText can be cut out at their offsets.
    const std::string text = descriptiveText + std::string(A::descriptiveText.width, ' ');
    name = copyTrimmed(text, A::name);
    freeText = copyTrimmed(text, A::freeText);
    // With an SDTS corner the fields from here on are taken to be part of the running text. The
    // corner is already set, and the codes are not read.
    if (isAllText) return;
    const std::optional<Angle> longitude = parseAngle(record, AngleFields(0));
    const std::optional<Angle> latitude = parseAngle(record, AngleFields(1));
    // A corner needs both angles. If either has no degrees, the field is kept as text, which
    // putDescription writes in place of the numbers.
    if (longitude && latitude) {
        southEastCorner = Corner{*longitude, *latitude};
    } else {
        southEastCornerText = copyTrimmed(record, A::southEastCorner);
    }
    processCode = copyTrimmed(record, A::processCode);
    filler = copyTrimmed(record, A::filler);
    sectionalIndicator = copyTrimmed(record, A::sectionalIndicator);
    originCode = copyTrimmed(record, A::originCode);
}

// A file that was converted from SDTS has its corner in the text: "name LAT:: 39.75 LONG:: -79.625 ...
// SDTS...".
bool DEMHeader::takeSdtsCorner() {
    // A missing label gives npos, the largest std::size_t, so the comparisons of order below also
    // turn down a text without LAT:: or LONG::.
    const std::size_t latitudeAt = descriptiveText.find("LAT::"),
                      longitudeAt = descriptiveText.find("LONG::");
    // The form with the bracket is looked for first, so that the bracket stays with the marker and
    // is not cut away with the longitude.
    std::size_t markerAt = descriptiveText.find("(SDTS");
    if (markerAt == std::string::npos) markerAt = descriptiveText.find("SDTS");
    if (markerAt == std::string::npos || latitudeAt >= longitudeAt || longitudeAt >= markerAt) return false;
    const std::optional<Angle> latitude =
        angleInText(descriptiveText.substr(latitudeAt, longitudeAt - latitudeAt));
    const std::optional<Angle> longitude =
        angleInText(descriptiveText.substr(longitudeAt, markerAt - longitudeAt));
    // Nothing is changed until both angles are known. Then "name LAT:: 39.75 LONG:: -79.625 (SDTS"
    // becomes "name (SDTS", with a latitude of 39 degrees and 45 minutes.
    if (!latitude || !longitude) return false;
    southEastCorner = Corner{*longitude, *latitude};
    descriptiveText.erase(latitudeAt, markerAt - latitudeAt);
    return true;
}

bool DEMHeader::parseGrid(std::string_view record) {
    // A missing pattern becomes 0 and a missing planimetric unit -1, values that the checks below
    // reject. A missing level code is accepted, but one that is there must be 1 to 4.
    levelCode = parseCheckedInt(record, A::levelCode);
    elevationPattern = parseCheckedInt(record, A::elevationPattern).value_or(0);
    planimetricUnits = Dem::Units(parseCheckedInt(record, A::planimetricUnits).value_or(-1));
    if (levelCode && (*levelCode < 1 || *levelCode > 4)) return false;
    if (elevationPattern != 1 && elevationPattern != 2) return false;
    if (planimetricUnits < Dem::Units::Radians || planimetricUnits > Dem::Units::ArcSeconds) return false;

    referenceSystem = Dem::ReferenceSystem(parseInt(record, A::referenceSystem));
    zone = parseInt(record, A::zone);
    for (std::size_t i = 0; i < projectionParameters.size(); ++i)
        projectionParameters[i] = parseReal(record, A::projectionParameters[i]);
    elevationUnits = Dem::Units(parseInt(record, A::elevationUnits));
    // Elevations have to end up in feet or metres. Another unit is replaced by the planimetric one
    // if that is a length, and by metres if not: arc seconds here with planimetric feet give feet.
    if (!isLength(elevationUnits))
        elevationUnits = isLength(planimetricUnits) ? planimetricUnits : Dem::Units::Metres;
    polygonSides = parseInt(record, A::polygonSides);
    for (std::size_t i = 0; i < corners.size(); ++i)
        corners[i] = {parseReal(record, A::corners[2 * i]), parseReal(record, A::corners[2 * i + 1])};
    minElevation = float(parseReal(record, A::minElevation));
    maxElevation = float(parseReal(record, A::maxElevation));
    angle = parseReal(record, A::angle);
    hasAccuracyRecord = parseInt(record, A::accuracyCode) == 1;
    resolution = {parseReal(record, A::resolution[0]), parseReal(record, A::resolution[1])};
    zResolution = float(parseReal(record, A::resolution[2]));
    // Negative counts become 0, which keeps profileCount from going below 0.
    profileRows = std::max(parseInt(record, A::profileRows), 0);
    profileColumns = std::max(parseInt(record, A::profileColumns), 0);
    // isnormal turns down 0, infinity and NaN but lets a negative number pass;
    // DEMProfile::numberOf divides by this value. The two comparisons are false for NaN as well.
    return resolution.x > 0 && resolution.y > 0 && std::isnormal(zResolution);
}

void DEMHeader::parseOptionalFields(std::string_view record) {
    for (std::size_t i = 0; i < contourIntervals.size(); ++i) {
        const std::optional<int> interval = parseCheckedInt(record, ContourFields(i).interval);
        const std::optional<int> units = parseCheckedInt(record, ContourFields(i).units);
        if (interval && units) contourIntervals[i] = ContourInterval{*interval, *units};
    }
    sourceDate = parseCheckedInt(record, A::sourceDate);
    revisionDate = parseCheckedInt(record, A::revisionDate);
    inspectionFlag = copyTrimmed(record, A::inspectionFlag);
    validationFlag = parseCheckedInt(record, A::validationFlag);
    suspectAndVoidFlag = parseCheckedInt(record, A::suspectAndVoidFlag);
    verticalDatum = parseCode<Dem::VerticalDatum>(record, A::verticalDatum);
    horizontalDatum = parseCode<Dem::HorizontalDatum>(record, A::horizontalDatum);
    dataEdition = parseCheckedInt(record, A::dataEdition);
    percentVoid = parseCheckedInt(record, A::percentVoid);
    edgeMatchFlags = parseFourInts(record, A::edgeMatchFlags);
    // The checked integer only tells whether the field holds a number. The value is read again as
    // a real, to keep its fraction.
    if (parseCheckedInt(record, A::verticalDatumShift))
        verticalDatumShift = float(parseReal(record, A::verticalDatumShift));
}

int DEMHeader::voidFlags() const {
    // Bits other than these two are masked out. A stored suspect flag with percentVoid 5 gives
    // both flags; with nothing stored and percentVoid absent the result is 0.
    const int stored = suspectAndVoidFlag.value_or(0) & (Dem::suspectAreas | Dem::voidAreas);
    return percentVoid > 0 ? stored | Dem::voidAreas : stored;
}

std::string DEMHeader::recordA() const {
    Record record;
    putDescription(record, *this);
    putGrid(record, *this);
    putOptionalFields(record, *this);
    return record.text();
}

std::string DEMHeader::recordC() const {
    Record record;
    putAccuracy(record, Dem::RecordC::datumAccuracy, datumAccuracy);
    putAccuracy(record, Dem::RecordC::demAccuracy, demAccuracy);
    return record.text();
}

} // namespace Pictor
