#include "Pictor/Codecs/Exr/ExrChunkCheck.h"

#include "Pictor/Codecs/Framework/RowIterators.h"
#include "Pictor/Codecs/Streams/BoundedReader.h"

#include <climits>
#include <ImfChannelList.h>
#include <ImfHuf.h>
#include <libdeflate.h>

namespace Pictor {

namespace {

using Packed = std::span<const std::uint8_t>;

// A negative count is followed by that many bytes, any other by a byte that stands count + 1 times.
bool runsAddUpTo(std::uint64_t expected, Packed packed) {
    std::uint64_t bytes = 0;
    std::size_t next = 0;
    while (next < packed.size()) {
        const int count = std::int8_t(packed[next]);
        next += 1 + std::size_t(count < 0 ? -count : 1);
        bytes += std::uint64_t(count < 0 ? -count : count + 1);
    }
    return next == packed.size() && bytes == expected;
}

bool unzip(Packed packed, void* target, std::uint64_t expected) {
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)> decompressor(
        libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    return decompressor &&
           libdeflate_zlib_decompress(decompressor.get(), packed.data(), packed.size(), target, expected,
                                      /*actual_out_nbytes_ret=*/nullptr) == LIBDEFLATE_SUCCESS;
}

// Null unless there are exactly that many bytes.
PixelBlock unzipped(std::uint64_t expected, Packed packed) {
    constexpr std::uint64_t bestRatio = 1032;
    if (expected / bestRatio > packed.size()) return nullptr;
    PixelBlock target = allocatePixels(expected);
    return target && unzip(packed, target.get(), expected) ? std::move(target) : nullptr;
}

bool unzipsTo(std::uint64_t expected, Packed packed) { return unzipped(expected, packed) != nullptr; }

Size2i samplesOf(const Imf::Channel& channel, int top, const Size2i& size) {
    const auto rowsBefore = [&](std::int64_t y) { return (y + channel.ySampling - 1) / channel.ySampling; };
    return {size.width / channel.xSampling, int(rowsBefore(top + size.height) - rowsBefore(top))};
}

std::uint64_t bytesOf(const Imf::Channel& channel, const Size2i& samples) {
    return imageBytes(samples.width, samples.height, channel.type == Imf::HALF ? 2 : 4);
}

enum class DwaAcCoding : std::uint64_t { Huffman, Zip };

// A DWA chunk is this header, little-endian; the rules, after their size in 2 bytes, which counts itself;
// then the zipped channels, the AC and the DC coefficients of the lossy ones, and the run-length coded ones.
struct DwaHeader {
    std::uint64_t version; // 2; earlier ones have no rules, and the library does not write them
    std::uint64_t zippedBytes, zippedPackedBytes;
    std::uint64_t acPackedBytes, dcPackedBytes;
    std::uint64_t runPackedBytes, runCodeBytes, runBytes;
    std::uint64_t acCount, dcCount;
    DwaAcCoding acCoding;
};

enum class DwaScheme { Zipped, Lossy, RunLength };

// A rule is the last part of a channel's name with its terminator, a byte of flags (bit 0: any letter case,
// bits 2 and 3: the scheme), and a pixel type. The last rule that matches holds.
DwaScheme schemeOf(std::string_view name, Imf::PixelType type, std::string_view rules) {
    const std::string_view suffix = name.substr(name.rfind('.') + 1);
    const auto lowered = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
    DwaScheme scheme = DwaScheme::Zipped;
    for (std::size_t end = rules.find('\0'); end != rules.npos && end + 3 <= rules.size();
         end = rules.find('\0')) {
        const std::string_view wanted = rules.substr(0, end);
        const int flags = std::uint8_t(rules[end + 1]);
        const bool matches = flags & 1 ? std::ranges::equal(suffix, wanted, {}, lowered) : suffix == wanted;
        if (matches && rules[end + 2] == char(type)) scheme = DwaScheme(flags >> 2 & 3);
        rules.remove_prefix(end + 3);
    }
    return scheme;
}

// A block of 8 x 8 samples has 63 AC coefficients of 2 bytes. 0xFF00 ends it early; 0xFFnn stands for nn
// zeros.
bool hasCoefficientsFor(std::uint64_t blocks, const DwaHeader& header, Packed packed) {
    constexpr int inBlock = 63;
    constexpr std::uint16_t endOfBlock = 0xFF00;
    if (packed.empty() || header.acCount > std::min<std::uint64_t>(blocks * inBlock, INT_MAX)) return false;
    std::vector<std::uint16_t> codes(header.acCount);
    if (header.acCoding == DwaAcCoding::Huffman)
        Imf::hufUncompress(reinterpret_cast<const char*>(packed.data()), int(packed.size()), codes.data(),
                           int(codes.size()));
    else if (!unzip(packed, codes.data(), 2 * codes.size()))
        return false;

    std::uint64_t wholeBlocks = 0;
    int coefficients = 0;
    for (const std::uint16_t code : codes) {
        coefficients += code > endOfBlock ? code - endOfBlock : 1;
        if (code != endOfBlock && coefficients < inBlock) continue;
        ++wholeBlocks;
        coefficients = 0;
    }
    return wholeBlocks >= blocks;
}

// The library holds most sections against the header's counts, but not the counts against the channels.
bool fillsDwaPixels(Packed packed, const Imf::ChannelList& channels, int top, const Size2i& size) {
    constexpr std::size_t rulesStart = sizeof(DwaHeader) + 2;
    if (packed.size() < rulesStart) return false;
    const auto header = littleEndian<DwaHeader>(packed.data());
    const std::size_t rulesEnd = sizeof header + littleEndian<std::uint16_t>(&packed[sizeof header]);
    if (header.version != 2 || rulesEnd < rulesStart || rulesEnd > packed.size()) return false;
    const std::string_view rules(reinterpret_cast<const char*>(packed.data()) + rulesStart,
                                 rulesEnd - rulesStart);

    std::uint64_t zippedBytes = 0, blocks = 0, runBytes = 0;
    for (auto entry = channels.begin(); entry != channels.end(); ++entry) {
        const Size2i samples = samplesOf(entry.channel(), top, size);
        const DwaScheme scheme = schemeOf(entry.name(), entry.channel().type, rules);
        if (scheme == DwaScheme::Lossy)
            blocks += imageBytes((samples.width + 7) / 8, (samples.height + 7) / 8, 1);
        else
            (scheme == DwaScheme::Zipped ? zippedBytes : runBytes) += bytesOf(entry.channel(), samples);
    }
    if (header.runBytes != runBytes || header.dcCount != blocks) return false;
    const Packed sections = packed.subspan(rulesEnd);
    if (header.zippedPackedBytes > sections.size() ||
        header.acPackedBytes > sections.size() - header.zippedPackedBytes)
        return false;
    if (zippedBytes > 0 && !unzipsTo(zippedBytes, sections.first(header.zippedPackedBytes))) return false;
    if (blocks == 0) return true;
    return header.dcPackedBytes > 0 &&
           hasCoefficientsFor(blocks, header,
                              sections.subspan(header.zippedPackedBytes, header.acPackedBytes));
}

} // namespace

bool fillsBytes(Packed packed, Imf::Compression compression, std::uint64_t bytes) {
    if (packed.size() >= bytes) return true; // stored as it is
    switch (compression) {
    case Imf::RLE_COMPRESSION:
        return runsAddUpTo(bytes, packed);
    case Imf::ZIPS_COMPRESSION:
    case Imf::ZIP_COMPRESSION:
        return unzipsTo(bytes, packed);
    case Imf::PIZ_COMPRESSION:
    case Imf::PXR24_COMPRESSION:
    case Imf::B44_COMPRESSION:
    case Imf::B44A_COMPRESSION:
        return !packed.empty(); // these count for themselves, once they have anything to decode
    default:
        return false;
    }
}

std::uint64_t pixelBytesOf(const Imf::Header& header, int top, const Size2i& size) {
    std::uint64_t bytes = 0;
    for (auto entry = header.channels().begin(); entry != header.channels().end(); ++entry)
        bytes += bytesOf(entry.channel(), samplesOf(entry.channel(), top, size));
    return bytes;
}

// What is zipped are the even bytes and then the odd ones, each as 128 plus its difference from the one
// before.
bool unzipPixels(Packed packed, std::uint64_t bytes, std::vector<std::uint8_t>& pixels) {
    const PixelBlock differences = unzipped(bytes, packed);
    if (!differences) return false;
    pixels.resize(pixels.size() + bytes);
    std::uint8_t* const target = pixels.data() + pixels.size() - bytes;
    const std::uint8_t* difference = differences.get();
    std::uint8_t value = 128;
    for (const std::uint64_t first : {0, 1}) {
        for (std::uint64_t at = first; at < bytes; at += 2) {
            value += *difference++ ^ 128;
            target[at] = value;
        }
    }
    return true;
}

bool fillsPixels(Packed packed, const Imf::Header& header, int top, const Size2i& size) {
    const std::uint64_t bytes = pixelBytesOf(header, top, size);
    const Imf::Compression compression = header.compression();
    const bool isDwa = compression == Imf::DWAA_COMPRESSION || compression == Imf::DWAB_COMPRESSION;
    if (isDwa && packed.size() < bytes) return fillsDwaPixels(packed, header.channels(), top, size);
    return fillsBytes(packed, compression, bytes);
}

} // namespace Pictor
