/*
 * Describes the DOQ format to the codec framework through one constant table of text numbers,
 * features and properties, and creates the codec that hands this table to its base class.
 */
#include "Pictor/Codecs/Doq/DoqCodec.h"

#include "Pictor/Codecs/Doq/DoqProperties.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {16103, 16104, 16105, 16106, 16107};
constexpr const char* extensions[] = {"doq"};
// Designated initializers must keep the order in which CodecFacts declares its members, so a new
// entry cannot go just anywhere.
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,DoqFormatCodec,PICTORRELEASE",
    .features = bitSet({0, 2, 3}),
    .properties = bitSet({PropertyId::Compression, PropertyId::Density, PropertyId::DataOrganization,
                          PropertyId::Association, PropertyId::Transparency}),
    .nameText = 16100,
    .descriptionText = 16101,
    .creditsText = 16102,
    .extensionTexts = extensionTexts,
    .unknownExtension = UnknownExtension::Nothing,
    .propertyNameTexts = doqPropertyNameTexts,
    .fileExtensions = extensions,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createDoqCodec() { return std::make_unique<DoqFormatCodec>(); }

DoqFormatCodec::DoqFormatCodec() : FileCodec(facts) {}

} // namespace Pictor
