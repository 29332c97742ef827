// Turns the samples of a TIFF directory into the rows of a frame.
#pragma once

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Tiff/TiffPlanes.h"

#include <array>

namespace Pictor {

// Which samples make up a delivered pixel.
struct TiffPixelSource {
    enum class Kind {
        Band,      // one sample
        Color,     // the first three, and alpha if there is one
        Converted, // all, turned into RGB by libtiff
    };

    Kind kind = Kind::Band;
    int band = 0;
    std::optional<int> alphaSample = {};
    bool isInverted = false;     // of a band of up to 8 bits
    bool dividesByAlpha = false; // of colors of 8 bits
};

// The frame's description, the directory and the source must outlive the iterator, and fit each other.
class TiffRowIterator : public RegionRowIterator {
public:
    TiffRowIterator(const FrameDescription& frame, const TiffDirectory& directory,
                    const TiffPixelSource& source, const std::shared_ptr<TiffHandle>& handle);

    void begin() override;
    bool isDamaged() const override { return m_lacksPixels; }

    // Writes `count` pixels of row `y`, from column `x` on, which for 1-bit pixels is a multiple of 8. Those
    // that the file lacks get the frame's fill value.
    void readPixels(int y, int x, int count, std::uint8_t* pixels);

private:
    // The first sample of red, green, blue and alpha, or of the band alone.
    using Channels = std::array<const std::uint8_t*, 4>;

    bool readRow(int y, std::uint8_t* pixels) override;
    void convertBand(const std::uint8_t* samples, int x, std::size_t count, std::uint8_t* pixels) const;
    void convertColor(const Channels& channels, std::size_t count, std::uint8_t* pixels) const;

    const TiffDirectory& m_directory;
    const TiffPixelSource& m_source;
    std::vector<int> m_samples;                       // the sample of each channel
    std::vector<std::unique_ptr<TiffPlane>> m_planes; // one for each channel, or one for all
    bool m_lacksPixels = false;
};

} // namespace Pictor
