/*
 * Reads JPEG files through libjpeg, with a new decompressor for each of three tasks: testing a
 * file, describing its frame and delivering its rows. The frame's constructor reads just the
 * header and turns it into size, model, density and comments. The row iterator reads the header
 * again in `begin`, decodes one row ahead into `m_pixels`, and `copyRow` hands that row out.
 * libjpeg's errors arrive as exceptions thrown by pointer.
 */
#include "Pictor/Codecs/Jfif/JfifReader.h"

#include "Pictor/Codecs/Jfif/JfifProperties.h"
#include "Pictor/Codecs/Jfif/JpegDecompressor.h"
#include "Pictor/Codecs/Streams/FormatStreamIo.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

// A block of 64 pixels takes at least one bit. A file that is cut off still shows what it has, but one that
// would make up a huge image of nothing is refused.
constexpr std::uint64_t maxPixelsPerByte = 8 * 64;
// Images of up to 33554432 pixels pass whatever the file's size. Above that the size counts:
// 100000 bytes allow 51200000 pixels.
constexpr std::uint64_t pixelsOfAnyFile = 1 << 25;

bool canHoldImage(const BoundedReader& file, const jpeg_decompress_struct& header) {
    const std::uint64_t pixels = std::uint64_t(header.image_width) * header.image_height;
    return pixels <= std::max(pixelsOfAnyFile, file.size() * maxPixelsPerByte);
}

// The inks are taken as inverted, 255 for none, which is how nearly all programs store them.
void cmykToRgba(std::uint8_t* pixels, int count) {
    // Works in place, as both formats have four bytes per pixel. With cyan 200 and black 128, red
    // is (200 * 128 + 127) / 255 = 100. The black value is needed for all three channels, so alpha
    // replaces it last.
    for (std::uint8_t* const end = pixels + 4 * std::size_t(count); pixels != end; pixels += 4) {
        for (int channel = 0; channel < 3; ++channel)
            pixels[channel] = std::uint8_t((pixels[channel] * pixels[3] + 127) / 255);
        pixels[3] = 255;
    }
}

class JfifRowIterator : public RowIteratorInterface {
public:
    // Keeps a reference to the frame's description, so the frame must outlive the iterator.
    JfifRowIterator(const FrameDescription& frame, BoundedReader file)
        : m_frame(frame), m_file(std::move(file)), m_pixels(std::size_t(frame.rowBytes(frame.width))) {}

    int rowBytes() const override { return int(m_pixels.size()); }
    void copyRow(DataBuffer& row) override { std::ranges::copy(m_pixels, row.as<std::uint8_t>()); }
    bool nextRow() override {
        // The decompressor is kept only while it has rows and has thrown nothing.
        std::unique_ptr<JpegDecompressor> jpeg = std::move(m_jpeg);
        // Reached after the last row or after an exception: the rows are then zeros, and the
        // damage flag keeps its value.
        if (!jpeg) {
            std::ranges::fill(m_pixels, 0);
            return true;
        }
        m_isDamaged = true; // stays so if libjpeg throws
        jpeg->readScanline(m_pixels.data());
        m_isDamaged = jpeg->lacksPixels();
        if ((*jpeg)->out_color_space == JCS_CMYK) cmykToRgba(m_pixels.data(), width());
        // After the last row, or if `readScanline` throws, the local pointer frees the
        // decompressor.
        if ((*jpeg)->output_scanline < (*jpeg)->output_height) m_jpeg = std::move(jpeg);
        return true;
    }
    int height() const override { return m_frame.height; }
    int width() const override { return m_frame.width; }
    void begin() override {
        auto jpeg = std::make_unique<JpegDecompressor>(m_file);
        jpeg_decompress_struct& info = *jpeg->get();
        jpeg_read_header(&info, /*require_image=*/TRUE);
        // Asks libjpeg for four bytes per pixel. This has to come before the output dimensions are
        // calculated, because the check of the row size below uses the number of components.
        if (info.out_color_space == JCS_RGB) info.out_color_space = JCS_EXT_RGBA;
        // The fast transform is less exact, so another method would change pixel values slightly.
        info.dct_method = JDCT_IFAST;
        jpeg_calc_output_dimensions(&info);
        // The file may have changed since the frame read it.
        if (int(info.output_width) * info.output_components != rowBytes())
            throwCodecFailure(CodecFailure::CorruptFile);
        jpeg->start();
        // Stored only once it has started, so a failure above leaves no half-prepared decompressor
        // behind. `nextRow` takes it from the member, hence the order.
        m_jpeg = std::move(jpeg);
        nextRow();
    }
    void end() override { m_jpeg.reset(); }
    bool isDamaged() const override { return m_isDamaged; }

private:
    const FrameDescription& m_frame;
    const BoundedReader m_file;
    std::vector<std::uint8_t> m_pixels;
    std::unique_ptr<JpegDecompressor> m_jpeg;
    bool m_isDamaged = false;
};

} // namespace

