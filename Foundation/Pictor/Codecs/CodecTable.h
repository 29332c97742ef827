// The image formats of the library, each by a number that never changes. The host registers them with the
// session when it starts, and asks `codecByKind` when it wants to write a particular format.
#pragma once

#include <memory>

namespace Pictor {

class FormatCodecApiVersionInterface;
class ImageFormatCodec;
class PICTORSession;

enum class CodecKind : int {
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
    Count, // new kinds go before it
};
inline constexpr int codecKindCount = int(CodecKind::Count);

// Null for a value that is not one of the kinds.
std::unique_ptr<ImageFormatCodec> createCodec(CodecKind kind);

// Makes every format known to the session. This is all that a host needs:
//
//     registerCodecsWith(*initializeSession(pagingFile, 0));
//
// Returns how many codecs the session accepted. Call it once for a session.
int registerCodecsWith(PICTORSession& session);

// Builds the table on the first call and returns how many entries it has; registers nothing with a session.
// The order of the entries is the one in which files are tested. The codecs stay the table's; one thread uses
// the table at a time.
int registerCodecs();
// These three return null outside the table, and before it is built.
ImageFormatCodec* enabledCodec(int index);
const FormatCodecApiVersionInterface* codecApiVersion(int index);
ImageFormatCodec* codecByKind(CodecKind kind);
// Deletes the codec of one entry, which the next look-up makes again; with -1 the whole table.
void unregisterCodecs(int index);

} // namespace Pictor
