/*
 * Writes a picture as an uncompressed bitmap with a 40-byte header. The frame gathers model,
 * depth, palette and density through its setters; writeFrame then writes the headers and puts each
 * packed row at its own place, since rows arrive in the opposite order to that of the file.
 * Stride, data offset and file size are computed afresh from palette, depth and size on each call,
 * so none of these may change while a file is being written.
 */
#include "Pictor/Codecs/Bmp/BmpWriter.h"

#include "Pictor/Codecs/Bmp/BmpFormat.h"
#include "Pictor/Codecs/Bmp/BmpProperties.h"
#include "Pictor/Codecs/Framework/RowConversions.h"
#include "Pictor/Codecs/Streams/ByteOrder.h"
#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace Pictor {

using namespace Bmp;

namespace {

[[noreturn]] void refuseDepth() { throwCodecFailure(CodecFailure::InvalidBitsPerPixel); }

} // namespace

// Drops the palette, so colors have to be set after the kind. The depth may be set before or
// after: 0 means that none was chosen yet, and the kind then supplies its own.
void BmpWriteFileFrame::setModelKind(ModelKind kind) {
    m_modelKind = kind;
    m_palette.clear();
    switch (kind) {
    case ModelKind::Rgb:
        // A depth of 32 becomes 24 here as in setBitsPerPixel. Another one set earlier, such as 8,
        // stays and makes isConsistent return false.
        if (m_bitsPerPixel == 0 || m_bitsPerPixel == 32) m_bitsPerPixel = 24;
        return;
    case ModelKind::Palette:
    case ModelKind::Gray:
        if (m_bitsPerPixel == 0) m_bitsPerPixel = 8;
        if (m_bitsPerPixel != 2 && m_bitsPerPixel != 4 && m_bitsPerPixel != 8) refuseDepth();
        if (kind == ModelKind::Gray) setGrayPalette();
        return;
    case ModelKind::Bitonal: {
        // White comes first, so a 0 bit is white, and packRow can copy the bits without
        // complementing them.
        constexpr std::uint8_t whiteAndBlack[] = {255, 255, 255, 0, 0, 0};
        m_bitsPerPixel = 1;
        setPaletteSize(2);
        setPalette(whiteAndBlack);
        return;
    }
    default:
        refuseDepth();
    }
}

void BmpWriteFileFrame::setBitsPerPixel(int bits) {
    const bool isIndexDepth = bits == 2 || bits == 4 || bits == 8;
    switch (m_modelKind) {
    case ModelKind::Plain:
        // While the kind is Plain the depth is just noted, and setModelKind judges it later. No
        // kind takes 16, so that is refused at once.
        if (bits == 16) refuseDepth();
        m_bitsPerPixel = bits;
        return;
    case ModelKind::Rgb:
        if (bits != 24 && bits != 32) refuseDepth();
        m_bitsPerPixel = 24;
        return;
    case ModelKind::Palette:
    case ModelKind::Gray:
        if (!isIndexDepth) refuseDepth();
        m_bitsPerPixel = bits;
        // The ramp has one entry for each stored level, so a change from 8 bits to 4 must shorten
        // it from 256 entries to 16.
        if (m_modelKind == ModelKind::Gray) setGrayPalette();
        return;
    default:
        if (m_modelKind != ModelKind::Bitonal || bits != 1) refuseDepth();
    }
}

// Spreads the levels over 0 to 255: steps of 17 in 4 bits, of 1 in 8. BmpHeader::chooseModel knows
// a gray image by these very steps. A depth of 2 gets 16 levels, as it is stored in 4 bits.
void BmpWriteFileFrame::setGrayPalette() {
    const int levels = 1 << storedBits();
    m_palette.clear();
    for (int i = 0; i < levels; ++i)
        m_palette.insert(m_palette.end(), 3, std::uint8_t(i * 255 / (levels - 1)));
}

void BmpWriteFileFrame::addProperties(FormatCodecPropertySetIterator& list) const {
    list.add(BmpDensityProperty(m_perMetreX / 100.0, m_perMetreY / 100.0));
}

void BmpWriteFileFrame::resetProperties() {
    WriteFrameBase::resetProperties();
    m_perMetreX = m_perMetreY = 0;
}

bool BmpWriteFileFrame::setProperty(const FormatCodecPropertyInterface& property) {
    const auto* const density = dynamic_cast<const FormatCodecDensity*>(&property);
    if (!density) return WriteFrameBase::setProperty(property);
    double x, y;
    DensityUnits units;
    density->getDensity(x, y);
    density->getUnits(units);
    // A density without a unit is taken as per inch. So 96 becomes 96 * 39.37, rounded to 3780 per
    // metre.
    const double perMetre = units == DensityUnits::PerCentimetre ? 100 : 100 / 2.54;
    const auto stored = [perMetre](double value) {
        // The clamp comes before the cast, because converting a double that does not fit an
        // int32_t is undefined. Negative densities become 0, which stands for not known.
        return std::int32_t(std::clamp(std::floor(value * perMetre + 0.5), 0.0, double(INT32_MAX)));
    };
    m_perMetreX = stored(x);
    m_perMetreY = stored(y);
    return true;
}

bool BmpWriteFileFrame::accepts(const FormatCodecPropertyInterface& property) const {
    // The order of the channels is the model's, and accepted only so that all properties can be copied.
    return property.propertyId() == PropertyId::ChannelOrder;
}

