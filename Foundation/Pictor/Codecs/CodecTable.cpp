/*
 * Keeps one codec object for each image format and finds it by table position or by kind. The
 * constant entries fix the order and name the factories; a parallel array, filled by
 * registerCodecs, owns the objects under the same indices. Look-ups give null until that has run,
 * and again after the whole table is cleared. The flag and the array are shared without a lock.
 */
#include "Pictor/Codecs/CodecTable.h"

#include "Pictor/Codecs/Framework/CodecFactories.h"
#include "Pictor/Codecs/Framework/CodecInterfaces.h"
#include "Pictor/Session/Session.h"
#include "Platform/Base/NeverDestroyed.h"

#include <algorithm>
#include <array>

namespace Pictor {

namespace {

struct Entry {
    CodecKind kind;
    CodecFactory* create;
};

// In the order in which files are tested: formats with a clear signature that people use most come first.
constexpr Entry entries[] = {
    // Windows bitmap
    {CodecKind::Bmp, createBmpCodec},
    // TIFF and GeoTIFF
    {CodecKind::Tiff, createTiffCodec},
    // CALS raster
    {CodecKind::Cals, createCalsCodec},
    // band-interleaved raster
    {CodecKind::Geospot, createGeospotCodec},
    // IG4
    {CodecKind::Ig4, createIg4Codec},
    // PICT
    {CodecKind::Pict, createPictCodec},
    // RLC
    {CodecKind::Rlc, createRlcCodec},
    // Targa
    {CodecKind::Targa, createTargaCodec},
    // PNG
    {CodecKind::Png, createPngCodec},
    // JPEG
    {CodecKind::Jfif, createJfifCodec},
    // PCX
    {CodecKind::Pcx, createPcxCodec},
    // FLIC animation
    {CodecKind::Flic, createFlicCodec},
    // GIF
    {CodecKind::Gif, createGifCodec},
    // QB TIFF
    {CodecKind::QBTiff, createQBTiffCodec},
    // ASCII grid
    {CodecKind::AAIGrid, createAAIGridCodec},
    // binary grid
    {CodecKind::BAIGrid, createBAIGridCodec},
    // DDS texture
    {CodecKind::Dds, createDdsCodec},
    // USGS DEM
    {CodecKind::Dem, createDemCodec},
    // USGS DOQ
    {CodecKind::Doq, createDoqCodec},
    // DTED
    {CodecKind::Dted, createDtedCodec},
    // ECW
    {CodecKind::Ecw, createEcwCodec},
    // OpenEXR
    {CodecKind::Exr, createExrCodec},
    // FAST-L7A
    {CodecKind::Fast, createFastCodec},
    // Radiance HDR
    {CodecKind::Hdr, createHdrCodec},
    // JPEG 2000
    {CodecKind::Jpeg2000, createJpeg2000Codec},
    // NITF
    {CodecKind::Nitf, createNitfCodec},
    // PSD
    {CodecKind::Psd, createPsdCodec},
};

// A kind added to the enum without an entry stops the build here. Equal sizes also let one index
// serve both the entries and the codec array.
static_assert(std::size(entries) == codecKindCount);

constinit bool g_isBuilt = false;

std::array<std::unique_ptr<ImageFormatCodec>, codecKindCount>& codecs() {
    static NeverDestroyed<std::array<std::unique_ptr<ImageFormatCodec>, codecKindCount>> codecs;
    return *codecs;
}

class CodecApiVersion : public FormatCodecApiVersionInterface {
public:
    int majorVersion() const override { return 7; }
    int minorVersion() const override { return 0; }
};

// Tests the flag as well as the range, because the array has its full size even before any codec
// is made.
bool isEntry(int index) { return g_isBuilt && index >= 0 && index < int(codecs().size()); }

} // namespace

std::unique_ptr<ImageFormatCodec> createCodec(CodecKind kind) {
    const Entry* const entry = std::ranges::find(entries, kind, &Entry::kind);
    return entry != std::end(entries) ? entry->create() : nullptr;
}

int registerCodecs() {
    // Later calls skip this, so codecs already handed out stay alive and a single removed one is
    // not remade here.
    if (!g_isBuilt) std::ranges::transform(entries, codecs().begin(), createCodec, &Entry::kind);
    g_isBuilt = true;
    return int(codecs().size());
}

int registerCodecsWith(PICTORSession& session) {
    int accepted = 0;
    // The first evaluation of the condition builds the table, which enabledCodec in the body
    // relies on.
    for (int index = 0; index < registerCodecs(); ++index)
        if (ImageFormatCodec* const codec = enabledCodec(index)) accepted += session.registerCodec(codec);
    return accepted;
}

ImageFormatCodec* enabledCodec(int index) {
    if (!isEntry(index)) return nullptr;
    std::unique_ptr<ImageFormatCodec>& codec = codecs()[std::size_t(index)];
    // A slot emptied by unregisterCodecs is filled again here with a new object; pointers to the
    // old one stay invalid.
    if (!codec) codec = createCodec(entries[index].kind);
    return codec.get();
}

const FormatCodecApiVersionInterface* codecApiVersion(int index) {
    static const CodecApiVersion version; // every codec is built against the same interfaces
    return isEntry(index) ? &version : nullptr;
}

ImageFormatCodec* codecByKind(CodecKind kind) {
    // The position in the table is not the value of the kind: Jfif has value 0 but index 9. An
    // unknown kind gives the end position, 27, which enabledCodec turns into null.
    return enabledCodec(int(std::ranges::find(entries, kind, &Entry::kind) - entries));
}

void unregisterCodecs(int index) {
    // Clearing the flag makes look-ups return null until registerCodecs runs again, whereas
    // resetting one slot leaves it open to be refilled. Either way, pointers obtained earlier to
    // the deleted codecs must no longer be used.
    if (index == -1) {
        for (auto& codec : codecs()) codec.reset();
        g_isBuilt = false;
    } else if (isEntry(index)) {
        codecs()[std::size_t(index)].reset();
    }
}

} // namespace Pictor
