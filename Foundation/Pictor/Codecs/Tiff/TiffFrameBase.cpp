/*
 * Numbers the frames of a TIFF file and gives each its description, rows and properties. The read
 * file walks the directories once, on construction, and keeps the offset and first frame number of
 * those that yield frames. Asking for a frame maps its number back to a directory and a band, and
 * opens a new handle there. The frame reads the directory's tags through that handle, which its
 * row iterators share only if the pixels are uncompressed.
 */
#include "Pictor/Codecs/Tiff/TiffFrameBase.h"

#include "Pictor/Codecs/Tiff/GeoTiffCorrelation.h"
#include "Pictor/Codecs/Tiff/TiffPrivateTag.h"

namespace Pictor {

namespace {

// A placement knows better than the tag which way the image lies.
Orientation orientationOf(TIFF* tiff, const Size2i& size) {
    using enum Orientation;
    if (const GeoTIFFUtils placement(tiff, size); placement.isUsable()) {
        if (placement.mirrorsColumns() == placement.mirrorsRows()) return TopLeft;
        return placement.mirrorsColumns() ? TopRight : BottomLeft;
    }
    // Indexed by the tag's value: 6 gives RightTop. The format counts from 1, so entry 0 only
    // catches a bad value, and values above 8 fall back to TopLeft as well.
    constexpr Orientation byTag[] = {TopLeft, TopLeft,  TopRight,    BottomRight, BottomLeft,
                                     LeftTop, RightTop, RightBottom, LeftBottom};
    const auto tag = tagValue<std::uint16_t>(tiff, TIFFTAG_ORIENTATION);
    return tag < std::size(byTag) ? byTag[tag] : TopLeft;
}

} // namespace

TiffReadFileBase::TiffReadFileBase(const ReadSource& source, std::function<int(TIFF*)> countFrames)
    : ReadFileBase(source), m_countFrames(std::move(countFrames)) {
    int index = 0;
    TiffHandle::forEachDirectory(m_source.open(), [&](TIFF* tiff) {
        // The limit is compared by subtraction, as adding first could overflow. Skipping counts of
        // 0 keeps the first frame numbers strictly ascending, which the search in frame() relies
        // on: counts 1, 3, 0, 2 give 0, 1, none, 4.
        if (const int count = m_countFrames(tiff); count > 0 && count <= INT32_MAX - m_frameCount) {
            m_directories.push_back({m_frameCount, index, TIFFCurrentDirOffset(tiff)});
            m_frameCount += count;
        }
        // Refused directories count too, so the index is the position in the file.
        ++index;
    });
}

std::unique_ptr<ReadImageFileFrameInterface> TiffReadFileBase::frame(int index) {
    if (index < 0 || index >= m_frameCount) return nullptr;
    // Finds the last directory that begins at or before the index. With first frames 0, 1 and 4,
    // index 3 stops at 4 and steps back to 1, so the band is 2. The range check above ensures that
    // there is an entry to step back to.
    const AcceptedDirectory& directory =
        *std::prev(std::ranges::upper_bound(m_directories, index, {}, &AcceptedDirectory::firstFrame));
    const int band = index - directory.firstFrame;
    std::shared_ptr<TiffHandle> handle = openTiffDirectory(m_source.open(), directory.offset);
    // Counted again, since the file may have changed.
    if (!handle || band >= m_countFrames(handle->get())) return nullptr;
    return makeFrame(std::move(handle), {.frame = index, .directory = directory.index, .band = band});
}

// The handle must be initialized before the directory, whose initializer already calls tiff(); the
// order of the members in the class sets this.
TiffFrameBase::TiffFrameBase(const ReadSource& source, std::shared_ptr<TiffHandle> handle,
                             TiffDialect dialect)
    : ReadFrameBase(source, {}), m_handle(std::move(handle)), m_directory(tiff()), m_dialect(dialect) {
    m_description.width = int(m_directory.width);
    m_description.height = int(m_directory.height);
    m_description.orientation = orientationOf(tiff(), {m_description.width, m_description.height});
}

std::unique_ptr<RowIteratorInterface> TiffFrameBase::createRowIterator() {
    // What a decompressor makes of damaged data depends on what it has decoded before, so none is shared.
    const std::shared_ptr<TiffHandle> handle = m_directory.compression == COMPRESSION_NONE
                                                   ? m_handle
                                                   : openTiffDirectory(m_handle->file(), m_directory.offset);
    if (!handle) return nullptr;
    return std::make_unique<TiffRowIterator>(m_description, m_directory, m_pixelSource, handle);
}

void TiffFrameBase::addByteOrderAndPlacement(FormatCodecPropertySetIterator& list) const {
    list.add(TiffText::byteOrder(TIFFIsByteSwapped(tiff()), m_dialect));
    const GeoTiffCorrelation placement(GeoTIFFUtils(tiff(), {m_description.width, m_description.height}),
                                       m_dialect);
    if (placement.isValid()) list.add(placement);
}

std::unique_ptr<FormatCodecPropertyInterface> TiffFrameBase::property(const StringBuffer& name) const {
    if (!isPrivateTagName(name)) return copyOf(properties()->findByName(name));
    if (m_source.stream()) return nullptr;
    return readPrivateTagFromFile(m_handle->file(), privateTagNumber(name), m_dialect);
}

std::unique_ptr<FormatCodecPropertyInterface> TiffFrameBase::property(int id) const {
    return id == PropertyId::CodecSpecific ? copyOf(ownProperties().findById(id))
                                           : ReadFrameBase::property(id);
}

} // namespace Pictor
