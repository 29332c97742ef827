/*
 * Compresses the caller's rows into a JP2 file. The write frame first checks the pixel format and
 * collects properties; compression() then gathers size, colour space, ratio, placement and names
 * into one WaveletCompression. writeFrame() hands this to CJp2Compressor, which sets the file
 * information, opens the file and starts the writing, during which supplyLine() is called back for
 * the samples. The model kind has to be set before the bit counts, as their checks depend on it.
 */
#include "Pictor/Codecs/Jpeg2000/Jpeg2000Writer.h"

#include "Pictor/Codecs/Georeference/ExternalCorrelation.h"
#include "Pictor/Codecs/Jpeg2000/Jpeg2000Properties.h"
#include "Pictor/Session/Exceptions.h"

namespace Pictor {

namespace {

// Feeds the kit with the caller's rows.
class CJp2Compressor : public CNCSJP2FileView {
public:
    explicit CJp2Compressor(RowIteratorInterface& rows) : m_rows(rows), m_row(rows.rowBytes()) {
        rows.begin();
    }
    // The destructor ends the iteration, so end() is also reached when compressing fails or a row
    // throws.
    ~CJp2Compressor() override { m_rows.end(); }

    bool compress(const WaveletCompression& info, const FileSpecifier& file) {
        return setFileInfo(info) == CNCSError::Success && open(file) == CNCSError::Success &&
               write() == CNCSError::Success;
    }

private:
    CNCSError supplyLine(int line, std::span<std::uint8_t* const> bands) override {
        if (line > 0 && !m_rows.nextRow()) return CNCSError::Cancelled;
        m_rows.copyRow(m_row);
        // Gray has one byte for a pixel, RGB four. With three bands the fourth byte is stepped
        // over: band 1 takes its sample for x = 2 from byte 2 * 4 + 1 = 9.
        const std::size_t pixelBytes = bands.size() == 1 ? 1 : 4;
        const auto width = std::size_t(m_rows.width());
        const std::uint8_t* firstSample = m_row.as<std::uint8_t>();
        for (std::uint8_t* const band : bands) {
            for (std::size_t x = 0; x < width; ++x) band[x] = firstSample[x * pixelBytes];
            ++firstSample;
        }
        return CNCSError::Success;
    }

