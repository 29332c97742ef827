// JPEG streams of one color, made by libjpeg itself.
#pragma once

#include "Pictor/Codecs/Jfif/JpegDecompressor.h"
#include "Pictor/Codecs/Tests/ImageFiles.h"

#include <cstdlib>
#include <functional>

namespace Pictor {

// `configure` changes the library's defaults. The stream holds the tables that it has not suppressed.
inline Bytes flatJpeg(const Size2i& size, J_COLOR_SPACE colors, const Bytes& pixel,
                      const std::function<void(jpeg_compress_struct&)>& configure) {
    jpeg_compress_struct info;
    jpeg_error_mgr errors;
    info.err = jpeg_std_error(&errors);
    jpeg_create_compress(&info);
    unsigned char* memory = nullptr;
    std::size_t byteCount = 0;
    jpeg_mem_dest(&info, &memory, &byteCount);
    info.image_width = JDIMENSION(size.width);
    info.image_height = JDIMENSION(size.height);
    info.input_components = int(pixel.size());
    info.in_color_space = colors;
    jpeg_set_defaults(&info);
    configure(info);
    jpeg_start_compress(&info, /*write_all_tables=*/FALSE);
    Bytes row;
    for (int x = 0; x < size.width; ++x) row.insert(row.end(), pixel.begin(), pixel.end());
    JSAMPROW samples = row.data();
    for (int y = 0; y < size.height; ++y) jpeg_write_scanlines(&info, &samples, 1);
    jpeg_finish_compress(&info);
    jpeg_destroy_compress(&info);
    const Bytes bytes(memory, memory + byteCount);
    std::free(memory);
    return bytes;
}

} // namespace Pictor
