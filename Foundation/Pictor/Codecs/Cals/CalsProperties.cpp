/*
 * Offers the header's text records and density as named codec properties, singly by keyword or all
 * in a list. A property copies its value out of a CalsHeader when it is built, so an edited text
 * reaches a header only when storeIn is called.
 */
#include "Pictor/Codecs/Cals/CalsProperties.h"

#include "Pictor/Codecs/Properties/LocalizedText.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <algorithm>

namespace Pictor {

namespace {

StringBuffer recordSizedText(std::string text, char filler) {
    text.resize(CalsHeader::recordBytes, filler);
    return StringBuffer(int(text.size()), text.data(), asciiText);
}

int descriptionTextOf(CalsRecord record) {
    if (record == CalsRecord::Density) return 1114;
    if (record == CalsRecord::Notes) return 1115;
    // The text records 0 to 5 map to 1108 to 1113. Density and notes, 9 and 10, would land on 1117
    // and 1118, which the codec's facts use for other texts.
    return 1108 + int(record);
}

void nameAfter(CalsRecord record, FormatCodecPropertyInterface& property, std::uint8_t flagA = 0) {
    const std::string_view keyword = CalsHeader::keywordOf(record);
    property.describe(StringBuffer(std::u16string(keyword.begin(), keyword.end())),
                      localizedText(descriptionTextOf(record)), PropertyUsage::Ordinary, flagA);
}

} // namespace

CalsStringProperty::CalsStringProperty(const CalsHeader& header, CalsRecord record)
    : ClonedProperty(recordSizedText("NONE", ' '), int(CalsHeader::recordBytes)), m_record(record) {
    nameAfter(record, *this);
    // The NUL filler marks where the value ends, so that storeIn can cut it there.
    FormatCodecStringProperty::setValue(recordSizedText(std::string(header.recordValue(record)), '\0'));
}

bool CalsStringProperty::setValue(const StringBuffer& text) {
    // Text in another encoding, or of at most one byte, is ignored: the old value stays and the
    // result is still true.
    if (text.encoding() == asciiText && text.byteLength() > 1)
        return FormatCodecStringProperty::setValue(text);
    return true;
}

void CalsStringProperty::storeIn(CalsHeader& header) const {
    StringBuffer value;
    getValue(value);
    const std::string_view text(value.data(), std::size_t(value.byteLength()));
    header.setRecordValue(m_record, text.substr(0, text.find('\0')));
}

CalsDensityProperty::CalsDensityProperty(int pixelsPerInch)
    : ClonedProperty(pixelsPerInch, pixelsPerInch, DensityUnits::PerInch) {
    nameAfter(CalsRecord::Density, *this);
}

CalsDensityProperty::CalsDensityProperty(const CalsHeader& header) : CalsDensityProperty(defaultDensity) {
    // The delegated constructor has already described the property with flagA 0; this repeats it
    // with 1.
    nameAfter(CalsRecord::Density, *this, /*flagA=*/1);
    FormatCodecDensity::setDensity(header.density(), header.density());
}

bool CalsDensityProperty::setDensity(double x, double y) {
    // The record holds one whole number, so 300 by 300 can pass while 300 by 200 or 300.5 by 300.5
    // is refused. NaN fails x == y.
    return x == y && x >= 0 && truncatedToInt32(x) == x && FormatCodecDensity::setDensity(x, y);
}

int CalsDensityProperty::pixelsPerInch() const {
    double x, y;
    getDensity(x, y);
    return int(x);
}

CalsCompatabilityProperty::CalsCompatabilityProperty(bool isSet) : ClonedProperty(/*value=*/false) {
    giveName(*this, {.name = 1106});
    setValue(isSet);
}

void calsHeaderProperties(const CalsHeader& header, FormatCodecPropertySetIterator& list) {
    for (const CalsRecord record : calsTextRecords) list.add(CalsStringProperty(header, record));
    list.add(CalsDensityProperty(header));
}

std::unique_ptr<FormatCodecPropertyInterface> calsPropertyByName(const CalsHeader& header,
                                                                 const StringBuffer& name) {
    // The name must equal a keyword, colon included. Raster type, orientation and pixel count give
    // null just as unknown names do.
    const std::optional<CalsRecord> record = CalsHeader::recordNamed(name.utf8());
    if (record == CalsRecord::Density) return std::make_unique<CalsDensityProperty>(header.density());
    if (!record || std::ranges::count(calsTextRecords, *record) == 0) return nullptr;
    return std::make_unique<CalsStringProperty>(header, *record);
}

} // namespace Pictor
