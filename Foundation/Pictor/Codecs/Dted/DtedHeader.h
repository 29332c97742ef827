// The label records of a DTED file (MIL-PRF-89020B), all of fixed-width text:
//
//     VOL, HDR      80 bytes each   any number of them; skipped
//     UHL           80 bytes        user header label
//     DSI          648 bytes        data set identification
//     ACC        2,700 bytes        accuracy description
//
// Each begins with its three letters, in any case. The offset and width of a field stand beside its member.
#pragma once

#include "Pictor/Codecs/Streams/ByteCursor.h"

#include <array>
#include <string_view>

namespace Pictor {

struct DtedAngle {
    enum class Hemisphere { None, West, East, North, South };

    // DDMMSSH, DDDMMSSH, DDMMSS.SH or DDDMMSS.SH, told apart by their length.
    static DtedAngle parse(std::string_view field);
    // Negative in the west and the south.
    double toArcSeconds() const;

    int degrees = 0, minutes = 0;
    double seconds = 0;
    Hemisphere hemisphere = Hemisphere::None;
};

struct DtedPosition {
    DtedAngle latitude, longitude;
};

// YYMM. The year has two digits, as in the file.
struct DtedDate {
    int year = -1, month = -1;
};

struct DtedHeader {
    // Returns whether the three records are there; the cursor then stands behind them.
    bool read(ByteCursor& cursor);

    // --- UHL
    std::string multipleAccuracy; // 55, 1

    // --- DSI
    std::string securityClassification; //   3,  1
    std::string seriesDesignator;       //  59,  5   "DTED" and the level
    std::string edition;                //  87,  2
    std::string matchMergeVersion;      //  89,  1
    DtedDate maintenanceDate;           //  90,  4
    DtedDate matchMergeDate;            //  94,  4
    std::string maintenanceDescription; //  98,  4
    std::string producer;               // 102,  8
    std::string productSpecification;   // 126,  9
    std::string specificationAmendment; // 135,  1
    std::string specificationChange;    // 136,  1
    DtedDate specificationDate;         // 137,  4
    std::string verticalDatum;          // 141,  3
    std::string horizontalDatum;        // 144,  5
    DtedDate compilationDate;           // 159,  4
    DtedPosition origin;                // 185, 19   the south-western point
    DtedPosition southWest;             // 204, 15
    DtedPosition northWest;             // 219, 15
    DtedPosition northEast;             // 234, 15
    DtedPosition southEast;             // 249, 15
    double orientation = 0;             // 264,  9   DDDMMSS.S; here in arc-seconds
    double yInterval = 0;               // 273,  4   from point to point, in tenths; here in arc-seconds
    double xInterval = 0;               // 277,  4   from profile to profile, likewise
    int pointsPerProfile = 0;           // 281,  4
    int profileCount = 0;               // 285,  4
    int partialCellIndicator = 0;       // 289,  2   0: the cell is complete

    // --- ACC
    // 3, 4 x 4: absolute horizontal and vertical, relative horizontal and vertical; nothing where it says
    // "NA".
    std::array<std::optional<int>, 4> accuracies;
    int multipleAccuracyCount = 0; // 55, 2

private:
    void decodeDsi(std::string_view record);
    void decodeAcc(std::string_view record);
};

} // namespace Pictor
