/*
 * Opens a CALS file as a single bilevel image. The fixed header is parsed and checked, and what
 * follows it goes to the frame undecoded. Decoding starts when a row iterator is asked for, while
 * properties are answered from the frame's copy of the header.
 */
#include "Pictor/Codecs/Cals/CalsReader.h"

#include "Pictor/Codecs/Cals/CalsProperties.h"
#include "Pictor/Codecs/Ccitt/Group4RowIterator.h"

namespace Pictor {

std::unique_ptr<ReadImageFileFrameInterface> CalsReadFile::frame(int index) {
    const BoundedReader file = m_source.open();
    if (index != 0 || !file.isOpen()) return nullptr;
    CalsHeader header;
    header.read(file);
    // A header without this record passes; only one that states another type is refused.
    if (header.hasKeyword(CalsRecord::RasterType) && header.rasterType() != CalsHeader::untiledType)
        return nullptr;

    auto description = FrameDescription::of(ModelKind::Bitonal, header.size().width, header.size().height);
    description.orientation = header.orientation();
    // The size is a mere claim of the header, so it is checked against the length of the code
    // before a frame is made.
    const BoundedReader code = file.slice(CalsHeader::byteCount, file.size());
    if (!description.hasValidSize() || !isPlausibleDrawing(description, code.size())) return nullptr;
    return std::make_unique<CalsReadFileFrame>(m_source, std::move(description), header, code);
}

std::unique_ptr<RowIteratorInterface> CalsReadFileFrame::createRowIterator() {
    return std::make_unique<Group4RowIterator>(m_description, CcittBitOrder::HighBitFirst,
                                               std::vector{m_code}, m_description.height);
}

std::unique_ptr<FormatCodecPropertyInterface> CalsReadFileFrame::property(const StringBuffer& name) const {
    return calsPropertyByName(m_header, name);
}

void CalsReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    calsHeaderProperties(m_header, list);
}

} // namespace Pictor
