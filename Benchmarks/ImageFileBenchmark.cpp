// Reading an image file into a tiled image, beside the same picture in plain memory: for PNG, JPEG, JPEG
// 2000, TIFF and OpenEXR by the format's library, on as many threads as the codec uses, for BMP, NITF and
// band-interleaved rasters by a loop that reads a row and puts its samples into pixels of 4 bytes.
#include "Pictor/Codecs/CodecTable.h"
#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Codecs/Jfif/JfifProperties.h"
#include "Pictor/Codecs/Jpeg2000/Jpeg2000Properties.h"
#include "Pictor/Codecs/Tiff/TiffProperties.h"
#include "Pictor/Files/FileReadDescriptor.h"
#include "Pictor/Files/FileWriteDescriptor.h"
#include "Pictor/Images/Image.h"
#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Session/Session.h"

#include <benchmark/benchmark.h>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <ImfRgbaFile.h>
#include <ImfThreading.h>
#include <jpeglib.h>
#include <memory>
#include <openjpeg.h>
#include <png.h>
#include <thread>
#include <tiffio.h>
#include <unistd.h>
#include <vector>

namespace {

using namespace Pictor;

// The picture has 12 million pixels, 48 million bytes at 4 bytes each. The products 4 * width *
// height are worked out in int, so they must stay below 2^31. The gray NITF file also writes both
// sizes into fields of 4 digits, so neither may pass 9999.
constexpr int width = 4000;
constexpr int height = 3000;

// Smooth colours with some grain, as a photograph has.
class Photograph : public RowProviderInterface {
public:
    // Fills one row of 4-byte pixels and counts it off. The buffer needs room for 4 * width =
    // 16000 bytes, and callers stop once rowsLeft() is 0.
    void nextRow(DataBuffer& row) override {
        // The count still includes this row: with 3000 left y is 0, with 1 left it is 2999.
        const int y = height - m_rowsLeft--;
        std::uint8_t* pixel = row.as<std::uint8_t>();
        for (int x = 0; x < width; ++x, pixel += 4) {
            // Unsigned arithmetic wraps at 32 bits, so the sequence runs on without undefined
            // overflow. Only the top three bits are used, which makes the grain 0 to 7: at x =
            // 1600 with grain 3, the first sample is 100 + 3 = 103.
            m_random = m_random * 1664525 + 1013904223;
            const int grain = int(m_random >> 29);
            pixel[0] = std::uint8_t(x / 16 + grain);
            pixel[1] = std::uint8_t(y / 12 + grain);
            pixel[2] = std::uint8_t((x + y) / 28 + grain);
            pixel[3] = 255;
        }
    }
    int rowsLeft() const override { return m_rowsLeft; }
    Size2i size() const override { return {width, height}; }
    const DataModel* dataModel() const override { return &m_model; }

private:
    const RgbModel m_model{24};
    int m_rowsLeft = height;
    // The start is fixed, so each new Photograph yields the same bytes, and the files are all made
    // from one picture.
    std::uint32_t m_random = 1;
};

using Setup = std::function<void(FileWriteDescriptor&)>;

// Returns a step for write() to run later, after this call has ended. So the code and the
// organization are captured by value.
Setup tiffLayout(TiffCompressionCode code, TiffDataOrganization::Organization organization) {
    return [=](FileWriteDescriptor& writer) {
        // The property is fetched from the writer, changed and handed back, so its other settings
        // stay as they were. The cast to a reference throws std::bad_cast if the property is of
        // another type.
        const auto compression = writer.property(PropertyId::Compression);
        dynamic_cast<TiffCompression&>(*compression).selectCompressionCode(code);
        writer.setProperty(*compression);
        TiffDataOrganization layout(organization);
        // Both measures are set whichever organization was chosen. Tiles of 256 cover the picture
        // with 16 across and 12 down, 192 in all; strips of 16 rows make 188, the last with 8
        // rows.
        layout.setTileSize(256, 256);
        layout.setRowsPerStrip(16);
        writer.setProperty(layout);
    };
}

// One file of each format, for as long as the program runs.
class Files {
public:
    Files() {
        // mkdtemp writes the unique name over the six X in place, so they must stay at the end of
        // the string. The folder has to exist before the session gets a path in it.
        m_folder = std::filesystem::temp_directory_path() / "ImageFileBenchmark.XXXXXX";
        if (!mkdtemp(m_folder.data())) std::abort();
        PICTORSession* const session = initializeSession(specifier("paging"), 0);
        session->setPagingMode(PagingMode::ReadWhole);
        // The codecs are registered before the first write below. An index whose codec comes back
        // null is passed over.
        for (int i = 0; i < registerCodecs(); ++i)
            if (ImageFormatCodec* const codec = enabledCodec(i)) session->registerCodec(codec);
        write(CodecKind::Png, "photo.png");
        write(CodecKind::Bmp, "photo.bmp");
        write(CodecKind::Jfif, "photo.jpg", [](FileWriteDescriptor& writer) {
            JfifCompression compression;
            compression.setValue(90); // so that the grain is kept, as cameras do
            writer.setProperty(compression);
        });
        write(CodecKind::Tiff, "strips.tif",
              tiffLayout(TiffCompressionCode::Lzw, TiffDataOrganization::Strips));
        // The second TIFF file differs from the first in both compression and block shape, so the
        // two times do not show the effect of either alone.
        write(CodecKind::Tiff, "tiles.tif",
              tiffLayout(TiffCompressionCode::Deflate, TiffDataOrganization::Tiles));
        write(CodecKind::Jpeg2000, "photo.jp2", [](FileWriteDescriptor& writer) {
            writer.setProperty(Jpeg2000Compression(Jpeg2000CompressionCode::OneTo10));
        });
        // This file is written by the OpenEXR library and the ones below by plain streams; those
        // above go through Pictor's own codecs.
        writeExr("photo.exr");
        writeBands("color", "NBANDS 3\nNBITS 8\n", /*bands=*/3, /*bits=*/8);
        writeBands("heights", "NBANDS 1\nNBITS 32\nPIXELTYPE FLOAT\n", /*bands=*/1, /*bits=*/32);
        // Blocks of 256 do not divide 4000 by 3000 evenly, so this file holds padded blocks: 192 *
        // 65536 * 3 = 37748736 bytes of samples. The gray file below is a single block, so its
        // pixels lie row after row.
        writeNitf("color.ntf", "RGB     ", /*bands=*/3, /*bits=*/8, {256, 256});
        writeNitf("gray.ntf", "MONO    ", /*bands=*/1, /*bits=*/32, {width, height});
    }
    // The session was given a paging path in this folder, so it is ended before the folder is
    // removed.
    ~Files() {
        destroySession();
        std::filesystem::remove_all(m_folder);
    }

