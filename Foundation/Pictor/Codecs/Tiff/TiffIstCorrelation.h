// The placement that some scanning programs store in a directory of their own.
//
// Private tag 33535 of the first directory, one LONG, is the offset of that directory: a 16-bit count, then
// entries of 12 bytes as in any TIFF directory, in the byte order of the file. The first entry of tag 18 or
// 14 whose block lies in the file counts. The block of tag 18 has 256 bytes; that of tag 14 has 8 more before
// them.
//
// Block, little-endian doubles.  offset size
//                                   0    8   x of the origin, in inches
//                                   8    8   y of the origin
//                                  16    8   scale factor
//                                  24    8   pixels per inch
#pragma once

#include "Pictor/Codecs/Georeference/Correlation.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"

namespace Pictor {

class TiffIstCorrelation : public ClonedProperty<TiffIstCorrelation, FormatCodecCorrelation> {
public:
    struct Block {
        double x, y, scale, pixelsPerUnit;
    };

    explicit TiffIstCorrelation(const Block& block);
};

// Returns nothing unless the file has a valid one.
std::optional<TiffIstCorrelation> readIstCorrelation(const BoundedReader& file);

} // namespace Pictor
