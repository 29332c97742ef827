/*
 * Registers the Radiance reader as a codec by joining a table of facts to the generic file codec,
 * which gets its frame and row types from HDRReadFile.
 */
#include "Pictor/Codecs/Hdr/HdrCodec.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {29100, 29101};
constexpr const char* extensions[] = {"hdr"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,HDRFormatCodec,PICTORRELEASE",
    .features = bitSet({2}),
    .properties = bitSet({PropertyId::ChannelOrder}),
    .nameText = 29102,
    .descriptionText = 29103,
    .creditsText = 29104,
    .extensionTexts = extensionTexts,
    .unknownExtension = UnknownExtension::Nothing,
    .fileExtensions = extensions,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createHdrCodec() { return std::make_unique<HDRFormatCodec>(); }

HDRFormatCodec::HDRFormatCodec() : FileCodec(facts) {}

// Parses the header into a temporary that is dropped at once; the pixels are not decoded, so
// damage in them shows up later.
FileTest HDRFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    return HDRDataSet().read(file);
}

} // namespace Pictor
