/*
 * Compresses rows of pixels into a single JPEG image with libjpeg. The frame class checks model,
 * depth and properties as they are set; writeFrame later turns them into compressor parameters and
 * feeds the rows through one at a time. Compressed bytes gather in a fixed buffer, which goes to
 * the write target whenever it is full and once more at the end. The order is fixed: defaults
 * before single settings, comments between the start and the first row, and the compressor
 * finished before the target.
 */
#include "Pictor/Codecs/Jfif/JfifWriter.h"

#include "Pictor/Codecs/Jfif/JfifProperties.h"
#include "Pictor/Codecs/Jfif/JpegDecompressor.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

[[noreturn]] void refusePalette() {
    throw new FormatCodecException("Invalid parameter", CodecFailure::InvalidParameter);
}

// Ties libjpeg's compressor to a WriteTarget. libjpeg holds pointers to this object and to its
// members, so it must stay where it was built and cannot be copied. The destructor frees libjpeg's
// memory also when an exception ends the writing.
class JpegCompressor {
public:
    explicit JpegCompressor(WriteTarget& target) : m_target(target) {
        // Comes before jpeg_create_compress, which may already report an error through it.
        info.err = throwingJpegErrors(m_errors);
        jpeg_create_compress(&info);
        info.client_data = this;
        m_destination.next_output_byte = m_buffer;
        m_destination.free_in_buffer = sizeof m_buffer;
        m_destination.init_destination = [](j_compress_ptr) {};
        // libjpeg calls this only when the buffer is full and expects all of it to be written,
        // whatever free_in_buffer says at that moment.
        m_destination.empty_output_buffer = [](j_compress_ptr full) {
            of(full).flush(sizeof m_buffer);
            return boolean(TRUE);
        };
        // Called from jpeg_finish_compress. Just the used part is left to write: with 8000 bytes
        // free, 192 go out.
        m_destination.term_destination = [](j_compress_ptr done) {
            of(done).flush(sizeof m_buffer - done->dest->free_in_buffer);
        };
        info.dest = &m_destination;
    }
    JpegCompressor(const JpegCompressor&) = delete;
    ~JpegCompressor() { jpeg_destroy_compress(&info); }

    jpeg_compress_struct info = {};

private:
    static JpegCompressor& of(j_compress_ptr compressor) {
        return *static_cast<JpegCompressor*>(compressor->client_data);
    }
    void flush(std::size_t count) {
        m_target.write(count, m_buffer);
        m_destination.next_output_byte = m_buffer;
        m_destination.free_in_buffer = sizeof m_buffer;
    }

    WriteTarget& m_target;
    jpeg_error_mgr m_errors = {};
    jpeg_destination_mgr m_destination = {};
    JOCTET m_buffer[8192];
};

// A density below 1 in either direction leaves libjpeg's defaults in place, so 0 by 300 stores
// neither number. With the unit None, the two numbers give only the shape of a pixel.
void setDensity(jpeg_compress_struct& info, const JfifDensity& density) {
    double x, y;
    DensityUnits units;
    density.getDensity(x, y);
    density.getUnits(units);
    if (x < 1 || y < 1) return;
    info.X_density = std::uint16_t(x);
    info.Y_density = std::uint16_t(y);
    JfifUnit unit = JfifUnit::None;
    if (units == DensityUnits::PerInch) unit = JfifUnit::PerInch;
    if (units == DensityUnits::PerCentimetre) unit = JfifUnit::PerCentimetre;
    info.density_unit = std::uint8_t(unit);
}

// The size and color space must be set before jpeg_set_defaults, which derives the components from
// them. The properties come after it, since it would reset quality and density. Of two properties
// of the same kind the later one wins.
void jfifSetCompressionParameters(jpeg_compress_struct& info, const JfifWriteFileFrame& frame) {
    const bool isGray = frame.modelKind() == ModelKind::Gray;
    info.image_width = JDIMENSION(frame.width());
    info.image_height = JDIMENSION(frame.height());
    info.input_components = isGray ? 1 : 4;
    // The fourth byte of each color pixel is skipped by libjpeg; this is where alpha is lost.
    info.in_color_space = isGray ? JCS_GRAYSCALE : JCS_EXT_RGBX;
    jpeg_set_defaults(&info);
    info.dct_method = JDCT_FLOAT;
    for (int i = 0; i < frame.acceptedProperties().count(); ++i) {
        const FormatCodecPropertyInterface* const property = frame.acceptedProperties().at(i);
        if (const auto* const progressive = dynamic_cast<const JfifProgressiveOutput*>(property))
            info.progressive_mode = progressive->value();
        if (const auto* const density = dynamic_cast<const JfifDensity*>(property))
            setDensity(info, *density);
        if (const auto* const quality = dynamic_cast<const JfifCompression*>(property))
            jpeg_set_quality(&info, quality->value(), /*force_baseline=*/TRUE);
    }
}

