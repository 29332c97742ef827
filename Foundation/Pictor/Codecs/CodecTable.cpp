#include "Pictor/Codecs/CodecTable.h"

#include "Pictor/Codecs/Bmp/BmpCodec.h"
#include "Pictor/Codecs/Png/PngCodec.h"
#include "Pictor/Session/Session.h"

#include <algorithm>
#include <array>

namespace Pictor {

namespace {

// Formats with a clear signature that people use most come first.
constexpr std::array<CodecKind, codecKindCount> tableOrder = {
    CodecKind::Bmp,     CodecKind::Tiff, CodecKind::Cals,  CodecKind::Geospot, CodecKind::Ig4,
    CodecKind::Pict,    CodecKind::Rlc,  CodecKind::Targa, CodecKind::Png,     CodecKind::Jfif,
    CodecKind::Pcx,     CodecKind::Flic, CodecKind::Gif,   CodecKind::QBTiff,  CodecKind::AAIGrid,
    CodecKind::BAIGrid, CodecKind::Dds,  CodecKind::Dem,   CodecKind::Doq,     CodecKind::Dted,
    CodecKind::Ecw,     CodecKind::Exr,  CodecKind::Fast,  CodecKind::Hdr,     CodecKind::Jpeg2000,
    CodecKind::Nitf,    CodecKind::Psd,
};

constinit std::array<std::unique_ptr<ImageFormatCodec>, tableOrder.size()> g_codecs;
constinit bool g_isBuilt = false;

class CodecApiVersion : public FormatCodecApiVersionInterface {
public:
    int majorVersion() const override { return 7; }
    int minorVersion() const override { return 0; }
};

bool isEntry(int index) { return g_isBuilt && index >= 0 && index < int(g_codecs.size()); }

} // namespace

std::unique_ptr<ImageFormatCodec> createCodec(CodecKind kind) {
    switch (kind) {
    case CodecKind::Bmp:
        return std::make_unique<BmpFormatCodec>();
    case CodecKind::Png:
        return std::make_unique<PngFormatCodec>();
    default:
        return nullptr;
    }
}

int registerCodecs() {
    if (!g_isBuilt) std::transform(tableOrder.begin(), tableOrder.end(), g_codecs.begin(), createCodec);
    g_isBuilt = true;
    return int(g_codecs.size());
}

int registerCodecsWith(PICTORSession& session) {
    int accepted = 0;
    for (int index = 0; index < registerCodecs(); ++index)
        if (ImageFormatCodec* const codec = enabledCodec(index)) accepted += session.registerCodec(codec);
    return accepted;
}

ImageFormatCodec* enabledCodec(int index) {
    if (!isEntry(index)) return nullptr;
    std::unique_ptr<ImageFormatCodec>& codec = g_codecs[std::size_t(index)];
    if (!codec) codec = createCodec(tableOrder[std::size_t(index)]);
    return codec.get();
}

const FormatCodecApiVersionInterface* codecApiVersion(int index) {
    static const CodecApiVersion version; // every codec is built against the same interfaces
    return isEntry(index) ? &version : nullptr;
}

ImageFormatCodec* codecByKind(CodecKind kind) {
    const auto entry = std::find(tableOrder.begin(), tableOrder.end(), kind);
    return entry == tableOrder.end() ? nullptr : enabledCodec(int(entry - tableOrder.begin()));
}

void unregisterCodecs(int index) {
    if (index == -1) {
        for (auto& codec : g_codecs) codec.reset();
        g_isBuilt = false;
    } else if (isEntry(index)) {
        g_codecs[std::size_t(index)].reset();
    }
}

} // namespace Pictor
