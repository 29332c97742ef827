// Turns a window of a JPEG 2000 image into lines of bytes of the wanted size.
//
// It decodes at the lowest resolution that still has enough pixels, and takes the nearest sample for each
// output pixel. So that memory stays bounded, it works in strips of lines, and a very wide strip in pieces;
// both end where tiles end, so that no tile is decoded twice.
#pragma once

#include "Pictor/Codecs/Wavelet/Jp2File.h"
#include "Pictor/Codecs/Wavelet/OpenJpegDecoder.h"
#include "Pictor/Codecs/Wavelet/WaveletView.h"

namespace Pictor {

class WindowDecoder {
public:
    // The file must have found its tiles, and outlive the decoder. The request must fit it.
    WindowDecoder(const Jp2File& file, const WaveletRequest& request);
    WindowDecoder(const Jp2File& file, const WaveletRequest& request, std::int64_t stripSamples);

    // Points each entry at its band's part of output line `y`. Returns false when the strip cannot be
    // decoded.
    bool getLine(int y, std::span<const std::uint8_t*> bands);

private:
    // One direction of the output.
    struct Axis {
        // The grid position under the centre of an output pixel.
        std::int64_t positionOf(std::int64_t pixel) const;
        // The nearest sample of a component that has one at each multiple of `step`.
        std::int64_t sampleOf(std::int64_t pixel, std::int64_t step) const;
        bool allowsStep(std::int64_t step) const;
        // The pixels from `first` on that lie in the same stretch of the grid; at most `mostPixels`.
        GridRange runFrom(std::int64_t first, std::int64_t mostPixels) const;
        void chooseStretch(std::int64_t wanted, bool inWholeTiles);

        GridAxis grid;
        GridRange window;
        std::int64_t pixels;
        std::int64_t stretch = 0;
    };

    void chooseComponents();
    void chooseReduction();
    bool decodeStrip();
    bool decodePiece(const GridRange& pixels);
    bool decodeArea(const GridRange& columns, const GridRange& rows);
    bool copyBand(std::size_t index, const GridRange& pixels);
    void convertColors();
    void convertSycc();
    std::uint8_t* lineOf(std::size_t index, std::int64_t y);
    const Codestream::Component& componentOf(int band) const;

    const Jp2File& m_file;
    const std::int64_t m_stripSamples;
    Axis m_x, m_y;
    const bool m_isSycc;
    std::vector<int> m_bands; // those of the strip: each one once, those that are converted together in front
    std::vector<std::size_t> m_order; // for each band of the request its index in `m_bands`
    OpenJpegDecoder::Options m_options;
    std::optional<OpenJpegDecoder> m_decoder;

    GridRange m_lines;                 // of the strip
    std::vector<std::uint8_t> m_strip; // band after band
    bool m_isStripSound = false;
};

} // namespace Pictor
