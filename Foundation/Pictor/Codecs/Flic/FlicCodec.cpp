/*
 * Connects the FLIC decoder to the codec framework. Opening a file reads the frame count from its
 * header; asking for a frame hands the source to OneFrameReadFile, which joins FlicDecoder and
 * FlicRowIterator. The iterator only copies rows out of the picture that the decoder holds.
 */
#include "Pictor/Codecs/Flic/FlicCodec.h"

#include "Pictor/Codecs/Flic/FlicDecoder.h"
#include "Pictor/Codecs/Framework/SimpleCodec.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {3103, 3104};
constexpr const char* extensions[] = {"flc"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,FlicFormatCodec,PICTORRELEASE",
    .features = bitSet({0}),
    .nameText = 3100,
    .descriptionText = 3101,
    .creditsText = 3102,
    .extensionTexts = extensionTexts,
    .fileExtensions = extensions,
};

class FlicRowIterator : public SequentialRowIterator {
public:
    FlicRowIterator(const FlicDecoder& decoder, const BoundedReader&)
        : SequentialRowIterator(decoder), m_decoder(decoder) {}

private:
    bool restart() override {
        // A damaged frame is reported but still delivered, with the rows as far as they were
        // decoded.
        if (!m_decoder.isWhole()) noteFlaw();
        return true;
    }
    bool decodeRow(int y, std::uint8_t* pixels) override {
        std::copy_n(m_decoder.row(y), width(), pixels);
        return true;
    }

    // Not owned: the decoder must outlive the iterator.
    const FlicDecoder& m_decoder;
};

} // namespace

FlicReadFile::FlicReadFile(const ReadSource& source)
    : ReadFileBase(source), m_frameCount(Flic::frameCount(source.open())) {}

std::unique_ptr<ReadImageFileFrameInterface> FlicReadFile::frame(int index) {
    return OneFrameReadFile<FlicDecoder, FlicRowIterator>(m_source).frame(index);
}

std::unique_ptr<ImageFormatCodec> createFlicCodec() { return std::make_unique<FlicFormatCodec>(); }

FlicFormatCodec::FlicFormatCodec() : FileCodec(facts) {}

bool FlicFormatCodec::canWrite(const DataModel& model, const Size2i&) const {
    return model.pixelSizeCode() == PixelSize::Bits8;
}

FileTest FlicFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    // Looks at the magic number alone; a file with damaged content passes here and fails in
    // FlicDecoder::read.
    return Flic::hasMagic(file) ? FileReadable : FileOfOtherFormat;
}

} // namespace Pictor
