#include "Pictor/Codecs/Dds/DdsReader.h"

#include "Pictor/Codecs/Dds/DdsDecoding.h"
#include "Pictor/Codecs/Dds/DdsProperties.h"
#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Properties/CommonProperties.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"

namespace Pictor {

using namespace Dds;

namespace {

class DDSRowIterator : public SequentialRowIterator {
public:
    DDSRowIterator(const FrameDescription& frame, const DDSDataSet& data)
        : SequentialRowIterator(frame), m_data(data) {}

private:
    bool restart() override {
        if (!m_data.holdsLevel(m_frame.index)) throwMissingDdsData();
        m_stored.resize(m_data.storedRowBytes(m_frame.index));
        return true;
    }
    bool decodeRow(int y, std::uint8_t* pixels) override;

    const DDSDataSet& m_data;
    std::vector<std::uint8_t> m_stored;
};

bool DDSRowIterator::decodeRow(int y, std::uint8_t* pixels) {
    const int level = m_frame.index;
    const FormatFacts& format = m_data.format();
    const auto [slice, row] = std::div(y, m_data.height(level));
    if (!m_data.hasSlice(slice)) return true;
    const auto [storedRow, line] = std::div(row, format.isCompressed() ? 4 : 1);
    const std::uint64_t offset =
        m_data.levelOffset(slice, level) + std::uint64_t(storedRow) * m_data.rowStride(level);
    if (line == 0 && !m_data.file().read(offset, m_stored.size(), m_stored.data())) return false;

    if (format.isCompressed())
        decodeBlocks(format, m_stored.data(), line, width(), pixels);
    else if (format.isDecoded())
        convertToRgba(format, m_stored.data(), width(), pixels);
    else
        std::ranges::copy(m_stored, pixels);
    return true;
}

FrameDescription describeLevel(const DDSDataSet& data, int level) {
    auto frame = FrameDescription::of(data.format().kind, data.width(level),
                                      data.height(level) * data.sliceCount(level));
    if (frame.modelKind == ModelKind::Rgb10) frame.dataType = SampleFormat::Unsigned;
    if (data.formatCode() == Format::G32R32F) {
        frame.pixelSizeCode = PixelSize::Bits64;
        frame.dataType = SampleFormat::Float;
    }
    frame.bitsPerPixel = std::uint32_t(pixelSizeToBits(frame.pixelSizeCode)); // color always has alpha
    frame.index = level;
    frame.sideCars.reset();
    return frame;
}

class DDSReadFileFrame : public ReadFrameBase {
public:
    DDSReadFileFrame(const ReadSource& source, FrameDescription description,
                     std::shared_ptr<const DDSDataSet> data)
        : ReadFrameBase(source, std::move(description)), m_data(std::move(data)) {}

    using ReadFrameBase::getSize;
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
        const int order = m_data->formatCode() == Format::A2R10G10B10 ? 1 : 0;
        return named(FormatCodecChannelOrderProperty(/*first=*/0, order), {.name = 28105});
    }
    void addProperties(FormatCodecPropertySetIterator& list) const override {
        list.add(DDSImageTypeProperty(m_data->imageType()));
        if (m_data->format().isCompressed()) list.add(DDSEncodedDataProperty(m_data));
        if (m_data->imageType() == ImageType::CubeMap) list.add(DDSCubeMap(m_data));
        const ModelKind kind = modelKind();
        if (kind == ModelKind::Rgb || (kind >= ModelKind::Rgb10 && kind <= ModelKind::Rgb32f))
            list.add(channelOrder());
    }

    const std::shared_ptr<const DDSDataSet> m_data;
};

} // namespace

DDSReadFile::DDSReadFile(const ReadSource& source) : ReadFileBase(source) {
    auto data = std::make_shared<DDSDataSet>();
    if (data->open(source.open()) == FileReadable) m_data = std::move(data);
}

int DDSReadFile::frameCount() const { return m_data ? m_data->mipLevelCount() : 0; }

std::unique_ptr<ReadImageFileFrameInterface> DDSReadFile::frame(int index) {
    if (index < 0 || index >= frameCount()) return nullptr;
    FrameDescription description = describeLevel(*m_data, index);
    constexpr double mostPixelsPerByte = 2 * cubeFaces; // when only one face of the cube is there
    if (!description.isPlausibleFor(m_data->file().size(), mostPixelsPerByte)) return nullptr;
    return std::make_unique<DDSReadFileFrame>(m_source, std::move(description), m_data);
}

} // namespace Pictor
