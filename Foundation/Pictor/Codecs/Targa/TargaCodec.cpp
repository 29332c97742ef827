/*
 * Describes Targa to the codec framework and decides which files it reads and which images it
 * writes. Recognition parses the whole header, so its verdict also covers depths that cannot be
 * decoded.
 */
#include "Pictor/Codecs/Targa/TargaCodec.h"

#include "Pictor/Codecs/Targa/TargaFormat.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {13103};
constexpr const char* extensions[] = {"tga"};
// Targa has no magic number at its start, and the signature at its end is optional, hence the weak
// signature.
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,TargaFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({0, StreamingFeature}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 13100,
    .descriptionText = 13101,
    .creditsText = 13102,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
    .hasWeakSignature = true,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createTargaCodec() { return std::make_unique<TargaFormatCodec>(); }

TargaFormatCodec::TargaFormatCodec() : StreamingCodec(facts) {}

FileTest TargaFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    TargaHeader header;
    return readHeader(header, file);
}

bool TargaFormatCodec::canWrite(const DataModel& model, const Size2i& size) const {
    // Sides run from 1 to 65534, the same range that the write frame accepts in `setSize`.
    if (std::min(size.width, size.height) < 1 ||
        std::max(size.width, size.height) > Targa::longestWrittenSide)
        return false;
    if (model.kind() == ModelKind::Rgb) return model.bitsUsed() == 24 || model.bitsUsed() == 32;
    // Palette indexes and gray values take one byte each, so no other depth fits.
    return (model.kind() == ModelKind::Palette || model.kind() == ModelKind::Gray) && model.bitsUsed() == 8;
}

} // namespace Pictor
