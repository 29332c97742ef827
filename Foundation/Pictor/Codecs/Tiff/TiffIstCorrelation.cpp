/*
 * Follows a private tag to a directory outside the usual chain, and makes a placement in inches of
 * the four doubles in its block. The reader picks the first entry with a usable block, and the
 * constructor judges the values. If they are not plausible the search ends there, without trying
 * later entries.
 */
#include "Pictor/Codecs/Tiff/TiffIstCorrelation.h"

#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"
#include "Pictor/Codecs/Tiff/TiffPrivateTag.h"

namespace Pictor {

namespace {

constexpr std::uint16_t directoryTag = 33535;
constexpr std::uint16_t blockTag = 18;
constexpr std::uint16_t prefixedBlockTag = 14;
constexpr std::uint64_t blockBytes = 256;
constexpr std::uint64_t prefixBytes = 8;

} // namespace

TiffIstCorrelation::TiffIstCorrelation(const Block& block) {
    giveName(*this, {.name = 14199, .usage = PropertyUsage::Choice});
    m_origin = {block.x, block.y, 0};
    m_firstVector = {block.scale, block.scale};
    // Turns pixels per inch into inches per pixel: 200 gives 0.005.
    m_secondVector = {1 / block.pixelsPerUnit, 1 / block.pixelsPerUnit};
    m_units = GroundUnits::Inch;
    m_isValid = isPlausible();
}

std::optional<TiffIstCorrelation> readIstCorrelation(const BoundedReader& file) {
    const std::unique_ptr<TiffPrivateTag> pointer = readPrivateTagFromFile(file, directoryTag);
    std::uint32_t offset;
    if (!pointer || pointer->getDataType() != TIFF_LONG || pointer->count() != 1 ||
        !pointer->copyData(&offset))
        return {};
    const bool isBigEndian = file.readText(0, 1) == "M";
    ByteCursor cursor(file, offset);
    // The argument only names the type to read; its value is ignored.
    const auto next = [&]<class Number>(Number) {
        return isBigEndian ? cursor.big<Number>() : cursor.little<Number>();
    };
    for (int entries = next(std::uint16_t()); entries > 0; --entries) {
        const std::uint16_t tag = next(std::uint16_t());
        cursor.skip(sizeof(std::uint16_t) + sizeof(std::uint32_t)); // type and count
        // For tag 14 an offset of 1000 gives 1008. The sum has 64 bits, so it cannot wrap.
        const std::uint64_t start = next(std::uint32_t()) + (tag == prefixedBlockTag ? prefixBytes : 0);
        // Stops at a directory that is cut short, whatever its count claims.
        if (cursor.hasFailed()) break;
        TiffIstCorrelation::Block block;
        // The full 256 bytes must be there, though only the first 32 are read.
        if ((tag != blockTag && tag != prefixedBlockTag) || !file.holds(start, blockBytes) ||
            !file.read(start, sizeof block, &block))
            continue;
        const TiffIstCorrelation placement(block);
        return placement.isValid() ? std::optional(placement) : std::nullopt;
    }
    return {};
}

} // namespace Pictor
