// Writes a JP2 file of 8-bit gray or RGB. A subclass supplies the lines; it calls `setFileInfo`, `open` and
// `write`, in that order. One row of tiles is in memory at a time.
#pragma once

#include "Pictor/Codecs/Streams/WriteTarget.h"
#include "Pictor/Codecs/Wavelet/WaveletKit.h"
#include "Pictor/Codecs/Wavelet/WaveletPlacement.h"

#include <optional>
#include <span>

namespace Pictor {

enum class WaveletColorSpace : std::uint32_t { Gray = 1, Rgb = 4 };

struct WaveletCompression {
    // Gray; or red, green and blue. All are unsigned.
    int bandCount() const { return colorSpace == WaveletColorSpace::Rgb ? 3 : 1; }

    Size2i size;
    WaveletColorSpace colorSpace = WaveletColorSpace::Gray;
    int ratio = 1; // of raw to compressed bytes; 1 is lossless
    WaveletPlacement placement = {};
};

class CNCSJP2FileView {
public:
    virtual ~CNCSJP2FileView() = default;

    CNCSError setFileInfo(const WaveletCompression& info);
    // Fails when the file exists.
    CNCSError open(const FileSpecifier& file);
    // Compresses all lines and closes the file. A file that is not whole is removed.
    CNCSError write();

protected:
    // Fills one line of each band. Lines are asked for once each, from 0 on. Any result but Success ends
    // `write` with that result; an exception goes on to its caller.
    virtual CNCSError supplyLine(int line, std::span<std::uint8_t* const> bands) = 0;

private:
    CNCSError writeCodestream(WriteTarget& target);

    std::optional<WaveletCompression> m_info;
    std::unique_ptr<WriteTarget> m_target;
};

} // namespace Pictor
