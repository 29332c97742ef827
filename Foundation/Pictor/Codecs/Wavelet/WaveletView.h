// An open wavelet-compressed image. It delivers any window at any size, line by line, with samples of 8 bits.
// CNCSFile is the one for JPEG 2000; a decoder for ECW derives from it too. One thread uses a view at a time.
#pragma once

#include "Pictor/Codecs/Wavelet/WaveletKit.h"
#include "Pictor/Codecs/Wavelet/WaveletPlacement.h"

#include <span>
#include <vector>

namespace Pictor {

struct WaveletRequest {
    std::vector<int> bands; // counted from 0
    Rectangle2i window;     // in pixels, both corners inside; it must lie in the image
    Size2i outputSize;      // that of the window for full resolution
};

class WaveletView {
public:
    virtual ~WaveletView() = default;

    // 0 x 0 and no bands while nothing is open.
    virtual Size2i size() const = 0;
    virtual int bandCount() const = 0;
    // May read from the file.
    virtual WaveletPlacement placement() const = 0;

    // Goes to the first line of a window. After a failure there are no lines.
    CNCSError setView(const WaveletRequest& request);

    // --- Each reads the next line, of as many pixels as the output is wide. A line that cannot be decoded is
    // passed over, and the caller's bytes stay as they were.

    // One pointer for each band of the request.
    CNCSError readLineBil(std::span<std::uint8_t* const> bands);
    // Three and four bytes a pixel. A single band gives gray; without a fourth band alpha is 255.
    CNCSError readLineRgb(std::uint8_t* pixels);
    CNCSError readLineRgba(std::uint8_t* pixels);

protected:
    WaveletView() = default;
    // A copy has no window.
    WaveletView(const WaveletView&) {}
    WaveletView& operator=(const WaveletView&) = delete;

    void forgetView() { m_lineCount = 0; }

    // The request has been checked against size and band count.
    virtual CNCSError startView(const WaveletRequest& request) = 0;
    // Points each entry at its band's samples of output line `y`; they must last until the next call. Lines
    // are asked for once each, from 0 on.
    virtual CNCSError decodeLine(int y, std::span<const std::uint8_t*> bands) = 0;

private:
    CNCSError nextLine();
    template <std::size_t PixelBytes> CNCSError readInterleaved(std::uint8_t* pixels);

    std::vector<const std::uint8_t*> m_bands;
    std::size_t m_width = 0;
    int m_lineCount = 0;
    int m_nextLine = 0;
};

} // namespace Pictor
