/*
 * Describes the JPEG codec to the framework and decides which properties and pixel formats it
 * accepts. The table of facts goes to the StreamingCodec base, which is tied to the reading and
 * writing file classes. Recognizing a file is left to `testJfifFile`, while `canWrite` judges a
 * picture by its model and size alone.
 */
#include "Pictor/Codecs/Jfif/JfifCodec.h"

#include "Pictor/Codecs/Jfif/JfifProperties.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {7103, 7112};
constexpr int propertyNameTexts[] = {JfifComment::nameText, JfifProgressiveOutput::nameText};
constexpr const char* extensions[] = {"jpg"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,JfifFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({1, StreamingFeature}),
    .properties = bitSet({PropertyId::Compression, PropertyId::Density, PropertyId::Correlation}),
    .nameText = 7100,
    .descriptionText = 7101,
    .creditsText = 7102,
    .extensionTexts = extensionTexts,
    .unknownExtension = UnknownExtension::Last,
    .propertyNameTexts = propertyNameTexts,
    .fileExtensions = extensions,
};

constexpr int maxSide = 65534;

} // namespace

std::unique_ptr<ImageFormatCodec> createJfifCodec() { return std::make_unique<JfifFormatCodec>(); }

JfifFormatCodec::JfifFormatCodec() : StreamingCodec(facts) {}

bool JfifFormatCodec::supportsProperty(int id, const StringBuffer* name) const {
    // The base has to agree first. `name` is then read for the CodecSpecific id alone, where it
    // must be the localized name of the comment property.
    return CodecBase::supportsProperty(id, name) &&
           (id != PropertyId::CodecSpecific || equalsText(*name, localizedText(JfifComment::nameText)));
}

FileTest JfifFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    return testJfifFile(file);
}

bool JfifFormatCodec::canWrite(const DataModel& model, const Size2i& size) const {
    if (size.width < 1 || size.height < 1 || size.width > maxSide || size.height > maxSide) return false;
    const std::uint32_t bits = model.bitsUsed();
    // Color must come in 32-bit pixels, with 24 or 32 bits in use; gray must be plain 8-bit.
    // Palettes and other depths are refused.
    if (model.kind() == ModelKind::Rgb)
        return model.pixelSizeCode() == PixelSize::Bits32 && (bits == 24 || bits == 32);
    return model.kind() == ModelKind::Gray && model.pixelSizeCode() == PixelSize::Bits8 && bits == 8;
}

} // namespace Pictor
