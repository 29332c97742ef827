/*
 * Carries the raw values of tags between a libtiff handle and a property, and turns tag numbers
 * into names and back. Reading runs from readPrivateTag through fetchValues, which copes with the
 * argument forms of TIFFGetField, to setData, which copies the bytes, so the property does not
 * depend on libtiff's memory afterwards. Writing runs through applyToTiff, which first registers a
 * field when libtiff has none for the tag. Both directions compare the size of a value here with
 * the size libtiff uses, since a mismatch would shift or overrun the data.
 */
#include "Pictor/Codecs/Tiff/TiffPrivateTag.h"

#include "Pictor/Codecs/Streams/FieldText.h"
#include "Pictor/Codecs/Tiff/TiffHandle.h"

#include <cstdio>

namespace Pictor {

namespace {

constexpr std::string_view namePrefix = "$TIFF_Private_Tag#";
constexpr std::size_t nameDigits = 5;
constexpr std::uint16_t firstPrivateTag = 32768;

bool isRational(TIFFDataType type) { return type == TIFF_RATIONAL || type == TIFF_SRATIONAL; }

// Size of one value as m_values holds it: 4 bytes for a rational, although the file spends 8 on
// it. 0 means that the type cannot have values.
std::size_t valueBytes(TIFFDataType type) {
    if (type < TIFF_BYTE || type > TIFF_DOUBLE) return 0;
    return isRational(type) ? sizeof(float) : std::size_t(TIFFDataWidth(type));
}

// 0 stands for no match. Five digits can exceed 16 bits: a name ending in 70000 gives 70000 here
// and 4464 from privateTagNumber.
int numberInName(const StringBuffer& name) {
    if (name.encoding() != asciiText) return 0;
    const std::string text = name.utf8();
    const std::string_view digits = fieldAt(text, namePrefix.size(), nameDigits);
    return text.starts_with(namePrefix) && digits.size() == nameDigits ? std::max(leadingInteger(digits), 0)
                                                                       : 0;
}

// libtiff lists just the custom fields set in the current directory, so a tag kept in its own
// structure, such as the image width, is not found.
bool isCustomTag(TIFF* tiff, std::uint16_t tag) {
    for (int i = 0; i < TIFFGetTagListCount(tiff); ++i)
        if (TIFFGetTagListEntry(tiff, i) == tag) return true;
    return false;
}

// Owns nothing: `first` points into libtiff's memory or at the caller's `single`. Null means that
// there is no value.
struct FieldValues {
    const void* first = nullptr;
    std::uint32_t count = 0;
};

// The arguments that TIFFGetField takes differ from field to field. A single value is copied into `single`.
FieldValues fetchValues(TIFF* tiff, const TIFFField* field, double& single) {
    const std::uint32_t tag = TIFFFieldTag(field);
    const int readCount = TIFFFieldReadCount(field);
    FieldValues values;
    if (TIFFFieldPassCount(field) && readCount == TIFF_VARIABLE2) {
        // The result may be ignored: on failure `first` stays null, and readPrivateTag tests that.
        TIFFGetField(tiff, tag, &values.count, &values.first);
    } else if (TIFFFieldPassCount(field)) {
        // In this form libtiff writes a 16-bit count, so it needs a variable of that width.
        std::uint16_t count = 0;
        TIFFGetField(tiff, tag, &count, &values.first);
        values.count = count;
    } else if (TIFFFieldDataType(field) == TIFF_ASCII) {
        const std::string_view text = tagText(tiff, tag);
        values = {text.data(), std::uint32_t(text.size() + 1)};
    } else if (readCount == 1) {
        // libtiff writes the value in the field's own type at the start of the double, which has
        // room for 8 bytes.
        if (TIFFGetField(tiff, tag, &single)) values = {&single, 1};
    } else if (readCount > 1 && tag != TIFFTAG_DOTRANGE) { // that one has an argument for each value
        if (TIFFGetField(tiff, tag, &values.first)) values.count = std::uint32_t(readCount);
    }
    return values;
}

} // namespace

TiffPrivateTag::TiffPrivateTag(std::uint16_t tag, TIFFDataType type, TiffDialect dialect)
    : ClonedProperty(PropertyId::CodecSpecific, PropertyValue::None),
      TiffProperty(TiffPropertyIndex::PrivateTag), m_tag(tag), m_type(type) {
    giveName(*this, labelIn(dialect, {.name = tiffNameTexts[int(tiffPropertyIndex())]}));
}

bool TiffPrivateTag::copyData(void* values) const {
    if (!values || m_values.empty()) return false;
    std::memcpy(values, m_values.data(), m_values.size());
    return true;
}

// A refusal leaves the old values in place. Three values of TIFF_SHORT take 6 bytes. A count of 0
// succeeds but leaves nothing for copyData or applyToTiff.
bool TiffPrivateTag::setData(const void* values, std::uint32_t count) {
    if (!values || valueBytes(m_type) == 0) return false;
    const auto* const bytes = static_cast<const std::uint8_t*>(values);
    m_values.assign(bytes, bytes + count * valueBytes(m_type));
    m_count = count;
    return true;
}

std::string TiffPrivateTag::text() const {
    return m_type == TIFF_ASCII ? std::string(m_values.begin(), std::ranges::find(m_values, 0)) : "";
}

bool TiffPrivateTag::applyToTiff(TIFF* tiff) const {
    if (m_tag < firstPrivateTag || m_values.empty()) return false;
    // Static because libtiff keeps the pointer, not a copy of the name.
    static char fieldName[] = "PrivateTag";
    const TIFFFieldInfo info{.field_tag = m_tag,
                             .field_readcount = TIFF_VARIABLE2,
                             .field_writecount = TIFF_VARIABLE2,
                             .field_type = m_type,
                             .field_bit = FIELD_CUSTOM,
                             .field_oktochange = true,
                             .field_passcount = true,
                             .field_name = fieldName};
    if (!TIFFFindField(tiff, m_tag, TIFF_ANY)) TIFFMergeFieldInfo(tiff, &info, 1);
    const TIFFField* const field = TIFFFindField(tiff, m_tag, TIFF_ANY);
    // A tag that was known before keeps its form, so its type has to agree with ours.
    if (!field || TIFFFieldDataType(field) != m_type) return false;
    if (m_type == TIFF_ASCII) {
        const std::string value = text();
        return TIFFFieldPassCount(field)
                   ? TIFFSetField(tiff, m_tag, std::uint32_t(value.size() + 1), value.c_str())
                   : TIFFSetField(tiff, m_tag, value.c_str());
    }
    // libtiff reads m_count values of its own size from the buffer; if that were larger than ours,
    // it would read past the end.
    return TIFFFieldPassCount(field) && std::size_t(TIFFFieldSetGetSize(field)) == valueBytes(m_type) &&
           TIFFSetField(tiff, m_tag, m_count, m_values.data());
}

void privateTagName(std::uint16_t tag, StringBuffer& name) {
    // 18 characters of prefix, 5 digits and the NUL. The largest number, 65535, just fits; 700
    // becomes 00700.
    char text[namePrefix.size() + nameDigits + 1];
    std::snprintf(text, sizeof text, "$TIFF_Private_Tag#%05d", tag);
    name = AsciiStringBuffer(text);
}

bool isPrivateTagName(const StringBuffer& name) { return numberInName(name) > 0; }

std::uint16_t privateTagNumber(const StringBuffer& name) { return std::uint16_t(numberInName(name)); }

std::unique_ptr<TiffPrivateTag> readPrivateTag(TIFF* tiff, std::uint16_t tag, TiffDialect dialect) {
    const TIFFField* const field = isCustomTag(tiff, tag) ? TIFFFindField(tiff, tag, TIFF_ANY) : nullptr;
    if (!field) return nullptr;
    const TIFFDataType type = TIFFFieldDataType(field);
    double single = 0;
    FieldValues values = fetchValues(tiff, field, single);
    if (!values.first) return nullptr;
    const std::size_t heldBytes = type == TIFF_ASCII ? 1 : std::size_t(TIFFFieldSetGetSize(field));
    std::vector<float> narrowed;
    // Some rational fields are held as doubles. `narrowed` is declared outside this block because
    // values.first points into it until setData has copied.
    if (isRational(type) && heldBytes == sizeof(double)) {
        const auto* const wide = static_cast<const double*>(values.first);
        narrowed.assign(wide, wide + values.count);
        values.first = narrowed.data();
    } else if (heldBytes != valueBytes(type)) {
        return nullptr;
    }
    auto property = std::make_unique<TiffPrivateTag>(tag, type, dialect);
    return property->setData(values.first, values.count) ? std::move(property) : nullptr;
}

std::unique_ptr<TiffPrivateTag> readPrivateTagFromFile(const BoundedReader& file, std::uint16_t tag,
                                                       TiffDialect dialect) {
    // The handle closes on return, which is fine because the property has its own copy of the
    // values.
    const std::unique_ptr<TiffHandle> handle = TiffHandle::openForReading(file);
    return handle ? readPrivateTag(handle->get(), tag, dialect) : nullptr;
}

} // namespace Pictor
