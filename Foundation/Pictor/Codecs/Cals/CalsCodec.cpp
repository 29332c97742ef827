/*
 * Presents CALS raster files to the codec framework: a constant table of facts describes the
 * format, and the overrides decide what may be written, which properties exist and whether a file
 * is readable. The last two rest on CalsHeader, which knows the keywords and parses the records.
 */
#include "Pictor/Codecs/Cals/CalsCodec.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {1100, 1101, 1102, 1103, 1104, 1118};
constexpr const char* extensions[] = {"cal", "gp4"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,CalsFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({0, StreamingFeature}),
    .properties = bitSet({PropertyId::Density, PropertyId::Correlation}),
    .nameText = 1105,
    .descriptionText = 1116,
    .creditsText = 1117,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createCalsCodec() { return std::make_unique<CalsFormatCodec>(); }

CalsFormatCodec::CalsFormatCodec() : StreamingCodec(facts) {}

bool CalsFormatCodec::canWrite(const DataModel& model, const Size2i&) const {
    return model.pixelSizeCode() == PixelSize::Bits1;
}

bool CalsFormatCodec::supportsProperty(int id, const StringBuffer* name) const {
    if (id != PropertyId::CodecSpecific) return StreamingCodec::supportsProperty(id, name);
    return name && CalsHeader::recordNamed(name->utf8());
}

FileTest CalsFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    // The raster type is record 6, so the file needs 6 * 128 + 128 = 896 bytes. A new CalsHeader
    // already holds valid keywords; without this test an empty file would leave them in place and
    // be taken for CALS.
    if (!file.holds(std::size_t(CalsRecord::RasterType) * CalsHeader::recordBytes, CalsHeader::recordBytes))
        return FileOfOtherFormat;
    CalsHeader header;
    header.read(file);
    const bool namesDocument =
        header.hasKeyword(CalsRecord::SourceDocument) || header.hasKeyword(CalsRecord::DestinationDocument);
    if (!namesDocument || !header.hasKeyword(CalsRecord::RasterType)) return FileOfOtherFormat;
    return header.rasterType() == CalsHeader::untiledType ? FileReadable : FileEncodingUnsupported;
}

} // namespace Pictor
