/*
 * Models describe pixels by kind, bits used and channel order, from which they derive a pixel type
 * and a test of equality. The bitonal and palette models add colours of their own, as 32-bit words
 * with the opacity in the top byte. A palette has two limits: the entry count bounds getEntries,
 * comparison and search, while the capacity that follows from the bits used bounds setEntries.
 * Requests out of range throw an exception by pointer before anything is copied.
 */
#include "Pictor/Pixels/ColorModels.h"

#include "Pictor/Session/Exceptions.h"

#include <algorithm>
#include <string>

namespace Pictor {

namespace {

constexpr std::uint32_t opaqueBlack = 0xFF000000;
constexpr std::uint32_t opaqueGray = 0xFF808080;
constexpr std::uint32_t opaqueWhite = 0xFFFFFFFF;

// The pixel type of each model kind, in the order RedFirst.
constexpr PixelType pixelTypes[] = {
    PixelType::Plain8,  PixelType::Rgba,    PixelType::Palette, PixelType::Gray,    PixelType::Bitonal,
    PixelType::Rgb5,    PixelType::Rgb10,   PixelType::Rgba16i, PixelType::Rgba16f, PixelType::Rgba32f,
    PixelType::Gray16i, PixelType::Gray16f, PixelType::Gray32f, PixelType::Gray32i,
};

} // namespace

bool isRgbModelKind(ModelKind kind) {
    // This relies on the order of the kinds: palette, gray and bitonal lie between Rgb and Rgb5,
    // outside the range.
    return kind == ModelKind::Rgb || (kind >= ModelKind::Rgb5 && kind <= ModelKind::Rgb32f);
}

ColorModel::ColorModel(ModelKind kind, SampleFormat sampleFormat, PixelSize pixelSize, std::uint32_t bitsUsed,
                       ChannelOrder order, const char* name)
    : DataModel(kind, sampleFormat, pixelSize, bitsUsed), m_order(order) {
    // None is refused as well; models without an order use the constructor that takes none.
    if (order != ChannelOrder::RedFirst && order != ChannelOrder::BlueFirst) {
        const std::string message = std::string(name) + "::constructor invalid channel order";
        throw new PICTORException(AsciiStringBuffer(message.c_str()));
    }
}

PixelType ColorModel::dataType() const {
    // The kind is the index, so a new kind needs its entry at the same place in the table.
    const PixelType type = pixelTypes[std::size_t(kind())];
    // A blue-first type is numbered directly after its red-first one.
    return m_order == ChannelOrder::BlueFirst ? PixelType(std::uint32_t(type) + 1) : type;
}

bool ColorModel::equals(const DataModel& other) const {
    // The bits used tell a model with opacity from one without, as 32 and 24 do for RgbModel.
    return other.kind() == kind() && other.bitsUsed() == bitsUsed() && other.channelOrder() == m_order;
}

BitonalModel::BitonalModel(int count, const std::uint32_t* colours)
    : RgbGrayModel(ModelKind::Bitonal, PixelSize::Bits1) {
    // The colour count stays 0 here and is 2 otherwise, even when one colour is given.
    if (count < 1) return;
    m_colours = {colours[0], count == 1 ? opaqueWhite : colours[1]};
    m_colourCount = 2;
}

void BitonalModel::getColours(int count, std::uint32_t* colours) const {
    // A model without colours refuses any positive count; a negative one passes and copies
    // nothing.
    if (count > m_colourCount)
        throw new BitonalModelException("Attempt to get invalid palette entries",
                                        PaletteFailure::InvalidEntries);
    std::copy_n(m_colours.begin(), std::max(count, 0), colours);
}

RgbPaletteModel::RgbPaletteModel(int count)
    : RgbModel(ModelKind::Palette, PixelSize::Bits8, count < 2 ? 2 : 8), m_count(std::clamp(count, 2, 256)) {
    // Filling all 256 places gives entry() a defined colour for every index, also beyond the
    // count.
    m_entries.fill(opaqueBlack);
}

RgbPaletteModel::RgbPaletteModel(int bitsUsed, int count, const std::uint32_t* entries)
    : RgbModel(ModelKind::Palette, PixelSize::Bits8, bitsUsed) {
    m_entries.fill(opaqueBlack);
    // With 4 bits used and 20 entries given, the count becomes 16 and the last 4 are dropped.
    m_count = count < 2 ? 2 : std::min(count, capacity());
    std::copy_n(entries, std::clamp(count, 0, m_count), m_entries.begin());
    // One given colour is followed by gray; with none the palette is black and gray.
    if (count < 2) m_entries[1] = opaqueGray;
}

int RgbPaletteModel::capacity() const { return 1 << std::min(bitsUsed(), 8U); }

bool RgbPaletteModel::equals(const DataModel& other) const {
    const auto* palette = dynamic_cast<const RgbPaletteModel*>(&other);
    return palette && ColorModel::equals(other) && palette->m_count == m_count &&
           std::equal(m_entries.begin(), m_entries.begin() + m_count, palette->m_entries.begin(),
                      [](std::uint32_t a, std::uint32_t b) { return ((a ^ b) & 0xFFFFFF) == 0; });
}

void RgbPaletteModel::getEntries(int start, int count, std::uint32_t* entries) const {
    // Subtracting avoids the overflow that start + count could have. With 16 entries and a start
    // of 10, a count of 6 passes and 7 throws.
    if (start < 0 || count < 0 || start > m_count - count)
        throw new RgbPaletteModelException("Attempt to get invalid palette entries",
                                           PaletteFailure::InvalidEntries);
    std::copy_n(m_entries.begin() + start, count, entries);
}

void RgbPaletteModel::setEntries(int start, int count, const std::uint32_t* entries) {
    // An 8-bit palette of 16 entries accepts 4 more at 16, yet getEntries refuses to return them.
    if (start < 0 || count < 0 || start > capacity() - count)
        throw new RgbPaletteModelException("Attempt to set invalid palette entries",
                                           PaletteFailure::InvalidEntries);
    std::copy_n(entries, count, m_entries.begin() + start);
}

int RgbPaletteModel::findNearestEntry(std::uint32_t colour) const {
    // The sum of squared differences of the three colour bytes, without the opacity: 0x10 against
    // 0x18 in one byte gives 64. The largest sum, 3 * 255 * 255, fits an int.
    const auto distance = [colour](std::uint32_t entry) {
        int sum = 0;
        for (int shift = 0; shift < 24; shift += 8) {
            const int difference =
                static_cast<int>(colour >> shift & 255) - static_cast<int>(entry >> shift & 255);
            sum += difference * difference;
        }
        return sum;
    };
    // Of equally near entries the one with the lowest index wins.
    return static_cast<int>(std::min_element(m_entries.begin(), m_entries.begin() + m_count,
                                             [&](auto a, auto b) { return distance(a) < distance(b); }) -
                            m_entries.begin());
}

} // namespace Pictor
