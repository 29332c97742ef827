/*
 * Describes the DEM format to the codec framework, recognizes its files and decides which images
 * can be written as one. Reading and writing themselves are left to the two file classes that
 * DemFormatCodec passes to its base.
 */
#include "Pictor/Codecs/Dem/DemCodec.h"

#include "Pictor/Codecs/Dem/DemBuilder.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {19103};
constexpr const char* extensions[] = {"dem"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,DemFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({0, 2, 3, 5}),
    .properties = bitSet({PropertyId::Association, PropertyId::Transparency}),
    .nameText = 19100,
    .descriptionText = 19101,
    .creditsText = 19102,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = demPropertyNameTexts,
    .fileExtensions = extensions,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createDemCodec() { return std::make_unique<DemFormatCodec>(); }

DemFormatCodec::DemFormatCodec() : FileCodec(facts) {}

// Building the data set parses only the header records, so the profiles are not walked at this
// point.
FileTest DemFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    DEMDataSet dataSet(file);
    return testDem(dataSet);
}

// Takes nothing but single 32-bit floats, plain or gray, because the builder works on rows of
// float. Both sides must be from 1 to 999999, the most that a six-character field can count.
bool DemFormatCodec::canWrite(const DataModel& model, const Size2i& size) const {
    return std::min(size.width, size.height) >= 1 &&
           std::max(size.width, size.height) <= DEMBuilder::maxSide &&
           (model.kind() == ModelKind::Plain || model.kind() == ModelKind::Gray32f) &&
           model.pixelSizeCode() == PixelSize::Bits32 && model.sampleFormat() == SampleFormat::Float;
}

} // namespace Pictor
