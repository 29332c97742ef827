// One OpenJPEG handle on a bare codestream. It prints nothing and throws nothing.
#pragma once

#include "Pictor/Codecs/Wavelet/Codestream.h"

namespace Pictor {

class OpenJpegDecoder {
public:
    struct Options {
        int reduction = 0;                          // how often the resolution is halved
        std::vector<std::uint32_t> components = {}; // those to decode, untransformed; empty: all
        std::int64_t expectedSamples = 0;           // decides on threads
    };

    // The samples of one component. Column and row count its samples at the reduced resolution.
    struct Plane {
        const std::int32_t* rowAt(std::int64_t row) const {
            return samples + (row - rows.begin) * columns.length();
        }

        const std::int32_t* samples = nullptr;
        GridRange columns, rows;
    };

    // Reads the main header. `codestream` need not have its end marker.
    OpenJpegDecoder(const BoundedReader& codestream, const Options& options);
    ~OpenJpegDecoder();

    bool isOpen() const;
    // Decodes an area of the reference grid. It may be called again only if the image is a single tile, all
    // components are decoded, and no call has failed.
    bool decode(const GridRange& columns, const GridRange& rows);
    // Of the last area; `index` counts the decoded components. Without samples when there are none.
    Plane plane(std::size_t index) const;

private:
    struct Handles;
    const std::unique_ptr<Handles> m_handles;
};

} // namespace Pictor
