/*
 * Writes frames through a codec: a data model and a size describe the frame, and a row provider
 * delivers its pixels. The destination comes first, then `createImageFrame`, then the properties,
 * and `writeRows` last, since the later calls need the frame. `createImageFrame` also decides
 * whether 1-bit rows must be complemented, and `writeRows` hands that decision to the iterator
 * that the codec reads from.
 */
#include "Pictor/Files/FileWriteDescriptor.h"

#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Properties/CodecProperties.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Exceptions.h"
#include "Pictor/Session/Session.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace Pictor {

namespace {

// Hands a provider's rows to a codec, and tells the session's progress callback how far it is.
class RowProviderToRowIterator : public RowIteratorInterface {
public:
    // `m_rowBytes` counts only bytes that hold pixels: 10 pixels of 1 bit make (10 + 7) / 8 = 2.
    // The product is taken in 64 bits so that a wide row does not overflow. `m_row` has the
    // provider's own row length, which may differ.
    RowProviderToRowIterator(RowProviderPtr rows, bool isInverted)
        : m_isInverted(isInverted), m_rows(std::move(rows)), m_size(m_rows->size()),
          m_row(int(m_rows->rowBytes())),
          m_rowBytes(int(
              (std::int64_t(m_size.width) * pixelSizeToBits(m_rows->dataModel()->pixelSizeCode()) + 7) / 8)),
          m_interval(std::max(m_size.height / 100, 1)) {}

    int rowBytes() const override { return m_rowBytes; }
    void copyRow(DataBuffer& row) override {
        std::memcpy(row.data(), m_row.constData(), std::size_t(m_rowBytes));
        // The copy is complemented, not `m_row`, so the same row can be copied again.
        if (!m_isInverted) return;
        complementBits(row.data(), std::size_t(m_rowBytes));
        // Complementing turned the zero bits behind the last pixel into ones; with 10 pixels these
        // are the last 6 bits of the second byte.
        clearTrailingBits(row.data(), std::size_t(m_size.width));
    }
    bool nextRow() override {
        ++m_done;
        m_rows->nextRow(m_row);
        const PICTORSession& session = PICTORSession::instance();
        // The counter has to exceed the interval, so with 1000 rows and an interval of 10 each
        // 11th row is reported. The callback's answer is returned to the codec and holds until the
        // next report.
        if (session.hasProgressCallback() && ++m_sinceReport > m_interval) {
            m_goesOn = session.progressCallback()->progress(m_done, m_size.height);
            m_sinceReport = 0;
        }
        return m_goesOn;
    }
    int height() const override { return m_size.height; }
    int width() const override { return m_size.width; }
    // Fetches the first row, so it must run before the first `copyRow`.
    void begin() override {
        m_done = 0;
        m_rows->nextRow(m_row);
    }
    // Gives up the provider, so neither `begin` nor `nextRow` may follow. Width and height still
    // answer from `m_size`.
    void end() override { m_rows.reset(); }

private:
    const bool m_isInverted;
    RowProviderPtr m_rows;
    const Size2i m_size;
    DataBuffer m_row;
    const int m_rowBytes;
    const int m_interval;
    int m_done = 0;
    int m_sinceReport = 0;
    bool m_goesOn = true;
};

constexpr std::uint32_t opaqueBlack = 0xFF000000;

// Empty for a model without colours of its own.
std::vector<std::uint32_t> paletteOf(const DataModel& model) {
    std::vector<std::uint32_t> colors;
    if (const auto* const palette = dynamic_cast<const RgbPaletteModel*>(&model)) {
        colors.resize(std::size_t(palette->entryCount()));
        palette->getEntries(0, palette->entryCount(), colors.data());
    } else if (const auto* const bitonal = dynamic_cast<const BitonalModel*>(&model)) {
        // Gives both entries a value before the model overwrites them, since `createImageFrame`
        // compares the first two.
        colors = {opaqueBlack, 0xFFFFFFFF};
        bitonal->getColours(bitonal->colourCount(), colors.data());
    }
    return colors;
}

bool canWriteFiles(const ImageFormatCodec* codec) {
    return codec && codec->accessModes() & CodecAccess::Writes;
}

} // namespace

// With a codec that cannot write files `m_file` stays null, and `setFileSpecifier` then returns
// false.
FileWriteDescriptor::FileWriteDescriptor(const ImageFormatCodec* codec) : m_codec(codec) {
    if (canWriteFiles(codec)) m_file = codec->createWriteFile();
}

FileWriteDescriptor::~FileWriteDescriptor() = default;

bool FileWriteDescriptor::canWrite(const ImageFormatCodec* codec, const DataModel& model,
                                   const Size2i& size) {
    return canWriteFiles(codec) && codec->canWrite(model, size);
}

bool FileWriteDescriptor::setFileSpecifier(const FileSpecifier& file) {
    if (file.path().isEmpty() || !m_file || !m_file->setFileSpecifier(file)) return false;
    m_target = file;
    return true;
}

