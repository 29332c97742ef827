// A DTED file: its labels (DtedHeader.h), then one data record for each profile, from west to east.
//
// Data record, big-endian.  offset     size
//                                0        1   sentinel; not checked
//                                1        3   block count; not checked
//                                4        2   longitude count: the number of the profile
//                                6        2   latitude count; not checked
//                                8    2 x P   the elevations from south to north, as sign and magnitude
//                        8 + 2 x P        4   checksum; not checked
//
// A partial cell may leave out the profiles that are void. Only then do the longitude counts matter.
#pragma once

#include "Pictor/Codecs/Dted/DtedHeader.h"
#include "Pictor/Codecs/Framework/FrameDescription.h"
#include "Pictor/Session/FileTest.h"

namespace Pictor {

// A row of the frame is a profile. A header without points or profiles gives one pixel of 0.
class DtedDataSet : public FrameDescription {
public:
    static constexpr std::int16_t voidElevation = -32767;

    FileTest read(const BoundedReader& file);
    void addProperties(FormatCodecPropertySetIterator& list) const;

    const DtedHeader& header() const { return m_header; }
    // The outer corner of the south-western cell, in arc-seconds.
    Vector2d southWestCorner() const;
    // Writes `width` elevations of 16 bits. Returns false, and writes nothing, when the record is cut off. A
    // profile that the file leaves out on purpose is not written either.
    bool readProfile(const BoundedReader& file, int index, std::uint8_t* elevations) const;

private:
    bool isEmpty() const { return m_header.pointsPerProfile == 0 || m_header.profileCount == 0; }
    std::uint64_t recordBytes() const;
    void findSparseProfiles(const BoundedReader& file);

    DtedHeader m_header;
    std::uint64_t m_dataStart = 0;
    std::vector<int> m_sparseProfiles; // the profile of each record, ascending; empty when none is left out
};

} // namespace Pictor
