/*
 * Offers each level of a DDS file as a frame whose rows run through the faces or slices from the
 * top. The file object opens the data set once and shares it with its frames and their properties,
 * which keeps it alive after the file object is gone. A frame makes row iterators, and these find
 * each row by its offset, read it and either decode, convert or copy it. The level travels as the
 * index in the frame description.
 */
#include "Pictor/Codecs/Dds/DdsReader.h"

#include "Pictor/Codecs/Dds/DdsDecoding.h"
#include "Pictor/Codecs/Dds/DdsProperties.h"
#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

using namespace Dds;

namespace {

// Delivers the rows of a region. Keeps the last stored row read, because four lines of a
// compressed image come from the same one.
class DDSRowIterator : public RegionRowIterator {
public:
    DDSRowIterator(const FrameDescription& frame, const DDSDataSet& data)
        : BasicRegionRowIterator(frame), m_data(data) {}

    void begin() override {
        BasicRegionRowIterator::begin();
        // Fails here and not at the first row that is missing, so no part of a level that is cut
        // off is delivered.
        if (!m_data.holdsLevel(m_frame.index)) throwMissingDdsData();
        m_storedOffset = 0;
    }

private:
    bool readRow(int y, std::uint8_t* pixels) override;

    // Not owned: the data set must outlive the iterator, and the frame that made it holds a share.
    const DDSDataSet& m_data;
    std::vector<std::uint8_t> m_stored; // the part of a stored row that has the region's pixels
    // Zero can't be a real offset, since pixels start after the 128 bytes of the header.
    std::uint64_t m_storedOffset = 0;   // 0 for none
    std::vector<std::uint8_t> m_line;   // of compressed blocks
};

bool DDSRowIterator::readRow(int y, std::uint8_t* pixels) {
    const int level = m_frame.index;
    const FormatFacts& format = m_data.format();
    const auto [slice, row] = std::div(y, m_data.height(level));
    if (!m_data.hasSlice(slice)) {
        fillMissingPixels(m_frame, pixels, width());
        return true;
    }
    const int blockSide = format.isCompressed() ? 4 : 1;
    const auto [storedRow, line] = std::div(row, blockSide);
    // A region may start inside a block. Reading begins at the block's edge, and the pixels before
    // the region are dropped after decoding.
    const auto [firstBlock, skipped] = std::div(firstColumn(), blockSide);
    const std::uint64_t blockBytes = format.isCompressed() ? format.blockBytes() : format.bits / 8;
    const std::uint64_t offset = m_data.levelOffset(slice, level) +
                                 std::uint64_t(storedRow) * m_data.rowStride(level) +
                                 std::uint64_t(firstBlock) * blockBytes;
    if (offset != m_storedOffset) {
        // Rounded up to whole blocks: a region of 5 pixels from column 6 has 2 skipped and needs
        // (2 + 5 + 3) / 4 = 2 blocks.
        m_stored.resize(std::size_t((skipped + width() + blockSide - 1) / blockSide) * blockBytes);
        // Forgotten before the read, so that a failed one does not leave a half-filled buffer that
        // the next line takes for valid.
        m_storedOffset = 0;
        if (!m_data.file().read(offset, m_stored.size(), m_stored.data())) return false;
        m_storedOffset = offset;
    }

    if (format.isCompressed()) {
        // Decoded into a buffer of its own, as the skipped pixels would not fit in the caller's
        // row.
        m_line.resize(std::size_t(m_frame.rowBytes(skipped + width())));
        decodeBlocks(format, m_stored.data(), line, skipped + width(), m_line.data());
        std::copy(m_line.begin() + m_frame.rowBytes(skipped), m_line.end(), pixels);
    } else if (format.isDecoded()) {
        convertToRgba(format, m_stored.data(), width(), pixels);
    } else {
        std::ranges::copy(m_stored, pixels);
    }
    return true;
}

// The height covers all slices: a cube map with sides of 64 gives a frame of 64 x 384, even when
// faces are absent.
FrameDescription describeLevel(const DDSDataSet& data, int level) {
    auto frame = FrameDescription::of(data.format().kind, data.width(level),
                                      data.height(level) * data.sliceCount(level));
    if (frame.modelKind == ModelKind::Rgb10) frame.dataType = SampleFormat::Unsigned;
    // Two floats a pixel have no model kind of their own, so the Plain kind needs its size and
    // sample type set here.
    if (data.formatCode() == Format::G32R32F) {
        frame.pixelSizeCode = PixelSize::Bits64;
        frame.dataType = SampleFormat::Float;
    }
    frame.bitsPerPixel = std::uint32_t(pixelSizeToBits(frame.pixelSizeCode)); // color always has alpha
    // The row iterator and the frame's size both take their level from this.
    frame.index = level;
    frame.sideCars.reset();
    return frame;
}

class DDSReadFileFrame : public ReadFrameBase {
public:
    DDSReadFileFrame(const ReadSource& source, FrameDescription description,
                     std::shared_ptr<const DDSDataSet> data)
        : ReadFrameBase(source, std::move(description)), m_data(std::move(data)) {}

