/*
 * Reads and writes the elevations of one profile, which start behind the header fields of its
 * first record and run on from byte 0 of the records that follow. readHeader sets the count and
 * the local datum that the later calls depend on; skipElevations and readElevations then walk the
 * fields through forEachElevationField. write lays a profile out in the same way, with numberOf
 * undoing the scaling that readElevations applies.
 */
#include "Pictor/Codecs/Dem/DemProfile.h"

#include "Pictor/Codecs/Dem/DemFields.h"
#include "Pictor/Codecs/Dem/DemRecordReader.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Codecs/Streams/WriteTarget.h"

#include <cmath>

namespace Pictor {

namespace {

using namespace DemField;
namespace B = Dem::RecordB;

constexpr std::size_t fieldBytes = B::elevations.width;

bool isBlank(std::string_view field) { return field.back() == ' ' && trimmed(field).empty(); }

// Calls `take` with the field of each elevation until it returns false. Returns false then, and when the file
// ends too early.
template <class Take> bool forEachElevationField(DemRecordReader& records, int count, Take take) {
    // This view is read through again after each readRecord, so the loop counts on the reader
    // putting every record into the same buffer.
    const std::string_view record = records.record();
    std::size_t offset = B::elevations.offset;
    // Some files begin the elevations with a record of their own.
    if (isBlank(record.substr(offset, fieldBytes))) offset = B::elevationsEnd;
    for (int done = 0; done < count; ++done, offset += fieldBytes) {
        if (offset + fieldBytes > std::min(records.length(), B::elevationsEnd)) {
            if (!records.readRecord() || records.length() < fieldBytes) return false;
            offset = 0;
        }
        const std::string_view field(record.data() + offset, fieldBytes);
        if (isBlank(field)) return true;
        if (!take(field)) return false;
    }
    // Some files do not fill up the last record of a profile.
    if (offset < B::elevationsEnd && !isBlank(record.substr(offset, fieldBytes + 1)))
        records.continueAt(offset);
    return true;
}

// Blanks, then digits to the end, is what nearly all fields are; this is much faster than the general way.
std::optional<int> parseElevationNumber(std::string_view field) {
    std::size_t at = 0;
    while (at < fieldBytes - 1 && field[at] == ' ') ++at;
    int number = 0;
    for (; at < fieldBytes; ++at) {
        // A byte below '0', such as a blank or a minus sign, wraps to a large unsigned number, so
        // one comparison finds everything that is no digit.
        const unsigned digit = unsigned(field[at] - '0');
        if (digit > 9) return checkedInteger(field);
        number = 10 * number + int(digit);
    }
    return number;
}

} // namespace

bool DEMProfile::readHeader(DemRecordReader& records) {
    if (!records.readRecord() || records.length() < B::elevations.offset) return false;
    const std::string_view record = records.record();
    const std::optional<std::int64_t> rows = parseCount(rawText(record, B::rows));
    const std::optional<std::int64_t> columns = parseCount(rawText(record, B::columns));
    if (!rows || !columns || *rows * *columns > maxImageSide) return false;
    rowId = parseInt(record, B::rowId);
    columnId = parseInt(record, B::columnId);
    count = int(*rows * *columns);
    firstPoint = {parseReal(record, B::firstX), parseReal(record, B::firstY)};
    localDatum = float(parseReal(record, B::localDatum));
    minElevation = float(parseReal(record, B::minElevation));
    maxElevation = float(parseReal(record, B::maxElevation));
    // An elevation takes at least one byte, so a count above the size of the whole file cannot be
    // true.
    return std::uint64_t(count) <= records.fileBytes();
}

void DEMProfile::skipElevations(DemRecordReader& records) const {
    forEachElevationField(records, count, [](std::string_view) { return true; });
}

bool DEMProfile::readElevations(DemRecordReader& records, float zResolution, float* elevations) const {
    return forEachElevationField(records, count, [&](std::string_view field) {
        const std::optional<int> number = parseElevationNumber(field);
        if (!number) return false;
        // Voids are told by the number in the file, before scaling. Any other number is scaled:
        // 250 with a resolution of 0.5 and a local datum of 100 gives 225.
        const bool isVoid = *number == B::voidNumber || *number == B::otherVoidNumber;
        *elevations++ = isVoid ? Dem::voidElevation : float(*number) * zResolution + localDatum;
        return true;
    });
}

float DEMProfile::numberOf(float elevation, float zResolution) const {
    // The fraction is dropped towards zero: 225.25 with a local datum of 100 and a resolution of
    // 0.5 is 250.5, stored as 250.
    return std::trunc((elevation - localDatum) / zResolution);
}

void DEMProfile::write(WriteTarget& target, std::span<const float> elevations, float zResolution) const {
    Record record;
    record.putInt(B::rowId, rowId);
    record.putInt(B::columnId, columnId);
    // The points are written as the rows of a single column, whatever rows and columns readHeader
    // multiplied to get the count.
    record.putInt(B::rows, count);
    record.putInt(B::columns, 1);
    record.putReal(B::firstX, firstPoint.x);
    record.putReal(B::firstY, firstPoint.y);
    record.putReal(B::localDatum, localDatum);
    record.putReal(B::minElevation, minElevation);
    record.putReal(B::maxElevation, maxElevation);
    Dem::Field field = B::elevations;
    for (const float elevation : elevations) {
        // A full record goes out only when another elevation needs room, so no empty record
        // follows an exactly full one. The test is for equality, so the fields have to end exactly
        // at elevationsEnd.
        if (field.offset == B::elevationsEnd) {
            target.write(Dem::recordBytes, record.text().data());
            record = {};
            field.offset = 0;
        }
        record.putInt(field, elevation == Dem::voidElevation ? B::voidNumber
                                                             : int(numberOf(elevation, zResolution)));
        field = field[1];
    }
    target.write(Dem::recordBytes, record.text().data());
}

} // namespace Pictor