// Only remembered here; it reaches the file in `createImageFrame` and so must be set before that.
void FileWriteDescriptor::setFinalFileSpecifier(const FileSpecifier& file) { m_finalTarget = file; }

// Asks for streaming alone, so a codec that does not write files can still serve here. The old
// frame goes before the file it was created from is replaced.
void FileWriteDescriptor::setOutputStream(DataStreamInterface* stream) {
    const auto* const streaming = m_codec && m_codec->supportsFeature(StreamingFeature)
                                      ? dynamic_cast<const ImageFormatCodecStreamingInterface*>(m_codec)
                                      : nullptr;
    if (!streaming)
        throw new FileDescriptorException("FileWriteDescriptorImp::setOutputStream **Codec not compatible**",
                                          DescriptorFailure::NoCodec);
    m_frame.reset();
    m_file = streaming->createWriteFile(stream);
}

void FileWriteDescriptor::createImageFrame(const DataModel& model, const Size2i& size) {
    m_frame.reset();
    // Reset here because the returns below would otherwise leave the value of the previous frame.
    m_isInverted = false;
    if (!m_file && canWriteFiles(m_codec)) m_file = m_codec->createWriteFile();
    // A model or size the codec does not take leaves no frame and throws nothing; `isFrameValid`
    // tells. `m_file` is only ever made by `m_codec`, so the codec is not null once the first test
    // has passed.
    if (!m_file || !m_codec->canWrite(model, size)) return;
    m_file->setFinalFileSpecifier(m_finalTarget);
    m_frame = m_file->createFrame();
    if (!m_frame)
        throw new FileDescriptorException(
            "FileWriteDescriptorImp::createImageFrame **Output file or stream not valid**",
            DescriptorFailure::NoCodec);

    m_frame->setModelKind(model.kind());
    m_frame->setSize(size.height, size.width);
    m_frame->setPixelSizeBits(pixelSizeToBits(model.pixelSizeCode()));
    m_frame->setBitsPerPixel(int(model.bitsUsed()));
    m_frame->setSampleFormat(model.sampleFormat());
    // Rows have a byte for each palette index.
    if (model.kind() == ModelKind::Palette && model.bitsUsed() < 8) m_frame->setBitsPerPixel(8);
    std::vector<std::uint32_t> palette = paletteOf(model);
    if (palette.empty()) return;
    // A set bit is the darker color for the codecs.
    m_isInverted = model.kind() == ModelKind::Bitonal && brightnessOf(palette[0]) < brightnessOf(palette[1]);
    // Palette and rows are turned over together. With black as entry 0 and white as entry 1 the
    // codec gets white, black; a black pixel's bit 0 is written as 1 and still means black.
    if (m_isInverted) std::swap(palette[0], palette[1]);
    std::vector<std::uint8_t> colors;
    // Three bytes for each entry, lowest first, without the alpha: 0xFF302010 gives 0x10, 0x20,
    // 0x30.
    for (const std::uint32_t entry : palette)
        for (int shift : {0, 8, 16}) colors.push_back(std::uint8_t(entry >> shift));
    // The size goes first, because `setPalette` gets a bare pointer without a length.
    m_frame->setPaletteSize(int(palette.size()));
    m_frame->setPalette(colors.data());
}

bool FileWriteDescriptor::isFrameValid() const { return m_frame && m_frame->isComplete(); }

std::unique_ptr<FormatCodecPropertySetIterator> FileWriteDescriptor::properties() const {
    return m_frame ? m_frame->properties() : nullptr;
}

std::unique_ptr<FormatCodecPropertyInterface> FileWriteDescriptor::property(const StringBuffer& name) const {
    return m_frame ? m_frame->property(name) : nullptr;
}

std::unique_ptr<FormatCodecPropertyInterface> FileWriteDescriptor::property(int id) const {
    return m_frame ? m_frame->property(id) : nullptr;
}

bool FileWriteDescriptor::setProperty(const FormatCodecPropertyInterface& property) {
    return m_frame && m_frame->setProperty(property);
}

// Works on all properties or reports failure: the first one that the frame refuses ends the copy
// and resets the frame's properties. Without a source frame or a frame to write nothing is
// changed.
bool FileWriteDescriptor::copyProperties(const FileReadDescriptor& source) {
    const auto list = source.properties();
    if (!list || !m_frame) return false;
    for (list->start(); !list->isDone(); list->next()) {
        if (!m_frame->setProperty(*list->current())) {
            m_frame->resetProperties();
            return false;
        }
        list->release();
    }
    return true;
}

// Takes over the provider even when it returns 0. The iterator lives only for this call, so the
// codec has to finish with it inside `writeFrame`.
int FileWriteDescriptor::writeRows(RowProviderPtr rows) {
    if (!m_file || !m_frame || !rows) return 0;
    RowProviderToRowIterator iterator(std::move(rows), m_isInverted);
    return m_file->writeFrame(m_frame.get(), &iterator);
}

// The frame goes before the file that created it. The codec stays, so `createImageFrame` can make
// a new file.
void FileWriteDescriptor::close() {
    m_frame.reset();
    m_file.reset();
}

} // namespace Pictor
