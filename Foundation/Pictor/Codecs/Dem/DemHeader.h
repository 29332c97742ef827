// Records A and C of a DEM (DemFormat.h). What a file leaves blank is absent, or an empty text.
#pragma once

#include "Pictor/Codecs/Dem/DemFormat.h"
#include "Pictor/Pixels/Geometry.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace Pictor {

struct DEMHeader {
    struct Angle {
        int degrees = 0; // they alone carry the sign
        int minutes = 0;
        double seconds = 0;
    };
    struct Corner {
        Angle longitude, latitude;
    };
    struct ContourInterval {
        int interval, units;
    };
    // The root-mean-square errors in x, y and z, and the size of the sample.
    using Accuracy = std::array<int, 4>;

    // Both take a whole record. The first returns false, with some members set, unless it is the header of a
    // DEM.
    bool parseRecordA(std::string_view record);
    void parseRecordC(std::string_view record);
    std::string recordA() const;
    std::string recordC() const;

    // At least 0.
    std::int64_t profileCount() const { return std::int64_t(profileRows) * profileColumns; }
    // Whether the header says anything about voids; and what, in Dem::suspectAreas and Dem::voidAreas.
    bool mayHaveVoids() const { return suspectAndVoidFlag || percentVoid > 0; }
    int voidFlags() const;

    std::string descriptiveText = {}; // not written
    std::string name = {}, freeText = {};
    std::optional<Corner> southEastCorner = {};
    std::string southEastCornerText = {}; // where the field holds no numbers
    std::string processCode = {}, filler = {}, sectionalIndicator = {}, originCode = {};
    std::optional<int> levelCode = {};
    int elevationPattern = 1;

    Dem::ReferenceSystem referenceSystem = Dem::ReferenceSystem::Geographic;
    int zone = 0;
    std::array<double, 15> projectionParameters = {};
    Dem::Units planimetricUnits = Dem::Units::ArcSeconds;
    Dem::Units elevationUnits = Dem::Units::Metres; // or feet
    int polygonSides = 4;
    std::array<Vector2d, 4> corners = {}; // clockwise from the south-west
    float minElevation = Dem::voidElevation, maxElevation = Dem::voidElevation;
    double angle = 0; // radians, counter-clockwise
    bool hasAccuracyRecord = false;
    Vector2d resolution = {};
    float zResolution = 0;
    int profileRows = 0, profileColumns = 0;

    std::array<std::optional<ContourInterval>, 2> contourIntervals = {}; // the largest and the smallest
    std::optional<int> sourceDate = {}, revisionDate = {};               // years
    std::string inspectionFlag = {};
    std::optional<int> validationFlag = {}, suspectAndVoidFlag = {};
    std::optional<Dem::VerticalDatum> verticalDatum = {};
    std::optional<Dem::HorizontalDatum> horizontalDatum = {};
    std::optional<int> dataEdition = {}, percentVoid = {};
    std::optional<std::array<int, 4>> edgeMatchFlags = {};
    std::optional<float> verticalDatumShift = {};

    std::optional<Accuracy> datumAccuracy = {}, demAccuracy = {};

private:
    void parseDescription(std::string_view record);
    bool takeSdtsCorner();
    bool parseGrid(std::string_view record);
    void parseOptionalFields(std::string_view record);
};

} // namespace Pictor
