/*
 * Writes rows of floats and their placement as a DEM. The frame's setters turn down what the file
 * cannot hold, and writeFrame translates the placement into a header, passes the rows to a
 * DEMBuilder and has it build the result. The target is opened after that, so a refused placement
 * or a failed build does not touch it. A placement or build that fails throws, while rows that
 * stop early return 0.
 */
#include "Pictor/Codecs/Dem/DemWriter.h"

#include "Pictor/Codecs/Dem/DemBuilder.h"
#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <cmath>

namespace Pictor {

namespace {

constexpr int floatBits = 32;

[[noreturn]] void refuseToBuild() {
    throw new FormatCodecException("Could not build DEM", CodecFailure::InvalidArgument);
}

[[noreturn]] void refusePalette() {
    throw new FormatCodecException("Unsupported palette", CodecFailure::Unsupported);
}

// Searches a table backwards, from the meaning to the file's code. The result is empty when the
// file has no code for it.
template <class Code, class Meaning, std::size_t count>
std::optional<Code> codeOf(Meaning meaning, const std::pair<Code, Meaning> (&table)[count]) {
    for (const auto& [code, known] : table)
        if (meaning == known) return code;
    return {};
}

// Degrees are written as arc-seconds.
std::optional<Dem::Units> planimetricUnitsOf(const FormatCodecCorrelation& placement) {
    GroundUnits units;
    placement.units(units);
    return units == GroundUnits::Degree ? Dem::Units::ArcSeconds : codeOf(units, demUnits);
}

// demUnits also lists angles, which cannot measure a height, so they are turned away before the
// search.
std::optional<Dem::Units> lengthUnitsOf(GroundUnits units) {
    const bool isLength = units == GroundUnits::Metre || units == GroundUnits::UsSurveyFoot;
    return isLength ? codeOf(units, demUnits) : std::nullopt;
}

// --- Each fills a part of the header, and returns false when the placement does not allow it.

bool applyUnits(const DemCorrelation& placement, DEMHeader& header) {
    GroundUnits vertical;
    placement.verticalUnits(vertical);
    // Heights without units of their own take those of the ground. A placement in degrees must
    // therefore name its vertical units, or lengthUnitsOf finds none and the header is refused.
    if (!placement.hasVerticalUnits()) placement.units(vertical);
    const std::optional<Dem::Units> planimetric = planimetricUnitsOf(placement),
                                    elevation = lengthUnitsOf(vertical);
    if (!planimetric || !elevation) return false;
    header.planimetricUnits = *planimetric;
    header.elevationUnits = *elevation;
    header.zResolution = 1;
    return true;
}

// The corners of a DEM are its outermost points, half a cell inside the image: other programs place it by
// them.
bool applyExtent(const DemCorrelation& placement, const Size2i& size, DEMHeader& header) {
    Point3d origin;
    double rotation;
    GroundUnits units;
    placement.origin(origin);
    placement.rotation(rotation);
    placement.units(units);
    // This must agree with planimetricUnitsOf, which declares degrees as arc-seconds: a cell of
    // 0.01 degrees is written as 36.
    const double scale = units == GroundUnits::Degree ? 3600 : 1;
    const Vector2d cell(placement.pixelSize().x * scale, placement.pixelSize().y * scale);
    // The origin is the outer edge of the first cell. With an origin of 500000, cells of 30 and a
    // width of 11, west is 500015 and east is 500315, ten cells further.
    const double west = origin.x * scale + cell.x / 2, east = west + (size.width - 1) * cell.x;
    const double south = origin.y * scale + cell.y / 2, north = south + (size.height - 1) * cell.y;
    header.resolution = cell;
    header.corners = {{{west, south}, {west, north}, {east, north}, {east, south}}};
    // The header has no use for a rotated grid here. The comparisons also fail for a cell size
    // that is not a number, and an origin that is not finite shows up in east or north.
    return rotation == 0 && cell.x > 0 && cell.y > 0 && std::isfinite(east) && std::isfinite(north);
}

bool applyName(const DemCorrelation& placement, DEMHeader& header) {
    StringBuffer description;
    placement.coordinateSystemText(description);
    const bool isWide = description.encoding() == utf16Text || description.encoding() == utf16TextSecond;
    std::string text =
        isWide ? description.utf8() : std::string(description.data(), std::size_t(description.byteLength()));
    // Cuts the text at its first null character, so that nothing behind it reaches the record.
    text.resize(std::strlen(text.c_str()));
    // A line break would end the record.
    std::ranges::replace_if(
        text, [](unsigned char character) { return character < ' ' || character == 0x7F; }, ' ');
    // Both fields are cut from the same text at their offsets in the record, so a description too
    // long for the name can go on in the free text.
    header.name = fieldAt(text, Dem::RecordA::name.offset, Dem::RecordA::name.width);
    header.freeText = fieldAt(text, Dem::RecordA::freeText.offset, Dem::RecordA::freeText.width);
    return placement.hasCoordinateSystemText();
}

bool applyCoordinateSystem(const DemCorrelation& placement, DEMHeader& header) {
    using namespace GeoReferenceNaming;
    std::uint32_t code, zone;
    GeoDatum datum;
    GeoProjectionKind kind;
    placement.coordinateSystemCode(code);
    // Southern zones are refused because the header receives the bare zone number, which does not
    // tell the hemisphere.
    if (!decodeCoordinateSystemCode(code, datum, kind, zone) ||
        hemisphereOfCode(code) == GeoHemisphere::South)
        return false;
    // A datum that the table lacks leaves this empty and does not stop the writing.
    header.horizontalDatum = codeOf(datum, demHorizontalDatums);
    header.referenceSystem = *codeOf(kind, demReferenceSystems);
    header.zone = int(zone);

    GeoVerticalDatum verticalDatum;
    placement.verticalSystemCode(code);
    verticalDatumFromCode(code, verticalDatum);
    header.verticalDatum = codeOf(verticalDatum, demVerticalDatums);
    return true;
}

// The first part that refuses ends the chain and leaves the header half filled, so the header is
// of use only after true.
bool applyCorrelation(const DemCorrelation& placement, const Size2i& size, DEMHeader& header) {
    return applyUnits(placement, header) && applyExtent(placement, size, header) &&
           applyName(placement, header) && applyCoordinateSystem(placement, header);
}

} // namespace

DemWriteFileFrame::DemWriteFileFrame() {
    m_modelKind = ModelKind::Gray32f;
    m_pixelSizeBits = m_bitsPerPixel = floatBits;
}

// Plain is accepted but changes nothing: the model stays Gray32f from the constructor.
void DemWriteFileFrame::setModelKind(ModelKind kind) {
    if (kind != ModelKind::Plain && kind != ModelKind::Gray32f)
        throw new FormatCodecException("Unsupported data model type", CodecFailure::Unsupported);
}

void DemWriteFileFrame::setPixelSizeBits(int bits) {
    if (bits != floatBits) throwCodecFailure(CodecFailure::InvalidBitsPerPixel);
}

// A count of zero, like a null palette below, says that there is no palette and passes.
void DemWriteFileFrame::setPaletteSize(int count) {
    if (count != 0) refusePalette();
}

void DemWriteFileFrame::setPalette(const unsigned char* colors) {
    if (colors) refusePalette();
}

bool DemWriteFileFrame::setProperty(const FormatCodecPropertyInterface& property) {
    // Properties that are not a geographic correlation skip the test of units and go straight to
    // the base class.
    if (const auto* const placement =
            dynamic_cast<const FormatCodecGeoCorrelation*>(validCorrelation(&property))) {
        GroundUnits vertical;
        placement->verticalUnits(vertical);
        // Units that the header cannot express are refused by the return value, before any row is
        // taken. writeFrame would otherwise throw for them later.
        if (!planimetricUnitsOf(*placement) || !lengthUnitsOf(vertical)) return false;
    }
    return WriteFrameBase::setProperty(property);
}

int DemWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    // An incomplete frame of this type gets the same exception as a failed build, ahead of the
    // general checks in checkedFrame.
    if (rows && dynamic_cast<DemWriteFileFrame*>(anyFrame) && !anyFrame->isComplete()) refuseToBuild();
    const auto& frame = checkedFrame<DemWriteFileFrame>(anyFrame, rows, "DEM");
    const Size2i size = {frame.width(), frame.height()};
    DEMHeader header;
    // The limit is tested before the builder is made for this size.
    if (std::max(size.width, size.height) > DEMBuilder::maxSide) refuseToBuild();
    if (!applyCorrelation(*frame.firstAccepted<DemCorrelation>(), size, header)) refuseToBuild();
    float voidValue = Dem::voidElevation;
    // Without void data on the frame, the default above marks the missing points.
    if (const auto* const voidData = frame.firstAccepted<DemVoidData>()) voidData->getFloat(voidValue);

    DEMBuilder builder(std::move(header), size, voidValue);
    const auto takeRow = [&](int y, const std::uint8_t* row) {
        // The bytes can be taken as floats because the frame accepts no other depth than 32 bits
        // and no other model than Gray32f.
        builder.setRow(y, reinterpret_cast<const float*>(row));
    };
    if (!writeRows(*rows, takeRow)) return 0;
    if (!builder.build()) refuseToBuild();

    // From here on the elevations are complete and built, so what remains is output.
    const std::unique_ptr<WriteTarget> target = openTarget();
    builder.write(*target);
    target->finish();
    return frameWritten(frame);
}

} // namespace Pictor
