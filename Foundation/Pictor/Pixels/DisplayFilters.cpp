/*
 * Prepares rows for pasting with a key colour and cuts a source down to the visible part of its
 * destination. Both filters pull rows from their input in order and count down the rows left. The
 * key mapper picks its key once, on construction, and then rewrites each row in place; the clip
 * filter first reads past the rows above the bounds, then copies a span of columns out of a line
 * buffer of its own.
 */
#include "Pictor/Pixels/DisplayFilters.h"

#include "Pictor/Pixels/ColorModels.h"
#include "Pictor/Pixels/DataBuffer.h"
#include "Pictor/Pixels/RowLoops.h"
#include "Pictor/Rows/RowOperations.h"

namespace Pictor {

namespace {

constexpr std::uint32_t alphaMask = 0xFF000000;
constexpr std::uint32_t rgbKey = 0x00000100;
constexpr std::uint32_t opaqueRgbKey = rgbKey | alphaMask;
constexpr std::uint32_t opaqueBlack = alphaMask;

// The opacities of palette and gray values; other models have none.
std::array<std::uint8_t, 256> opacitiesOf(const DataModel& model) {
    std::array<std::uint8_t, 256> opacities;
    opacities.fill(255);
    const auto* palette = dynamic_cast<const RgbPaletteModel*>(&model);
    const auto* gray = model.kind() == ModelKind::Gray ? dynamic_cast<const RgbGrayModel*>(&model) : nullptr;
    for (int value = 0; value < 256; ++value)
        if (palette || gray)
            opacities[value] = palette ? palette->entryAlpha(value) : gray->tableEntry(value);
    return opacities;
}

// A pixel with zero alpha becomes the key; any other is made fully opaque. So 0x80000100 turns
// into 0xFF000100, which has the key's colour bits, and is therefore stored as opaque black.
PICTOR_VECTORISED void mapRgbKey(std::byte* row, int width) {
    for (int x = 0; x < width; ++x) {
        const auto pixel = loadPixel<std::uint32_t>(row, x);
        const std::uint32_t opaque = pixel | alphaMask;
        storePixel(row, x, !(pixel & alphaMask) ? rgbKey : opaque == opaqueRgbKey ? opaqueBlack : opaque);
    }
}

} // namespace

bool needsKeyColorMapping(const DataModel& model) {
    if (model.kind() == ModelKind::Rgb) return model.bitsUsed() == 32;
    const auto opacities = opacitiesOf(model);
    return std::find(opacities.begin(), opacities.end(), 0) != opacities.end();
}

bool regionInsideImage(const Size2i& imageSize, const Size2i& size, const Size2i& origin) {
    const auto inside = [](std::int64_t start, std::int64_t length, std::int64_t limit) {
        // Sums in 64 bits cannot wrap. Start 90 and length 10 end at 99, inside a limit of 100;
        // length 11 ends at 100 and fails.
        const std::int64_t last = start + length - 1;
        return start >= 0 && last >= 0 && start < limit && last < limit;
    };
    return inside(origin.width, size.width, imageSize.width) &&
           inside(origin.height, size.height, imageSize.height);
}

KeyColorMapper::KeyColorMapper(RowProviderPtr provider) : m_rowsLeft(provider->rowsLeft()) {
    // The row count was taken in the initialiser because the provider is moved away here; from now
    // on it is reached through input().
    connectInput(std::move(provider));
    init(input().size());
    const DataModel& model = *dataModel();
    m_active = needsKeyColorMapping(model);
    m_key = ImagePixel(model.dataType());
    if (model.kind() == ModelKind::Rgb) {
        m_key.set(model.dataType(), rgbKey);
        return;
    }
    const auto opacities = opacitiesOf(model);
    const auto key = std::find(opacities.begin(), opacities.end(), 0) - opacities.begin();
    // The first transparent value is the key, and the other transparent ones are folded into it:
    // if 1 and 3 are transparent, 3 becomes 1. Without a transparent value the key would be 256,
    // but then no entry uses it and the table maps each value to itself.
    for (int value = 0; value < 256; ++value) m_values[value] = opacities[value] ? value : key;
    if (m_active) m_key.value[0] = key;
}

void KeyColorMapper::nextRow(DataBuffer& row) {
    input().nextRow(row);
    --m_rowsLeft;
    if (!m_active) return;
    if (dataModel()->kind() == ModelKind::Rgb)
        mapRgbKey(row.data(), size().width);
    else
        mapBytes(row.data(), row.data(), size().width, m_values);
}

// Must treat a single pixel by the same key as nextRow treats rows, after the input's own
// conversions have been applied.
void KeyColorMapper::convertPixel(ImagePixel& pixel) const {
    ImageFilter::convertPixel(pixel);
    if (!m_active) return;
    if (dataModel()->kind() != ModelKind::Rgb) {
        if (pixel.dataType != PixelType::Bitonal) pixel.value[0] = m_values[pixel.value[0]];
    } else if (pixel.dataType == PixelType::Rgba) {
        const auto value = pixel.get<std::uint32_t>();
        if (!(value & alphaMask)) pixel.set(pixel.dataType, rgbKey);
        if (value == opaqueRgbKey) pixel.set(pixel.dataType, opaqueBlack);
    }
}

InputClipFilter::InputClipFilter(const Rectangle2i& bounds, RowProviderPtr provider, Rectangle2i& region) {
    connectInput(std::move(provider));
    Rectangle2i visible;
    // Leaves the region as it was, init uncalled and no rows left, so nextRow does nothing.
    if (!bounds.intersect(region, visible)) return;
    // Both offsets need the old corner, so they are taken before the region is overwritten. A
    // region starting at -5 under bounds starting at 0 skips 5 columns.
    m_firstColumn = visible.minX - region.minX;
    const int rowsAbove = visible.minY - region.minY;
    region = visible;
    init(region.size());
    m_rowsLeft = region.size().height;
    m_copier = createPixelCopier(dataModel()->pixelSizeCode());
    m_line = std::make_unique<DataBuffer>(static_cast<int>(input().rowBytes()));
    for (int row = 0; row < rowsAbove; ++row) input().nextRow(*m_line);
}

// Defined here because the header only declares the two classes that the unique pointers delete.
InputClipFilter::~InputClipFilter() = default;

void InputClipFilter::nextRow(DataBuffer& row) {
    if (m_rowsLeft-- <= 0) return;
    input().nextRow(*m_line);
    const int width = size().width;
    // The bits behind the last pixel must be 0.
    if (dataModel()->hasPixelSizeCode(PixelSize::Bits1)) row.data()[(width - 1) / 8] = std::byte(0);
    // Must follow the clearing: at width 10 the last byte also holds pixels 8 and 9, which would
    // otherwise be lost.
    m_copier->copy(row.data(), 0, m_line->constData(), m_firstColumn, width);
}

} // namespace Pictor
