/*
 * Checks a request, then hands out its lines in order, band by band or interleaved. `setView` has
 * to succeed before any read. Each read method goes through `nextLine`, where the derived class
 * points `m_bands` at its samples, and copies from there to the caller. They share one line
 * counter, so calls of different methods continue one another.
 */
#include "Pictor/Codecs/Wavelet/WaveletView.h"

#include "Pictor/Codecs/Streams/BoundedReader.h"

namespace Pictor {

CNCSError WaveletView::setView(const WaveletRequest& request) {
    // The old window goes first, so that after a failed request every read returns
    // `InvalidArgument`.
    forgetView();
    const auto isRange = [](int first, int last, int count) {
        // Both ends are inclusive: at a width of 100 the last column is 99. A count of 0 refuses
        // everything.
        return 0 <= first && first <= last && last < count;
    };
    const auto isBand = [&](int band) { return isRange(band, band, bandCount()); };
    const Rectangle2i& window = request.window;
    if (request.bands.empty() || !std::ranges::all_of(request.bands, isBand) ||
        !isRange(window.minX, window.maxX, size().width) ||
        !isRange(window.minY, window.maxY, size().height) ||
        imageBytes(request.outputSize.width, request.outputSize.height, 1) == 0)
        return CNCSError::InvalidArgument;
    if (const CNCSError error = startView(request); error != CNCSError::Success) return error;
    m_bands.resize(request.bands.size());
    m_width = std::size_t(request.outputSize.width);
    m_lineCount = request.outputSize.height;
    m_nextLine = 0;
    return CNCSError::Success;
}

CNCSError WaveletView::nextLine() {
    // The counter moves on before the result is known, which is why a damaged line is passed over
    // and not tried again.
    return m_nextLine < m_lineCount ? decodeLine(m_nextLine++, m_bands) : CNCSError::InvalidArgument;
}

CNCSError WaveletView::readLineBil(std::span<std::uint8_t* const> bands) {
    // Checked before `nextLine`, so that a wrong number of pointers uses up no line.
    if (bands.size() != m_bands.size()) return CNCSError::InvalidArgument;
    if (const CNCSError error = nextLine(); error != CNCSError::Success) return error;
    for (std::size_t band = 0; band < bands.size(); ++band) std::copy_n(m_bands[band], m_width, bands[band]);
    return CNCSError::Success;
}

template <std::size_t PixelBytes> CNCSError WaveletView::readInterleaved(std::uint8_t* pixels) {
    if (const CNCSError error = nextLine(); error != CNCSError::Success) return error;
    // Two bands count as gray, of which the first is shown.
    const bool isColor = m_bands.size() >= 3;
    const std::uint8_t* const red = m_bands[0];
    const std::uint8_t* const green = isColor ? m_bands[1] : red;
    const std::uint8_t* const blue = isColor ? m_bands[2] : red;
    const std::uint8_t* const alpha = m_bands.size() >= 4 ? m_bands[3] : nullptr;
    // Writes through a byte pointer may alias members, so the width is kept in a local variable.
    for (std::size_t x = 0, width = m_width; x < width; ++x, pixels += PixelBytes) {
        pixels[0] = red[x];
        pixels[1] = green[x];
        pixels[2] = blue[x];
        if constexpr (PixelBytes == 4) pixels[3] = alpha ? alpha[x] : 255;
    }
    return CNCSError::Success;
}

CNCSError WaveletView::readLineRgb(std::uint8_t* pixels) { return readInterleaved<3>(pixels); }

CNCSError WaveletView::readLineRgba(std::uint8_t* pixels) { return readInterleaved<4>(pixels); }

} // namespace Pictor
