/*
 * Decodes the fixed-width text labels at the head of the file into typed members. `read` walks the
 * records in their fixed order and gives up at the first one missing, with the members decoded up
 * to then left filled. The small helpers cut a field out of a record by offset and width, so the
 * decoders amount to a table of positions. Angles and intervals end up in arc-seconds.
 */
#include "Pictor/Codecs/Dted/DtedHeader.h"

#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

namespace {

constexpr std::size_t labelBytes = 80, dsiBytes = 648, accBytes = 2700;

// Ends at the first zero byte; blanks that pad the field are kept.
std::string textAt(std::string_view record, std::size_t offset, std::size_t width) {
    const std::string_view field = record.substr(offset, width);
    return std::string(field.substr(0, field.find('\0')));
}

int integerAt(std::string_view record, std::size_t offset, std::size_t width) {
    return leadingInteger(record.substr(offset, width));
}

double realAt(std::string_view record, std::size_t offset, std::size_t width) {
    return leadingReal(record.substr(offset, width));
}

DtedDate dateAt(std::string_view record, std::size_t offset) {
    return {integerAt(record, offset, 2), integerAt(record, offset + 2, 2)};
}

// The longitude follows the latitude and has one digit more.
DtedPosition positionAt(std::string_view record, std::size_t offset, std::size_t latitudeWidth) {
    return {DtedAngle::parse(record.substr(offset, latitudeWidth)),
            DtedAngle::parse(record.substr(offset + latitudeWidth, latitudeWidth + 1))};
}

DtedAngle::Hemisphere hemisphereOf(char letter) {
    switch (letter) {
    case 'W':
        return DtedAngle::Hemisphere::West;
    case 'E':
        return DtedAngle::Hemisphere::East;
    case 'N':
        return DtedAngle::Hemisphere::North;
    case 'S':
        return DtedAngle::Hemisphere::South;
    default:
        return DtedAngle::Hemisphere::None;
    }
}

} // namespace

// Only longitudes have an even length, which gives them three digits of degrees. What remains
// after the degrees, two digits of minutes and the final letter is the seconds: "0450000.0W" has
// 10 characters, so 45 degrees, 0 minutes and the 4 characters "00.0".
DtedAngle DtedAngle::parse(std::string_view field) {
    const std::size_t degreeDigits = field.size() % 2 == 0 ? 3 : 2;
    return {.degrees = integerAt(field, 0, degreeDigits),
            .minutes = integerAt(field, degreeDigits, 2),
            .seconds = realAt(field, degreeDigits + 2, field.size() - degreeDigits - 3),
            .hemisphere = hemisphereOf(field.back())};
}

// The sign comes from the hemisphere alone; an unknown letter counts as positive.
double DtedAngle::toArcSeconds() const {
    const double size = degrees * 3600 + minutes * 60 + seconds;
    return hemisphere == Hemisphere::West || hemisphere == Hemisphere::South ? -size : size;
}

bool DtedHeader::read(ByteCursor& cursor) {
    std::string record = cursor.text(labelBytes);
    // A record is read before its letters are tested, so the loop ends with the first other label
    // already in `record`.
    while (startsWithNoCase(record, "VOL") || startsWithNoCase(record, "HDR"))
        record = cursor.text(labelBytes);
    if (!startsWithNoCase(record, "UHL")) return false;
    multipleAccuracy = textAt(record, 55, 1);

    record = cursor.text(dsiBytes);
    if (!startsWithNoCase(record, "DSI")) return false;
    decodeDsi(record);

    record = cursor.text(accBytes);
    if (!startsWithNoCase(record, "ACC")) return false;
    decodeAcc(record);
    return true;
}

void DtedHeader::decodeDsi(std::string_view record) {
    securityClassification = textAt(record, 3, 1);
    seriesDesignator = textAt(record, 59, 5);
    edition = textAt(record, 87, 2);
    matchMergeVersion = textAt(record, 89, 1);
    maintenanceDate = dateAt(record, 90);
    matchMergeDate = dateAt(record, 94);
    maintenanceDescription = textAt(record, 98, 4);
    producer = textAt(record, 102, 8);
    productSpecification = textAt(record, 126, 9);
    specificationAmendment = textAt(record, 135, 1);
    specificationChange = textAt(record, 136, 1);
    specificationDate = dateAt(record, 137);
    verticalDatum = textAt(record, 141, 3);
    horizontalDatum = textAt(record, 144, 5);
    compilationDate = dateAt(record, 159);
    // The width given is that of the latitude: 9 here means 9 + 10 = 19 characters, and 7 below
    // means 7 + 8 = 15.
    origin = positionAt(record, 185, 9);
    southWest = positionAt(record, 204, 7);
    northWest = positionAt(record, 219, 7);
    northEast = positionAt(record, 234, 7);
    southEast = positionAt(record, 249, 7);
    orientation = integerAt(record, 264, 3) * 3600 + integerAt(record, 267, 2) * 60 + realAt(record, 269, 4);
    yInterval = realAt(record, 273, 4) / 10;
    xInterval = realAt(record, 277, 4) / 10;
    // Negative counts become 0, which the data set treats as a file without elevations.
    pointsPerProfile = std::max(integerAt(record, 281, 4), 0);
    profileCount = std::max(integerAt(record, 285, 4), 0);
    partialCellIndicator = integerAt(record, 289, 2);
}

// The four fields follow each other from offset 3. In "ACC0025NA  " the first is 25 and the second
// stays unset.
void DtedHeader::decodeAcc(std::string_view record) {
    for (std::size_t i = 0; i < accuracies.size(); ++i)
        accuracies[i] = checkedInteger(record.substr(3 + 4 * i, 4));
    multipleAccuracyCount = integerAt(record, 55, 2);
}

} // namespace Pictor
