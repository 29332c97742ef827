/*
 * Opens a DOQ file as a single frame and delivers its rows. DoqReadFile parses the header anew for
 * each frame request and hands it to the frame, which derives its description from it and keeps a
 * view of the data behind it. The frame is released only if the file holds all its pixels, so the
 * row iterators start from a checked size.
 */
#include "Pictor/Codecs/Doq/DoqReader.h"

#include "Pictor/Codecs/Doq/DoqProperties.h"
#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Streams/FormatStreamIo.h"

namespace Pictor {

namespace {

FrameDescription describe(const DoqHeader& header) {
    FrameDescription frame;
    const auto size = header.findIntPair(DoqKeyword::SamplesAndLines);
    // Without a size the description stays at its defaults; with a size but no usable band
    // keywords it has dimensions only.
    if (!size) return frame;
    frame.width = size->first;
    frame.height = size->second;

    const std::optional<std::int32_t> bits = header.findInt(DoqKeyword::BitsPerPixel);
    const unsigned bands = header.bandContent();
    if (!bits || bands == 0 || header.bandOrganization() == DoqOrganization::Unknown) return frame;
    if (bands == DoqBand::BlackAndWhite) frame.setModel(ModelKind::Gray);
    frame.pixelSizeCode = *bits == 8 ? PixelSize::Bits8 : PixelSize::Bits1;
    if (bands == (DoqBand::Red | DoqBand::Green | DoqBand::Blue)) {
        frame.setModel(ModelKind::Rgb);
        frame.bitsPerPixel = 32;
    }
    return frame;
}

} // namespace

bool DoqRowIteratorRgbPixelInterleaved::readRow(int y, std::uint8_t* pixels) {
    // The base class reads three bytes a pixel, so they go to a buffer of their own first: a row
    // of 4 pixels is 12 bytes there and 16 in `pixels`.
    m_stored.resize(std::size_t(rowBytes()));
    if (!RawRowIterator::readRow(y, m_stored.data())) return false;
    widenToRgba(m_stored.data(), StoredOrder::Rgb, std::size_t(width()), pixels);
    return true;
}

// The base is initialized first, so describe sees the header before it is moved. After that only
// m_header may be used, and it has to stay declared before m_data.
DoqReadFileFrame::DoqReadFileFrame(const ReadSource& source, DoqHeader header, const BoundedReader& file)
    : SearchingAllProperties(source, describe(header)), m_header(std::move(header)),
      m_data(file.slice(m_header.headerLength(), file.size())),
      m_rows(FrameDescription::of(m_description.modelKind, m_description.width, m_description.height)) {}

bool DoqReadFileFrame::fitsItsFile() const {
    const int pixelBytes = modelKind() == ModelKind::Rgb ? 3 : 1;
    // The size is checked before it is multiplied. A gray image of 8 by 4 needs 32 bytes.
    return m_rows.hasValidSize() && m_data.holds(0, imageBytes(m_rows.width, m_rows.height, pixelBytes));
}

std::unique_ptr<RowIteratorInterface> DoqReadFileFrame::createRowIterator() {
    if (modelKind() == ModelKind::Gray) return std::make_unique<DoqRowIteratorGray>(m_rows, m_data);
    if (modelKind() == ModelKind::Rgb && m_header.bandOrganization() == DoqOrganization::PixelInterleaved)
        return std::make_unique<DoqRowIteratorRgbPixelInterleaved>(m_rows, m_data);
    return nullptr;
}

void DoqReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    buildDoqPropertySet(m_header, list);
}

DoqReadFile::DoqReadFile(const ReadSource& source) : ReadFileBase(source) {
    // For another kind of source m_file stays default-constructed.
    if (source.file().kind() == FileSpecifier::file)
        m_file = BoundedReader(std::make_shared<FormatStreamIo>(source.file()));
}

std::unique_ptr<ReadImageFileFrameInterface> DoqReadFile::frame(int index) {
    DoqHeader header(m_file);
    if (index != 0 || !header.validate()) return nullptr;
    auto frame = std::make_unique<DoqReadFileFrame>(m_source, std::move(header), m_file);
    return frame->fitsItsFile() ? std::move(frame) : nullptr;
}

} // namespace Pictor
