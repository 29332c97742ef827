#include "Pictor/Codecs/Png/PngCodec.h"

#include "Pictor/Codecs/BoundedReader.h"
#include "Pictor/Codecs/LocalizedText.h"
#include "Pictor/Codecs/Png/PngProperties.h"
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
    .fileExtensions = extensions,
};

} // namespace

PngFormatCodec::PngFormatCodec() : StreamingCodec(facts) {}

bool PngFormatCodec::supportsProperty(int id, const StringBuffer* name) const {
    if (id != PropertyId::CodecSpecific) return CodecBase::supportsProperty(id, name);
    if (!name || name->isEmpty()) return false;
    StringBuffer own;
    for (unsigned index = 0; propertyName(index, own); ++index)
        if (equalsText(own, *name)) return true;
    return false;
}

void PngFormatCodec::creditsText(StringBuffer& text) const {
    text = AsciiStringBuffer(png_get_copyright(nullptr));
}

bool PngFormatCodec::hasPropertyIndex(unsigned index) const { return index < PngPropertyIndex::Count; }

bool PngFormatCodec::propertyName(unsigned index, StringBuffer& text) const {
    if (!hasPropertyIndex(index)) return false;
    text = pngPropertyName(index);
    return true;
}

FileTest PngFormatCodec::testFile(const FileSpecifier& file, ReadArgument*) const {
    if (file.kind() != FileSpecifier::file) return FileOfOtherFormat;
    const ReadSource source(file);
    std::uint8_t signature[8];
    int delivered = 0;
    if (const auto stream = source.open()) stream->read(sizeof signature, signature, delivered);
    if (delivered != sizeof signature || png_sig_cmp(signature, 0, sizeof signature) != 0)
        return FileOfOtherFormat;
    try {
        PngReader reader(source.open());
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
