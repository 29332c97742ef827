// The resource file (.res): a binary side-car with the placement and one color. It is written without
// rotation. For an image of 1 bit it holds one scale and one resolution for both axes; for deeper images the
// origin and the first vector, and a reader takes the size of a pixel from the image's own resolution.
#pragma once

#include "Pictor/Codecs/Georeference/ExternalCorrelation.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"

namespace Pictor {

class BoundedReader;

class FormatCodecResourceCorrelation
    : public ClonedProperty<FormatCodecResourceCorrelation, WritableExternalCorrelation> {
public:
    // For writing beside the image. Not valid until a value is set.
    explicit FormatCodecResourceCorrelation(const FileSpecifier& image);
    // For reading; valid when the file was found. The resolver may be null.
    FormatCodecResourceCorrelation(const ImageFormatCodec* codec, const FileSpecifier& image,
                                   ReadArgument* resolver);

    void readSideCar() override;
    void writeSideCar() override;

    // `kind` is a ColorCode. Returns whether the correlation is valid.
    bool colour(ImagePixel& value, int& kind) const;
    // Call `setBitsPerPixel` first: an image of 1 bit takes a bit or a palette index, one of 8 bits or more
    // an RGB color. Returns false, and keeps the old color, for anything else.
    bool setColour(const ImagePixel& value, int kind);

private:
    std::u16string extensionFor(std::u16string_view) const override { return u".res"; }
    bool readRecords(const BoundedReader& file, const std::uint8_t* header);
    bool applyRecord(const std::uint8_t* record);
    bool readTags(const BoundedReader& file, const std::uint8_t* header);
    void appendRecord(std::vector<std::uint8_t>& file);
    void appendTags(std::vector<std::uint8_t>& file) const;

    ImagePixel m_color;
    int m_colorKind = 0;
};

// Reverses the bytes of each field of a record of the resource file. Only the georeference record, of type 2
// and 208 bytes, is known; others stay as they are.
void convertRecordByteOrder(std::uint8_t* record, int recordType);

// Reverses the 8 bytes of each value.
void swapDoubles(void* values, int count);

} // namespace Pictor
