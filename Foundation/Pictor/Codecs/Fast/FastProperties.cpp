/*
 * Turns the parsed header of a scene and one of its located bands into a list of properties.
 * buildFASTPropertySet is the way in: it adds the sample format, the placement and what names the
 * band, lets addGeometry and addAdministration append the fields of the header, and ends with the
 * calibration if there is one. The small makers before it pair a value with its code and with the
 * label that labelOf derives from that code. Nothing is kept between calls.
 */
#include "Pictor/Codecs/Fast/FastProperties.h"

#include "Pictor/Codecs/Georeference/NoData.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <cmath>

namespace Pictor {

namespace {

using enum FastCode;

PropertyLabel labelOf(FastCode code) {
    PropertyLabel label = {.name = fastPropertyNameText(code), .usage = PropertyUsage::Choice};
    label.flagA =
        code != Correlation && code != BandFilename && code != UsgsParams && code != Bias && code != Gain;
    label.flagB = code == Correlation;
    if (code == Gain) label.description = 25234;
    return label;
}

// The value is handed over as a C string, so a zero byte in the header's text would end it early.
FASTStringProperty text(FastCode code, const std::string& value, int maxLength) {
    return {code, labelOf(code), AsciiStringBuffer(value.c_str()), maxLength};
}

FASTIntProperty integer(FastCode code, int value) { return {code, labelOf(code), value, value, value}; }

FASTDoubleProperty real(FastCode code, double value) { return {code, labelOf(code), value, value, value}; }

// Builds its label by hand: labelOf would look up Member at index -1 of the name texts.
FASTVoidProperty member(int nameText, int descriptionText) {
    return {Member,
            {.name = nameText, .description = descriptionText, .usage = PropertyUsage::Choice, .flagA = 1}};
}

// The names of the members follow the description of the choice, which they share.
FASTChoice choice(FastCode code, int memberCount, int selection) {
    // BandType is named by text 25235 and described by 25236, so its members' names start at 25237
    // and member 6 is 25243.
    const PropertyLabel label = labelOf(code);
    FASTChoice set(code, label);
    for (int i = 0; i < memberCount; ++i) set.add(member(label.description + 1 + i, label.description));
    set.setSelection(selection);
    return set;
}

FASTChoice projectionChoice(FastProjection projection) {
    FASTChoice set(MapProjectionType, labelOf(MapProjectionType));
    // Here names and descriptions alternate, so each member has its own: Utm, 26, gets 25162 and
    // 25163. Unknown is a member too, hence the <=.
    for (int i = 0; i <= int(FastProjection::Unknown); ++i) set.add(member(25110 + 2 * i, 25111 + 2 * i));
    set.setSelection(int(projection));
    return set;
}

FASTStringProperty bandFilename(const FileSpecifier& file) {
    FASTStringProperty property(BandFilename, labelOf(BandFilename), file.path(), /*maxLength=*/260);
    const std::u16string path = file.path().wide();
    // Without a separator find_last_of returns npos, and npos + 1 is 0, which keeps the whole
    // path.
    property.setValue(StringBuffer(path.substr(path.find_last_of(u"/\\") + 1)));
    return property;
}

FASTDateProperty acquisitionDate(std::string_view date) {
    // "20020111" gives 2002, 1 and 11.
    return {AcquisitionDateFirst, labelOf(AcquisitionDateFirst), leadingInteger(fieldAt(date, 0, 4)),
            leadingInteger(fieldAt(date, 4, 2)), leadingInteger(fieldAt(date, 6, 2))};
}

StringBuffer coordinateSystemName(GeoDatum datum, GeoProjectionKind kind, std::uint32_t zone) {
    StringBuffer name;
    if (kind == GeoProjectionKind::Utm) {
        GeoReferenceNaming::nameProjectionZone(name, datum, kind, zone);
    } else if (kind == GeoProjectionKind::StatePlane) {
        std::uint32_t index;
        GeoReferenceNaming::statePlaneZoneIndex(zone, index);
        GeoReferenceNaming::nameStatePlaneZone(name, datum, index);
    } else {
        // Every other kind of projection is named by its datum alone; the zone plays no part.
        GeoReferenceNaming::nameGeographic(name, datum);
    }
    return name;
}

// Southern scenes may also keep to the northern zone: their northings are negative.
GeoHemisphere hemisphereOf(const GeoHeader& geometry) {
    // In the south a positive northing means that an offset was added to keep it above zero. A
    // latitude of -30.25 with northing 3620265 is therefore South, with -3620265 it is Either.
    const bool hasFalseNorthing = geometry.lowerLeft.latitude < 0 && geometry.lowerLeft.northing > 0;
    return geometry.zone < 0 || hasFalseNorthing ? GeoHemisphere::South : GeoHemisphere::Either;
}

// Of the image against the grid of the map.
double rotationOf(const GeoHeader& geometry) {
    // The angle of the lower edge, from the left corner to the right one. A right corner 100 m
    // east and 100 m south of the left gives atan2(-100, 100), or -45 degrees in radians.
    return std::atan2(geometry.lowerRight.northing - geometry.lowerLeft.northing,
                      geometry.lowerRight.easting - geometry.lowerLeft.easting);
}

FASTCorrelation placementOf(const FASTDataSet& dataSet) {
    const AdmHeader& scene = dataSet.administration();
    const GeoHeader& geometry = dataSet.geometry();
    FASTCorrelation placement(Correlation, labelOf(Correlation));
    placement.setOrigin({geometry.lowerLeft.easting, geometry.lowerLeft.northing, 0});
    placement.setSecondVector({scene.pixelSize, scene.pixelSize});
    // Other product types keep the rotation the placement starts with, even if their corners are
    // not level.
    if (scene.productType == FastProductType::OrbitOriented) placement.setRotation(rotationOf(geometry));
    placement.setUnits(GroundUnits::Metre);
    // Takes imageLines because linesPerBand covers only the band files of this volume.
    placement.setImageSize({scene.pixelsPerLine, scene.imageLines});
    placement.validate();

    const GeoDatum datum = dataSet.getDatumCode();
    const GeoProjectionKind kind = dataSet.getProjectionKind();
    // The sign of the zone tells the hemisphere, which hemisphereOf reads from the header itself;
    // -33 becomes zone 33 here.
    const auto zone = std::uint32_t(std::abs(geometry.zone));
    GeoReferenceNaming::setCoordinateSystemCode(placement, datum, kind, zone, hemisphereOf(geometry));
    placement.setCoordinateSystemName(coordinateSystemName(datum, kind, zone));
    return placement;
}

void addGeometry(const GeoHeader& geometry, FormatCodecPropertySetIterator& list) {
    list.add(projectionChoice(geometry.projection));
    list.add(text(Ellipsoid, geometry.ellipsoid, /*maxLength=*/19));
    list.add(text(Datum, geometry.datum, /*maxLength=*/7));
    list.add(FASTUSGSParams(geometry.parameters));
    list.add(integer(ZoneNum, geometry.zone));
    list.add(integer(CenterPixelNumber, geometry.centerPixel));
    list.add(integer(CenterLineNumber, geometry.centerLine));
    list.add(integer(Offset, geometry.offset));
    list.add(real(OrientationAngle, geometry.orientationAngle));
    list.add(real(SunElevationAngle, geometry.sunElevationAngle));
    list.add(real(SunAzimuthAngle, geometry.sunAzimuthAngle));
}

// Each memberCount equals the number of enumerators of its enum, whose value is the selection. A
// new enumerator needs a higher count and a name text directly after the others.
void addAdministration(const AdmHeader& scene, FormatCodecPropertySetIterator& list) {
    list.add(text(ReqId, scene.requestId, /*maxLength=*/19));
    list.add(text(LocationFirst, scene.firstLocation, /*maxLength=*/19));
    list.add(acquisitionDate(scene.acquisitionDate));
    list.add(real(LookAngle, scene.lookAngle));
    list.add(text(LocationLast, scene.lastLocation, /*maxLength=*/19));
    list.add(choice(ProductType, /*memberCount=*/4, int(scene.productType)));
    list.add(choice(ProductSize, /*memberCount=*/3, int(scene.productSize)));
    list.add(choice(TypeOfProcessing, /*memberCount=*/3, int(scene.processing)));
    list.add(choice(Resampling, /*memberCount=*/8, int(scene.resampling)));
}

} // namespace

// The property has no value of its own kind; it holds a copy of the parameters, so it does not
// depend on the data set afterwards.
FASTUSGSParams::FASTUSGSParams(const GeoHeader::Parameters& parameters)
    : ClonedProperty(PropertyId::CodecSpecific, PropertyValue::None), FASTCustomProperty(UsgsParams),
      m_parameters(parameters) {
    giveName(*this, labelOf(UsgsParams));
}

// The fixed part is 4 properties here, 11 of the geometry and 9 of the administration, 24
// together; bias and gain make it 26.
void buildFASTPropertySet(const FASTDataSet& dataSet, const FASTDataSet::LocatedBand& band,
                          FormatCodecPropertySetIterator& list) {
    // The position counts the bands the header lists, including those whose file is absent, so it
    // can differ from the index of the frame.
    const char character = dataSet.administration().bands[band.position].band;
    list.add(FASTSampleFormat(FastCode::SampleFormat, labelOf(FastCode::SampleFormat),
                              SampleFormatCode::Unsigned));
    list.add(placementOf(dataSet));
    list.add(choice(BandType, int(fastBandCharacters.size()), int(fastBandCharacters.find(character))));
    list.add(bandFilename(band.file));
    addGeometry(dataSet.geometry(), list);
    addAdministration(dataSet.administration(), list);
    if (const auto calibration = dataSet.getBandBiasGain(band)) {
        list.add(real(Bias, calibration->bias));
        list.add(real(Gain, calibration->gain));
    }
}

} // namespace Pictor
