// What the tests of geospatial formats need beside ImageFiles.h: texts for the names, and the codes of a
// placement.
#pragma once

#include "Pictor/Codecs/Georeference/NoData.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"

namespace Pictor {

// While it lives every text is its own id in digits, and the texts of zones add their number: the name of
// WGS84, UTM zone 33 reads "15114 15303:33".
class TextsById : public TextProviderInterface {
public:
    TextsById() : m_previous(setTextProvider(this)) {}
    ~TextsById() override { setTextProvider(m_previous); }

    bool text(int id, StringBuffer& text) override {
        const std::string digits = std::to_string(id) + (id >= 15302 && id <= 15306 ? ":%1!d!" : "");
        text = StringBuffer(std::u16string(digits.begin(), digits.end()));
        return true;
    }

private:
    TextProviderInterface* m_previous;
};

// What a placement says beside its numbers; zeros and an empty name where it says nothing.
struct GeoCodes {
    GroundUnits units = GroundUnits::Unknown;
    GroundUnits verticalUnits = GroundUnits::Unknown;
    std::uint32_t system = 0;
    std::uint32_t verticalSystem = 0;
    std::string name = {};

    bool operator==(const GeoCodes&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const GeoCodes& codes) {
        return out << "units " << unsigned(codes.units) << "/" << unsigned(codes.verticalUnits) << ", EPSG "
                   << codes.system << "/" << codes.verticalSystem << ", \"" << codes.name << '"';
    }
};

// Of a FileReadDescriptor or a frame.
template <class Source> GeoCodes geoCodesOf(const Source& source) {
    GeoCodes codes;
    const auto property = source.property(PropertyId::Correlation);
    const auto* const placement = dynamic_cast<const FormatCodecGeoCorrelation*>(property.get());
    if (!placement) return codes;
    StringBuffer name;
    placement->units(codes.units);
    placement->verticalUnits(codes.verticalUnits);
    placement->coordinateSystemCode(codes.system);
    placement->verticalSystemCode(codes.verticalSystem);
    placement->coordinateSystemName(name);
    codes.name = name.utf8();
    return codes;
}

// The rows of a frame as its codec delivers them, before any orientation is applied.
template <class Sample> std::vector<std::vector<Sample>> samplesOf(RowIteratorInterface& rows) {
    std::vector<std::vector<Sample>> samples;
    DataBuffer row(rows.rowBytes());
    rows.begin();
    for (int y = 0; y < rows.height(); ++y) {
        if (y > 0) rows.nextRow();
        rows.copyRow(row);
        samples.emplace_back(row.as<Sample>(), row.as<Sample>() + rows.width());
    }
    rows.end();
    return samples;
}

} // namespace Pictor
