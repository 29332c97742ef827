/*
 * Writes a JP2 file as a header followed by a codestream that OpenJPEG compresses tile by tile.
 * `write` asks the subclass for enough lines to fill one row of tiles, cuts that strip into tiles
 * and hands them to the encoder, whose output goes straight to the target through a callback.
 * Failures come back as error codes, and a failed write to the target is told apart from a failed
 * compression.
 */
#include "Pictor/Codecs/Wavelet/CNCSJP2FileView.h"

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Wavelet/GeoJp2.h"
#include "Pictor/Codecs/Wavelet/Jp2File.h"
#include "Pictor/Codecs/Wavelet/OpenJpeg.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

// Doubles the side until the tile count fits the format's 16-bit tile index. For 300000 x 300000,
// side 1024 gives 293 * 293 = 85849 tiles, which is too many; side 2048 gives 147 * 147 = 21609.
int tileSideFor(const Size2i& size) {
    constexpr int usualSide = 1024, mostTiles = 65535;
    int side = usualSide;
    while (dividedUp(size.width, side) * dividedUp(size.height, side) > mostTiles) side *= 2;
    return side;
}

// The codestream, tile by tile.
class TileEncoder {
public:
    // Both arguments are kept as references and must outlive the encoder.
    TileEncoder(const WaveletCompression& info, WriteTarget& target) : m_info(info), m_target(target) {}

    // The callback and its user data must be set before `opj_start_compress`, which already writes
    // the main header through them.
    bool start(int tileSide) {
        if (!m_stream || !m_codec || !createImage()) return false;
        opj_stream_set_user_data(m_stream.get(), this, nullptr);
        opj_stream_set_write_function(m_stream.get(), writeTo);
        opj_cparameters_t parameters = parametersFor(tileSide);
        if (!opj_setup_encoder(m_codec.get(), &parameters, m_image.get())) return false;
        useThreadsFor(m_codec.get(),
                      std::int64_t(m_info.size.width) * m_info.size.height * m_info.bandCount());
        return opj_start_compress(m_codec.get(), m_image.get(), m_stream.get());
    }
    // The next tile, band after band.
    bool add(std::span<std::uint8_t> samples) {
        // OpenJPEG takes the size as 32 bits, so a larger tile is refused rather than cut short.
        // Tiles are numbered in the order of the calls: left to right, then top to bottom.
        return samples.size() <= UINT32_MAX && opj_write_tile(m_codec.get(), m_nextTile++, samples.data(),
                                                              OPJ_UINT32(samples.size()), m_stream.get());
    }
    bool finish() { return opj_end_compress(m_codec.get(), m_stream.get()); }
    // Why one of these has returned false.
    CNCSError error() const { return m_hasLostBytes ? CNCSError::WriteFailed : CNCSError::EncodingFailed; }

private:
    static OPJ_SIZE_T writeTo(void* bytes, OPJ_SIZE_T count, void* encoder) {
        auto& self = *static_cast<TileEncoder*>(encoder);
        // Once set, the flag stays set, so `error` still reports a write failure when OpenJPEG
        // gives up only at a later call.
        self.m_hasLostBytes |= !self.m_target.tryWrite(count, bytes);
        // OpenJPEG takes -1 as a failed write.
        return self.m_hasLostBytes ? OPJ_SIZE_T(-1) : count;
    }

    bool createImage() {
        opj_image_cmptparm_t band = {};
        band.dx = band.dy = 1;
        band.w = OPJ_UINT32(m_info.size.width);
        band.h = OPJ_UINT32(m_info.size.height);
        band.prec = 8;
        std::vector bands(std::size_t(m_info.bandCount()), band);
        m_image.reset(opj_image_tile_create(OPJ_UINT32(bands.size()), bands.data(),
                                            bands.size() == 1 ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB));
        if (!m_image) return false;
        // `opj_image_tile_create` leaves the image's own extent unset; without these two lines the
        // image area would be empty.
        m_image->x1 = band.w;
        m_image->y1 = band.h;
        return true;
    }

    opj_cparameters_t parametersFor(int tileSide) const {
        constexpr int mostResolutions = 6;
        const bool isLossy = m_info.ratio > 1;
        opj_cparameters_t parameters;
        opj_set_default_encoder_parameters(&parameters);
        parameters.tile_size_on = OPJ_TRUE;
        parameters.cp_tdx = parameters.cp_tdy = tileSide;
        const auto shorterSide = unsigned(std::min(m_info.size.width, m_info.size.height));
        // Each resolution after the first halves the sides. A shorter side of 20 has bit width 5,
        // for the sides 20, 10, 5, 3 and 2; from 32 on the limit of 6 applies.
        parameters.numresolution = std::min(int(std::bit_width(shorterSide)), mostResolutions);
        // The color transform needs three bands, so gray goes without it.
        parameters.tcp_mct = m_info.colorSpace == WaveletColorSpace::Rgb;
        parameters.irreversible = isLossy;
        parameters.tcp_numlayers = 1;
        parameters.cp_disto_alloc = 1;
        // A rate of 0 tells OpenJPEG to drop nothing, which together with the reversible wavelet
        // makes ratio 1 lossless.
        parameters.tcp_rates[0] = isLossy ? float(m_info.ratio) : 0;
        return parameters;
    }

