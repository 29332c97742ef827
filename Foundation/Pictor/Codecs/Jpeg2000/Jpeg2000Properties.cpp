/*
 * Builds the properties that the reader lists and the writer accepts. The correlation takes
 * geometry, units and system code from a wavelet placement, and is validated after the last of
 * them is set. The compression choice is made from a table, and ratio() later goes back from the
 * selected member's code to the row of that table.
 */
#include "Pictor/Codecs/Jpeg2000/Jpeg2000Properties.h"

#include "Pictor/Codecs/Properties/LocalizedText.h"

namespace Pictor {

namespace {

constexpr int placementText = 17111, compressionText = 17113, datumText = 17117, projectionText = 17118;

// By code.
constexpr struct {
    int nameText;
    int ratio;
} compressions[] = {{17121, 1}, {17123, 4}, {17125, 10}, {17127, 25}};

} // namespace

Jpeg2000Correlation::Jpeg2000Correlation() { describe({}, {}, PropertyUsage::Ordinary); }

Jpeg2000Correlation::Jpeg2000Correlation(const WaveletPlacement& placement, const Size2i& size) {
    giveName(*this, {.name = placementText, .usage = PropertyUsage::Choice});
    setImageSize(size);
    placement.copyGeometryTo(*this, size.height);
    m_units = groundUnitsOf(placement.units);
    setCoordinateSystemCode(placement.epsgCode);
    if (placement.hasDatum()) {
        // With "NAD27" and "NUTM11" the name is "NAD27 / NUTM11". A datum may be present with
        // empty text; without a projection the name is then empty and is not set.
        const std::string name =
            placement.datum + (placement.hasProjection() ? " / " + placement.projection : "");
        if (!name.empty()) setCoordinateSystemName(StringBuffer(AsciiStringBuffer(name.c_str()).wide()));
    }
    validate();
}

Jpeg2000StringProperty::Jpeg2000StringProperty(Subject subject, const StringBuffer& text, int id)
    : ClonedProperty(text, text.byteLength(), id), m_subject(subject) {
    describe(localizedText(subject == Subject::Datum ? datumText : projectionText), {},
             PropertyUsage::Ordinary);
}

Jpeg2000Compression::Jpeg2000Compression(Jpeg2000CompressionCode code)
    : ClonedProperty(PropertyId::Compression) {
    giveName(*this, {.name = compressionText, .usage = PropertyUsage::Encoding, .flagA = 1});
    // The number of members so far serves as the next code, so the rows must keep the order of
    // Jpeg2000CompressionCode: the third row gets code 2, OneTo10.
    for (const auto& compression : compressions)
        add(Jpeg2000CompressionType(Jpeg2000CompressionCode(count()),
                                    {.name = compression.nameText, .usage = PropertyUsage::Encoding}));
    setSelection(int(code));
}

int Jpeg2000Compression::ratio() const {
    const auto* const type = dynamic_cast<const Jpeg2000CompressionType*>(member(selection()));
    // The unsigned index lets one comparison catch a code below zero as well as one past the
    // table.
    const auto index = std::size_t(type ? type->code() : Jpeg2000CompressionCode::Lossless);
    return index < std::size(compressions) ? compressions[index].ratio : 1;
}

} // namespace Pictor
