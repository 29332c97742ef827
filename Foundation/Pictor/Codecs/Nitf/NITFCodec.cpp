/*
 * Presents the images of a NITF data set as frames that deliver rows, regions or tiles. A frame
 * takes its description from an image header and one band, or from all three bands of a color
 * image. JPEG 2000 images are read through a codestream opened with the frame; the others go
 * through a block reader chosen by their coding, one for each row iterator and one kept for tiles.
 * The codec accepts a file only when its data set yields a frame.
 */
#include "Pictor/Codecs/Nitf/NITFCodec.h"

#include "Pictor/Codecs/Nitf/NITFJpegReader.h"
#include "Pictor/Codecs/Nitf/NITFProperties.h"
#include "Pictor/Codecs/Nitf/NITFRowIterator.h"
#include "Pictor/Codecs/Nitf/NITFUncompressedReader.h"
#include "Pictor/Codecs/Nitf/NITFVqReader.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

// Frames with larger square blocks don't offer tile access.
constexpr int largestTileSide = 1024;

constexpr int extensionTexts[] = {24103};
constexpr const char* extensions[] = {"ntf"};
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,0,114,0,001,NITFFormatCodec,PICTORELEASE",
    .features = bitSet({0, 1, 2, 3, 4}),
    .properties = bitSet({PropertyId::Correlation, PropertyId::SampleFormat, PropertyId::VoidData}),
    .nameText = 24100,
    .descriptionText = 24101,
    .creditsText = 24102,
    .extensionTexts = extensionTexts,
    .unknownExtension = UnknownExtension::Nothing,
    .fileExtensions = extensions,
};

// Bits per sample decide first: a palette counts only at 8 bits, and real values matter only at
// 12, 16 and 32. What is not listed, such as 64 bits, becomes Plain, and `describeBand` then adds
// the pixel size.
ModelKind modelKindOf(const NITFImageHeader& image, const NITFBandInfo& band) {
    const bool isReal = image.valueType == NITFValueType::Real;
    switch (image.bitsPerSample) {
    case 1:
        return ModelKind::Bitonal;
    case 8:
        return image.representation == NITFRepresentation::Palette && !band.palette.empty()
                   ? ModelKind::Palette
                   : ModelKind::Gray;
    case 12:
    case 16:
        return isReal ? ModelKind::Gray16f : ModelKind::Gray16i;
    case 32:
        return isReal ? ModelKind::Gray32f : ModelKind::Gray32i;
    default:
        return ModelKind::Plain;
    }
}

void describeBand(FrameDescription& frame, const NITFImageHeader& image, const NITFBandInfo& band) {
    frame.setModel(modelKindOf(image, band));
    if (image.bitsPerSample == 64) frame.pixelSizeCode = PixelSize::Bits64;
    // Samples may use fewer bits than they occupy: 11 in 16 gives 11. A header that claims more
    // than the stored width is held to that width.
    frame.bitsPerPixel = std::uint32_t(std::min(image.actualBits, image.bitsPerSample));
    frame.palette = band.palette;
    if (frame.modelKind == ModelKind::Bitonal) {
        // Without a table 0 is black, whereas a frame without a palette would show it white.
        if (frame.palette.size() < 6) frame.palette = {0, 0, 0, 255, 255, 255};
        // Two colors of three bytes are all that one bit can select, so a longer table is cut.
        frame.palette.resize(6);
    }
    frame.fillValue.set(PixelType::Plain64, image.padSample());
}

FrameDescription describeFrame(const NITFDataSet& dataSet, int index) {
    const NITFImageHeader* const image = dataSet.getFrameImageHeader(index);
    // Thrown while the frame's base class is being built, so the constructor's later use of the
    // header pointer is reached only when there is an image.
    if (!image) throw new PICTORException(u"This frame can't be opened.");
    FrameDescription frame{.width = image->columns, .height = image->rows, .index = index};
    const int band = dataSet.getFrameBand(index);
    if (band == NITFDataSet::compositeBand) {
        const auto pad = std::uint8_t(image->padSample());
        frame.setModel(ModelKind::Rgb);
        // One pad value serves all three colors, and the pixel stays opaque: a pad of 0 gives
        // solid black.
        frame.fillValue.set(PixelType::Rgba, std::array<std::uint8_t, 4>{pad, pad, pad, 255});
    } else {
        describeBand(frame, *image, image->bands[std::size_t(band)]);
    }
    frame.dataType = SampleFormat::Unsigned;
    if (image->valueType == NITFValueType::Signed) frame.dataType = SampleFormat::Signed;
    if (image->valueType == NITFValueType::Real) frame.dataType = SampleFormat::Float;
    return frame;
}

} // namespace

// The order matters: `describeFrame` has rejected a bad index before the header is dereferenced,
// and `m_image` is set before the codestream is opened from it. `m_jpeg2000` stays empty for other
// codings.
NITFReadFileFrame::NITFReadFileFrame(const ReadSource& source, const NITFDataSet& dataSet, int index)
    : SearchingAllProperties(source, describeFrame(dataSet, index)), m_dataSet(dataSet),
      m_image(*dataSet.getFrameImageHeader(index)),
      m_jpeg2000(m_image.isJpeg2000Readable()
                     ? NITFJ2K::openSegment(dataSet.file(), m_image, dataSet.getFrameBand(index))
                     : std::nullopt) {}

