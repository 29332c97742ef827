/*
 * Chooses the engine for a stream, either by the first bytes that the caller passes or by the
 * process-wide default. GZ is the only kind that has an engine: a header of another kind yields
 * null, whereas a default of another kind warns and falls back to GZ.
 */
#include "Bedrock/Archive/Streams/CompressionEngine.h"

#include "Bedrock/Archive/Streams/CompressionParameters.h"
#include "Bedrock/Archive/Streams/GZCompressEngine.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <optional>
#include <string_view>

namespace {

// By CompressionKind. Their first bytes differ.
constexpr std::string_view Magic[CompressionKindCount] = {"\x1F\x8B", "BZh", "\x89LZO"};

// Reads no further than the first byte that differs.
std::optional<CompressionKind> kindOf(const char* header) {
    for (int kind = 0; kind < CompressionKindCount; ++kind) {
        // "BZx" matches two of the three bytes of "BZh" and is dropped there; the LZO entry then
        // fails at its first byte, and the result is empty.
        std::size_t matching = 0;
        while (matching < Magic[kind].size() && header[matching] == Magic[kind][matching]) ++matching;
        if (matching == Magic[kind].size()) return CompressionKind(kind);
    }
    return std::nullopt;
}

} // namespace

Owner<CompressionEngine> CompressionEngine::create(const CompressedStreamInfo* owner,
                                                   const void* magicHeaderID) {
    const std::optional<CompressionKind> kind = magicHeaderID
                                                    ? kindOf(static_cast<const char*>(magicHeaderID))
                                                    : CompressionParameters::current().defaultKind;
    // An empty `kind` equals no value, so an unknown header gets this warning alone and then
    // returns null below.
    if (!kind)
        dbgWarn(formatText("%s stream DriveCx and/or its magicHeaderID seems truncated", nameOf(owner)));
    if (kind == CompressionKind::BZ) dbgWarn(formatText("%s stream bzip2 not supported yet", nameOf(owner)));
    if (kind == CompressionKind::LZO1X) dbgWarn(formatText("%s stream LZO not supported yet", nameOf(owner)));
    // An unsupported default must not keep every stream from opening.
    if (kind != CompressionKind::GZ && magicHeaderID) return nullptr;
    return makeOwner<GZCompressEngine>(owner);
}