    std::string path(const char* name) const { return m_folder + "/" + name; }
    // Each char becomes one UTF-16 unit. That is right for ASCII, so the path of the temporary
    // folder has to be ASCII too.
    FileSpecifier specifier(const char* name) const {
        const std::string text = path(name);
        return FileSpecifier(StringBuffer(std::u16string(text.begin(), text.end())));
    }

private:
    // The order matters to the setup step: it finds a writer that already has its file and its
    // frame, and it runs before any row is written. An empty setup leaves the codec's defaults. A
    // result below 1 from writeRows ends the program, as later benchmarks would have no file to
    // read.
    void write(CodecKind kind, const char* name, const Setup& setup = {}) const {
        FileWriteDescriptor writer(codecByKind(kind));
        writer.setFileSpecifier(specifier(name));
        writer.createImageFrame(RgbModel(24), {width, height});
        if (setup) setup(writer);
        if (writer.writeRows(std::make_unique<Photograph>()) < 1) std::abort();
    }

    void writeExr(const char* name) const {
        Imf::RgbaOutputFile file(path(name).c_str(), Imf::Header(width, height), Imf::WRITE_RGB);
        DataBuffer row(4 * width);
        std::vector<Imf::Rgba> pixels(width);
        // A yStride of 0 places every scan line at the same address. So one row of memory serves
        // the whole file, refilled before each writePixels(), which writes one line and moves on
        // to the next.
        file.setFrameBuffer(pixels.data(), /*xStride=*/1, /*yStride=*/0);
        for (Photograph photograph; photograph.rowsLeft() > 0;) {
            photograph.nextRow(row);
            const std::uint8_t* color = row.as<std::uint8_t>();
            for (Imf::Rgba& pixel : pixels) {
                // Bytes from 0 to 255 become 0 to 1, so 51 becomes 0.2. Alpha takes its default of
                // 1 and is not stored, as the file was opened with WRITE_RGB.
                pixel = Imf::Rgba(color[0] / 255.f, color[1] / 255.f, color[2] / 255.f);
                color += 4;
            }
            file.writePixels();
        }
    }

