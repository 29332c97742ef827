/*
 * Feeds libjpeg from a BoundedReader through a small buffer and bounds the work that a file can
 * demand. libjpeg's callbacks find their object through client_data and share the buffer and
 * m_position. The header must have been read before start, which counts the scans of a multi-scan
 * image before decoding begins; readScanline follows. When the data runs out, an end marker is
 * served in its place, and noteMessage records whether pixels had to be made up.
 */
#include "Pictor/Codecs/Jfif/JpegDecompressor.h"

#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Session/Exceptions.h"

#include <jerror.h>

namespace Pictor {

namespace {

constexpr std::uint64_t bufferBytes = 16384;

// A progressive image is held whole, 128 bytes for each block, and a block takes at least one bit of the
// file.
constexpr std::uint64_t memoryPerFileByte = 8 * 128;
constexpr std::uint64_t memoryForAnyFile = 64 << 20;
// Each scan is a pass over the whole image and may take only a dozen bytes. Real files have some ten.
constexpr std::uint64_t maxScans = 500;
constexpr std::uint64_t scansOfAnyImage = 16;
constexpr std::uint64_t pixelsPassedForAnyFile = 1ULL << 33;
constexpr std::uint64_t pixelsPassedPerFileByte = 1 << 12;

// Real files have one or two.
constexpr std::size_t mostComments = 1000;

// libjpeg relies on error_exit not to return; the exception meets that.
[[noreturn]] void jfifCorruptFileError(j_common_ptr) { throwCodecFailure(CodecFailure::CorruptFile); }

} // namespace

jpeg_error_mgr* throwingJpegErrors(jpeg_error_mgr& errors) {
    // Fills in the whole error manager, so the replacements below must follow it.
    jpeg_std_error(&errors);
    errors.error_exit = jfifCorruptFileError;
    errors.output_message = [](j_common_ptr) {};
    return &errors;
}

// The buffer is no larger than the data needs, but has at least 2 bytes, the room that
// fillInputBuffer takes for its end marker.
JpegDecompressor::JpegDecompressor(BoundedReader data)
    : m_data(std::move(data)), m_buffer(std::clamp<std::uint64_t>(m_data.size(), 2, bufferBytes)) {
    m_info.err = throwingJpegErrors(m_errors);
    jpeg_create_decompress(&m_info);
    m_info.client_data = this;
    // Set after client_data, which noteMessage follows without a check.
    m_errors.emit_message = noteMessage;
    // A file of 1 MiB gets 64 MiB + 1 GiB.
    m_info.mem->max_memory_to_use = std::int64_t(memoryForAnyFile + memoryPerFileByte * m_data.size());

    m_source.init_source = [](j_decompress_ptr) {};
    m_source.fill_input_buffer = fillInputBuffer;
    m_source.skip_input_data = skipInputData;
    m_source.resync_to_restart = jpeg_resync_to_restart;
    m_source.term_source = [](j_decompress_ptr) {};
    m_info.src = &m_source;
}

JpegDecompressor::~JpegDecompressor() { jpeg_destroy_decompress(&m_info); }

// The source never suspends, so a count other than 1 means that a row was asked for beyond the
// last one.
void JpegDecompressor::readScanline(std::uint8_t* row) {
    if (jpeg_read_scanlines(&m_info, &row, 1) != 1) throwCodecFailure(CodecFailure::CorruptFile);
}

// The warning counts only after the end marker has been made up; the same warning earlier in the
// file is about a marker that really stands there.
void JpegDecompressor::noteMessage(j_common_ptr info, int) {
    auto& self = *static_cast<JpegDecompressor*>(info->client_data);
    if (self.m_hasEnded && info->err->msg_code == JWRN_HIT_MARKER) self.m_lacksPixels = true;
}

void JpegDecompressor::start() {
    if (jpeg_has_multiple_scans(&m_info)) {
        const std::uint64_t scans = countScans();
        const std::uint64_t pixelsPassed = scans * m_info.image_width * m_info.image_height;
        const std::uint64_t mostPixelsPassed =
            pixelsPassedForAnyFile + pixelsPassedPerFileByte * m_data.size();
        // For 10000 x 10000 pixels, a tiny file may have about 85 scans and one of 1 MiB about
        // 128. Up to 16 scans pass at any size, and more than 500 at none.
        if (scans > maxScans || (scans > scansOfAnyImage && pixelsPassed > mostPixelsPassed))
            throwCodecFailure(CodecFailure::CorruptFile);
    }
    jpeg_start_decompress(&m_info);
}

// Follows the markers behind the header of the first scan, as libjpeg will. In the data of a scan, 0xFF
// stands before a zero or a restart.
std::uint64_t JpegDecompressor::countScans() const {
    enum Marker { StartOfImage = 0xD8, EndOfImage = 0xD9, StartOfScan = 0xDA };
    constexpr int prefix = 0xFF, firstWithLength = 0xC0, firstRestart = 0xD0;
    // Starts at the next byte that libjpeg will take: with m_position at 16384 and 16000 bytes
    // still buffered, that is 384. The cursor is separate, so libjpeg's own place does not move.
    ByteCursor cursor(m_data, m_position - m_source.bytes_in_buffer);
    std::uint64_t scans = 1;
    while (cursor.peekByte() >= 0) {
        if (cursor.nextByte() != prefix) continue;
        while (cursor.peekByte() == prefix) cursor.nextByte();
        const int marker = cursor.nextByte();
        if (marker == EndOfImage) break;
        if (marker == StartOfScan) ++scans;
        // These codes have no length field: stuffed zeros, restarts and the start of an image.
        if (marker < firstWithLength || (marker >= firstRestart && marker <= StartOfImage)) continue;
        const std::uint64_t length = cursor.big<std::uint16_t>(); // counts itself
        // A length of 12 skips 10 bytes; one below 2 skips none, where the subtraction would wrap
        // around.
        cursor.skip(length < 2 ? 0 : length - 2);
    }
    return scans;
}

// libjpeg's own list of markers is walked to its end for each new one.
boolean JpegDecompressor::readComment(j_decompress_ptr info) {
    auto& self = *static_cast<JpegDecompressor*>(info->client_data);
    const auto nextByte = [&] {
        if (self.m_source.bytes_in_buffer == 0) fillInputBuffer(info);
        --self.m_source.bytes_in_buffer;
        return std::size_t(*self.m_source.next_input_byte++);
    };
    const std::size_t high = nextByte();
    const std::size_t length = high << 8 | nextByte(); // counts itself
    std::string comment;
    while (comment.size() + 2 < length) comment += char(nextByte());
    // A comment beyond the limit is dropped only after its bytes are consumed, since libjpeg goes
    // on right behind it.
    if (self.m_comments.size() < mostComments) self.m_comments.push_back(std::move(comment));
    return TRUE;
}

boolean JpegDecompressor::fillInputBuffer(j_decompress_ptr info) {
    auto& self = *static_cast<JpegDecompressor*>(info->client_data);
    std::size_t count = self.m_data.readSome(self.m_position, self.m_buffer.size(), self.m_buffer.data());
    self.m_position += count;
    if (self.m_position == 0) ERREXIT(info, JERR_INPUT_EMPTY);
    // Nothing is left, so libjpeg gets an end marker, as often as it asks, and finishes the image
    // with what it has.
    if (count == 0) {
        self.m_hasEnded = true;
        self.m_buffer[0] = 0xFF;
        self.m_buffer[1] = JPEG_EOI;
        count = 2;
    }
    self.m_source.next_input_byte = self.m_buffer.data();
    self.m_source.bytes_in_buffer = count;
    return TRUE;
}

// May reach past the buffer: with 100 bytes buffered, skipping 300 empties the buffer and moves
// m_position by 200. The next fill reads from there.
void JpegDecompressor::skipInputData(j_decompress_ptr info, std::int64_t count) {
    if (count <= 0) return;
    auto& self = *static_cast<JpegDecompressor*>(info->client_data);
    const std::size_t buffered = std::min(std::size_t(count), self.m_source.bytes_in_buffer);
    self.m_source.next_input_byte += buffered;
    self.m_source.bytes_in_buffer -= buffered;
    self.m_position += std::size_t(count) - buffered;
}

} // namespace Pictor