    const WaveletCompression& m_info;
    WriteTarget& m_target;
    const OpenJpegStream m_stream{opj_stream_default_create(/*p_is_input=*/OPJ_FALSE)};
    const OpenJpegCodec m_codec{opj_create_compress(OPJ_CODEC_J2K)};
    OpenJpegImage m_image;
    OPJ_UINT32 m_nextTile = 0;
    bool m_hasLostBytes = false;
};

} // namespace

CNCSError CNCSJP2FileView::setFileInfo(const WaveletCompression& info) {
    // Refused values leave the info of an earlier call in place.
    if (imageBytes(info.size.width, info.size.height, 1) == 0 || info.ratio < 1)
        return CNCSError::InvalidArgument;
    m_info = info;
    return CNCSError::Success;
}

CNCSError CNCSJP2FileView::open(const FileSpecifier& file) {
    if (!m_info || file.kind() != FileSpecifier::file) return CNCSError::InvalidArgument;
    try {
        m_target = std::make_unique<WriteTarget>(file);
        return CNCSError::Success;
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        return CNCSError::OpenFailed;
    }
}

CNCSError CNCSJP2FileView::write() {
    // Taking the target out means that each `write` needs an `open` of its own. Any return or
    // exception before `finish` destroys the target unfinished.
    const std::unique_ptr<WriteTarget> target = std::move(m_target);
    if (!target) return CNCSError::InvalidArgument;
    std::vector<std::uint8_t> geoTiff;
    if (m_info->placement.isGeoreferenced()) {
        geoTiff = makeGeoJp2(m_info->placement, m_info->size);
        // A placement that cannot be stored fails the whole file, so that the caller does not get
        // one that has silently lost it.
        if (geoTiff.empty()) return CNCSError::EncodingFailed;
    }
    const Jp2ColorSpace colorSpace =
        m_info->colorSpace == WaveletColorSpace::Rgb ? Jp2ColorSpace::Srgb : Jp2ColorSpace::Gray;
    const std::vector<std::uint8_t> header =
        makeJp2Header(m_info->size, m_info->bandCount(), colorSpace, geoTiff);
    if (!target->tryWrite(header.size(), header.data())) return CNCSError::WriteFailed;
    // The codestream must follow the header directly, as both go to the target in sequence.
    if (const CNCSError error = writeCodestream(*target); error != CNCSError::Success) return error;
    try {
        target->finish();
        return CNCSError::Success;
    } catch (FileIOException* exception) {
        const OwnedPictorException owned(exception);
        return CNCSError::WriteFailed;
    }
}

CNCSError CNCSJP2FileView::writeCodestream(WriteTarget& target) {
    const auto width = std::size_t(m_info->size.width), height = std::size_t(m_info->size.height);
    const auto side = std::size_t(tileSideFor(m_info->size));
    std::vector<std::uint8_t*> bands(std::size_t(m_info->bandCount()));
    const PixelBlock strip = allocatePixels(bands.size() * std::min(side, height) * width); // band after band
    TileEncoder encoder(*m_info, target);
    // Without a strip no bytes have been lost, so `error` gives EncodingFailed.
    if (!strip || !encoder.start(int(side))) return encoder.error();

    std::vector<std::uint8_t> tile;
    for (std::size_t top = 0; top < height; top += side) {
        const std::size_t lines = std::min(side, height - top);
        for (std::size_t y = 0; y < lines; ++y) {
            for (std::size_t band = 0; band < bands.size(); ++band)
                bands[band] = &strip[(band * lines + y) * width];
            if (const CNCSError error = supplyLine(int(top + y), bands); error != CNCSError::Success)
                return error;
        }
        for (std::size_t left = 0; left < width; left += side) {
            // The last column of tiles is narrower: a width of 3000 with side 1024 gives 1024,
            // 1024 and 952.
            const std::size_t columns = std::min(side, width - left);
            tile.resize(bands.size() * lines * columns);
            // Because the bands lie without gaps, one loop over bands * lines copies them all, and
            // the tile gets the band-after-band order that `add` expects.
            for (std::size_t line = 0; line < bands.size() * lines; ++line)
                std::copy_n(&strip[line * width + left], columns, &tile[line * columns]);
            if (!encoder.add(tile)) return encoder.error();
        }
    }
    return encoder.finish() ? CNCSError::Success : encoder.error();
}

} // namespace Pictor
