/*
 * Describes PCX to the codec framework and creates the codec; content is recognized by the header
 * alone, and canWrite says in advance which models and sizes the writer takes.
 */
#include "Pictor/Codecs/Pcx/PcxCodec.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {8100};
constexpr const char* extensions[] = {"pcx"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,PcxFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({0, StreamingFeature}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 8101,
    .descriptionText = 8102,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createPcxCodec() { return std::make_unique<PcxFormatCodec>(); }

PcxFormatCodec::PcxFormatCodec() : StreamingCodec(facts) {}

FileTest PcxFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    return PcxHeader::test(file);
}

// Mirrors the limits that PcxWriteFileFrame enforces by throwing, so the two have to be kept in
// step. A 65536 x 1 image fails whatever its model is.
bool PcxFormatCodec::canWrite(const DataModel& model, const Size2i& size) const {
    if (std::min(size.width, size.height) < 1 || std::max(size.width, size.height) > Pcx::longestWrittenSide)
        return false;
    if (model.pixelSizeCode() != pixelSizeOf(model.kind())) return false;
    if (model.kind() == ModelKind::Bitonal) return model.bitsUsed() == 1;
    return (model.kind() == ModelKind::Palette || model.kind() == ModelKind::Gray) && model.bitsUsed() == 8;
}

} // namespace Pictor
