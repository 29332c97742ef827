/*
 * Makes the DDS codec known to the framework: the table of facts goes to the base class, which the
 * header gives the reader and writer types. A file is tested by opening a temporary data set, so
 * the checks that accept it are those that the reader applies later.
 */
#include "Pictor/Codecs/Dds/DdsCodec.h"

#include "Pictor/Codecs/Dds/DdsDataSet.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {28100};
constexpr const char* extensions[] = {"dds"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,DDSFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({3, 4}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 28102,
    .descriptionText = 28103,
    .creditsText = 28104,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
    .frameRelation = FrameRelation::TextureLevels,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createDdsCodec() { return std::make_unique<DDSFormatCodec>(); }

DDSFormatCodec::DDSFormatCodec() : FileCodec(facts) {}

FileTest DDSFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    return DDSDataSet().open(file);
}

} // namespace Pictor