    // The photograph, block after block, and in each block band after band. A sample of 32 bits is a pixel,
    // and a number between 32 and 128 when it is read as a float.
    static std::string samplesInBlocks(int bands, int bits, Size2i block) {
        constexpr char exponent = 0x42;
        DataBuffer row(4 * width);
        std::string pixels, samples;
        for (Photograph photograph; photograph.rowsLeft() > 0;) {
            photograph.nextRow(row);
            pixels.append(row.as<char>(), std::size_t(row.size()));
        }
        // The fourth byte is the highest of a little-endian float. Bytes 0, 0, 0, 0x42 read as 32,
        // and a third byte of 0x80 makes it 64. With the 255 of alpha left in place, the numbers
        // would be huge negatives, infinities or NaN. With 8 bits and three bands this byte is
        // never copied.
        for (std::size_t alpha = 3; alpha < pixels.size(); alpha += 4) pixels[alpha] = exponent;
        // The nesting is the file layout. Blocks of {width, 1} give a row of the first band, then
        // the same row of the second and the third; blocks of {256, 256} give a whole plane of
        // 65536 samples for each band.
        for (int top = 0; top < height; top += block.height)
            for (int left = 0; left < width; left += block.width)
                for (int band = 0; band < bands; ++band)
                    for (int y = top; y < top + block.height; ++y)
                        for (int x = left; x < left + block.width; ++x) {
                            // Blocks that run past the picture repeat its last column and row, so
                            // each block is full. With blocks of 256, columns 4000 to 4095 take
                            // column 3999, and rows 3000 to 3071 take row 2999.
                            const int pixel = std::min(y, height - 1) * width + std::min(x, width - 1);
                            // Band 2 of pixel 5 is byte 22. At 32 bits the 4 bytes of the pixel go
                            // out together, which works for one band only: a second would start at
                            // byte 1 and reach into the next pixel.
                            samples.append(&pixels[std::size_t(4 * pixel + band)], std::size_t(bits / 8));
                        }
        return samples;
    }

    void writeBands(const std::string& name, const char* keywords, int bands, int bits) const {
        // Header and samples share a base name and differ in the extension. Each stream is a
        // temporary, so its file is complete and closed when the statement ends.
        std::ofstream(path((name + ".hdr").c_str())) << "NCOLS " << width << "\nNROWS " << height << "\n"
                                                     << keywords;
        std::ofstream(path((name + ".bil").c_str())) << samplesInBlocks(bands, bits, {width, 1});
    }

