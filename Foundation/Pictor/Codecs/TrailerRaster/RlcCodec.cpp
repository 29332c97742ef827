/*
 * Recognizes RLC files by their runs, unpacks these into bitonal rows, and gathers the frames of a
 * file and of those it refers to. The constructor of the read file goes through the trailer once
 * and fills two parallel lists, the files with the pixels and the entries with the properties. The
 * frame method combines both under one index. Pixels may thus come from another file, while the
 * properties are read from the main file, where the offsets of the entries apply.
 */
#include "Pictor/Codecs/TrailerRaster/RlcCodec.h"

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Codecs/Streams/CodecPaths.h"
#include "Pictor/Codecs/TrailerRaster/TrailerProperties.h"
#include "Pictor/Rows/BitRuns.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {12103};
constexpr const char* extensions[] = {"rlc"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,RlcFormatCodec,PICTORRELEASE",
    .features = bitSet({0, 4}),
    .properties = bitSet({PropertyId::Correlation}),
    .nameText = 12100,
    .descriptionText = 12101,
    .creditsText = 12102,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = rlcPropertyNames,
    .fileExtensions = extensions,
    .isMultiFile = true,
    .canCreateFiles = false,
};

// Both sides have to be from 1 to 32767. This also refuses the 0 x 0 that readStoredSize returns
// for a file that is too short.
bool isRlcSize(const Size2i& size) {
    return std::min(size.width, size.height) >= 1 && std::max(size.width, size.height) <= INT16_MAX;
}

// The format has no signature: a file is told by its runs, which have to rise within each row.
bool hasRlcStructure(const BoundedReader& file, bool hasTrailer) {
    const Size2i size = readStoredSize(file);
    // A row takes 2 bytes for its count and at most 2 for each pixel of the width. For 100 x 20
    // this allows 40 to 2 * 20 * 101 = 4040 bytes, a trailer and its blocks included.
    const std::uint64_t leastBytes = 2 * std::uint64_t(size.height);
    if (!isRlcSize(size) || file.size() < leastBytes ||
        file.size() > leastBytes * std::uint64_t(size.width + 1))
        return false;
    // With a trailer, fewer rows have to prove the format: all 60 of 60, 100 of 200, 250 of 1000.
    const int rows = hasTrailer ? std::min(std::max(100, size.height / 4), size.height) : size.height;
    ByteCursor input(file, storedSizeBytes);
    for (int y = 0; y < rows; ++y) {
        const int runs = input.big<std::uint16_t>();
        // A single row without runs is refused, because six bytes with a zero count say too little
        // about the format.
        if (input.hasFailed() || (runs == 0 && rows == 1)) return false;
        // Equal positions pass, so runs may touch or be empty. Edges 0, 4, 3, 5 fail at the 3.
        // Each row starts again from 0.
        for (int edge = 0, previous = 0; edge < 2 * runs; ++edge) {
            const int position = input.big<std::uint16_t>();
            if (input.hasFailed() || position < previous || position > size.width) return false;
            previous = position;
        }
    }
    return true;
}

// A row with too many runs or with one outside it is white, and so are all after it.
class RlcRowIterator : public SequentialRowIterator {
public:
    RlcRowIterator(const FrameDescription& frame, BoundedReader file)
        : SequentialRowIterator(frame), m_input(std::move(file)) {}

private:
    bool restart() override { return m_input.seek(storedSizeBytes); }
    bool decodeRow(int, std::uint8_t* pixels) override {
        if (paintRuns(pixels)) return true;
        // The runs before the bad one may already be painted, so the whole row is filled again.
        fillMissingPixels(m_frame, pixels, width());
        return false;
    }
    bool paintRuns(std::uint8_t* pixels) {
        const int runs = m_input.big<std::uint16_t>();
        // Runs with a white pixel between them number at most 10 in a width of 20, and 11 in one
        // of 21.
        if (runs > (width() + 1) / 2) return false;
        for (int run = 0; run < runs; ++run) {
            const int start = m_input.big<std::uint16_t>();
            const int end = m_input.big<std::uint16_t>();
            if (start > end || end > width()) return false;
            // Positions count from the right, while pixels are set from the left. In a width of
            // 20, the run from 0 to 3 starts at pixel 17 and is 3 long. The check above keeps both
            // numbers from being negative.
            setBitRun(pixels, 1, width() - end, end - start);
        }
        // Reading past the end of the file is noticed here, once for the whole row, and makes the
        // row white too.
        return !m_input.hasFailed();
    }

    ByteCursor m_input;
};

