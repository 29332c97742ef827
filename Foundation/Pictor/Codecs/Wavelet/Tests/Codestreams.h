// Small JPEG 2000 files for tests, made by OpenJPEG itself. A test program that includes this links
// PkgConfig::OPENJPEG.
#pragma once

#include "Pictor/Codecs/Wavelet/OpenJpeg.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace Pictor {

// Set the fields first, then call `bytes()` or `inJp2()`. Each call builds the image from the
// fields and encodes it anew, so a change to a field shows in the next result.
struct TestCodestream {
    // Differs between neighbours and between components.
    static int pattern(int component, int x, int y) {
        // The mask keeps the value within the default of 8 unsigned bits: component 0 at (10, 20)
        // gives 70 + 260 + 200 = 530, which becomes 18.
        return (x * 7 + y * 13 + x * y + component * 50) & 255;
    }

    // Lossless.
    std::vector<std::uint8_t> bytes() const {
        const OpenJpegImage image = makeImage();
        opj_cparameters_t parameters;
        opj_set_default_encoder_parameters(&parameters);
        // One layer whose rate stays at the default of 0, which OpenJPEG takes for no limit. With
        // the default reversible wavelet nothing is lost.
        parameters.tcp_numlayers = parameters.cp_disto_alloc = 1;
        // OpenJPEG counts the full size as a resolution too, so 2 levels make 3 resolutions.
        parameters.numresolution = levels + 1;
        parameters.tcp_mct = mixesComponents;
        // With a side of 0 the tile size is off and the zeros below are ignored. A side of 32 cuts
        // 70 x 50 into 3 x 2 tiles.
        parameters.tile_size_on = tileSide > 0;
        parameters.cp_tdx = parameters.cp_tdy = tileSide;
        std::vector<std::uint8_t> result;
        const OpenJpegCodec codec(opj_create_compress(OPJ_CODEC_J2K));
        const OpenJpegStream stream(opj_stream_default_create(/*p_is_input=*/OPJ_FALSE));
        // No function to free the target is given, because the vector belongs to this method.
        opj_stream_set_user_data(stream.get(), &result, nullptr);
        opj_stream_set_write_function(stream.get(), [](void* data, OPJ_SIZE_T count, void* target) {
            auto& all = *static_cast<std::vector<std::uint8_t>*>(target);
            all.insert(all.end(), static_cast<std::uint8_t*>(data), static_cast<std::uint8_t*>(data) + count);
            return count;
        });
        // OpenJPEG needs these calls in this order, and `||` stops at the first that fails.
        if (!opj_setup_encoder(codec.get(), &parameters, image.get()) ||
            !opj_start_compress(codec.get(), image.get(), stream.get()) ||
            !opj_encode(codec.get(), stream.get()) || !opj_end_compress(codec.get(), stream.get()))
            std::abort();
        return result;
    }

    // As a JP2 file with these boxes in its header.
    std::vector<std::uint8_t> inJp2(const std::string& headerBoxes) const {
        const std::vector<std::uint8_t> code = bytes();
        // `headerBoxes` must consist of complete boxes, such as `box` returns, since they become
        // the content of `jp2h` unchanged.
        const std::string file = box("jP  ", {13, 10, 0x87, 10}) +
                                 box("jp2h", {headerBoxes.begin(), headerBoxes.end()}) + box("jp2c", code);
        return {file.begin(), file.end()};
    }

    static std::string box(const char* type, const std::vector<std::uint8_t>& content) {
        // The length includes the 8 bytes of length and type and is stored big-endian: 4 bytes of
        // content give 0, 0, 0, 12. The top byte is fixed at 0, so a box must stay below 2^24
        // bytes.
        const std::size_t length = 8 + content.size();
        return std::string{0, char(length >> 16), char(length >> 8), char(length)} + type +
               std::string(content.begin(), content.end());
    }

    OpenJpegImage makeImage() const {
        std::vector<opj_image_cmptparm_t> layouts(static_cast<std::size_t>(components));
        for (opj_image_cmptparm_t& layout : layouts) {
            const int ownStep = &layout == layouts.data() ? step : step * chromaStep;
            // Rounds up, which counts the multiples of the step below a position. With offset 5,
            // width 70 and step 2, the first sample is 3 and the width is 38 - 3 = 35.
            const auto samplesBefore = [ownStep](int position) {
                return OPJ_UINT32((position + ownStep - 1) / ownStep);
            };
            layout.dx = layout.dy = OPJ_UINT32(ownStep);
            layout.x0 = layout.y0 = samplesBefore(offset);
            layout.w = samplesBefore(offset + width) - layout.x0;
            layout.h = samplesBefore(offset + height) - layout.y0;
            layout.prec = OPJ_UINT32(bits);
            layout.sgnd = isSigned;
        }
        OpenJpegImage image(opj_image_create(OPJ_UINT32(components), layouts.data(), OPJ_CLRSPC_UNSPECIFIED));
        // `opj_image_create` sets up the components but not the area of the image on the grid.
        image->x0 = image->y0 = OPJ_UINT32(offset);
        image->x1 = OPJ_UINT32(offset + width);
        image->y1 = OPJ_UINT32(offset + height);
        for (int index = 0; index < components; ++index) {
            const opj_image_comp_t& component = image->comps[index];
            // The coordinates passed to `sample` count from the component's own first sample,
            // whatever the offset: at a width of 70, `i` = 75 is x 5, y 1.
            for (OPJ_UINT32 i = 0; i < component.w * component.h; ++i)
                component.data[i] = sample(index, int(i % component.w), int(i / component.w));
        }
        return image;
    }

    int width = 70, height = 50;
    int components = 1;
    int tileSide = 0;   // 0: one tile
    int offset = 0;     // of the image on the reference grid, in both directions
    int step = 1;       // on the grid, between the samples of the first component
    int chromaStep = 1; // between those of the others, in samples of the first
    int levels = 2;
    int bits = 8;
    bool isSigned = false;
    bool mixesComponents = false;
    std::function<int(int component, int x, int y)> sample = pattern;
};

} // namespace Pictor