    RowIteratorInterface& m_rows;
    DataBuffer m_row;
};

[[noreturn]] void refuseBits() {
    // The exception is thrown as a pointer, so a handler has to catch FormatCodecException*.
    throw new FormatCodecException("Invalid bits used per pixel", CodecFailure::InvalidBitsPerPixel);
}

[[noreturn]] void refusePalette() {
    throw new FormatCodecException("Invalid parameter", CodecFailure::InvalidParameter);
}

// A codestream's placement cannot name inches and centimetres: they become metres.
double factorFor(GroundUnits units) {
    switch (units) {
    case GroundUnits::Centimetre:
        return 0.01;
    case GroundUnits::Inch:
        return 0.0254;
    default:
        return 1;
    }
}

void takePlacement(WaveletPlacement& placement, const FormatCodecCorrelation& correlation, int height) {
    FormatCodecCorrelation ground;
    // The conversion works on a copy, so the caller's property keeps its own units. It comes
    // before copyGeometryFrom(), which thus takes over degrees and not radians or arc seconds.
    ground.copyPlacement(correlation);
    ground.convertAnglesToDegrees();
    placement.copyGeometryFrom(ground, height);
    GroundUnits units;
    ground.units(units);
    placement.units = cellSizeUnitsOf(units);
    // Units without a counterpart are labelled metres. Origin and increments have to be scaled by
    // the same factor to agree with that label: 500 centimetres become 5 metres.
    if (placement.units == CellSizeUnits::Unknown) placement.units = CellSizeUnits::Metres;
    placement.origin = {placement.origin.x * factorFor(units), placement.origin.y * factorFor(units)};
    placement.cellIncrement *= factorFor(units);
    // The code is taken from the caller's correlation, since the copy is of the base type, which
    // carries no geographic code. It stays 0 when there is none.
    placement.epsgCode = 0;
    if (const auto* const coded = dynamic_cast<const FormatCodecGeoCorrelation*>(&correlation))
        coded->coordinateSystemCode(placement.epsgCode);
}

} // namespace

void Jpeg2000WriteFileFrame::setModelKind(ModelKind kind) {
    if (kind != ModelKind::Gray && kind != ModelKind::Rgb)
        throw new FormatCodecException("Unsupported data model", CodecFailure::InvalidBitsPerPixel);
    WriteFrameBase::setModelKind(kind);
}

void Jpeg2000WriteFileFrame::setPixelSizeBits(int bits) {
    // This is the size of a pixel in memory, so RGB needs 32 here, although setBitsPerPixel() also
    // takes 24 for the bits in use.
    if (!isConsistent() || bits != (m_modelKind == ModelKind::Gray ? 8 : 32)) refuseBits();
    WriteFrameBase::setPixelSizeBits(bits);
}

void Jpeg2000WriteFileFrame::setBitsPerPixel(int bits) {
    const bool fitsKind = m_modelKind == ModelKind::Gray ? bits == 8 : bits == 24 || bits == 32;
    if (!isConsistent() || !fitsKind) refuseBits();
    WriteFrameBase::setBitsPerPixel(bits);
}

void Jpeg2000WriteFileFrame::setPaletteSize(int) { refusePalette(); }

void Jpeg2000WriteFileFrame::setPalette(const unsigned char*) { refusePalette(); }

bool Jpeg2000WriteFileFrame::setProperty(const FormatCodecPropertyInterface& property) {
    // The result of the base class is dropped, so the caller cannot learn from the return value
    // whether the property was accepted.
    WriteFrameBase::setProperty(property);
    return true;
}

void Jpeg2000WriteFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    list.add(Jpeg2000Correlation());
    list.add(Jpeg2000Compression());
}

bool Jpeg2000WriteFileFrame::accepts(const FormatCodecPropertyInterface& property) const {
    // An external correlation is a valid one too, so it has to be ruled out here; otherwise
    // compression() would write it into the image as well.
    if (validCorrelation(&property)) return !dynamic_cast<const FormatCodecExternalCorrelation*>(&property);
    return dynamic_cast<const Jpeg2000Compression*>(&property) ||
           dynamic_cast<const Jpeg2000StringProperty*>(&property);
}

WaveletCompression Jpeg2000WriteFileFrame::compression() const {
    WaveletCompression info{.size = {m_width, m_height},
                            .colorSpace = m_modelKind == ModelKind::Rgb ? WaveletColorSpace::Rgb
                                                                        : WaveletColorSpace::Gray};
    for (int i = 0; i < acceptedProperties().count(); ++i) {
        const FormatCodecPropertyInterface* const property = acceptedProperties().at(i);
        if (const auto* const choice = dynamic_cast<const Jpeg2000Compression*>(property)) {
            info.ratio = choice->ratio();
        } else if (const FormatCodecCorrelation* const correlation = validCorrelation(property)) {
            takePlacement(info.placement, *correlation, m_height);
        } else if (const auto* const name = dynamic_cast<const Jpeg2000StringProperty*>(property)) {
            StringBuffer text;
            name->getValue(text);
            const bool isDatum = name->subject() == Jpeg2000StringProperty::Subject::Datum;
            (isDatum ? info.placement.datum : info.placement.projection) = text.utf8();
        }
    }
    return info;
}

int Jpeg2000WriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto* const frame = fittingFrame<Jpeg2000WriteFileFrame>(anyFrame, rows);
    // The test for a fitting frame comes first, so rows is not dereferenced when the arguments do
    // not fit. The compressor is a temporary that dies with this condition, so the rows are ended
    // before frameWritten() is called.
    if (!frame || !CJp2Compressor(*rows).compress(frame->compression(), fileSpecifier())) return 0;
    return frameWritten(*frame);
}

} // namespace Pictor