    // Writes a file header, one image subheader and the samples. The fields have no separators and
    // are found by position, so each width in the formats counts, and the representation must come
    // padded to 8 characters.
    void writeNitf(const char* name, const char* representation, int bands, int bits, Size2i block) const {
        // Division rounded up: 3999 / 256 + 1 = 16 across and 2999 / 256 + 1 = 12 down. A block as
        // large as the picture gives 1 and 1.
        const int across = (width - 1) / block.width + 1, down = (height - 1) / block.height + 1;
        const std::string data = samplesInBlocks(bands, bits, block);
        // Each band takes 13 characters, 39 for three. The subheader is 426 characters plus these,
        // so 465 for three bands and 439 for one; the buffer of 512 has room for six bands.
        const std::string bandFields(std::size_t(13 * bands), '0');
        char subheader[512], header[512];
        const int subheaderBytes =
            std::snprintf(subheader, sizeof subheader,
                          "%-333s%08d%08dINT%sVIS     00R 0NC%d%s0B%04d%04d%04d%04d%02d001%013d1.0 %010d",
                          "IM", height, width, representation, bands, bandFields.c_str(), across, down,
                          block.width, block.height, bits, 0, 0);
        // The fields add up to 354 + 9 + 6 + 10 + 25 = 404 characters, the number that the literal
        // text itself carries. Whoever changes a width here has to change that number too.
        std::snprintf(header, sizeof header, "%-354s000404001%06d%010d%025d", "NITF02.10", subheaderBytes,
                      int(data.size()), 0);
        // The two headers are C strings and go out up to their terminator. The samples are a
        // std::string, written by length, so zero bytes among them do not cut the file short.
        std::ofstream(path(name)) << header << subheader << data;
    }

    std::string m_folder;
};

// The first call writes all files and starts the session, later calls return the same object, and
// its destructor runs at exit. Each benchmark calls this before its timed loop, so the writing is
// not in the times.
const Files& files() {
    static const Files files;
    return files;
}

// Opens the file anew in each round. It gets its path through files(), which also guarantees that
// the session and its codecs are there.
void readIntoTiledImage(benchmark::State& state, const char* name) {
    const FileSpecifier file = files().specifier(name);
    for (auto _ : state) {
        const FileReadDescriptor descriptor(file);
        const Image image(descriptor);
        // Without access by tiles, the round ends once the image has been made.
        if (!descriptor.supportsAccess(FrameAccess::Tiles)) continue;
        // The tiles have stayed in the file, and are read now.
        const auto pixels = std::make_unique_for_overwrite<std::byte[]>(4 * width * height);
        const RowProviderPtr rows = image.rep()->read({width, height}, {0, 0});
        // The rows go straight into the final memory: each target only wraps the next 16000 bytes,
        // so a row may take no more than 4 bytes a pixel.
        for (std::byte* row = pixels.get(); rows->rowsLeft() > 0; row += 4 * width) {
            StaticBuffer target(row, 4 * width);
            rows->nextRow(target);
        }
        benchmark::DoNotOptimize(pixels.get());
    }
}

void PngIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "photo.png"); }
void BmpIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "photo.bmp"); }
void JpegIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "photo.jpg"); }
void TiffLzwStripsIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "strips.tif"); }
void TiffDeflateTilesIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "tiles.tif"); }

void JpegByLibjpeg(benchmark::State& state) {
    const std::string path = files().path("photo.jpg");
    for (auto _ : state) {
        std::FILE* const file = std::fopen(path.c_str(), "rb");
        const auto pixels = std::make_unique_for_overwrite<JSAMPLE[]>(4 * width * height);
        jpeg_error_mgr errors;
        jpeg_decompress_struct info;
        // The error manager has to be in place before the decompressor is created, since creation
        // can already report errors. The standard one ends the program on a fatal error.
        info.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&info);
        jpeg_stdio_src(&info, file);
        jpeg_read_header(&info, /*require_image=*/TRUE);
        // Reading the header sets the defaults, so these choices come after it and before the
        // start. JCS_EXT_RGBA, an extension of libjpeg-turbo, gives 4 bytes a pixel with opaque
        // alpha; JDCT_IFAST trades some accuracy for speed.
        info.out_color_space = JCS_EXT_RGBA;
        info.dct_method = JDCT_IFAST;
        jpeg_start_decompress(&info);
        for (int y = 0; y < height; ++y) {
            JSAMPROW row = &pixels[std::size_t(4 * width * y)];
            jpeg_read_scanlines(&info, &row, 1);
        }
        jpeg_destroy_decompress(&info);
        std::fclose(file);
        benchmark::DoNotOptimize(pixels.get());
    }
}

