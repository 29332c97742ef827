/*
 * Turns a parsed header into the properties that frames hand out. The placement and the sample
 * format of wide samples are added to a list here for any frame, while the band number and the
 * lookup table are classes that a data plane adds for itself. Each constructor names its property
 * by a text number.
 */
#include "Pictor/Codecs/Geospot/SpotProperties.h"

#include "Pictor/Codecs/Georeference/NoData.h"

namespace Pictor {

namespace {

constexpr int choice = PropertyUsage::Choice;

// A UTM or State Plane header without a zone is named as an unknown projection, which still tells
// the datum.
StringBuffer coordinateSystemNameOf(const SpotHeader& header) {
    StringBuffer name;
    if (header.projection == SpotProjection::Geographic) {
        GeoReferenceNaming::nameGeographic(name, header.datum);
    } else if (header.projection == SpotProjection::Utm && header.zone) {
        GeoReferenceNaming::nameProjectionZone(name, header.datum, GeoProjectionKind::Utm, *header.zone);
    } else if (header.projection == SpotProjection::StatePlane && header.zone) {
        GeoReferenceNaming::nameProjectionZone(name, header.datum, GeoProjectionKind::StatePlane,
                                               *header.zone);
    } else {
        GeoReferenceNaming::nameUnknownProjection(name, header.datum);
    }
    return name;
}

int codeOf(SampleFormat format) {
    if (format == SampleFormat::Float) return SampleFormatCode::Float;
    return isSigned(format) ? SampleFormatCode::Signed : SampleFormatCode::Unsigned;
}

} // namespace

SpotPlanarMapping::SpotPlanarMapping(int band)
    : ClonedProperty(/*minimum=*/-1, /*maximum=*/2, /*value=*/-1),
      GeospotCustomProperty(SpotCode::PlanarMapping), m_band(band) {
    // The code indexes the name texts, so the enumerators and that array must keep the same order:
    // PlanarMapping is 1 and gets 4108.
    giveName(*this, {.name = spotPropertyNameTexts[int(code())], .usage = choice});
}

// The table is copied into the property, which therefore does not depend on the header's lifetime.
SpotTableLookup::SpotTableLookup(const SpotTable& table)
    : ClonedProperty(PropertyId::CodecSpecific, PropertyValue::None),
      GeospotCustomProperty(SpotCode::TableLookup), m_table(table) {
    giveName(*this, {.name = spotPropertyNameTexts[int(code())], .usage = choice, .flagB = 1});
}

SpotGeoCorrelation::SpotGeoCorrelation(const SpotHeader& header) {
    giveName(*this, {.name = spotCorrelationNameText, .usage = choice, .flagB = 1});
    m_origin = header.origin;
    m_secondVector = header.pixelSize;
    m_rotation = header.rotation;
    m_units = header.mapUnits;
    validate();
    setCoordinateSystemName(coordinateSystemNameOf(header));
    // The path is split after the file is set, since the split works on it.
    m_path.file = header.sideFile;
    m_path.splitSideCarPath();
}

void addSpotProperties(const SpotHeader& header, FormatCodecPropertySetIterator& list) {
    if (header.bitsPerSample > 8)
        list.add(named(FormatCodecSampleFormatProperty(codeOf(header.sampleFormat)),
                       {.name = 4110, .usage = choice}));
    list.add(SpotGeoCorrelation(header));
}

} // namespace Pictor
