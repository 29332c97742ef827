/*
 * Treats the block as a TIFF in memory and uses the same classes as for a GeoTIFF file: reading
 * goes through GeoTIFFUtils to a correlation, making goes through writeBack to a stream.
 */
#include "Pictor/Codecs/Tiff/GeoTiffBlock.h"

#include "Pictor/Codecs/Streams/MemoryStream.h"
#include "Pictor/Codecs/Streams/WriteTarget.h"
#include "Pictor/Codecs/Tiff/TiffHandle.h"

namespace Pictor {

std::optional<GeoTiffCorrelation> readGeoTiffBlock(const BoundedReader& block, const Size2i& size) {
    const std::unique_ptr<TiffHandle> handle = TiffHandle::openForReading(block);
    if (!handle) return {};
    // Takes the size of the other image, since the corners and the origin are computed from it.
    const GeoTIFFUtils tags(handle->get(), size);
    const GeoTiffCorrelation placement(tags);
    if (!placement.isValid() || tags.mirrorsColumns() || tags.mirrorsRows()) return {};
    return placement;
}

std::vector<std::uint8_t> makeGeoTiffBlock(const FormatCodecGeoCorrelation& placement, const Size2i& size) {
    MemoryStream block;
    WriteTarget target(&block);
    const std::unique_ptr<TiffHandle> handle = TiffHandle::create(target);
    if (!handle) return {};
    TIFF* const tiff = handle->get();
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, 1);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, 1);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISBLACK);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    std::uint8_t pixel = 0;
    // The placement is set before the directory is written, with the height of the other image,
    // not the 1 set above. Any failing step gives no bytes.
    if (!GeoTIFFUtils::writeBack(tiff, placement, size.height) ||
        TIFFWriteEncodedStrip(tiff, 0, &pixel, sizeof pixel) < 0 || !TIFFWriteDirectory(tiff))
        return {};
    return block.bytes;
}

} // namespace Pictor
