/*
 * Describes the bitmap codec to the framework and decides what it accepts. The facts table gives
 * the base class its names, extensions and abilities; reading and writing are left to the two file
 * classes named in the header. Added here are the test of a file's content, which is that of its
 * header, and the choice of the models and sizes that can be written.
 */
#include "Pictor/Codecs/Bmp/BmpCodec.h"

#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"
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

std::unique_ptr<ImageFormatCodec> createBmpCodec() { return std::make_unique<BmpFormatCodec>(); }

BmpFormatCodec::BmpFormatCodec() : StreamingCodec(facts) {}

FileTest BmpFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    return BmpHeader().read(file);
}

bool BmpFormatCodec::canWrite(const DataModel& model, const Size2i& size) const {
    // The size of a pixel in memory and the bits used of it are checked separately: a palette of 4
    // bits still has 8-bit pixels here.
    const auto isStored = [&](PixelSize pixelSize, std::initializer_list<std::uint32_t> depths) {
        return model.pixelSizeCode() == pixelSize &&
               std::find(depths.begin(), depths.end(), model.bitsUsed()) != depths.end();
    };
    // The file's own size field has 32 bits.
    constexpr std::uint64_t maxPixelBytes = 0xFFFFFFFF - 2048;
    // Rgb pixels take 32 bits in memory but are counted with 24 for the file.
    const int storedBits = model.kind() == ModelKind::Rgb ? 24 : model.bitsPerPixel();
    // The product is formed in 64 bits, so it can't wrap before the comparison. An Rgb image of
    // 40000 x 40000 needs 120,000 * 40,000 = 4,800,000,000 bytes and is refused.
    if (imageBytes(size.width, size.height, 1) == 0 ||
        Bmp::stride(size.width, storedBits) * std::uint64_t(size.height) > maxPixelBytes)
        return false;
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
