/*
 * Translates what the dataset has read into properties that a caller can list. The helpers each
 * handle one group and append to the same list, so the order of the calls in
 * buildBAIGridPropertySet is the order of the properties. The pixel kind decides how the no-data
 * value is expressed and which sample format is reported. The dataset must be valid, as its
 * getters have no meaning otherwise.
 */
#include "Pictor/Codecs/BaiGrid/BaiGridProperties.h"

#include "Pictor/Codecs/BaiGrid/BaiGridDataset.h"
#include "Pictor/Codecs/Georeference/NoData.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

namespace {

constexpr int choice = PropertyUsage::Choice;

StringBuffer coordinateSystemName(const BAIGridProjection& projection) {
    StringBuffer name;
    if (projection.kind == GeoProjectionKind::Geographic) {
        GeoReferenceNaming::nameGeographic(name, projection.datum);
    } else if (projection.kind != GeoProjectionKind::None && projection.zone) {
        // The zone may be dereferenced here only because the condition has tested it. A projection
        // that is known but has no zone falls through to the unknown name.
        GeoReferenceNaming::nameProjectionZone(name, projection.datum, projection.kind,
                                               std::uint32_t(*projection.zone));
    } else {
        GeoReferenceNaming::nameUnknownProjection(name, projection.datum);
    }
    return name;
}

FormatCodecGeoCorrelation placementOf(const BAIGridDataset& dataset) {
    FormatCodecGeoCorrelation placement =
        named(FormatCodecGeoCorrelation(), {.name = 22103, .usage = choice});
    // The origin is the outer lower-left corner of the grid, although its rows are delivered from
    // the top. A grid has no height, hence the 0.
    placement.setOrigin({dataset.lowerLeft().x, dataset.lowerLeft().y, 0});
    placement.setSecondVector(dataset.cellSize());
    placement.setImageSize({dataset.columnCount(), dataset.rowCount()});
    // Without a projection the placement still has its origin and cell size, but neither name nor
    // units are set.
    if (const auto& projection = dataset.projection()) {
        placement.setCoordinateSystemName(coordinateSystemName(*projection));
        placement.setUnits(projection->units);
    }
    return placement;
}

void addNoData(BAIGridPixelKind kind, FormatCodecPropertySetIterator& list) {
    auto transparency = named(FormatCodecTransparency(TransparencyKind::Colors),
                              {.name = 22107, .usage = choice, .flagA = 1});
    auto voidData = named(FormatCodecVoidDataProperty(PropertyValue::None), {.name = 22118, .flagA = 1});
    // The values must be the ones that the row iterator writes for the same kind, which is why
    // both take them from the constants of BAIGridDataset.
    switch (kind) {
    case BAIGridPixelKind::UInt8:
        // No value is set for 8 bits, and voidData is not added below.
        break;
    case BAIGridPixelKind::Int16:
        transparency.setColors16(1, reinterpret_cast<const std::uint8_t*>(&BAIGridDataset::noDataInt16));
        setNoData(voidData, BAIGridDataset::noDataInt16);
        break;
    case BAIGridPixelKind::Int32:
        setNoData(transparency, BAIGridDataset::noDataInt32);
        setNoData(voidData, BAIGridDataset::noDataInt32);
        break;
    case BAIGridPixelKind::Float:
        setNoData(transparency, BAIGridDataset::noDataFloat);
        setNoData(voidData, BAIGridDataset::noDataFloat);
        break;
    }
    list.add(transparency);
    if (kind != BAIGridPixelKind::UInt8) list.add(voidData);
}

void addStatistics(const BAIGridStatistics& statistics, FormatCodecPropertySetIterator& list) {
    // The pointer moves on with each value, so the values must stay in the order of the table: the
    // minimum gets 22110, the maximum 22112, the mean 22114 and the deviation 22116.
    const int* name = baiGridStatisticNameTexts;
    for (const double value :
         {statistics.minimum, statistics.maximum, statistics.mean, statistics.standardDeviation})
        list.add(named(FormatCodecDoubleProperty(value, value, value),
                       {.name = *name++, .usage = choice, .flagA = 1}));
}

void addLegend(const BAIGridColors& colors, FormatCodecPropertySetIterator& list) {
    // Domains are listed only together with a color map; without one they are dropped as well.
    if (colors.colorMap.empty()) return;
    list.add(named(FormatCodecBooleanProperty(/*value=*/true), {.name = 22120, .usage = choice}));
    auto domains = named(FormatCodecInclusivePropertySetInterface(), {.name = 22122, .usage = choice});
    for (const auto& [value, definition] : colors.domains) {
        // The length includes the terminating NUL.
        FormatCodecStringProperty domain(AsciiStringBuffer(definition.c_str()), int(definition.size()) + 1);
        const AsciiStringBuffer name(value.c_str());
        // The cell value serves as both names: value "3" with the definition "Forest" gives a
        // property called 3 whose text is Forest.
        domain.describe(name, name, choice);
        domains.add(domain);
    }
    // An empty set is left out, so a color map without domains adds just the boolean.
    if (domains.count() > 0) list.add(domains);
}

} // namespace

void buildBAIGridPropertySet(const BAIGridDataset& dataset, FormatCodecPropertySetIterator& list) {
    list.add(placementOf(dataset));
    addNoData(dataset.pixelKind(), list);
    const int format =
        dataset.pixelKind() == BAIGridPixelKind::Float ? SampleFormatCode::Float : SampleFormatCode::Signed;
    list.add(named(FormatCodecSampleFormatProperty(format), {.name = 22105, .usage = choice, .flagA = 1}));
    addStatistics(dataset.statistics(), list);
    addLegend(dataset.colors(), list);
}

} // namespace Pictor
