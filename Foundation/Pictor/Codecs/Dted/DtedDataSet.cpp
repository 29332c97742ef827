/*
 * Turns the labels into a frame description, then hands out elevations one profile at a time.
 * `read` must come first: it fixes the start of the data, the frame size and, for a short file,
 * the table of profiles present. `readProfile` relies on these three and finds a record by
 * arithmetic on one fixed record size, so it can be called for the profiles in whatever order.
 */
#include "Pictor/Codecs/Dted/DtedDataSet.h"

#include "Pictor/Codecs/Dted/DtedProperties.h"
#include "Pictor/Codecs/Framework/RowIterators.h"

namespace Pictor {

namespace {

constexpr std::size_t longitudeCountOffset = 4, elevationsOffset = 8, checksumBytes = 4;

// Works in place: 0x8005 becomes -5 and 0xFFFF becomes -32767, the void elevation.
void decodeSignAndMagnitude(std::uint8_t* elevations, std::size_t count) {
    for (std::size_t i = 0; i < count; ++i) {
        const auto stored = bigEndian<std::uint16_t>(elevations + 2 * i);
        const int magnitude = stored & 0x7FFF;
        putLittleEndian<std::int16_t>(elevations + 2 * i,
                                      std::int16_t(stored & 0x8000 ? -magnitude : magnitude));
    }
}

} // namespace

FileTest DtedDataSet::read(const BoundedReader& file) {
    ByteCursor cursor(file);
    if (!m_header.read(cursor)) return FileOfOtherFormat;
    m_dataStart = cursor.position();
    setModel(ModelKind::Gray16i);
    dataType = SampleFormat::Signed;
    orientation = Orientation::LeftBottom;
    if (isEmpty()) {
        width = height = 1;
        return FileReadable;
    }
    width = m_header.pointsPerProfile;
    height = m_header.profileCount;
    fillValue.set(PixelType::Gray16i, voidElevation);
    // Comes after the size is set, because the record size depends on `width` and the range of
    // profile numbers on `height`.
    findSparseProfiles(file);
    return FileReadable;
}

void DtedDataSet::addProperties(FormatCodecPropertySetIterator& list) const {
    buildDtedPropertySet(*this, list);
}

// The origin is a point, the middle of its cell, so the corner lies half an interval further west
// and south.
Vector2d DtedDataSet::southWestCorner() const {
    return {m_header.origin.longitude.toArcSeconds() - m_header.xInterval / 2,
            m_header.origin.latitude.toArcSeconds() - m_header.yInterval / 2};
}

std::uint64_t DtedDataSet::recordBytes() const {
    return elevationsOffset + 2 * std::uint64_t(width) + checksumBytes;
}

// Records that are too few and numbered in ascending order with gaps belong to a partial cell. Any other
// short file is cut off.
void DtedDataSet::findSparseProfiles(const BoundedReader& file) {
    const std::uint64_t dataBytes = file.size() - m_dataStart;
    const std::uint64_t records = dataBytes / recordBytes();
    if (records == 0 || records >= std::uint64_t(height)) return;
    std::vector<int> profiles;
    for (std::uint64_t i = 0; i < records; ++i) {
        std::uint8_t count[2];
        if (!file.read(m_dataStart + i * recordBytes() + longitudeCountOffset, sizeof count, count)) return;
        const int profile = bigEndian<std::uint16_t>(count);
        if (profile >= height || (i > 0 && profile <= profiles.back())) return;
        profiles.push_back(profile);
    }
    // Ascending numbers that end at records - 1 have no gap: 0, 1 of three profiles means a cut
    // file, 1, 2 a partial cell.
    if (profiles.back() == int(records) - 1) return;
    m_sparseProfiles = std::move(profiles);
}

bool DtedDataSet::readProfile(const BoundedReader& file, int index, std::uint8_t* elevations) const {
    if (isEmpty()) return true;
    auto record = std::uint64_t(index);
    bool isLeftOut = false;
    if (!m_sparseProfiles.empty()) {
        // A profile left out lands on the next record present, or just behind the last one.
        const auto found = std::ranges::lower_bound(m_sparseProfiles, index);
        record = std::uint64_t(found - m_sparseProfiles.begin());
        isLeftOut = found == m_sparseProfiles.end() || *found != index;
    }
    const std::uint64_t start = m_dataStart + record * recordBytes();
    const bool isWhole = file.holds(start, recordBytes());
    // Behind the last record the file must end exactly; leftover bytes are a record cut short and
    // count as damage.
    if (isLeftOut) return isWhole || start == file.size();
    if (!isWhole) return false;
    const std::size_t count = std::size_t(width);
    if (!file.read(start + elevationsOffset, 2 * count, elevations)) {
        fillMissingPixels(*this, elevations, width);
        return false;
    }
    decodeSignAndMagnitude(elevations, count);
    return true;
}

} // namespace Pictor
