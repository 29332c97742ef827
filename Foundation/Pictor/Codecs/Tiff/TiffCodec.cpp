/*
 * Describes the TIFF codec to the framework and decides what it accepts. For reading,
 * testContent() walks the directories of a file and sums them up in one verdict; for writing,
 * canWrite() looks the model up in a fixed table. Opening and the rest of the work are left to
 * StreamingCodec, with a check for seekable streams in front.
 */
#include "Pictor/Codecs/Tiff/TiffCodec.h"

#include "Pictor/Codecs/Tiff/TiffProperties.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {14103, 14104};
constexpr auto propertyNameTexts = supportedTiffNameTexts(TiffDialect::Plain);
constexpr const char* extensions[] = {"tif"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,5,114,0,001,TiffFormatCodec,PICTORRELEASE",
    .accessModes = CodecAccess::Reads | CodecAccess::Writes,
    .features = bitSet({0, 1, 2, 3, 4, 5, StreamingFeature}),
    .properties = bitSet({PropertyId::Compression, PropertyId::Density, PropertyId::DataOrganization,
                          PropertyId::Association, PropertyId::Transparency}),
    .nameText = 14100,
    .descriptionText = 14101,
    .creditsText = 14102,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = propertyNameTexts,
    .fileExtensions = extensions,
};

// One row is a combination that can be written. The used bits are not part of it, so a gray model
// with 4 used bits in a pixel of 8 matches the Gray row.
constexpr struct WrittenModel {
    ModelKind kind;
    PixelSize size;
    SampleFormat format;

    bool operator==(const WrittenModel&) const = default;
} writtenModels[] = {
    {ModelKind::Bitonal, PixelSize::Bits1, SampleFormat::Unsigned},
    {ModelKind::Gray, PixelSize::Bits8, SampleFormat::Unsigned},
    {ModelKind::Palette, PixelSize::Bits8, SampleFormat::Unsigned},
    {ModelKind::Rgb, PixelSize::Bits32, SampleFormat::Unsigned},
    {ModelKind::Plain, PixelSize::Bits16, SampleFormat::Unsigned},
    {ModelKind::Plain, PixelSize::Bits16, SampleFormat::Signed},
    {ModelKind::Plain, PixelSize::Bits32, SampleFormat::Signed},
    {ModelKind::Plain, PixelSize::Bits32, SampleFormat::Float},
    {ModelKind::Gray16i, PixelSize::Bits16, SampleFormat::Unsigned},
    {ModelKind::Gray16i, PixelSize::Bits16, SampleFormat::Signed},
    {ModelKind::Gray16i, PixelSize::Bits16, SampleFormat::Unsigned16},
    {ModelKind::Gray16i, PixelSize::Bits16, SampleFormat::Signed16},
    {ModelKind::Gray32i, PixelSize::Bits32, SampleFormat::Unsigned},
    {ModelKind::Gray32i, PixelSize::Bits32, SampleFormat::Signed},
    {ModelKind::Gray32f, PixelSize::Bits32, SampleFormat::Float},
};

} // namespace

std::unique_ptr<ImageFormatCodec> createTiffCodec() { return std::make_unique<TiffFormatCodec>(); }

TiffFormatCodec::TiffFormatCodec(LzwSupport lzw) : StreamingCodec(facts), m_lzw(lzw) { initializeLibtiff(); }

FileTest TiffFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    bool hasFrames = false, isForQBCodec = false;
    const bool isTiff = TiffHandle::forEachDirectory(file, [&](TIFF* tiff) {
        // Evaluated for each directory visited, since a single mismatch gives the whole file to
        // the other codec. Frames are counted until the first directory that has some.
        isForQBCodec |= isBandListMismatch(TiffDirectory(tiff));
        hasFrames = hasFrames || countDirectoryFrames(tiff, m_lzw) > 0;
    });
    // This comes before the frame check, so a file for the other codec is turned down even if its
    // frames are readable here.
    if (!isTiff || isForQBCodec) return FileOfOtherFormat;
    return hasFrames ? FileReadable : FileEncodingUnsupported;
}

std::unique_ptr<ReadImageFileInterface> TiffFormatCodec::openRead(DataStreamInterface* stream) const {
    // A null stream passes this check and goes on to the base class.
    if (stream && !dynamic_cast<SeekableDataStreamInterface*>(stream))
        throw new PICTORException(AsciiStringBuffer("Non-seekable streaming interface used"));
    return StreamingCodec::openRead(stream);
}

// Sides run from 1 to INT32_MAX - 1, and the model must equal a table row in all three fields. The
// area is not judged here: 66000 by 66000 passes and is refused when it is written.
bool TiffFormatCodec::canWrite(const DataModel& model, const Size2i& size) const {
    const auto isSide = [](int side) { return side >= 1 && side < INT32_MAX; };
    const WrittenModel wanted{model.kind(), model.pixelSizeCode(), model.sampleFormat()};
    return isSide(size.width) && isSide(size.height) && std::ranges::count(writtenModels, wanted) > 0;
}

bool TiffFormatCodec::propertyName(unsigned index, StringBuffer& text) const {
    return tiffPropertyName(index, TiffDialect::Plain, text);
}

} // namespace Pictor
