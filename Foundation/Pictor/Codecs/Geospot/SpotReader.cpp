/*
 * Opens a raster by its header and hands out its frames. The file object reads the header once,
 * then its side files, and each frame keeps a reference to that header and picks the row iterator
 * that suits its band count and colors. The frame index decides between the picture and a raw
 * band, and hasPicture() shifts the numbering by one.
 */
#include "Pictor/Codecs/Geospot/SpotReader.h"

#include "Pictor/Codecs/Geospot/SpotProperties.h"
#include "Pictor/Codecs/Geospot/SpotRowIterators.h"

namespace Pictor {

namespace {

// Three bands make a color picture even when there are color tables; those are then applied to the
// pixels, not stored as a palette.
ModelKind pictureKindOf(const SpotHeader& header) {
    if (header.bandCount == 3) return ModelKind::Rgb;
    return header.colors == SpotColors::Palette ? ModelKind::Palette : ModelKind::Gray;
}

ModelKind planeKindOf(const SpotHeader& header) {
    if (header.bitsPerSample == 8) return ModelKind::Gray;
    if (header.bitsPerSample == 16) return ModelKind::Gray16i;
    return header.sampleFormat == SampleFormat::Float ? ModelKind::Gray32f : ModelKind::Gray32i;
}

} // namespace

SpotFrame::SpotFrame(const ReadSource& source, const SpotHeader& header, ModelKind kind)
    : ReadFrameBase(source, FrameDescription::of(kind, header.columns, header.rows)), m_header(header),
      m_file(header.dataFile) {
    m_description.dataType = header.sampleFormat;
    m_description.sideCars.reset(); // the header has read the format's own
}

void SpotFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    addSpotProperties(m_header, list);
}

SpotReadFileFrame::SpotReadFileFrame(const ReadSource& source, const SpotHeader& header)
    : SpotFrame(source, header, pictureKindOf(header)) {
    if (modelKind() != ModelKind::Palette) return;
    // The three channel values of an entry stand together, so the palette runs through the
    // channels of entry 0, then those of entry 1.
    for (std::size_t entry = 0; entry < SpotTable().size(); ++entry)
        for (const SpotTable& channel : header.channels) m_description.palette.push_back(channel[entry]);
}

std::unique_ptr<RowIteratorInterface> SpotReadFileFrame::createRowIterator() {
    if (m_header.bandCount == 3)
        return std::make_unique<SpotRowIterator_24_32>(m_description, m_file, m_header);
    // A gray picture maps its samples through the first channel. Palette pixels stay indexes, so
    // they get no map. The pointer leads into the header, which must outlive the iterator.
    const SpotTable* const grayMap = m_header.colors == SpotColors::Tables ? &m_header.channels[0] : nullptr;
    return std::make_unique<SpotRowIterator_8_8>(m_description, m_file, m_header.onlyBand(), grayMap);
}

std::unique_ptr<FormatCodecPropertyInterface> SpotReadFileFrame::property(const StringBuffer& name) const {
    return name == StringBuffer(u"Spot correlation") ? property(PropertyId::Correlation) : nullptr;
}

SpotReadDataPlane::SpotReadDataPlane(const ReadSource& source, const SpotHeader& header, int frameIndex,
                                     int band)
    : SpotFrame(source, header, planeKindOf(header)), m_band(band) {
    m_description.index = frameIndex;
}

std::unique_ptr<RowIteratorInterface> SpotReadDataPlane::createRowIterator() {
    // A data plane delivers stored values. Its table, if there is one, is told as a property
    // instead of being applied.
    return std::make_unique<SpotRowIterator_Band>(m_description, m_file, m_header.band(m_band),
                                                  /*table=*/nullptr);
}

void SpotReadDataPlane::addProperties(FormatCodecPropertySetIterator& list) const {
    SpotFrame::addProperties(list);
    if (modelKind() != ModelKind::Gray) return;
    if (m_header.bandCount > 1) list.add(SpotPlanarMapping(m_band));
    // The table is that of the color channel the band feeds, not of its place in the file: with
    // the bands in reverse order, band 0 is blue and gets the table of channel 2.
    if (m_header.colors == SpotColors::Tables)
        list.add(SpotTableLookup(m_header.channels[std::size_t(m_header.mirrored(m_band))]));
}

// m_header is declared before m_isValid, so it is constructed by the time read() fills it.
// Swapping the two members would break this.
SpotReadFile::SpotReadFile(const ReadSource& source)
    : ReadFileBase(source), m_isValid(m_header.read(source) == FileReadable) {
    if (m_isValid) m_header.readSideFiles(source);
}

FileSpecifier& SpotReadFile::fileSpecifier(FileSpecifier& file, int index) const {
    return file = index == 0 ? m_header.dataFile : FileSpecifier();
}

int SpotReadFile::frameCount() const {
    if (!m_isValid) return 0;
    if (!hasPicture()) return m_header.bandCount;
    // One band without color tables is its own picture, and a plane would repeat it. With tables
    // the count is 2, and with three bands of 8 bits it is 4.
    const bool isPictureRaw = m_header.bandCount == 1 && m_header.colors == SpotColors::None;
    return isPictureRaw ? 1 : 1 + m_header.bandCount;
}

std::unique_ptr<ReadImageFileFrameInterface> SpotReadFile::frame(int index) {
    if (index < 0 || index >= frameCount()) return nullptr;
    if (hasPicture() && index == 0) return std::make_unique<SpotReadFileFrame>(m_source, m_header);
    // Behind a picture, frame 3 is band 2; without one, frame 2 is band 2.
    return std::make_unique<SpotReadDataPlane>(m_source, m_header, index, hasPicture() ? index - 1 : index);
}

} // namespace Pictor
