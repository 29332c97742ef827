/*
 * Recognizes TIFF directories that hold the bands of a scene in separate planes, and presents each
 * band as a gray frame. `countBands` decides for both paths: `testContent` asks it whether a file
 * belongs here, and `QBTiffReadFile` hands it to its base class to find the frames. `makeFrame`
 * then builds a frame from a directory and a band, and the frame narrows the description it got
 * from the TIFF base class to that single band.
 */
#include "Pictor/Codecs/QbTiff/QBTiffCodec.h"

#include "Pictor/Codecs/QbTiff/QBTiffProperties.h"
#include "Pictor/Codecs/Tiff/TiffPropertyList.h"

namespace Pictor {

namespace {

constexpr int extensionTexts[] = {23103, 23104};
constexpr auto propertyNameTexts = supportedTiffNameTexts(TiffDialect::QB);
constexpr CodecFacts facts = {
    .versionRecord = ",7,0,1,5,114,0,001,QBTiffFormatCodec,PICTORRELEASE",
    .features = bitSet({0, 1, 2, 3, 4, 5}),
    .properties = bitSet({PropertyId::Compression, PropertyId::Density, PropertyId::DataOrganization,
                          PropertyId::Association, PropertyId::Transparency}),
    .nameText = 23100,
    .descriptionText = 23101,
    .creditsText = 23102,
    .extensionTexts = extensionTexts,
    .propertyNameTexts = propertyNameTexts,
};

constexpr std::uint32_t sensorBits = 11; // that a sample of 16 bits uses

bool isQBTiffDirectory(const TiffDirectory& directory) {
    return directory.hasBandList && directory.compression == COMPRESSION_NONE && !directory.isTiled() &&
           directory.photometric == PHOTOMETRIC_RGB && directory.hasSeparatePlanes &&
           directory.samples >= 3 && directory.sampleFormat == SAMPLEFORMAT_UINT &&
           (directory.bits == 8 || directory.bits == 16);
}

int countBands(TIFF* tiff) {
    const TiffDirectory directory(tiff);
    // 0 means that the directory yields no frames, be it for its shape or for its blocks.
    return isQBTiffDirectory(directory) && hasReadableBlocks(tiff, directory) ? directory.samples : 0;
}

} // namespace

std::unique_ptr<ImageFormatCodec> createQBTiffCodec() { return std::make_unique<QBTiffFormatCodec>(); }

QBTiffFormatCodec::QBTiffFormatCodec() : FileCodec(facts) { initializeLibtiff(); }

bool QBTiffFormatCodec::propertyName(unsigned index, StringBuffer& text) const {
    return tiffPropertyName(index, TiffDialect::QB, text);
}

FileTest QBTiffFormatCodec::testContent(const BoundedReader& file, const ReadSource&) const {
    bool hasScene = false;
    // One full-size scene in any directory is enough, so results are gathered with `|=`. Reduced
    // images do not count, and a file with nothing else is left to other codecs.
    TiffHandle::forEachDirectory(
        file, [&](TIFF* tiff) { hasScene |= countBands(tiff) > 0 && !TiffDirectory(tiff).isReduced; });
    return hasScene ? FileReadable : FileOfOtherFormat;
}

QBTiffReadFile::QBTiffReadFile(const ReadSource& source) : TiffReadFileBase(source, countBands) {}

std::unique_ptr<ReadImageFileFrameInterface> QBTiffReadFile::makeFrame(std::shared_ptr<TiffHandle> handle,
                                                                       const TiffFramePlace& place) const {
    return std::make_unique<QBTiffReadFileFrame>(m_source, std::move(handle), place);
}

QBTiffReadFileFrame::QBTiffReadFileFrame(const ReadSource& source, std::shared_ptr<TiffHandle> handle,
                                         const TiffFramePlace& place)
    : TiffFrameBase(source, std::move(handle), TiffDialect::QB) {
    m_description.setModel(m_directory.bits == 8 ? ModelKind::Gray : ModelKind::Gray16i);
    // The model keeps 16-bit samples, but 11 is given as the bits in use, for values up to 2047.
    if (m_directory.bits == 16) m_description.bitsPerPixel = sensorBits;
    // Bands of one directory share this index, so the band below is what tells them apart.
    m_description.index = place.directory;
    m_pixelSource.band = place.band;
}

bool QBTiffReadFileFrame::supportsAccess(FrameAccess access) const {
    return access == FrameAccess::Rows || access == FrameAccess::Regions;
}

void QBTiffReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    readTiffProperties(tiff(), {.dialect = TiffDialect::QB}, list);
    // Looks for the metadata file each time the properties are listed. Without one, no property is
    // added, not even an empty one. Its place before byte order and placement is the order that
    // callers see.
    if (const QBTIFFExternalMetaData metadata(m_source.file()); metadata.isFound()) list.add(metadata);
    addByteOrderAndPlacement(list);
}

} // namespace Pictor
