// The image formats of the library, each by a number that never changes. The host registers them with the
// session when it starts, and asks `codecByKind` when it wants to write a particular format.
#pragma once

#include <memory>

namespace Pictor {

class FormatCodecApiVersionInterface;
class ImageFormatCodec;

namespace CodecKind {
enum : int {
    Jfif,
    Png,
    Tiff,
    Bmp,
    Cals,
    Geospot,
    Ig4,
    Pict,
    Rlc,
    Targa,
    Pcx,
    Flic,
    Gif,
    QBTiff,
    AAIGrid,
    BAIGrid,
    Dds,
    Dem,
    Doq,
    Dted,
    Ecw,
    Exr,
    Fast,
    Hdr,
    Jpeg2000,
    Nitf,
    Psd,
    Count
};
}

// Null for a format that the library cannot read yet.
std::unique_ptr<ImageFormatCodec> createCodec(int kind);

// Builds the table on the first call and answers how many entries it has. Their order is the one in which
// files are tested. The codecs stay the table's; one thread uses the table at a time.
int registerCodecs();
ImageFormatCodec* enabledCodec(int index);
const FormatCodecApiVersionInterface* codecApiVersion(int index);
ImageFormatCodec* codecByKind(int kind);
// Deletes the codec of one entry, which the next look-up makes again; with -1 the whole table.
void unregisterCodecs(int index);

} // namespace Pictor