class RlcReadFileFrame : public TrailerFrame<TrailerFormat::Rlc> {
public:
    // `entries` are those of the trailer of `mainFile` that give this frame its properties.
    RlcReadFileFrame(const ReadSource& source, FrameDescription description, BoundedReader pixelFile,
                     BoundedReader mainFile, std::vector<TrailerEntry> entries)
        : TrailerFrame(source, std::move(description)), m_pixelFile(std::move(pixelFile)),
          m_mainFile(std::move(mainFile)), m_entries(std::move(entries)) {}

    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        return std::make_unique<RlcRowIterator>(m_description, m_pixelFile);
    }

private:
    void addProperties(FormatCodecPropertySetIterator& list) const override {
        for (const TrailerEntry& entry : m_entries) {
            // The offsets of the entries count in the main file, even when the pixels come from
            // another one.
            addImageProperties(m_mainFile, entry, list);
            addRasterEdits(m_mainFile, entry, list);
        }
    }

    const BoundedReader m_pixelFile;
    const BoundedReader m_mainFile;
    const std::vector<TrailerEntry> m_entries;
};

} // namespace

std::unique_ptr<ImageFormatCodec> createRlcCodec() { return std::make_unique<RlcFormatCodec>(); }

RlcFormatCodec::RlcFormatCodec() : StreamingCodec(facts) {}

FileTest RlcFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    const bool hasTrailer = readTrailer(file, TrailerFormat::Rlc).has_value();
    // A trailer whose image fails the test still tells the format, so the file is called truncated
    // and not foreign.
    if (hasRlcStructure(file, hasTrailer)) return FileReadable;
    return hasTrailer ? FileTruncated : FileOfOtherFormat;
}

RlcReadFile::RlcReadFile(const ReadSource& source) : ReadFileBase(source), m_file(source.open()) {
    const std::optional<Trailer> trailer = readTrailer(m_file, TrailerFormat::Rlc);
    // Without a trailer, an open file keeps the list that the base class has made. With one, the
    // list is built anew from the entries below.
    if (trailer || !m_file.isOpen()) m_files.clear();
    if (trailer) m_trailer = *trailer;
    for (const TrailerEntry& entry : m_trailer) {
        const auto file = entry.kind == TrailerEntryKind::ImageHeader ? source.file() : findReference(entry);
        if (!file) continue;
        // Both lists grow together, so that one index fits both. A reference that is not found is
        // left out of both.
        m_files.push_back(*file);
        m_frameEntries.push_back(entry);
    }
}

// The name comes from the file, so it must not choose the folder.
std::optional<FileSpecifier> RlcReadFile::findReference(const TrailerEntry& entry) const {
    const std::optional<PlacementBlock> block = PlacementBlock::read(m_file, entry);
    // A stream has no folder in which to look for siblings, so its references are dropped.
    if (!block || m_source.stream()) return {};
    const std::u16string path = AsciiStringBuffer(block->fileName.c_str()).wide();
    // "D:\OLD\DETAIL.RLC" is cut to "DETAIL.RLC". For a name without a separator, npos + 1 is 0,
    // and the whole name is kept.
    const auto sibling = findSiblingFile(m_source.file(), path.substr(path.find_last_of(u"/\\:") + 1));
    if (sibling && codec()->testFile(*sibling, nullptr) == FileReadable) return sibling;

    FileSpecifier found;
    ReadArgument* const resolver = m_source.argument();
    // The resolver gets the path as it is written in the file, folders included, and decides
    // itself which file to return.
    if (resolver && resolver->findRelatedFile(codec(), m_source.file(), StringBuffer(path), found))
        return found;
    return {};
}

std::unique_ptr<ReadImageFileFrameInterface> RlcReadFile::frame(int index) {
    if (index < 0 || index >= frameCount()) return nullptr;
    std::vector<TrailerEntry> entries;
    if (!m_frameEntries.empty()) entries.push_back(m_frameEntries[std::size_t(index)]);
    const bool isReference = !entries.empty() && entries[0].kind == TrailerEntryKind::ImageReference;
    const BoundedReader pixelFile = isReference ? BoundedReader(m_files[std::size_t(index)]) : m_file;
    const Size2i size = readStoredSize(pixelFile);
    if (!isRlcSize(size)) return nullptr;

    auto description = FrameDescription::of(ModelKind::Bitonal, size.width, size.height);
    description.index = index;
    // Only a first frame with its pixels in the main file keeps the side cars of its description.
    if (index > 0 || isReference) description.sideCars.reset();
    // The edits of the trailer belong to frame 0. They follow its own entry in the list, and other
    // frames get none.
    for (const TrailerEntry& entry : m_trailer)
        if (index == 0 && entry.kind == TrailerEntryKind::RasterEdits) entries.push_back(entry);
    return std::make_unique<RlcReadFileFrame>(m_source, description, pixelFile, m_file, entries);
}

} // namespace Pictor