bool BmpWriteFileFrame::isConsistent() const {
    switch (m_modelKind) {
    case ModelKind::Rgb:
        return m_bitsPerPixel == 24 && m_palette.empty();
    case ModelKind::Palette:
        // The limit follows the depth that was set, not the stored one: pixels of 2 bits reach 4
        // entries, though 4 stored bits could name 16.
        return m_bitsPerPixel != 1 && paletteSize() <= 1 << m_bitsPerPixel;
    case ModelKind::Gray:
        return m_bitsPerPixel != 1;
    case ModelKind::Bitonal:
        return m_bitsPerPixel == 1 && paletteSize() == 2;
    default:
        return false;
    }
}

std::uint64_t BmpWriteFileFrame::stride() const { return Bmp::stride(m_width, storedBits()); }

// With 256 grays the rows begin at 14 + 40 + 1024 = 1078, with RGB at 54. writeHeaders must write
// exactly this many bytes.
std::uint64_t BmpWriteFileFrame::dataOffset() const {
    return fileHeaderBytes + infoHeaderBytes + 4 * std::uint64_t(paletteSize());
}

void BmpWriteFileFrame::writeHeaders(WriteTarget& target) const {
    std::uint8_t file[fileHeaderBytes] = {};
    putLittleEndian<std::uint16_t>(file + FileField::Signature, signature);
    putLittleEndian<std::uint32_t>(file + FileField::FileSize, std::uint32_t(fileBytes()));
    putLittleEndian<std::uint32_t>(file + FileField::DataOffset, std::uint32_t(dataOffset()));
    target.write(sizeof file, file);

    std::uint8_t info[infoHeaderBytes] = {};
    putLittleEndian<std::uint32_t>(info + InfoField::HeaderSize, infoHeaderBytes);
    putLittleEndian<std::int32_t>(info + InfoField::Width, m_width);
    putLittleEndian<std::int32_t>(info + InfoField::Height, m_height);
    putLittleEndian<std::uint16_t>(info + InfoField::Planes, 1);
    putLittleEndian<std::uint16_t>(info + InfoField::BitCount, std::uint16_t(storedBits()));
    putLittleEndian<Compression>(info + InfoField::Compression, Compression::None);
    putLittleEndian<std::uint32_t>(info + InfoField::ImageSize, std::uint32_t(fileBytes() - dataOffset()));
    putLittleEndian<std::int32_t>(info + InfoField::PerMetreX, m_perMetreX);
    putLittleEndian<std::int32_t>(info + InfoField::PerMetreY, m_perMetreY);
    putLittleEndian<std::int32_t>(info + InfoField::ColorsUsed, paletteSize());
    target.write(sizeof info, info);

    for (auto color = m_palette.begin(); color != m_palette.end(); color += 3) {
        const std::uint8_t entry[] = {color[2], color[1], color[0], 255};
        target.write(sizeof entry, entry);
    }
}

void BmpWriteFileFrame::packRow(const std::uint8_t* pixels, std::uint8_t* stored) const {
    const auto width = std::size_t(m_width);
    switch (m_bitsPerPixel) {
    case 1:
        std::copy_n(pixels, (width + 7) / 8, stored);
        // A width of 10 fills 2 bytes, and the last 6 bits belong to no pixel.
        clearTrailingBits(stored, width);
        return;
    case 2: // a gray of 2 bits becomes the same gray of 4
        // Gray levels 0 to 3 become 0, 5, 10 and 15 of the 16-level ramp. Palette indexes must
        // keep their value, hence the factor 1.
        packSamples(pixels, storedBits(), width, stored, m_modelKind == ModelKind::Gray ? 5 : 1);
        return;
    case 4:
        packSamples(pixels, storedBits(), width, stored);
        return;
    case 8:
        std::copy_n(pixels, width, stored);
        return;
    default:
        narrowFromRgba(pixels, StoredOrder::Bgr, width, stored);
    }
}

std::unique_ptr<WriteFrameBase> BmpWriteFile::makeFrame() { return std::make_unique<BmpWriteFileFrame>(); }

int BmpWriteFile::writeFrame(WriteImageFileFrameInterface* anyFrame, RowIteratorInterface* rows) {
    const auto& frame = checkedFrame<BmpWriteFileFrame>(anyFrame, rows, "BMP");
    // The header fields have 32 bits. This is checked before the target is opened, so that a
    // refusal touches no file.
    if (frame.fileBytes() > UINT32_MAX) throwCodecFailure(CodecFailure::ParametersMismatch);
    const std::unique_ptr<WriteTarget> target = openTarget();
    if (!target->isOpen() || !target->seekable()) return 0;

    frame.writeHeaders(*target);
    std::vector<std::uint8_t> stored(frame.stride());
    const bool isWhole = writeRows(*rows, [&](int y, const std::uint8_t* row) {
        frame.packRow(row, stored.data());
        // Counts back from the end of the file. For 3 by 2 pixels of RGB the stride is 12 and the
        // file has 78 bytes, so row 0 goes to 66 and row 1 to 54.
        const std::uint64_t offset = frame.fileBytes() - stored.size() * std::uint64_t(y + 1);
        target->writeAt(std::int64_t(offset), stored.size(), stored.data());
    });
    if (!isWhole) return 0; // the target goes away with the unfinished file
    target->finish();
    return frameWritten(frame);
}

} // namespace Pictor
