/*
 * Converts between 8-bit RGB, gray, palette and bitonal rows, and widens 8-bit RGB to floating
 * point. Where the source has few possible values, the result for each of them is computed once,
 * as a table or a pair, and the row loop only looks it up. Opacities that gray and bitonal models
 * keep in tables are carried along, either into the pixels or into the table of the output model.
 * Colours and tables are copied out of the input's model before the input is moved into the new
 * filter.
 */
#include "Pictor/Pixels/ConversionFilter.h"
#include "Pictor/Pixels/Conversions.h"

namespace Pictor {

namespace {

constexpr auto exchangeBytes = [](std::uint32_t pixel) { return exchangeOuter(pixel); };

// Every gray level as an RGBA pixel with its opacity.
std::array<std::uint32_t, 256> rampOf(const RgbGrayModel& gray) {
    // The array starts without values; the loop fills all 256. The table entry is widened before
    // the shift, so that an opacity of 128 or more does not run into a sign bit.
    std::array<std::uint32_t, 256> ramp;
    for (std::uint32_t level = 0; level < 256; ++level)
        ramp[level] = static_cast<std::uint32_t>(gray.tableEntry(level)) << 24 | grayPixel(level);
    return ramp;
}

// Copies 256 entries even when the palette has fewer colours, so that any byte in a row finds one.
// Callers that care about the real colours stop at `entryCount`.
std::array<std::uint32_t, 256> entriesOf(const RgbPaletteModel& palette) {
    std::array<std::uint32_t, 256> entries;
    for (int i = 0; i < 256; ++i) entries[i] = palette.entry(i);
    return entries;
}

// The opacity is the highest byte, so comparing the whole word tests it whatever the colour below
// is.
bool isOpaque(std::uint32_t pixel) { return pixel >= opaque; }

// What comes first in a BlueFirst pixel comes third.
Fields fieldsOf(const RowProviderInterface& rgb) {
    // Bytes 10, 20, 30 of a BlueFirst pixel are thus read as red 30, green 20, blue 10.
    if (isBlueFirst(rgb)) return {{16, 8, 0, 24}, {255, 255, 255, 255}};
    return {{0, 8, 16, 24}, {255, 255, 255, 255}};
}

} // namespace

RowProviderPtr rgbToGray(RowProviderPtr input, const DataModel&, const DataModel&) {
    return convertRows(
        withModel(std::move(input), RgbModel()), RgbGrayModel(), {PixelType::Rgba},
        eachPixel<std::uint32_t, std::uint8_t>([](std::uint32_t pixel) { return grayOf(pixel); }));
}

// Into the order RedFirst the bytes are only given another label.
RowProviderPtr swabRgb32(RowProviderPtr input, const DataModel& from, const DataModel& to) {
    // Nothing to exchange: the input goes back without a filter around it.
    if (from.channelOrder() == to.channelOrder()) return input;
    const DataModel& model = *input->dataModel();
    const PixelTypes accepted{model.dataType()};
    const RgbModel output(model.bitsUsed() == 32, otherOrder(model.channelOrder()));
    if (output.channelOrder() == ChannelOrder::RedFirst)
        return convertRows(std::move(input), output, accepted, unchanged<std::uint32_t>());
    return convertRows(std::move(input), output, accepted,
                       eachPixel<std::uint32_t, std::uint32_t>(exchangeBytes));
}

RowProviderPtr rgb8ToRgb32f(RowProviderPtr input, const DataModel&, const DataModel&) {
    // Read first, because the next line moves the input away.
    const ChannelOrder order = input->dataModel()->channelOrder();
    input = withModel(std::move(input), RgbModel(1, order));
    const PixelTypes accepted{input->dataModel()->dataType()};
    const Fields fields = fieldsOf(*input);
    return convertRows(std::move(input), RgbModel32f(1, order), accepted,
                       unpackToFloats<std::uint32_t>(fields));
}

RowProviderPtr rgb8ToRgb16f(RowProviderPtr input, const DataModel&, const DataModel&) {
    const ChannelOrder order = input->dataModel()->channelOrder();
    input = withModel(std::move(input), RgbModel(1, order));
    const PixelTypes accepted{input->dataModel()->dataType()};
    const Fields fields = fieldsOf(*input);
    return convertRows(std::move(input), RgbModel16f(1, order), accepted,
                       unpackToHalves<std::uint32_t>(fields));
}

RowProviderPtr convertToRgb(RowProviderPtr input, const DataModel& from, const DataModel& to) {
    const PixelTypes accepted = PixelTypes::allBut({PixelType::Rgba});
    std::array<std::uint32_t, 256> table;
    // Gray pixels have three equal colours, so their table needs no regard for the channel order.
    if (from.kind() == ModelKind::Gray) {
        table = rampOf(modelOf<RgbGrayModel>(*input));
    } else {
        table = entriesOf(modelOf<RgbPaletteModel>(*input));
        if (to.channelOrder() == ChannelOrder::BlueFirst)
            std::transform(table.begin(), table.end(), table.begin(), exchangeBytes);
    }
    return convertRows(std::move(input), RgbModel(), accepted, lookUp(table));
}

RowProviderPtr convertGrayTo(RowProviderPtr input, const DataModel&, const DataModel& to) {
    input = withModel(std::move(input), RgbGrayModel());
    const auto& gray = modelOf<RgbGrayModel>(*input);
    const std::array<std::uint32_t, 256> ramp = rampOf(gray);
    const PixelTypes accepted{PixelType::Gray};
    if (to.kind() == ModelKind::Rgb) {
        // A single level that is not fully opaque, even one that no pixel has, makes the output a
        // 32-bit model; otherwise it says 24.
        const RgbModel output(std::all_of(ramp.begin(), ramp.end(), isOpaque) ? 24 : 32);
        return convertRows(std::move(input), output, accepted, lookUp(ramp));
    }
    // The bytes stay as they are: a gray level becomes the index of the palette entry with that
    // gray and its opacity.
    if (to.kind() == ModelKind::Palette)
        return convertRows(std::move(input), RgbPaletteModel(256, ramp.data()), accepted,
                           unchanged<std::uint8_t>());
    BitonalModel output;
    // Black and white lend their opacities to the two bits; those of the levels between are
    // dropped, as `packBits` only leaves set or clear.
    output.setTableEntry(0, gray.tableEntry(0));
    output.setTableEntry(1, gray.tableEntry(255));
    return convertRows(std::move(input), output, accepted, packBits);
}

RowProviderPtr convertBitonalTo(RowProviderPtr input, const DataModel&, const DataModel& to) {
    input = withModel(std::move(input), BitonalModel());
    const auto& bitonal = modelOf<BitonalModel>(*input);
    const std::array<std::uint32_t, 2> colours = coloursOf(bitonal);
    const PixelTypes accepted{PixelType::Bitonal};
    if (to.kind() == ModelKind::Rgb)
        return convertRows(std::move(input), RgbModel(), accepted, eachBit(colours[0], colours[1]));
    if (to.kind() == ModelKind::Palette)
        return convertRows(std::move(input), RgbPaletteModel(2, colours.data()), accepted,
                           eachBit<std::uint8_t>(0, 1));
    // The two grays need not be 0 and 255: red and blue become 76 and 29. Opacities are stored at
    // these levels, and if both are equal, that of the set bit remains.
    const auto [clear, set] = levelsOf(bitonal);
    RgbGrayModel output;
    output.setTableEntry(clear, bitonal.tableEntry(0));
    output.setTableEntry(set, bitonal.tableEntry(1));
    return convertRows(std::move(input), output, accepted, eachBit(clear, set));
}

RowProviderPtr convertPaletteTo(RowProviderPtr input, const DataModel&, const DataModel& to) {
    const auto& palette = modelOf<RgbPaletteModel>(*input);
    const std::array<std::uint32_t, 256> entries = entriesOf(palette);
    // Separates the colours of the palette from the entries that merely fill the table up to 256.
    const auto end = entries.begin() + palette.entryCount();
    const PixelTypes accepted{PixelType::Palette};
    if (to.kind() == ModelKind::Rgb) {
        // Filling entries are left out of this test, since their opacity says nothing about the
        // palette.
        const RgbModel output(std::all_of(entries.begin(), end, isOpaque) ? 24 : 32);
        return convertRows(std::move(input), output, accepted, lookUp(entries));
    }
    RgbGrayModel output;
    std::array<std::uint8_t, 256> levels;
    std::transform(entries.begin(), entries.end(), levels.begin(),
                   [](std::uint32_t entry) { return grayOf(entry); });
    // Opacity moves from the colour to its gray level. Several colours may share a level, and the
    // last one then decides. Going on past `end` would let filling entries overwrite the opacity
    // of a real colour.
    for (auto entry = entries.begin(); entry != end; ++entry)
        output.setTableEntry(grayOf(*entry), *entry >> 24);
    return convertRows(std::move(input), output, accepted, lookUp(levels));
}

RowProviderPtr convertToPalette(RowProviderPtr input, const DataModel&, const DataModel&) {
    // The temporary ramp lives until the end of this whole statement, so its data can be read
    // while the palette is built. Each byte becomes an index that finds the gray of the same
    // level.
    return convertRows(std::move(input), RgbPaletteModel(8, 256, rampOf(RgbGrayModel()).data()),
                       PixelTypes::allBut({PixelType::Palette}), unchanged<std::uint8_t>());
}

} // namespace Pictor