bool NITFReadFileFrame::supportsAccess(FrameAccess access) const {
    // When picking out a window is expensive, tiles and regions would each pay for it, so only
    // rows are offered.
    if (m_jpeg2000 && !m_jpeg2000->hasCheapWindows()) return access == FrameAccess::Rows;
    switch (access) {
    case FrameAccess::Rows:
        return true;
    case FrameAccess::Tiles:
        // `tileSize` is 0 for blocks that are not square, which leaves those frames without tile
        // access even though `readTile` can deliver them.
        return tileSize() > 0 && tileSize() <= largestTileSide;
    case FrameAccess::Regions:
        return m_image.coding() == NITFCoding::Uncompressed || m_image.coding() == NITFCoding::Jpeg2000;
    default:
        return false;
    }
}

std::unique_ptr<RowIteratorInterface> NITFReadFileFrame::createRowIterator() {
    // Each iterator gets a reader of its own, so reading rows does not disturb the one kept for
    // tiles.
    if (!m_image.isJpeg2000Readable()) return NITFRowIterator::create(m_description, m_image, createReader());
    return m_jpeg2000 ? std::make_unique<NITFJ2KRowIterator>(m_description, *m_jpeg2000) : nullptr;
}

bool NITFReadFileFrame::readTile(int tileRow, int tileColumn, unsigned char* buffer) {
    // The buffer must have room for a whole block even at the edge of the image, since all of it
    // is filled.
    if (!buffer || tileRow < 0 || tileRow >= m_image.blocksPerColumn || tileColumn < 0 ||
        tileColumn >= m_image.blocksPerRow)
        return false;
    const int width = m_image.blockWidth, height = m_image.blockHeight;
    const int x = tileColumn * width, y = tileRow * height;
    // Filled first, so that whatever the reader doesn't write, such as a masked block or the part
    // beside the image, keeps the fill value.
    fillMissingPixels(m_description, buffer, width * height);
    if (m_image.isJpeg2000Readable()) return readJpeg2000Tile(x, y, buffer);
    if (!m_tileReader) m_tileReader = createReader();
    const auto read = [&](int columns, int rows) {
        return m_tileReader->read({x, y, columns, rows, buffer, std::size_t(width)});
    };
    // The end of a file that is cut off may lack only what lies beside the image.
    return read(width, height) ||
           read(std::min(width, m_image.columns - x), std::min(height, m_image.rows - y));
}

// The codestream ends with the image, not with its last blocks.
bool NITFReadFileFrame::readJpeg2000Tile(int x, int y, std::uint8_t* pixels) {
    const Size2i size{std::min(m_image.blockWidth, m_image.columns - x),
                      std::min(m_image.blockHeight, m_image.rows - y)};
    // A block that lies wholly outside the image has no window and counts as a failure.
    if (!m_jpeg2000 || size.width < 1 || size.height < 1 || !m_jpeg2000->setWindow({{x, y}, size}))
        return false;
    bool isWhole = true;
    // Rows are placed a whole block's width apart although fewer pixels are decoded. A line that
    // fails does not stop the loop, so later lines still get their chance, but the tile is
    // reported as incomplete.
    for (int row = 0; row < size.height; ++row)
        isWhole &= m_jpeg2000->readLine(pixels + row * m_description.rowBytes(m_image.blockWidth));
    return isWhole;
}

void NITFReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    buildNitfPropertySet(m_dataSet, frameIndex(), list);
}

std::unique_ptr<NITFBlockReader> NITFReadFileFrame::createReader() const {
    switch (m_image.coding()) {
    case NITFCoding::Jpeg:
        return std::make_unique<NITFJpegReader>(m_dataSet, frameIndex());
    case NITFCoding::VectorQuantized:
        return std::make_unique<NITFVqReader>(m_dataSet, frameIndex());
    // Readable JPEG 2000 images don't get here, because both callers turn to the codestream before
    // they ask for a reader.
    default:
        return std::make_unique<NITFUncompressedReader>(m_dataSet, frameIndex());
    }
}

std::unique_ptr<ReadImageFileFrameInterface> NITFReadFile::frame(int index) {
    // Answers a bad index with null, before the frame's constructor could throw.
    if (index < 0 || index >= frameCount()) return nullptr;
    return std::make_unique<NITFReadFileFrame>(m_source, m_dataSet, index);
}

std::unique_ptr<ImageFormatCodec> createNitfCodec() { return std::make_unique<NITFFormatCodec>(); }

NITFFormatCodec::NITFFormatCodec() : FileCodec(facts) {}

bool NITFFormatCodec::canCreateFile(const FileSpecifier& file) const {
    const auto header = NITFFileHeader::read(BoundedReader(file));
    return header && header->countSegments(NITFSegmentType::Image) > 0;
}

bool NITFFormatCodec::supportsProperty(int id, const StringBuffer* name) const {
    if (id != PropertyId::CodecSpecific) return FileCodec::supportsProperty(id, name);
    if (!name || name->isEmpty()) return false;
    // The loop relies on `Text` being the last code; one added behind it would not be found. Band
    // representation is passed over, so its name is not reported as supported.
    for (int code = 1; code <= int(NITFCode::Text); ++code)
        if (NITFCode(code) != NITFCode::BandRepresentation && nitfIsPropertyName(NITFCode(code), *name))
            return true;
    return false;
}

bool NITFFormatCodec::getAuxiliaryText(int code, StringBuffer& text) const {
    return nitfPropertyNameText(NITFCode(code), text);
}

FileTest NITFFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    // Builds the whole data set, so a NITF file without a supported image counts as another
    // format, while `canCreateFile` accepts it on its header alone.
    return NITFDataSet(file).frameCount() > 0 ? FileReadable : FileOfOtherFormat;
}

} // namespace Pictor
