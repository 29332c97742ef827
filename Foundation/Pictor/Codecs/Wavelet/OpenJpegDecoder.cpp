/*
 * Connects OpenJPEG's C interface to a CNCSJPCFileIOStream through three callbacks that read, seek
 * and skip. The constructor sets up stream and codec and reads the main header; the image it keeps
 * then marks the decoder as open. decode() fills that same image for an area of the reference
 * grid, and plane() hands out pointers into it without copying. Failures show as a closed decoder
 * or a false result.
 */
#include "Pictor/Codecs/Wavelet/OpenJpegDecoder.h"

#include "Pictor/Codecs/Wavelet/CNCSJPCFileIOStream.h"
#include "Pictor/Codecs/Wavelet/OpenJpeg.h"

namespace Pictor {

namespace {

OPJ_SIZE_T readFrom(void* destination, OPJ_SIZE_T count, void* source) {
    const std::size_t done = static_cast<CNCSJPCFileIOStream*>(source)->read(count, destination);
    // OpenJPEG takes -1 for the end of the data, so a read that yields nothing must not return 0.
    return done > 0 ? done : OPJ_SIZE_T(-1);
}

OPJ_BOOL seekIn(OPJ_OFF_T position, void* source) {
    return static_cast<CNCSJPCFileIOStream*>(source)->seek(std::uint64_t(position)) == CNCSError::Success;
}

OPJ_OFF_T skipIn(OPJ_OFF_T count, void* source) {
    const auto position = OPJ_OFF_T(static_cast<CNCSJPCFileIOStream*>(source)->position());
    // The callback gets a distance but the source seeks to absolute positions, hence the sum; -1
    // reports failure.
    return seekIn(position + count, source) ? count : -1;
}

} // namespace

struct OpenJpegDecoder::Handles {
    explicit Handles(const BoundedReader& codestream) : source(codestream) {}

    // Declared before the stream, which keeps a bare pointer to it: members are destroyed in
    // reverse order, so the source outlives the stream.
    CNCSJPCFileIOStream source;
    const OpenJpegStream stream{opj_stream_create(WaveletKit::streamBufferBytes, /*p_is_input=*/OPJ_TRUE)};
    const OpenJpegCodec codec{opj_create_decompress(OPJ_CODEC_J2K)};
    OpenJpegImage image; // null unless the header was read
};

OpenJpegDecoder::OpenJpegDecoder(const BoundedReader& codestream, const Options& options)
    : m_handles(std::make_unique<Handles>(codestream)) {
    opj_stream_t* const stream = m_handles->stream.get();
    opj_codec_t* const codec = m_handles->codec.get();
    // Any early return leaves the image null, which isOpen() reports.
    if (!stream || !codec) return;
    opj_stream_set_user_data(stream, &m_handles->source, nullptr);
    // OpenJPEG derives from this length how many bytes are left.
    opj_stream_set_user_data_length(stream, m_handles->source.size());
    opj_stream_set_read_function(stream, readFrom);
    opj_stream_set_seek_function(stream, seekIn);
    opj_stream_set_skip_function(stream, skipIn);

    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    parameters.cp_reduce = OPJ_UINT32(options.reduction);
    if (!opj_setup_decoder(codec, &parameters) || !opj_decoder_set_strict_mode(codec, OPJ_TRUE)) return;
    useThreadsFor(codec, options.expectedSamples);

    opj_image_t* header = nullptr;
    const bool isRead = opj_read_header(stream, codec, &header);
    // Owned before the result is tested, so that a header is freed on the failing paths too.
    OpenJpegImage image(header);
    if (isRead &&
        (options.components.empty() ||
         opj_set_decoded_components(codec, OPJ_UINT32(options.components.size()), options.components.data(),
                                    /*apply_color_transforms=*/OPJ_FALSE)))
        m_handles->image = std::move(image);
}

OpenJpegDecoder::~OpenJpegDecoder() = default;

bool OpenJpegDecoder::isOpen() const { return m_handles->image != nullptr; }

bool OpenJpegDecoder::decode(const GridRange& columns, const GridRange& rows) {
    opj_codec_t* const codec = m_handles->codec.get();
    opj_image_t* const image = m_handles->image.get();
    return isOpen() &&
           opj_set_decode_area(codec, image, OPJ_INT32(columns.begin), OPJ_INT32(rows.begin),
                               OPJ_INT32(columns.end), OPJ_INT32(rows.end)) &&
           opj_decode(codec, m_handles->stream.get(), image);
}

OpenJpegDecoder::Plane OpenJpegDecoder::plane(std::size_t index) const {
    // Needs an open decoder, since the image is used without a test for null.
    if (index >= m_handles->image->numcomps) return {};
    const opj_image_comp_t& component = m_handles->image->comps[index];
    // Its corner is given at full resolution, its size at the reduced one.
    const std::int64_t left = dividedUp(component.x0, std::int64_t(1) << component.factor);
    // Rounded up as for the columns: a corner at 5 with factor 1 gives row 3.
    const std::int64_t top = dividedUp(component.y0, std::int64_t(1) << component.factor);
    return {component.data, {left, left + component.w}, {top, top + component.h}};
}

} // namespace Pictor
