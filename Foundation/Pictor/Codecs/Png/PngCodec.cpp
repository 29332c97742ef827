#include "Pictor/Codecs/Png/PngCodec.h"

#include "Pictor/Codecs/Png/PngProperties.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
#include "Pictor/Pixels/Geometry.h"
#include "Pictor/Session/Exceptions.h"

#include <png.h>

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {11102};
constexpr const char* extensions[] = {"png"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,PngFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({0, StreamingFeature}),
    .properties = bitSet({PropertyId::Compression, PropertyId::Density, PropertyId::Transparency,
                          PropertyId::Correlation, PropertyId::Color}),
    .nameText = 11100,
    .descriptionText = 11101,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = pngPropertyNameTexts,
    .fileExtensions = extensions,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createPngCodec() { return std::make_unique<PngFormatCodec>(); }

PngFormatCodec::PngFormatCodec() : StreamingCodec(facts) {}

void PngFormatCodec::creditsText(StringBuffer& text) const {
    text = AsciiStringBuffer(png_get_copyright(nullptr));
}

FileTest PngFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    std::uint8_t signature[8];
    if (!file.read(0, sizeof signature, signature) || png_sig_cmp(signature, 0, sizeof signature) != 0)
        return FileOfOtherFormat;
    try {
        PngReader reader(file);
        return FileReadable;
    } catch (FormatCodecException* exception) {
        const OwnedPictorException owned(exception);
        return FileTruncated;
    }
}

bool PngFormatCodec::canWrite(const DataModel& model, const Size2i& size) const {
    return imageBytes(size.width, size.height, 1) > 0 && model.kind() >= ModelKind::Rgb &&
           model.kind() <= ModelKind::Bitonal;
}

} // namespace Pictor
