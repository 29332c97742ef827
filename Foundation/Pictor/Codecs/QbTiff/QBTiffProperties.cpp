/*
 * Loads the metadata file beside an image into a string property. The content is read before the
 * base class is built, because its length sets the property's maximum, hence the delegating
 * constructor.
 */
#include "Pictor/Codecs/QbTiff/QBTiffProperties.h"

#include "Pictor/Codecs/Streams/CodecPaths.h"

namespace Pictor {

namespace {

constexpr std::uint64_t largestMetadataFile = 256 << 20;

std::optional<StringBuffer> readMetadata(const FileSpecifier& image) {
    const std::optional<FileSpecifier> path = findCompanionFile(image, u"XML");
    const BoundedReader file = path ? BoundedReader(*path) : BoundedReader();
    // Checked before the block is allocated; the limit also keeps the size within an int. An empty
    // file passes and counts as found, with an empty text.
    if (!file.isOpen() || file.size() > largestMetadataFile) return {};
    const auto bytes = file.readBlock(0, file.size());
    if (!bytes) return {};
    return StringBuffer(int(bytes->size()), bytes->data(), utf8Text);
}

} // namespace

QBTIFFExternalMetaData::QBTIFFExternalMetaData(const FileSpecifier& image)
    : QBTIFFExternalMetaData(image, readMetadata(image)) {}

QBTIFFExternalMetaData::QBTIFFExternalMetaData(const FileSpecifier& image,
                                               const std::optional<StringBuffer>& content)
    : FormatCodecStringProperty(StringBuffer(1, utf8Text), /*maxLength=*/content ? content->byteLength() : 2),
      m_image(image), m_isFound(content.has_value()) {
    if (content) FormatCodecStringProperty::setValue(*content);
}

std::unique_ptr<FormatCodecPropertyInterface> QBTIFFExternalMetaData::clone() const {
    // Goes through the public constructor, so a clone reflects the file as it is now.
    return std::make_unique<QBTIFFExternalMetaData>(m_image);
}

} // namespace Pictor
