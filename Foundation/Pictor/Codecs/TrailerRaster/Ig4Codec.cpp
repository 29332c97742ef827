/*
 * Recognizes IG4 files by their trailer and opens their single frame. The frame method of the read
 * file takes the size from the start of the file and the entries from the trailer, and readStrips
 * turns the strip table into one bounded piece of code for each strip. The frame object keeps
 * these with the file, so that it can hand the strips to a Group 4 row iterator and read its
 * properties from the trailer blocks later. The strips are checked before the frame is made.
 */
#include "Pictor/Codecs/TrailerRaster/Ig4Codec.h"

#include "Pictor/Codecs/Ccitt/Group4RowIterator.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Codecs/TrailerRaster/TrailerProperties.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {6103};
constexpr const char* extensions[] = {"ig4"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,Ig4FormatCodec,PICTORRELEASE",
    .features = bitSet({0}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 6100,
    .descriptionText = 6101,
    .creditsText = 6102,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = ig4PropertyNames,
    .fileExtensions = extensions,
    .canCreateFiles = false,
};

constexpr int mostStrips = 256;
// The table has room for 256 offsets however many are used, so 8 + 4 * 256 = 1032 bytes have to
// lie in the file.
constexpr std::uint64_t stripTableBytes = 8 + 4 * mostStrips;

struct Strips {
    std::vector<BoundedReader> code;
    int rowsPerStrip = 0;
};

std::optional<Strips> readStrips(const BoundedReader& file, const Trailer& trailer, int height) {
    // If a kind occurs twice, the later entry counts. The end of the strips is a position in the
    // file, not a length.
    std::optional<std::uint32_t> tableOffset, stripsEnd;
    for (const TrailerEntry& entry : trailer) {
        if (entry.kind == TrailerEntryKind::StripTable) tableOffset = entry.offset;
        if (entry.kind == TrailerEntryKind::EndOfStrips) stripsEnd = entry.lengthOrEnd;
    }
    if (!tableOffset || !file.holds(*tableOffset, stripTableBytes) || !stripsEnd || *stripsEnd > file.size())
        return {};

    ByteCursor table(file, *tableOffset);
    Strips strips;
    const int count = table.little<std::int16_t>();
    strips.rowsPerStrip = table.little<std::int16_t>();
    table.skip(4);
    // 3 strips of 16 rows cover a height of 40, but 3 of 13 give 39 and are refused. Zero or
    // negative rows fail here too, as the product is then below the height.
    if (count < 1 || count > mostStrips || count * strips.rowsPerStrip < height) return {};
    auto start = table.little<std::uint32_t>();
    for (int strip = 1; strip <= count; ++strip) {
        const std::uint32_t end = strip < count ? table.little<std::uint32_t>() : *stripsEnd;
        // Rising offsets keep end - start from wrapping around. As the last end is within the
        // file, all strips before it are as well.
        if (end <= start) return {};
        strips.code.push_back(file.slice(start, end - start));
        start = end;
    }
    return strips;
}

class Ig4ReadFileFrame : public TrailerFrame<TrailerFormat::Ig4> {
public:
    Ig4ReadFileFrame(const ReadSource& source, FrameDescription description, BoundedReader file,
                     Trailer trailer, Strips strips)
        : TrailerFrame(source, std::move(description)), m_file(std::move(file)),
          m_trailer(std::move(trailer)), m_strips(std::move(strips)) {}

    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        return std::make_unique<Group4RowIterator>(m_description, CcittBitOrder::LowBitFirst, m_strips.code,
                                                   m_strips.rowsPerStrip);
    }

private:
    // Each entry goes to both functions, since each of them ignores the kinds that it does not
    // handle.
    void addProperties(FormatCodecPropertySetIterator& list) const override {
        for (const TrailerEntry& entry : m_trailer) {
            addImageProperties(m_file, entry, list);
            addRasterEdits(m_file, entry, list);
        }
    }

    const BoundedReader m_file;
    const Trailer m_trailer;
    const Strips m_strips;
};

} // namespace

std::unique_ptr<ImageFormatCodec> createIg4Codec() { return std::make_unique<Ig4FormatCodec>(); }

Ig4FormatCodec::Ig4FormatCodec() : FileCodec(facts) {}

// The strip table is not looked at here: a file with a bad one is still told as IG4, but frame()
// returns null for it.
FileTest Ig4FormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    return readTrailer(file, TrailerFormat::Ig4) ? FileReadable : FileOfOtherFormat;
}

std::unique_ptr<ReadImageFileFrameInterface> Ig4ReadFile::frame(int index) {
    const BoundedReader file = m_source.open();
    const Size2i size = readStoredSize(file);
    const auto description = FrameDescription::of(ModelKind::Bitonal, size.width, size.height);
    const std::optional<Trailer> trailer = readTrailer(file, TrailerFormat::Ig4);
    if (index != 0 || !trailer || !description.hasValidSize()) return nullptr;
    const std::optional<Strips> strips = readStrips(file, *trailer, size.height);
    if (!strips) return nullptr;
    return std::make_unique<Ig4ReadFileFrame>(m_source, description, file, *trailer, *strips);
}

} // namespace Pictor
