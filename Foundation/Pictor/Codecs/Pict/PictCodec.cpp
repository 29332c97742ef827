/*
 * Fits the picture decoder into the codec framework. testContent turns down files that begin like
 * another format and otherwise has a temporary decoder read the whole picture. frame reads the
 * picture again into a decoder that moves into the frame object, and the row iterators made there
 * draw from it without going back to the file. An iterator keeps a reference to that decoder, so
 * the frame has to outlive it.
 */
#include "Pictor/Codecs/Pict/PictCodec.h"

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Pict/PictDecoder.h"

#include <algorithm>

namespace Pictor {

using namespace std::string_view_literals;

namespace {

constexpr int extensionTexts[] = {10103, 10104};
constexpr const char* extensions[] = {"pct"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,PictFormatCodec,PICTORRELEASE",
    .features = bitSet({0}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 10100,
    .descriptionText = 10101,
    .creditsText = 10102,
    .extensionTexts = extensionTexts,
    .unknownExtension = UnknownExtension::Last,
    .fileExtensions = extensions,
};

// Anything may stand before a picture, and what blank areas of other formats compress to can look like one.
constexpr std::string_view otherSignatures[] = {
    "\x89PNG"sv,          "\xFF\xD8\xFF"sv,     "GIF8"sv, "8BPS"sv,         "DDS "sv, "NITF"sv,
    "\x76\x2F\x31\x01"sv, "\xFF\x4F\xFF\x51"sv, "#?"sv,   "\0\0\0\x0CjP"sv,
};

class PictRowIterator : public SequentialRowIterator {
public:
    explicit PictRowIterator(const PictDecoder& decoder)
        : SequentialRowIterator(decoder), m_decoder(decoder) {}

private:
    // A row is drawn from records in memory and does not depend on the row before, so there is
    // nothing to rewind.
    bool restart() override { return true; }
    bool decodeRow(int y, std::uint8_t* pixels) override {
        m_decoder.drawRow(y, pixels);
        return true;
    }

    const PictDecoder& m_decoder;
};

// Its only properties are the side-cars: every id finds the first of them.
class PictReadFileFrame : public ReadFrameBase {
public:
    // Bases are initialized before members, so the base sees the decoder before the move empties
    // it.
    PictReadFileFrame(const ReadSource& source, PictDecoder decoder)
        : ReadFrameBase(source, decoder), m_decoder(std::move(decoder)) {}

    void getPalette(int count, unsigned char* colors) const override {
        // A request for more colors than the palette has leaves the buffer as it was.
        if (count <= paletteSize()) ReadFrameBase::getPalette(count, colors);
    }
    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        return std::make_unique<PictRowIterator>(m_decoder);
    }
    std::unique_ptr<FormatCodecPropertyInterface> property(const StringBuffer& name) const override {
        return copyOf(properties()->findByName(name));
    }
    std::unique_ptr<FormatCodecPropertyInterface> property(int) const override {
        return copyOf(sideCars().at(0));
    }

private:
    const PictDecoder m_decoder;
};

} // namespace

std::unique_ptr<ReadImageFileFrameInterface> PictReadFile::frame(int index) {
    PictDecoder decoder;
    if (index != 0 || decoder.read(m_source.open()) != FileReadable) return nullptr;
    return std::make_unique<PictReadFileFrame>(m_source, std::move(decoder));
}

std::unique_ptr<ImageFormatCodec> createPictCodec() { return std::make_unique<PictFormatCodec>(); }

PictFormatCodec::PictFormatCodec() : FileCodec(facts) {}

FileTest PictFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    // Eight bytes are enough for the longest signature, which has six. The sv suffix keeps the
    // zeros of that one: as a plain C string it would be empty, and an empty text starts any file.
    const std::string start = file.readText(0, 8);
    const bool isOther = std::ranges::any_of(
        otherSignatures, [&](std::string_view other) { return start.starts_with(other); });
    return isOther ? FileOfOtherFormat : PictDecoder().read(file);
}

} // namespace Pictor
