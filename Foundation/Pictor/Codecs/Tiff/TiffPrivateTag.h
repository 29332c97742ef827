// A tag that libtiff gives no meaning to, with its raw values. Frames do not list such tags; ask for one by
// name:
//
//     StringBuffer name;
//     privateTagName(42113, name);
//     const auto property = file.property(name); // a TiffPrivateTag, or null
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Codecs/Tiff/TiffProperties.h"

#include <tiff.h>

namespace Pictor {

class TiffPrivateTag : public ClonedProperty<TiffPrivateTag>, public TiffProperty {
public:
    // Without values. Only the types TIFF_BYTE to TIFF_DOUBLE can have any; a rational is held as a float.
    TiffPrivateTag(std::uint16_t tag, TIFFDataType type, TiffDialect dialect = TiffDialect::Plain);

    std::uint16_t tag() const { return m_tag; }
    TIFFDataType getDataType() const { return m_type; }
    // The NUL of a text counts.
    std::uint32_t count() const { return m_count; }
    std::size_t byteSize() const { return m_values.size(); }
    // Copies `byteSize` bytes; returns false when there are none.
    bool copyData(void* values) const;
    // Takes `count` values of the tag's type.
    bool setData(const void* values, std::uint32_t count);
    // Up to the first NUL; empty unless the type is TIFF_ASCII.
    std::string text() const;

    // Refuses the numbers below 32768, which are not private, and a tag that libtiff knows in another form.
    bool applyToTiff(TIFF* tiff) const override;

private:
    std::uint16_t m_tag;
    TIFFDataType m_type;
    std::uint32_t m_count = 0;
    std::vector<std::uint8_t> m_values;
};

// "$TIFF_Private_Tag#" and the number in five digits.
void privateTagName(std::uint16_t tag, StringBuffer& name);
bool isPrivateTagName(const StringBuffer& name);
// The low 16 bits of the number in the name; 0 for any other name.
std::uint16_t privateTagNumber(const StringBuffer& name);

// From the handle's current directory, and from the first one of a file. They return null for a tag that is
// absent, or that libtiff keeps in a field of its own.
std::unique_ptr<TiffPrivateTag> readPrivateTag(TIFF* tiff, std::uint16_t tag,
                                               TiffDialect dialect = TiffDialect::Plain);
std::unique_ptr<TiffPrivateTag> readPrivateTagFromFile(const BoundedReader& file, std::uint16_t tag,
                                                       TiffDialect dialect = TiffDialect::Plain);

} // namespace Pictor
