/*
 * Describes the codec for band-interleaved rasters in a constant table of facts, which the
 * constructor hands to FileCodec. Besides what FileCodec supports, the codec answers for one
 * codec-specific property, recognized by its localized name.
 */
#include "Pictor/Codecs/Geospot/GeospotCodec.h"

#include "Pictor/Codecs/Geospot/SpotProperties.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {4103, 4112, 4113};
constexpr const char* extensions[] = {"bil", "bip", "bsq"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,GeospotFormatCodec,PICTORRELEASE",
    .features = bitSet({0}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 4100,
    .descriptionText = 4101,
    .creditsText = 4102,
    .extensionTexts = extensionTexts,
    .unknownExtension = UnknownExtension::Nothing,
    .propertyNameTexts = spotPropertyNameTexts,
    .fileExtensions = extensions,
    .hasWeakSignature = true,
    .isMultiFile = true,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createGeospotCodec() { return std::make_unique<GeospotFormatCodec>(); }

GeospotFormatCodec::GeospotFormatCodec() : FileCodec(facts) {}

bool GeospotFormatCodec::supportsProperty(int id, const StringBuffer* name) const {
    // Without a name the question goes to FileCodec, as it does for a name that differs from the
    // localized one.
    const bool hasName = id == PropertyId::CodecSpecific && name && !name->isEmpty();
    if (hasName && equalsText(localizedText(spotCorrelationNameText), *name)) return true;
    return FileCodec::supportsProperty(id, name);
}

} // namespace Pictor