// libjpeg takes markers only after jpeg_start_compress and before the first row. A text is cut at
// maxWrittenLength because the length field of a marker has just 16 bits.
void jfifWriteComments(jpeg_compress_struct& info, const PropertyArray& properties) {
    for (int i = 0; i < properties.count(); ++i) {
        const auto* const comment = dynamic_cast<const JfifComment*>(properties.at(i));
        if (!comment) continue;
        StringBuffer text;
        comment->getValue(text);
        jpeg_write_marker(&info, JPEG_COM, reinterpret_cast<const JOCTET*>(text.data()),
                          unsigned(std::min(text.byteLength(), JfifComment::maxWrittenLength)));
    }
}

} // namespace

// An unsupported kind leaves the former one in place, but the properties are reset even then.
void JfifWriteFileFrame::setModelKind(ModelKind kind) {
    if (kind == ModelKind::Rgb || kind == ModelKind::Gray) m_modelKind = kind;
    resetProperties();
}

// A Plain model passes with a depth that fits either gray or color; once the model is chosen, only
// its own depths pass. Thus 32 bits throw for Gray.
void JfifWriteFileFrame::checkDepth(bool fitsGray, bool fitsColor) const {
    if ((fitsGray && m_modelKind != ModelKind::Rgb) || (fitsColor && m_modelKind != ModelKind::Gray)) return;
    throw new FormatCodecException("Invalid bits used per pixel", CodecFailure::InvalidBitsPerPixel);
}

void JfifWriteFileFrame::setPixelSizeBits(int bits) {
    checkDepth(bits == 8, bits == 32);
    m_pixelSizeBits = bits;
}

void JfifWriteFileFrame::setBitsPerPixel(int bits) {
    checkDepth(bits == 8, bits == 24 || bits == 32);
    m_bitsPerPixel = 8; // what the side-cars are told; the model alone decides what is stored
}

void JfifWriteFileFrame::setPaletteSize(int) { refusePalette(); }

void JfifWriteFileFrame::setPalette(const unsigned char*) { refusePalette(); }

bool JfifWriteFileFrame::isComplete() const {
    return m_modelKind != ModelKind::Plain && m_width >= 1 && m_height >= 1;
}

void JfifWriteFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    list.add(JfifDensity());
    list.add(JfifCompression());
    list.add(JfifComment(AsciiStringBuffer(), JfifComment::maxWrittenLength));
    list.add(JfifProgressiveOutput());
}

bool JfifWriteFileFrame::accepts(const FormatCodecPropertyInterface& property) const {
    return property.propertyId() == PropertyId::Compression || property.propertyId() == PropertyId::Density ||
           dynamic_cast<const JfifProperty*>(&property);
}

std::unique_ptr<WriteFrameBase> JfifWriteFile::makeFrame() { return std::make_unique<JfifWriteFileFrame>(); }

bool JfifWriteFile::setFileSpecifier(const FileSpecifier& file) {
    if (!WriteFileBase::setFileSpecifier(file)) return false;
    // The old target is let go before the new one is opened, so that naming the same file twice
    // does not collide with the unfinished one.
    m_target.reset();
    m_target = openTarget();
    return true;
}

// Returns 0 for a foreign frame, missing rows or a second frame, as only one image is written per
// file. Settings or rows that do not fit throw before the target is touched.
int JfifWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto* const frame = dynamic_cast<const JfifWriteFileFrame*>(anyFrame);
    if (!frame || !rows || framesWritten() > 0) return 0;
    if (!frame->isComplete()) throwCodecFailure(CodecFailure::PropertiesNotSet);
    const std::int64_t pixelBytes = frame->modelKind() == ModelKind::Gray ? 1 : 4;
    // The width must match exactly, while rows may be longer than needed: 8 color pixels take at
    // least 32 bytes.
    if (rows->width() != frame->width() || rows->rowBytes() < pixelBytes * frame->width())
        throwCodecFailure(CodecFailure::RowsMismatch);

    // The local variable owns the target from here on, so leaving early by return or exception
    // also drops the unfinished file.
    const std::unique_ptr<WriteTarget> target = m_target ? std::move(m_target) : openTarget();
    if (!target->isOpen()) return 0;
    JpegCompressor jpeg(*target);
    jfifSetCompressionParameters(jpeg.info, *frame);
    jpeg_start_compress(&jpeg.info, /*write_all_tables=*/TRUE);
    jfifWriteComments(jpeg.info, frame->acceptedProperties());
    const bool isWhole = writeRows(*rows, [&](int y, std::uint8_t* row) {
        if (y < frame->height()) jpeg_write_scanlines(&jpeg.info, &row, 1);
    });
    if (!isWhole) return 0; // the target goes away with the unfinished file
    // Flushes the rest of the buffer, hence before target->finish(). libjpeg reports an error
    // here, thrown as CorruptFile, when it got fewer rows than image_height.
    jpeg_finish_compress(&jpeg.info);
    target->finish();
    return frameWritten(*frame);
}

} // namespace Pictor
