/*
 * Saves one bilevel image as a CALS file: header first, then the rows in Group 4 code. The frame
 * collects size, texts and density straight into a header object, so saving only has to write out
 * that header's bytes. Rows are pulled from the caller's iterator, and each is encoded and written
 * before the next one.
 */
#include "Pictor/Codecs/Cals/CalsWriter.h"

#include "Pictor/Codecs/Cals/CalsProperties.h"
#include "Pictor/Codecs/Ccitt/CcittEncoder.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

// The header holds its own copy of the size, width first. Both must change together, because
// writeFrame encodes by the frame's width but writes the header's bytes.
void CalsWriteFileFrame::setSize(int height, int width) {
    WriteFrameBase::setSize(height, width);
    m_header.setSize({width, height});
}

void CalsWriteFileFrame::setModelKind(ModelKind kind) {
    if (kind != ModelKind::Bitonal)
        throw new FormatCodecException("Invalid Color Model", CodecFailure::InvalidParameter);
    m_modelKind = kind;
}

void CalsWriteFileFrame::setBitsPerPixel(int bits) {
    if (bits != 1) throwCodecFailure(CodecFailure::InvalidBitsPerPixel);
}

void CalsWriteFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    calsHeaderProperties(m_header, list);
    list.add(CalsCompatabilityProperty(m_isCompatible));
}

std::unique_ptr<FormatCodecPropertyInterface> CalsWriteFileFrame::property(const StringBuffer& name) const {
    auto record = calsPropertyByName(m_header, name);
    // The header's records come first; any other name is left to the base class.
    return record ? std::move(record) : WriteFrameBase::property(name);
}

bool CalsWriteFileFrame::setProperty(const FormatCodecPropertyInterface& property) {
    // The class of the property, not its name, decides what is stored.
    if (const auto* const text = dynamic_cast<const CalsStringProperty*>(&property))
        text->storeIn(m_header);
    else if (const auto* const density = dynamic_cast<const CalsDensityProperty*>(&property))
        m_header.setDensity(density->pixelsPerInch());
    else if (const auto* const flag = dynamic_cast<const CalsCompatabilityProperty*>(&property))
        m_isCompatible = flag->value();
    else
        return WriteFrameBase::setProperty(property);
    return true;
}

void CalsWriteFileFrame::resetProperties() {
    WriteFrameBase::resetProperties();
    m_header.resetTexts();
    m_header.setDensity(CalsDensityProperty::defaultDensity);
}

std::unique_ptr<WriteFrameBase> CalsWriteFile::makeFrame() { return std::make_unique<CalsWriteFileFrame>(); }

int CalsWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto& frame = checkedFrame<CalsWriteFileFrame>(anyFrame, rows, "Cals");
    const std::unique_ptr<WriteTarget> target = openTarget();
    if (!target->isOpen()) return 0;
    target->write(CalsHeader::byteCount, frame.header().bytes());

    const auto width = std::uint32_t(frame.width());
    std::vector<std::uint8_t> code(mostCcittRowBytes(width));
    const std::unique_ptr<CCITTEncoder> encoder = createCCITTEncoder();
    encoder->initialize(CcittMode::Group4, CcittBitOrder::HighBitFirst, CcittOption::None, width);
    encoder->begin(code.data(), code.size());
    std::size_t produced = 0;
    // Each row's bytes go out at once and the output is reset, so a buffer for one row is enough.
    // A row of 12 pixels is passed as (12 + 7) / 8 = 2 bytes.
    const bool isWhole = writeRows(*rows, [&](int, const std::uint8_t* row) {
        if (!encoder->encodeRows(row, (width + 7) / 8, produced)) // this failure has no code of its own
            throw new FormatCodecException("buffer overflow in writing cals", CodecFailure::MultipleFrames);
        target->write(produced, code.data());
        encoder->resetOutput();
    });
    // Returns before the closing code is written and the target is finished.
    if (!isWhole) return 0;
    // The closing code goes into the same buffer, which the last reset has emptied.
    encoder->finish(produced);
    target->write(produced, code.data());
    target->finish();
    return frameWritten(frame);
}

} // namespace Pictor
