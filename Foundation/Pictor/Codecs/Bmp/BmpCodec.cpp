#include "Pictor/Codecs/Bmp/BmpCodec.h"

#include "Pictor/Codecs/BoundedReader.h"
#include "Pictor/Codecs/CodecProperties.h"
#include "Pictor/Pixels/Geometry.h"

#include <algorithm>

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {101, 102, 103};
constexpr const char* extensions[] = {"bmp", "dib"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,BmpFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({0, StreamingFeature}),
    .properties = bitSet({PropertyId::Density, PropertyId::Correlation}),
    .nameText = 104,
    .descriptionText = 105,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
};

} // namespace

BmpFormatCodec::BmpFormatCodec() : StreamingCodec(facts) {}

FileTest BmpFormatCodec::testFile(const FileSpecifier& file, ReadArgument*) const {
    if (file.kind() != FileSpecifier::file) return FileOfOtherFormat;
    const auto stream = std::dynamic_pointer_cast<SeekableDataStreamInterface>(ReadSource(file).open());
    if (!stream) return FileOfOtherFormat;
    BoundedReader reader(*stream);
    return BmpHeader().read(reader);
}

bool BmpFormatCodec::canWrite(const DataModel& model, const Size2i& size) const {
    const auto isStored = [&](PixelSize pixelSize, std::initializer_list<std::uint32_t> depths) {
        return model.pixelSizeCode() == pixelSize &&
               std::find(depths.begin(), depths.end(), model.bitsUsed()) != depths.end();
    };
    // The file's own size field has 32 bits.
    constexpr std::uint64_t maxPixelBytes = 0xFFFFFFFF - 2048;
    const std::uint64_t pixels = imageBytes(size.width, size.height, 1);
    if (pixels == 0 || 3 * pixels + 3 * std::uint64_t(size.height) > maxPixelBytes) return false;
    switch (model.kind()) {
    case ModelKind::Rgb:
        return isStored(PixelSize::Bits32, {24, 32});
    case ModelKind::Palette:
    case ModelKind::Gray:
        return isStored(PixelSize::Bits8, {2, 4, 8});
    case ModelKind::Bitonal:
        return isStored(PixelSize::Bits1, {1});
    default:
        return false;
    }
}

} // namespace Pictor