    // A level that is cut off is to fail when it is opened, and not later in one of its regions.
    bool supportsAccess(FrameAccess access) const override {
        return access == FrameAccess::Rows ||
               (access == FrameAccess::Regions && m_data->holdsLevel(frameIndex()));
    }
    using ReadFrameBase::getSize;
    // Only a volume reports its slices as depth, with the height of one slice. A cube map has
    // depth 1 and the height of all six faces.
    void getSize(int& height, int& width, int& depth) const override {
        depth = m_data->imageType() == ImageType::Volume ? m_data->sliceCount(frameIndex()) : 1;
        width = m_description.width;
        height = m_description.height / depth;
    }
    std::unique_ptr<RowIteratorInterface> createRowIterator() override {
        return std::make_unique<DDSRowIterator>(m_description, *m_data);
    }
    using ReadFrameBase::property;
    std::unique_ptr<FormatCodecPropertyInterface> property(int id) const override {
        return id == PropertyId::ChannelOrder ? channelOrder().clone() : nullptr;
    }

private:
    FormatCodecChannelOrderProperty channelOrder() const {
        // This is the one color format passed on as stored with blue in its lowest bits. The 8-bit
        // and narrower ones with blue there are converted to red first.
        const int order = m_data->formatCode() == Format::A2R10G10B10 ? 1 : 0;
        return named(FormatCodecChannelOrderProperty(/*first=*/0, order), {.name = 28105});
    }
    void addProperties(FormatCodecPropertySetIterator& list) const override {
        list.add(DDSImageTypeProperty(m_data->imageType()));
        if (m_data->format().isCompressed()) list.add(DDSEncodedDataProperty(m_data));
        if (m_data->imageType() == ImageType::CubeMap) list.add(DDSCubeMap(m_data));
        const ModelKind kind = modelKind();
        // The list names the channel order for color only, whereas `property` answers for it with
        // any format.
        if (kind == ModelKind::Rgb || (kind >= ModelKind::Rgb10 && kind <= ModelKind::Rgb32f))
            list.add(channelOrder());
    }

    const std::shared_ptr<const DDSDataSet> m_data;
};

} // namespace

// A file that is not readable is no error here: the data set stays null and the frame count 0,
// which makes `frame` return null for every index.
DDSReadFile::DDSReadFile(const ReadSource& source) : ReadFileBase(source) {
    auto data = std::make_shared<DDSDataSet>();
    if (data->open(source.open()) == FileReadable) m_data = std::move(data);
}

int DDSReadFile::frameCount() const { return m_data ? m_data->mipLevelCount() : 0; }

std::unique_ptr<ReadImageFileFrameInterface> DDSReadFile::frame(int index) {
    if (index < 0 || index >= frameCount()) return nullptr;
    FrameDescription description = describeLevel(*m_data, index);
    // DXT1 puts two pixels in a byte, and the frame always has room for six faces: 2 x 6 = 12. A
    // lower limit would refuse valid cube maps with a single face.
    constexpr double mostPixelsPerByte = 2 * cubeFaces; // when only one face of the cube is there
    if (!description.isPlausibleFor(m_data->file().size(), mostPixelsPerByte)) return nullptr;
    return std::make_unique<DDSReadFileFrame>(m_source, std::move(description), m_data);
}

} // namespace Pictor
