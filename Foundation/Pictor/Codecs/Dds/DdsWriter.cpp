/*
 * Writes a DDS file with a single level, in one of two ways. A Plain frame with an encoded data
 * property gets the stored blocks of that data set copied behind a new header; any other frame has
 * its rows written as uncompressed pixels. The table of written kinds decides the format, and the
 * frame's check keeps out what the table can't express. In both ways the header is built first
 * from the format's row and then completed for the data at hand.
 */
#include "Pictor/Codecs/Dds/DdsWriter.h"

#include "Pictor/Codecs/Dds/DdsProperties.h"

namespace Pictor {

using namespace Dds;

namespace {

struct WrittenKind {
    ModelKind kind;
    Format format;
    // Copied from its lowest bytes, as many as one channel has: 0xFF for one byte, 0x3C00 for a
    // 16-bit float of 1.0. Zero means that alpha is never filled in.
    std::uint32_t opaque = 0; // full alpha, where the last quarter of a pixel is that
};

constexpr WrittenKind writtenKinds[] = {
    {ModelKind::Plain, Format::L8},
    {ModelKind::Rgb, Format::A8B8G8R8, 0xFF},
    {ModelKind::Gray, Format::L8},
    {ModelKind::Rgb5, Format::A1R5G5B5},
    {ModelKind::Rgb16i, Format::A16B16G16R16, 0xFFFF},
    {ModelKind::Rgb16f, Format::A16B16G16R16F, 0x3C00},
    {ModelKind::Rgb32f, Format::A32B32G32R32F, std::bit_cast<std::uint32_t>(1.0f)},
    {ModelKind::Gray16i, Format::L16},
    {ModelKind::Gray16f, Format::R16F},
    {ModelKind::Gray32f, Format::R32F},
};

const WrittenKind* writtenKindOf(ModelKind kind) {
    const WrittenKind* const found = std::ranges::find(writtenKinds, kind, &WrittenKind::kind);
    return found == std::end(writtenKinds) ? nullptr : found;
}

class DDSWriteFileFrame : public WriteFrameBase {
public:
    // Null unless the model is Plain, so blocks set on a frame of another kind are ignored and its
    // rows are written.
    const DDSEncodedDataProperty* encodedData() const {
        return m_modelKind == ModelKind::Plain ? firstAccepted<DDSEncodedDataProperty>() : nullptr;
    }
    ImageType imageType() const {
        const auto* const type = firstAccepted<DDSImageTypeProperty>();
        return type ? type->imageType() : ImageType::Texture;
    }
    int faces() const { return imageType() == ImageType::CubeMap ? cubeFaces : 1; }

private:
    // Lists just what was accepted, so reading the properties back gives no defaults.
    void addProperties(FormatCodecPropertySetIterator& list) const override {
        for (int i = 0; i < acceptedProperties().count(); ++i) list.add(acceptedProperties().at(i));
    }
    bool accepts(const FormatCodecPropertyInterface& property) const override {
        // The order of the channels is the model's, and accepted only so that all properties can be copied.
        return dynamic_cast<const DDSCustomProperties*>(&property) ||
               property.propertyId() == PropertyId::ChannelOrder;
    }
    bool writesSideCars() const override { return false; }
    bool isConsistent() const override {
        // The size and format come from the data set in this case, so those of the frame need no
        // check.
        if (encodedData()) return true;
        // The rows of a cube map are shared out evenly, so 384 rows make faces of 64, and 100 are
        // refused. Plain pixels are stored as L8 and must therefore have 8 bits.
        return writtenKindOf(m_modelKind) && m_height % faces() == 0 &&
               (m_modelKind != ModelKind::Plain || m_pixelSizeBits == 8);
    }
};

// Leaves the pitch, the size and the depth to the caller, as they depend on how the data is
// stored.
Header headerOf(const FormatFacts& format, ImageType type, int width, int height) {
    Header header{
        .height = std::uint32_t(height), .width = std::uint32_t(width), .pixelFormat = format.stored};
    if (type != ImageType::Texture) header.caps |= Caps::Complex;
    if (type == ImageType::CubeMap) header.caps2 = std::uint32_t(Caps2::CubeMap) | Caps2::AllFaces;
    if (type == ImageType::Volume) header.caps2 = Caps2::Volume;
    return header;
}

void writeEncoded(const DDSDataSet& data, WriteTarget& target) {
    // Read before the header is written, so that missing data throws before any output. Slices
    // that are absent are left out, and the rest follow in file order.
    const std::vector<std::uint8_t> blocks = data.readLevel(0);
    // Named by the format's own FourCC, even if the source used the "DX10" extension, so no
    // extension has to follow the header.
    Header header = headerOf(data.format(), data.imageType(), data.width(0), data.height(0));
    header.flags |= HeaderFlag::LinearSize;
    header.pitchOrLinearSize = std::uint32_t(std::min<std::uint64_t>(blocks.size(), UINT32_MAX));
    // Keeps the cube map bit and the bits of the faces copied; a reader would otherwise look for
    // faces at wrong offsets.
    if (data.imageType() == ImageType::CubeMap) header.caps2 &= data.header().caps2; // it may lack faces
    // Above 1 only for a volume, as `open` sets the depth of everything else to 1.
    if (data.header().depth > 1) {
        header.flags |= HeaderFlag::Depth;
        header.depth = data.header().depth;
    }
    target.write(sizeof header, &header);
    target.write(blocks.size(), blocks.data());
}

bool writePixels(const DDSWriteFileFrame& frame, RowIteratorInterface& rows, WriteTarget& target) {
    // Neither lookup is tested: the kind must have passed `isConsistent`, and each format in the
    // table of kinds has a row in the table of formats.
    const WrittenKind& written = *writtenKindOf(frame.modelKind());
    const FormatFacts& format = *factsOf(written.format);
    const std::size_t pixelBytes = format.bits / 8;
    std::vector<std::uint8_t> stored(std::size_t(frame.width()) * pixelBytes);
    Header header = headerOf(format, frame.imageType(), frame.width(), frame.height() / frame.faces());
    header.flags |= HeaderFlag::Pitch;
    // Rows are written without padding, so the pitch is exactly their size.
    header.pitchOrLinearSize = std::uint32_t(stored.size());
    target.write(sizeof header, &header);

    // The file always has alpha; what a model without it has in that place means nothing.
    const bool lacksAlpha = written.opaque != 0 && frame.bitsPerPixel() == int(format.bits / 4 * 3);
    // A quarter of the pixel is the alpha channel. With 64 stored bits, a model of 48 bits has
    // none, and its last 2 bytes are replaced.
    const std::size_t alphaBytes = pixelBytes / 4;
    return writeRows(rows, [&](int, const std::uint8_t* row) {
        // Copied first, as the caller's row is const and alpha may have to be changed. The row
        // must have room for four channels even when the model has three.
        std::copy_n(row, stored.size(), stored.data());
        for (std::size_t end = pixelBytes; lacksAlpha && end <= stored.size(); end += pixelBytes)
            std::memcpy(&stored[end - alphaBytes], &written.opaque, alphaBytes);
        target.write(stored.size(), stored.data());
    });
}

} // namespace

bool DDSWriteFile::canStore(const DataModel& model) {
    // Rows are written without reordering channels, so the wide formats need red first, whereas
    // A1R5G5B5 has blue in its lowest bits.
    const bool isBlueFirst = model.channelOrder() == ChannelOrder::BlueFirst;
    switch (model.kind()) {
    case ModelKind::Rgb5:
        return model.layout() == PackedLayout::Rgb555 && isBlueFirst;
    case ModelKind::Rgb16i:
    case ModelKind::Rgb16f:
    case ModelKind::Rgb32f:
        return !isBlueFirst;
    case ModelKind::Gray16i:
        // L16 has nothing in its header to mark signed values.
        return !isSigned(model.sampleFormat());
    default:
        // Accepts Plain of any pixel size; the frame narrows that down in `isConsistent`, where
        // the encoded data is known.
        return writtenKindOf(model.kind()) != nullptr;
    }
}

std::unique_ptr<WriteFrameBase> DDSWriteFile::makeFrame() { return std::make_unique<DDSWriteFileFrame>(); }

// Returns 0 when the target can't be opened or the rows stop early, and `finish` is then not
// reached. Missing encoded data throws instead. The row iterator is not read when blocks are
// copied.
int DDSWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto& frame = checkedFrame<DDSWriteFileFrame>(anyFrame, rows, "DDS");
    const std::unique_ptr<WriteTarget> target = openTarget();
    if (!target->isOpen()) return 0;
    if (const DDSEncodedDataProperty* const encoded = frame.encodedData())
        writeEncoded(encoded->dataSet(), *target);
    else if (!writePixels(frame, *rows, *target))
        return 0;
    target->finish();
    return frameWritten(frame);
}

} // namespace Pictor
