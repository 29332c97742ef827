/*
 * Registers GIF as a read-only streaming format and recognizes its files by their first six bytes.
 * The facts table describes the codec to the base class, which gets it on construction; opening a
 * stream adds one check and then hands over to the common openRead.
 */
#include "Pictor/Codecs/Gif/GifCodec.h"

#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {5103};
constexpr const char* extensions[] = {"gif"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,1,114,0,001,GifFormatCodec,PICTORRELEASE",
    .features = bitSet({0, StreamingFeature}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 5100,
    .descriptionText = 5101,
    .creditsText = 5102,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
    .canCreateFiles = false,
};

} // namespace

std::unique_ptr<ImageFormatCodec> createGifCodec() { return std::make_unique<GifFormatCodec>(); }

GifFormatCodec::GifFormatCodec() : StreamingCodec(facts) {}

std::unique_ptr<ReadImageFileInterface>
GifFormatCodec::openSeekableStream(DataStreamInterface* stream) const {
    // The cast also yields null for a null stream, so that throws too. The exception is thrown as
    // a pointer and must be caught as one.
    if (!dynamic_cast<SeekableDataStreamInterface*>(stream))
        throw new PICTORException(AsciiStringBuffer("Bad File name. Cannot open file."));
    return openRead(stream);
}

FileTest GifFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    const std::string signature = file.readText(0, 6);
    return signature == "GIF87a" || signature == "GIF89a" ? FileReadable : FileOfOtherFormat;
}

} // namespace Pictor
