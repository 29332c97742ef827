/*
 * Keeps a parsed JPEG 2000 file and decodes the lines of one requested window from it. `open`
 * parses, `startView` builds a decoder for the request, and `decodeLine` depends on that decoder.
 * Copies share the parsed file but not the decoder.
 */
#include "Pictor/Codecs/Wavelet/CNCSFile.h"

#include "Pictor/Codecs/Wavelet/GeoJp2.h"
#include "Pictor/Codecs/Wavelet/GmlJp2.h"
#include "Pictor/Codecs/Wavelet/WindowDecoder.h"

namespace Pictor {

CNCSFile::CNCSFile() = default;

CNCSFile::CNCSFile(const CNCSFile& other) : WaveletView(other), m_file(other.m_file) {}

CNCSFile::~CNCSFile() = default;

CNCSError CNCSFile::open(const BoundedReader& file, const Jp2Content& content) {
    close();
    auto parsed = std::make_shared<Jp2File>();
    // A temporary decoder tests that OpenJPEG accepts the codestream too. `m_file` is set only
    // after both checks, so a failed `open` leaves the object closed.
    if (!parsed->read(file, content) || !OpenJpegDecoder(parsed->codestream.bytes(), {}).isOpen())
        return CNCSError::OpenFailed;
    m_file = std::move(parsed);
    return CNCSError::Success;
}

void CNCSFile::close() {
    forgetView();
    m_decoder.reset();
    m_file.reset();
}

Size2i CNCSFile::size() const { return m_file ? m_file->size() : Size2i(); }

int CNCSFile::bandCount() const { return m_file ? int(m_file->bands.size()) : 0; }

WaveletPlacement CNCSFile::placement() const {
    WaveletPlacement placement;
    if (m_file && m_file->geoTiff.isOpen()) placement = readGeoJp2(m_file->geoTiff, size());
    // GML counts only when the GeoTIFF data gives no georeference.
    if (m_file && m_file->gml.isOpen() && !placement.isGeoreferenced()) placement = readGmlJp2(m_file->gml);
    return placement;
}

CNCSError CNCSFile::startView(const WaveletRequest& request) {
    m_decoder.reset();
    // Finding the tile-parts is put off until a view needs them.
    if (!m_file->codestream.findTiles()) return CNCSError::DecodingFailed;
    m_decoder = std::make_unique<WindowDecoder>(*m_file, request);
    return CNCSError::Success;
}

CNCSError CNCSFile::decodeLine(int y, std::span<const std::uint8_t*> bands) {
    return m_decoder->getLine(y, bands) ? CNCSError::Success : CNCSError::DecodingFailed;
}

} // namespace Pictor