void readByLibtiff(benchmark::State& state, const char* name) {
    const std::string path = files().path(name);
    for (auto _ : state) {
        // The "m" turns off memory mapping, so libtiff reads the file with ordinary calls.
        TIFF* const tiff = TIFFOpen(path.c_str(), "rm");
        const bool isTiled = TIFFIsTiled(tiff);
        const std::uint32_t blocks = isTiled ? TIFFNumberOfTiles(tiff) : TIFFNumberOfStrips(tiff);
        // This is the size of a full block once decoded. Space is taken for full blocks
        // throughout, so a short last strip leaves some of it unused.
        const tmsize_t bytes = isTiled ? TIFFTileSize(tiff) : TIFFStripSize(tiff);
        const auto pixels = std::make_unique_for_overwrite<char[]>(std::size_t(blocks * bytes));
        // Both functions have the same signature, so one pointer and one loop serve strips and
        // tiles.
        const auto read = isTiled ? TIFFReadEncodedTile : TIFFReadEncodedStrip;
        // The samples stay block after block as decoded; they are neither put into rows of the
        // picture nor widened to 4 bytes.
        for (std::uint32_t block = 0; block < blocks; ++block)
            read(tiff, block, pixels.get() + block * bytes, bytes);
        TIFFClose(tiff);
        benchmark::DoNotOptimize(pixels.get());
    }
}

void TiffLzwStripsByLibtiff(benchmark::State& state) { readByLibtiff(state, "strips.tif"); }
void TiffDeflateTilesByLibtiff(benchmark::State& state) { readByLibtiff(state, "tiles.tif"); }

void Jpeg2000IntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "photo.jp2"); }

void Jpeg2000ByOpenJpeg(benchmark::State& state) {
    const std::string path = files().path("photo.jp2");
    for (auto _ : state) {
        opj_stream_t* const stream =
            opj_stream_create_default_file_stream(path.c_str(), /*p_is_read_stream=*/OPJ_TRUE);
        opj_codec_t* const codec = opj_create_decompress(OPJ_CODEC_JP2);
        opj_dparameters_t parameters;
        opj_set_default_decoder_parameters(&parameters);
        opj_image_t* image = nullptr;
        // OpenJPEG wants the threads set after the decoder is set up and before the header is
        // read. The header call creates the image that the decoding fills, and a failure at any
        // step ends the program.
        if (!opj_setup_decoder(codec, &parameters) ||
            !opj_codec_set_threads(codec, int(std::thread::hardware_concurrency())) ||
            !opj_read_header(stream, codec, &image) || !opj_decode(codec, stream, image))
            std::abort();
        opj_image_destroy(image);
        opj_destroy_codec(codec);
        opj_stream_destroy(stream);
    }
}

void ExrIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "photo.exr"); }

void ExrByOpenExr(benchmark::State& state) {
    const std::string path = files().path("photo.exr");
    // The count is global to the process, and files opened later take it up. It is set outside the
    // loop, so starting the threads is not timed.
    Imf::setGlobalThreadCount(int(std::thread::hardware_concurrency()));
    for (auto _ : state) {
        const auto pixels = std::make_unique_for_overwrite<Imf::Rgba[]>(width * height);
        Imf::RgbaInputFile file(path.c_str());
        // Strides count pixels here, not bytes. An Imf::Rgba is four halves, 8 bytes, so this
        // picture takes 96 million bytes.
        file.setFrameBuffer(pixels.get(), /*xStride=*/1, /*yStride=*/width);
        file.readPixels(0, height - 1);
        benchmark::DoNotOptimize(pixels.get());
    }
    Imf::setGlobalThreadCount(0); // as it was for the codec, which has threads of its own
}

void PngByLibpng(benchmark::State& state) {
    const std::string path = files().path("photo.png");
    for (auto _ : state) {
        std::FILE* const file = std::fopen(path.c_str(), "rb");
        const auto pixels = std::make_unique_for_overwrite<png_byte[]>(4 * width * height);
        png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_init_io(png, file);
        png_read_info(png, info);
        // Adds an opaque fourth byte after each RGB triple, so a row fills 16000 bytes. It has to
        // be asked for before the first row is read.
        png_set_filler(png, 0xFF, PNG_FILLER_AFTER);
        for (int y = 0; y < height; ++y) png_read_row(png, &pixels[std::size_t(4 * width * y)], nullptr);
        png_destroy_read_struct(&png, &info, nullptr);
        std::fclose(file);
        benchmark::DoNotOptimize(pixels.get());
    }
}

