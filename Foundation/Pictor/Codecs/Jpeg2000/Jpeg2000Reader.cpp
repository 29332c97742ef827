/*
 * Opens a JPEG 2000 file and turns the placement found in it into properties. The frame gets the
 * opened file from frame() and keeps it, so the placement is later taken from there. Pixels are
 * left to WaveletFrame.
 */
#include "Pictor/Codecs/Jpeg2000/Jpeg2000Reader.h"

#include "Pictor/Codecs/Jpeg2000/Jpeg2000Properties.h"
#include "Pictor/Codecs/Properties/LocalizedText.h"

namespace Pictor {

namespace {

constexpr int unnamedDatumText = 17115, unnamedProjectionText = 17116;

StringBuffer textOr(const std::string& text, int substitute) {
    if (text.empty()) return localizedText(substitute);
    return AsciiStringBuffer(text.c_str());
}

} // namespace

std::unique_ptr<ReadImageFileFrameInterface> Jpeg2000ReadFile::frame(int index) {
    // The index is tested first, so the source is not opened for a frame that cannot exist.
    CNCSFile file;
    if (index != 0 || file.open(m_source.open()) != CNCSError::Success) return nullptr;
    return std::make_unique<Jpeg2000ReadFileFrame>(m_source, file);
}

std::unique_ptr<FormatCodecPropertyInterface>
Jpeg2000ReadFileFrame::property(const StringBuffer& name) const {
    FormatCodecPropertySetIterator list;
    for (int i = 0; i < sideCars().count(); ++i) list.add(sideCars().at(i));
    return copyOf(list.findByName(name));
}

void Jpeg2000ReadFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    using enum Jpeg2000StringProperty::Subject;
    const WaveletPlacement placement = m_file.placement();
    // Without georeferencing nothing is listed, not even the names of datum and projection.
    if (!placement.isGeoreferenced()) return;
    const Jpeg2000Correlation correlation(placement, m_file.size());
    list.add(validCorrelation(&correlation));
    // A datum that is present but has no text is still listed, under a localized substitute.
    if (placement.hasDatum())
        list.add(Jpeg2000StringProperty(Datum, textOr(placement.datum, unnamedDatumText)));
    if (placement.hasProjection())
        list.add(Jpeg2000StringProperty(Projection, textOr(placement.projection, unnamedProjectionText)));
}

} // namespace Pictor