FileTest testJfifFile(const BoundedReader& file) {
    const std::string start = file.readText(0, 4);
    // Asks for a byte beyond the three compared, so a file of just the signature is not taken for
    // a JPEG.
    if (start.size() < 4 || !start.starts_with("\xFF\xD8\xFF")) return FileOfOtherFormat;
    JpegDecompressor jpeg(file);
    try {
        jpeg_read_header(jpeg.get(), /*require_image=*/TRUE);
    } catch (FormatCodecException* exception) {
        const OwnedPictorException owned(exception);
        // Sides that are both still 0 mean that libjpeg failed before it found a size. With a size
        // known, the file counts as a JPEG that is cut off.
        return jpeg->image_width == 0 && jpeg->image_height == 0 ? FileOfOtherFormat : FileTruncated;
    }
    if (jpeg->arith_code) return FileEncodingUnsupported;
    return canHoldImage(file, *jpeg.get()) ? FileReadable : FileTruncated;
}

std::unique_ptr<ReadImageFileFrameInterface> JfifReadFile::frame(int index) {
    if (index != 0) return nullptr;
    // Unlike ReadSource::open, the stream reports why a file cannot be opened.
    return std::make_unique<JfifReadFileFrame>(
        m_source, m_source.stream() ? m_source.open()
                                    : BoundedReader(std::make_shared<FormatStreamIo>(m_source.file())));
}

JfifReadFileFrame::JfifReadFileFrame(const ReadSource& source, BoundedReader file)
    : ReadFrameBase(source, {}), m_file(std::move(file)) {
    JpegDecompressor jpeg(m_file);
    // Must precede `jpeg_read_header`, which is the call that runs over the COM markers.
    jpeg.collectComments();
    jpeg_read_header(jpeg.get(), /*require_image=*/TRUE);
    // Checked here as well, since nothing in this constructor relies on an earlier test of the
    // file.
    if (!canHoldImage(m_file, *jpeg.get())) throwCodecFailure(CodecFailure::CorruptFile);
    m_description.width = int(jpeg->image_width);
    m_description.height = int(jpeg->image_height);
    // CMYK counts as color because its rows are converted while reading. For any other color space
    // the model is left as it was, and `createRowIterator` returns null for a plain one.
    if (jpeg->out_color_space == JCS_GRAYSCALE) m_description.setModel(ModelKind::Gray);
    if (jpeg->out_color_space == JCS_RGB || jpeg->out_color_space == JCS_CMYK)
        m_description.setModel(ModelKind::Rgb);

    const auto unit = JfifUnit(jpeg->density_unit);
    const std::uint16_t x = jpeg->X_density, y = jpeg->Y_density;
    SideCarDefaults& sideCars = *m_description.sideCars;
    // A density of 300 per inch makes a pixel 1/300 inch wide. A density of 0 gives 1, which
    // avoids a division by zero; without a unit the values serve as a ratio.
    sideCars.pixelSize = {x ? 1.0 / x : 1.0, y ? 1.0 / y : 1.0};
    JfifDensity density;
    density.setJfifDensity(x, y);
    if (unit == JfifUnit::PerInch) {
        density.setUnits(DensityUnits::PerInch);
        sideCars.units = GroundUnits::Inch;
    } else if (unit == JfifUnit::PerCentimetre) {
        density.setUnits(DensityUnits::PerCentimetre);
        sideCars.units = GroundUnits::Centimetre;
    }
    if (density.isKnown()) m_properties.add(density);

    for (const std::string& comment : jpeg.comments()) {
        // The length is passed along, so a NUL inside a comment does not end it.
        const StringBuffer text(int(comment.size()), comment.data(), asciiText);
        m_properties.add(JfifComment(text, JfifComment::maxReadLength));
    }
}

std::unique_ptr<RowIteratorInterface> JfifReadFileFrame::createRowIterator() {
    if (modelKind() == ModelKind::Plain) return nullptr;
    return std::make_unique<JfifRowIterator>(m_description, m_file);
}

} // namespace Pictor
