// libjpeg's decompressor on a file, or on a slice of one, for every format that holds JPEG data.
//
//     JpegDecompressor jpeg(file.slice(offset, length));
//     jpeg_read_header(jpeg.get(), TRUE);
//     if (jpeg->image_width != expectedWidth) return false; // before memory is taken
//     jpeg.start();
//     while (jpeg->output_scanline < jpeg->output_height) jpeg.readScanline(row);
//
// Every error of libjpeg is thrown as FormatCodecException* (CodecFailure::CorruptFile), and nothing is
// printed. Data that ends early decodes as if the image ended there.
#pragma once

#include "Pictor/Codecs/Streams/BoundedReader.h"

#include <cstdio>
#include <jpeglib.h>

namespace Pictor {

// Sets up an error manager that throws and prints nothing, and returns it.
jpeg_error_mgr* throwingJpegErrors(jpeg_error_mgr& errors);

class JpegDecompressor {
public:
    explicit JpegDecompressor(BoundedReader data);
    JpegDecompressor(const JpegDecompressor&) = delete;
    JpegDecompressor& operator=(const JpegDecompressor&) = delete;
    ~JpegDecompressor();

    jpeg_decompress_struct* get() { return &m_info; }
    jpeg_decompress_struct* operator->() { return &m_info; }

    // Keeps the comments that are read from now on. Not all of them when there are very many.
    void collectComments() { jpeg_set_marker_processor(&m_info, JPEG_COM, readComment); }
    const std::vector<std::string>& comments() const { return m_comments; }

    // To be called in place of jpeg_start_decompress, which takes minutes for a large image of hundreds of
    // scans: such an image is refused.
    void start();
    // `row` has room for output_width * output_components bytes.
    void readScanline(std::uint8_t* row);
    // Whether libjpeg has made up pixels because the data ended. A file that lacks only its end marker has
    // all.
    bool lacksPixels() const { return m_lacksPixels; }

private:
    static void noteMessage(j_common_ptr info, int level);
    static boolean readComment(j_decompress_ptr info);
    static boolean fillInputBuffer(j_decompress_ptr info);
    static void skipInputData(j_decompress_ptr info, std::int64_t count);
    std::uint64_t countScans() const;

    const BoundedReader m_data;
    std::uint64_t m_position = 0; // of the first byte behind the buffer
    std::vector<JOCTET> m_buffer;
    std::vector<std::string> m_comments;
    bool m_hasEnded = false;
    bool m_lacksPixels = false;
    jpeg_error_mgr m_errors = {};
    jpeg_source_mgr m_source = {};
    jpeg_decompress_struct m_info = {};
};

} // namespace Pictor