// Takes the bytes in file order from the very first one, without looking at headers, bands or
// blocks. So it measures moving as many bytes as the picture has, not finding the right pixels.
// The number of channels must be 3 or 4.
void readByLoop(benchmark::State& state, const char* name, std::size_t channels) {
    const std::string path = files().path(name);
    // One row buffer serves all rounds and is made outside the timing.
    std::vector<std::uint8_t> row(channels * width);
    for (auto _ : state) {
        std::FILE* const file = std::fopen(path.c_str(), "rb");
        const auto pixels = std::make_unique_for_overwrite<std::uint8_t[]>(4 * width * height);
        std::uint8_t* pixel = pixels.get();
        for (int y = 0; y < height; ++y) {
            if (std::fread(row.data(), 1, row.size(), file) != row.size()) std::abort();
            // With 4 bytes a pixel nothing needs to be spread out. The copy returns the end of
            // what it wrote, which is where the next row starts.
            if (channels == 4) {
                pixel = std::copy(row.begin(), row.end(), pixel);
                continue;
            }
            for (const std::uint8_t* sample = row.data(); sample != row.data() + row.size();
                 sample += 3, pixel += 4) {
                pixel[0] = sample[0];
                pixel[1] = sample[1];
                pixel[2] = sample[2];
                pixel[3] = 255;
            }
        }
        std::fclose(file);
        benchmark::DoNotOptimize(pixels.get());
    }
}

void BmpByLoop(benchmark::State& state) { readByLoop(state, "photo.bmp", 3); }
void NitfColorIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "color.ntf"); }
void NitfColorByLoop(benchmark::State& state) { readByLoop(state, "color.ntf", 3); }
void NitfGrayIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "gray.ntf"); }
void NitfGrayByLoop(benchmark::State& state) { readByLoop(state, "gray.ntf", 4); }
void BilColorIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "color.bil"); }
void BilColorByLoop(benchmark::State& state) { readByLoop(state, "color.bil", 3); }
void BilHeightsIntoTiledImage(benchmark::State& state) { readIntoTiledImage(state, "heights.bil"); }
void BilHeightsByLoop(benchmark::State& state) { readByLoop(state, "heights.bil", 4); }

// The table in Main.cpp finds results by these function names, so after a renaming there its row
// would be left out. The Deflate tiles, the gray NITF file and the heights are measured but have
// no row.
BENCHMARK(PngIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(PngByLibpng)->Unit(benchmark::kMillisecond);
BENCHMARK(JpegIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(JpegByLibjpeg)->Unit(benchmark::kMillisecond);
BENCHMARK(Jpeg2000IntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(Jpeg2000ByOpenJpeg)->Unit(benchmark::kMillisecond);
BENCHMARK(TiffLzwStripsIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(TiffLzwStripsByLibtiff)->Unit(benchmark::kMillisecond);
BENCHMARK(TiffDeflateTilesIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(TiffDeflateTilesByLibtiff)->Unit(benchmark::kMillisecond);
BENCHMARK(ExrIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(ExrByOpenExr)->Unit(benchmark::kMillisecond);
BENCHMARK(BmpIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(BmpByLoop)->Unit(benchmark::kMillisecond);
BENCHMARK(NitfColorIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(NitfColorByLoop)->Unit(benchmark::kMillisecond);
BENCHMARK(NitfGrayIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(NitfGrayByLoop)->Unit(benchmark::kMillisecond);
BENCHMARK(BilColorIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(BilColorByLoop)->Unit(benchmark::kMillisecond);
BENCHMARK(BilHeightsIntoTiledImage)->Unit(benchmark::kMillisecond);
BENCHMARK(BilHeightsByLoop)->Unit(benchmark::kMillisecond);

} // namespace
