// The records of a CALS header as properties. Each is named by its keyword, such as "figid:".
#pragma once

#include "Pictor/Codecs/Cals/CalsHeader.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"

namespace Pictor {

// A record of free text. Its value comes as 128 bytes of 8-bit text, filled up with zeros.
class CalsStringProperty : public ClonedProperty<CalsStringProperty, FormatCodecStringProperty> {
public:
    // `record` is one of `calsTextRecords`.
    CalsStringProperty(const CalsHeader& header, CalsRecord record);
    // Ignores a text that is empty or not of the encoding asciiText.
    bool setValue(const StringBuffer& text) override;

    void storeIn(CalsHeader& header) const;

private:
    CalsRecord m_record;
};

// One whole number of pixels per inch for both axes; the setters refuse anything else.
class CalsDensityProperty : public ClonedProperty<CalsDensityProperty, FormatCodecDensity> {
public:
    static constexpr int defaultDensity = 200;

    explicit CalsDensityProperty(int pixelsPerInch);
    // As it stands in a frame's list.
    explicit CalsDensityProperty(const CalsHeader& header);

    bool setDensity(double x, double y) override;
    bool setUnits(DensityUnits units) override { return units == DensityUnits::PerInch; }
    int unitChoice() const override { return 0; }
    int pixelsPerInch() const;
};

// A write frame keeps this flag and reports it; it changes nothing in the file.
class CalsCompatabilityProperty
    : public ClonedProperty<CalsCompatabilityProperty, FormatCodecBooleanProperty> {
public:
    explicit CalsCompatabilityProperty(bool isSet = false);
};

// Appends the seven texts, then the density.
void calsHeaderProperties(const CalsHeader& header, FormatCodecPropertySetIterator& list);
// Returns null unless the name, in any encoding, is the keyword of one of those.
std::unique_ptr<FormatCodecPropertyInterface> calsPropertyByName(const CalsHeader& header,
                                                                 const StringBuffer& name);

} // namespace Pictor
