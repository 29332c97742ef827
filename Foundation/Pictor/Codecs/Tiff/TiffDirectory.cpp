#include "Pictor/Codecs/Tiff/TiffDirectory.h"

#include <cmath>

namespace Pictor {

namespace {

std::vector<std::uint8_t> readPalette(TIFF* tiff, int entries) {
    const std::uint16_t* channels[3] = {};
    if (!TIFFGetField(tiff, TIFFTAG_COLORMAP, &channels[0], &channels[1], &channels[2])) return {};
    // Some programs store values of 8 bits as they are.
    const bool isWide = std::ranges::any_of(channels, [entries](const std::uint16_t* values) {
        return *std::max_element(values, values + entries) > 255;
    });
    std::vector<std::uint8_t> palette;
    for (int i = 0; i < entries; ++i)
        for (const std::uint16_t* values : channels)
            palette.push_back(std::uint8_t(values[i] >> (isWide ? 8 : 0)));
    return palette;
}

// The range is 0 to a power of two, or all that the type can hold. Plain data has MaxSampleValue as well.
std::uint32_t readGray32Bits(TIFF* tiff) {
    const auto minimum = findTag<double>(tiff, TIFFTAG_SMINSAMPLEVALUE);
    const auto maximum = findTag<double>(tiff, TIFFTAG_SMAXSAMPLEVALUE);
    if (!minimum || !maximum || findTag<std::uint16_t>(tiff, TIFFTAG_MAXSAMPLEVALUE)) return 0;
    if (*minimum == INT32_MIN && *maximum == INT32_MAX) return 32;
    for (int bits = 1; *minimum == 0 && bits <= 32; ++bits) {
        const double limit = std::ldexp(1, bits);
        if (*maximum == limit || *maximum == limit - 1) return std::uint32_t(bits);
    }
    return 0;
}

} // namespace

TiffDirectory::TiffDirectory(TIFF* tiff)
    : offset(TIFFCurrentDirOffset(tiff)), width(tagValue<std::uint32_t>(tiff, TIFFTAG_IMAGEWIDTH)),
      height(tagValue<std::uint32_t>(tiff, TIFFTAG_IMAGELENGTH)),
      rowsPerStrip(tagValue<std::uint32_t>(tiff, TIFFTAG_ROWSPERSTRIP)),
      hasRowsPerStrip(findTag<std::uint32_t>(tiff, TIFFTAG_ROWSPERSTRIP).has_value()),
      bits(tagValue<std::uint16_t>(tiff, TIFFTAG_BITSPERSAMPLE)),
      samples(tagValue<std::uint16_t>(tiff, TIFFTAG_SAMPLESPERPIXEL)),
      photometric(tagValue<std::uint16_t>(tiff, TIFFTAG_PHOTOMETRIC)),
      sampleFormat(tagValue<std::uint16_t>(tiff, TIFFTAG_SAMPLEFORMAT)),
      compression(tagValue<std::uint16_t>(tiff, TIFFTAG_COMPRESSION)),
      hasSeparatePlanes(samples > 1 &&
                        tagValue<std::uint16_t>(tiff, TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE),
      isReduced(tagValue<std::uint32_t>(tiff, TIFFTAG_SUBFILETYPE) & FILETYPE_REDUCEDIMAGE),
      hasBandList(tagText(tiff, TIFFTAG_IMAGEDESCRIPTION).starts_with("{\n  bandList = \n")) {
    if (sampleFormat == SAMPLEFORMAT_VOID) sampleFormat = SAMPLEFORMAT_UINT;
    if (TIFFIsTiled(tiff)) {
        tileWidth = tagValue<std::uint32_t>(tiff, TIFFTAG_TILEWIDTH);
        tileHeight = tagValue<std::uint32_t>(tiff, TIFFTAG_TILELENGTH);
    }
    // Without the tag, only the second function tells how many extra samples libtiff counts in colors. It
    // counts too many if a palette without entries is in truth RGB.
    const auto readExtraSamples = isGray() || samples <= 3 ? TIFFGetField : TIFFGetFieldDefaulted;
    std::uint16_t count = 0;
    const std::uint16_t* types = nullptr;
    readExtraSamples(tiff, TIFFTAG_EXTRASAMPLES, &count, &types);
    if (types) extraSamples.assign(types, types + count);
    if (photometric == PHOTOMETRIC_PALETTE && bits <= 8) palette = readPalette(tiff, 1 << bits);
    if (isGray() && bits == 32 && sampleFormat <= SAMPLEFORMAT_INT) gray32Bits = readGray32Bits(tiff);
}

} // namespace Pictor
