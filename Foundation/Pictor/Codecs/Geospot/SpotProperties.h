// The properties of a band-interleaved raster.
#pragma once

#include "Pictor/Codecs/Georeference/ExternalCorrelation.h"
#include "Pictor/Codecs/Geospot/SpotHeader.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

enum class SpotCode : int { TableLookup, PlanarMapping };

// The name of each code, and that of the placement.
inline constexpr int spotPropertyNameTexts[] = {4106, 4108};
inline constexpr int spotCorrelationNameText = 4104;

using GeospotCustomProperty = PropertyCode<SpotCode>;

// Says that a data plane is one of three bands. Its integer value is always -1.
class SpotPlanarMapping : public ClonedProperty<SpotPlanarMapping, FormatCodecIntProperty>,
                          public GeospotCustomProperty {
public:
    explicit SpotPlanarMapping(int band);
    int band() const { return m_band; }

private:
    int m_band;
};

// What the picture makes of the values of a data plane. The plane's own rows are not mapped.
class SpotTableLookup : public ClonedProperty<SpotTableLookup>, public GeospotCustomProperty {
public:
    explicit SpotTableLookup(const SpotTable& table);
    const SpotTable& table() const { return m_table; }

private:
    SpotTable m_table;
};

class ExternalGeoCorrelation : public FormatCodecGeoCorrelation,
                               public FormatCodecExternalCorrelationInterface {
public:
    std::unique_ptr<FormatCodecPropertyInterface> clone() const override = 0;
};

// The placement, which knows the file that it came from but neither reads nor writes it. It has no EPSG code.
class SpotGeoCorrelation
    : public ClonedProperty<SpotGeoCorrelation, WithSideCarFile<ExternalGeoCorrelation>> {
public:
    explicit SpotGeoCorrelation(const SpotHeader& header);
};

// Appends what all frames have: the sample format of wide samples, and the placement.
void addSpotProperties(const SpotHeader& header, FormatCodecPropertySetIterator& list);

} // namespace Pictor
