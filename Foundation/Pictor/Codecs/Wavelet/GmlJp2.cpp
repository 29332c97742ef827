/*
 * Reads a placement from the first rectified grid of an XML document. The centre and the two step
 * vectors are put into the order east, north before anything is calculated from them; then they
 * become an outer corner, two cell sizes and a rotation. Until the geometry has proved complete
 * and not mirrored, each exit returns the untouched defaults, so a caller gets no half-filled
 * placement.
 */
#include "Pictor/Codecs/Wavelet/GmlJp2.h"

#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Codecs/Tiff/GeoKeys.h"
#include "Pictor/Codecs/Wavelet/GeoJp2.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Values/Xml.h"

#include <cmath>

namespace Pictor {

namespace {

// Checked before the text is read, because the whole box is copied, converted and parsed at once.
constexpr std::uint64_t mostBytes = 1 << 18;

// Of the first node that the expression finds; empty without one.
std::string textAt(const platform::XmlNode& node, const TCHAR* xpath) {
    const std::vector<platform::XmlNode> found = node.select(xpath);
    return found.empty() ? std::string() : platform::utf8(found.front().value().GetString());
}

// The comma is optional, as the result of looking for it is ignored. Text behind the second number
// is ignored too, so a third coordinate does no harm.
std::optional<Vector2d> pairIn(std::string_view text) {
    const std::optional<double> first = takeReal(text);
    takeCharacter(text, ',');
    const std::optional<double> second = takeReal(text);
    if (!first || !second) return {};
    return Vector2d{*first, *second};
}

struct SystemName {
    explicit SystemName(std::string_view name) {
        // The number stands behind the last separator: "urn:ogc:def:crs:EPSG::32633" and
        // "epsg.xml#32633" both give 32633. Without "EPSG" in the name the code stays 0.
        const std::size_t number = name.find_last_of(":/#");
        const bool isRegistered = name.find("EPSG") != name.npos || name.find("epsg") != name.npos;
        if (!isRegistered || number == name.npos) return;
        code = std::uint32_t(parseCount(name.substr(number + 1)).value_or(0));
        followsRegistry = name.find("def:") != name.npos || name.find("/def/") != name.npos;
    }

    std::uint32_t code = 0;
    bool followsRegistry = false; // in the order of its axes
};

CellSizeUnits unitsOf(std::uint16_t epsgUnit) {
    switch (epsgUnit) {
    case Epsg::Metre:
        return CellSizeUnits::Metres;
    case Epsg::Foot:
        return CellSizeUnits::Feet;
    case Epsg::UsSurveyFoot:
        return CellSizeUnits::UsSurveyFeet;
    case Epsg::Degree:
    case Epsg::DegreeAsSupplied:
        return CellSizeUnits::Degrees;
    default:
        return CellSizeUnits::Unknown;
    }
}

} // namespace

WaveletPlacement readGmlJp2(const BoundedReader& gml) {
    WaveletPlacement placement;
    platform::XmlDocument document;
    if (gml.size() > mostBytes || !document.parse(CString(gml.readText(0, gml.size()).c_str(), CP_UTF8)))
        return placement;
    const std::vector<platform::XmlNode> grids = document.select(u"//*[local-name()='RectifiedGrid']");
    if (grids.empty()) return placement;
    const platform::XmlNode& grid = grids.front();
    // The coordinates may be nested in further elements, and the blank text between those must be
    // passed over to reach them.
    std::optional<Vector2d> centre =
        pairIn(textAt(grid, u"./*[local-name()='origin']//text()[normalize-space()]"));
    std::optional<Vector2d> column = pairIn(textAt(grid, u"./*[local-name()='offsetVector'][1]/text()"));
    std::optional<Vector2d> row = pairIn(textAt(grid, u"./*[local-name()='offsetVector'][2]/text()"));
    if (!centre || !column || !row) return placement;

    std::string name = textAt(grid, u".//@srsName");
    // A name on the grid or inside it goes before one elsewhere in the document.
    if (name.empty()) name = textAt(document, u"//@srsName");
    const SystemName system(name);
    const std::optional<GeoKeys::Axes> axes = GeoKeys::axesOf(system.code);
    // Some files name their axes because they do not keep to the registry.
    const std::string firstAxis = textAt(grid, u"./*[local-name()='axisName'][1]/text()");
    const bool startsWithEast = startsWithNoCase(firstAxis, "east") || startsWithNoCase(firstAxis, "long");
    // For a system that puts north first, "50,10" means 10 east and 50 north. Position and steps
    // must be swapped together, or the sign of the area below would be wrong.
    if (axes && axes->startsWithNorth && system.followsRegistry && !startsWithEast)
        for (Vector2d* const pair : {&*centre, &*column, &*row}) std::swap(pair->x, pair->y);

    // The signed area of a pixel. With north up, a column step of (2, 0) and a row step of (0, -2)
    // give -4.
    const double turn = column->x * row->y - column->y * row->x;
    if (turn >= 0) return placement; // mirrored, or a pixel has no area
    // Half a step back in both directions: a centre of (100, 200) with those steps gives the
    // corner (99, 201).
    placement.origin = {centre->x - (column->x + row->x) / 2, centre->y - (column->y + row->y) / 2};
    placement.cellIncrement = {std::hypot(column->x, column->y), std::hypot(row->x, row->y)};
    placement.rotation = std::atan2(column->y, column->x);
    placement.units = axes ? unitsOf(axes->unit) : CellSizeUnits::Unknown;
    // A code whose axes are unknown is dropped, and nameSystem then leaves the names as they are.
    placement.epsgCode = axes ? system.code : 0;
    nameSystem(placement);
    return placement;
}

} // namespace Pictor
