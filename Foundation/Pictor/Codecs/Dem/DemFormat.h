// The USGS digital elevation model. A file is text in records of 1,024 bytes:
//
//     record A     the header
//     records B    one profile after the other, from west to east; each takes one record or more
//     record C     accuracies; the last record of the file, if the header says that there is one
//
// Fields have a fixed width, and numbers stand at their right end. In the comments In is an integer of n
// characters, An text, and Dw.d, Ew.d and Fw.d are reals of w characters with d decimals; "D" may stand for
// the "E" of an exponent. A line break may follow any record, or cut off its trailing blanks.
#pragma once

#include <cstddef>
#include <limits>

namespace Pictor::Dem {

inline constexpr std::size_t recordBytes = 1024;

struct Field {
    // The field that many places further in a run of equal ones.
    constexpr Field operator[](std::size_t index) const { return {offset + index * width, width}; }

    std::size_t offset, width;
};

namespace RecordA {
inline constexpr Field descriptiveText = {0, 144}; // covers the next seven; some files have only text there
inline constexpr Field name = {0, 40};
inline constexpr Field freeText = {40, 69};
inline constexpr Field southEastCorner = {109, 26}; // longitude, then latitude; each I4, I2, F7.4
inline constexpr Field processCode = {135, 1};
inline constexpr Field filler = {136, 1};
inline constexpr Field sectionalIndicator = {137, 3};
inline constexpr Field originCode = {140, 4};
inline constexpr Field levelCode = {144, 6};        // 1 to 4, or blank
inline constexpr Field elevationPattern = {150, 6}; // 1 regular, 2 random
inline constexpr Field referenceSystem = {156, 6};
inline constexpr Field zone = {162, 6};
inline constexpr Field projectionParameters = {168, 24}; // 15 x D24.15
inline constexpr Field planimetricUnits = {528, 6};
inline constexpr Field elevationUnits = {534, 6};
inline constexpr Field polygonSides = {540, 6};
inline constexpr Field corners = {
    546, 24}; // 8 x D24.15: x and y of south-west, north-west, north-east, south-east
inline constexpr Field minElevation = {738, 24};
inline constexpr Field maxElevation = {762, 24};
inline constexpr Field angle = {786, 24};
inline constexpr Field accuracyCode = {810, 6}; // 1: there is a record C
inline constexpr Field resolution = {816, 12};  // 3 x E12.6: x, y, z
inline constexpr Field profileRows = {852, 6};
inline constexpr Field profileColumns = {858, 6};
inline constexpr Field contourIntervals = {864, 6}; // largest, then smallest; each I5 and its units I1
inline constexpr Field sourceDate = {876, 4};
inline constexpr Field revisionDate = {880, 4};
inline constexpr Field inspectionFlag = {884, 1};
inline constexpr Field validationFlag = {885, 1};
inline constexpr Field suspectAndVoidFlag = {886, 2};
inline constexpr Field verticalDatum = {888, 2};
inline constexpr Field horizontalDatum = {890, 2};
inline constexpr Field dataEdition = {892, 4};
inline constexpr Field percentVoid = {896, 4};
inline constexpr Field edgeMatchFlags = {900, 2};     // 4 x I2: west, north, east, south
inline constexpr Field verticalDatumShift = {908, 7}; // F7.2
} // namespace RecordA

// The elevations run from south to north: 146 in the first record and 170 in each further one, so that a
// record ends with four blanks. An elevation is its number times the z resolution, plus the local datum.
namespace RecordB {
inline constexpr Field rowId = {0, 6};
inline constexpr Field columnId = {6, 6};
inline constexpr Field rows = {12, 6}; // the profile has rows x columns elevations
inline constexpr Field columns = {18, 6};
inline constexpr Field firstX = {24, 24};
inline constexpr Field firstY = {48, 24};
inline constexpr Field localDatum = {72, 24};
inline constexpr Field minElevation = {96, 24};
inline constexpr Field maxElevation = {120, 24};
inline constexpr Field elevations = {144, 6};
inline constexpr std::size_t elevationsEnd = 1020;

inline constexpr int voidNumber = -32767, otherVoidNumber = -9999;
inline constexpr int lowestNumber = otherVoidNumber + 1, highestNumber = 999999;
} // namespace RecordB

// Each is 5 x I6: 1 if the others are known; the root-mean-square errors in x, y and z; the size of the
// sample.
namespace RecordC {
inline constexpr Field datumAccuracy = {0, 6};
inline constexpr Field demAccuracy = {30, 6};
} // namespace RecordC

// A file may hold codes that are not listed.
enum class ReferenceSystem : int { Geographic, Utm, StatePlane };
enum class Units : int { Radians, Feet, Metres, ArcSeconds };
enum class VerticalDatum : int { MeanSeaLevel = 1, Ngvd29, Navd88 };
enum class HorizontalDatum : int { Nad27 = 1, Wgs72, Wgs84, Nad83, OldHawaii, PuertoRico };

// Bits of the suspect-and-void flag.
inline constexpr int suspectAreas = 1, voidAreas = 2;

// How a void cell is delivered.
inline constexpr float voidElevation = std::numeric_limits<float>::max();

} // namespace Pictor::Dem
