/*
 * Turns a window of a JPEG 2000 image into 8-bit lines of the requested size. The constructor
 * places the window on the reference grid and settles the bands, the reduction and the size of the
 * pieces. `getLine` serves lines from a strip in memory; for a line outside it, a new strip is
 * decoded piece by piece from left to right, one sample is picked per output pixel, and the colors
 * are converted. Positions lead from output pixel to reference grid to reduced sample, so
 * components with different steps fit into one strip.
 */
#include "Pictor/Codecs/Wavelet/WindowDecoder.h"

namespace Pictor {

namespace {

// Appends the value unless it is there. Returns its index.
template <class Value> std::size_t indexAfterAdding(std::vector<Value>& values, Value value) {
    const auto index = std::size_t(std::ranges::find(values, value) - values.begin());
    if (index == values.size()) values.push_back(value);
    return index;
}

// `last` is inclusive, the end of the range is not.
void include(GridRange& range, std::int64_t first, std::int64_t last) {
    range = {std::min(range.begin, first), std::max(range.end, last + 1)};
}

std::uint8_t clampedByte(int value) { return std::uint8_t(std::clamp(value, 0, 255)); }

std::int64_t stripSamplesFor(const Jp2File& file, const WaveletRequest& request) {
    constexpr std::int64_t usual = 1 << 24;
    // Up to this size, a whole image of a single tile takes half the time in one piece, but more memory.
    constexpr std::int64_t largestPiece = 1 << 26;
    const Size2i size = file.size();
    const Rectangle2i& window = request.window;
    const bool isWhole = window.minX == 0 && window.minY == 0 && window.maxX + 1 == size.width &&
                         window.maxY + 1 == size.height;
    const std::int64_t samples = std::int64_t(size.width) * size.height * std::ssize(file.bands);
    // 8000 x 2000 pixels with 3 bands have 48 million samples, below the 67 million of
    // `largestPiece`; 8000 x 3000 have 72 million and get the usual size.
    return isWhole && samples <= largestPiece ? largestPiece : usual;
}

} // namespace

std::int64_t WindowDecoder::Axis::positionOf(std::int64_t pixel) const {
    // The middle of the output pixel, rounded down: for 10 pixels over a window from 0 to 100,
    // pixel 0 lies at 5 and pixel 9 at 95. At full resolution with a step of 1, each pixel meets
    // its own sample.
    return window.begin + (2 * pixel + 1) * window.length() / (2 * pixels);
}

std::int64_t WindowDecoder::Axis::sampleOf(std::int64_t pixel, std::int64_t step) const {
    // A position near the image's edge can fall before the first sample. With the image starting
    // at 5 and a step of 2, position 5 would give sample 2, but the first one is 3.
    return std::max(positionOf(pixel) / step, dividedUp(grid.image.begin, step));
}

bool WindowDecoder::Axis::allowsStep(std::int64_t step) const {
    // False if no multiple of the step lies in the image: from 5 to 7 with a step of 8, the first
    // multiple is 8. Such a component would have no samples at that reduction.
    return dividedUp(grid.image.begin, step) * step < grid.image.end;
}

GridRange WindowDecoder::Axis::runFrom(std::int64_t first, std::int64_t mostPixels) const {
    // Stretches count from the window's first tile on.
    const std::int64_t start = grid.tileOrigin + grid.tileAt(window.begin) * grid.tileLength;
    // The end of the stretch that holds the first pixel. With a start of 0 and a stretch of 256,
    // position 300 gives 512.
    const std::int64_t limit = start + ((positionOf(first) - start) / stretch + 1) * stretch;
    // A run has at least one pixel, even if `mostPixels` is 0, so the loops over runs advance.
    std::int64_t end = first + 1;
    while (end < pixels && end - first < mostPixels && positionOf(end) < limit) ++end;
    return {first, end};
}

void WindowDecoder::Axis::chooseStretch(std::int64_t wanted, bool inWholeTiles) {
    if (wanted >= window.length()) {
        stretch = grid.image.end; // all at once
    } else if (inWholeTiles || grid.tileLength <= 2 * wanted) {
        // As many whole tiles as fit, but at least one: 1000 wanted with tiles of 256 gives 768,
        // and 300 wanted with tiles of 512 gives 512.
        stretch = std::max<std::int64_t>(wanted / grid.tileLength, 1) * grid.tileLength;
    } else {
        // 1000 becomes 512. `wanted` must be at least 1, as `runFrom` divides by the stretch.
        stretch = std::int64_t(std::bit_floor(std::uint64_t(wanted))); // where code-blocks end
    }
}

WindowDecoder::WindowDecoder(const Jp2File& file, const WaveletRequest& request)
    : WindowDecoder(file, request, stripSamplesFor(file, request)) {}

WindowDecoder::WindowDecoder(const Jp2File& file, const WaveletRequest& request, std::int64_t stripSamples)
    : m_file(file), m_stripSamples(stripSamples),
      m_isSycc(file.colorSpace == Jp2ColorSpace::Sycc && file.bands.size() >= 3) {
    const auto axisOf = [](const GridAxis& grid, std::int64_t step, int first, int last, int pixels) {
        const std::int64_t start = grid.samples(step).begin;
        // Window pixels count from the image's first sample. If that is sample 3 at a step of 2,
        // pixels 0 to 9 cover the grid from 6 to 26.
        return Axis{grid, {(start + first) * step, (start + last + 1) * step}, pixels};
    };
    const Codestream& codestream = file.codestream;
    const Rectangle2i& window = request.window;
    const Size2i step = file.pixelStep, output = request.outputSize;
    m_x = axisOf(codestream.columns(), step.width, window.minX, window.maxX, output.width);
    m_y = axisOf(codestream.rows(), step.height, window.minY, window.maxY, output.height);
    // A color conversion needs all its bands, in order and at the front of the strip, even if the
    // request names only one of them.
    const int convertedBands = m_isSycc ? 3 : file.profile ? file.profile->bandCount() : 0;
    for (int band = 0; band < convertedBands; ++band) m_bands.push_back(band);
    // Maps each requested band to its place in the strip. For sYCC, a request for band 2 gives
    // `m_bands` {0, 1, 2} and `m_order` {2}; a band requested twice is decoded once.
    for (const int band : request.bands) m_order.push_back(indexAfterAdding(m_bands, band));
    // Both calls need the complete `m_bands`, and the piece sizes below depend on the components
    // and the reduction that they choose.
    chooseComponents();
    chooseReduction();

    // However few lines are wanted, whole code-blocks of several resolutions are decoded around them.
    constexpr std::int64_t leastCostlyRows = 256;
    const int reduction = m_options.reduction;
    const auto components = std::int64_t(m_options.components.empty() ? codestream.components().size()
                                                                      : m_options.components.size());
    const std::int64_t width = dividedUp(m_x.window.length(), std::int64_t(1) << reduction);
    const std::int64_t height = dividedUp(m_y.window.length(), std::int64_t(1) << reduction);
    // Limits the width so that a piece has room for 256 rows. With 2^24 samples and 3 components
    // it is at most 21845; an image 10000 wide keeps its width and gets 559 rows.
    const std::int64_t pieceWidth =
        std::clamp<std::int64_t>(stripSamples / components / leastCostlyRows, 1, width);
    const bool inWholeTiles = codestream.needsWholeTiles();
    m_x.chooseStretch(pieceWidth << reduction, inWholeTiles);
    m_y.chooseStretch(std::clamp<std::int64_t>(stripSamples / components / pieceWidth, 1, height)
                          << reduction,
                      inWholeTiles);
    // Each piece would decode the whole image here, so the stretches must not divide it.
    if (codestream.needsAllTiles()) m_x.stretch = m_y.stretch = INT32_MAX;
    m_options.expectedSamples = width * height * components;
}

const Codestream::Component& WindowDecoder::componentOf(int band) const {
    return m_file.codestream.components()[m_file.bands[std::size_t(band)].component];
}

// Leaving components out costs the reuse of the handle, which pays only when there are many.
void WindowDecoder::chooseComponents() {
    constexpr std::size_t fewComponents = 4;
    // Mixed components can only be separated again together. An empty list stands for all
    // components.
    if (m_file.codestream.mixesComponents() || m_file.codestream.components().size() <= fewComponents) return;
    for (const int band : m_bands)
        indexAfterAdding(m_options.components, std::uint32_t(m_file.bands[std::size_t(band)].component));
}

void WindowDecoder::chooseReduction() {
    const Size2i finestStep = m_file.codestream.commonStep();
    const auto allows = [this, finestStep](int reduction) {
        const std::int64_t factor = std::int64_t(1) << reduction;
        const auto isEnough = [factor](const Axis& axis, int step) {
            const std::int64_t reducedStep = factor * step;
            // Without this test a single output pixel would allow any reduction, as the rounded-up
            // quotient never falls below 1.
            return reducedStep <= axis.window.length() &&
                   dividedUp(axis.window.length(), reducedStep) >= axis.pixels;
        };
        return isEnough(m_x, finestStep.width) && isEnough(m_y, finestStep.height) &&
               std::ranges::all_of(m_bands, [&](int band) {
                   // A filtered palette index means nothing.
                   return m_file.bands[std::size_t(band)].palette.empty() &&
                          m_x.allowsStep(componentOf(band).stepX * factor) &&
                          m_y.allowsStep(componentOf(band).stepY * factor);
               });
    };
    // Takes the strongest reduction that still has a sample for each output pixel. For 250 pixels
    // from a window of 1000 at a step of 1, that is 2, because 3 leaves only 125 samples.
    while (m_options.reduction < m_file.codestream.levels() && allows(m_options.reduction + 1))
        ++m_options.reduction;
}

std::uint8_t* WindowDecoder::lineOf(std::size_t index, std::int64_t y) {
    return m_strip.data() + (std::int64_t(index) * m_lines.length() + y - m_lines.begin) * m_x.pixels;
}

bool WindowDecoder::getLine(int y, std::span<const std::uint8_t*> bands) {
    if (y < m_lines.begin || y >= m_lines.end) {
        // The strip holds bytes where the decoder holds 32 bits, so it may have more samples.
        constexpr std::int64_t stripFactor = 8;
        m_lines = m_y.runFrom(y, stripFactor * m_stripSamples / (m_x.pixels * std::ssize(m_bands)));
        m_isStripSound = false; // stays so if there is no memory
        m_isStripSound = decodeStrip();
        // Lines come in order, so the decoder's memory can go after the last strip. `decodeArea`
        // makes a new one if it is needed again.
        if (m_lines.end == m_y.pixels) m_decoder.reset();
    }
    // `m_lines` already covers the failed strip, so its other lines fail at once without another
    // attempt.
    if (!m_isStripSound) return false;
    for (std::size_t band = 0; band < bands.size(); ++band) bands[band] = lineOf(m_order[band], y);
    return true;
}

bool WindowDecoder::decodeStrip() {
    for (GridRange pixels; pixels.end < m_x.pixels;) {
        pixels = m_x.runFrom(pixels.end, m_x.pixels);
        if (!decodePiece(pixels)) return false;
    }
    // Works on the whole width, so all pieces must be in the strip.
    convertColors();
    return true;
}

bool WindowDecoder::decodePiece(const GridRange& pixels) {
    // Starts inverted, so that the first `include` sets both ends. The ranges are in grid units,
    // the only ones that all components share.
    GridRange columns{INT64_MAX, 0}, rows{INT64_MAX, 0};
    for (const int band : m_bands) {
        const std::int64_t stepX = std::int64_t(componentOf(band).stepX) << m_options.reduction;
        const std::int64_t stepY = std::int64_t(componentOf(band).stepY) << m_options.reduction;
        // Positions never decrease, so the first and last pixel are enough. For 250 pixels from a
        // window of 1000 at a reduced step of 4, samples 0 to 249 give columns 0 up to, but not
        // including, 997.
        include(columns, m_x.sampleOf(pixels.begin, stepX) * stepX,
                m_x.sampleOf(pixels.end - 1, stepX) * stepX);
        include(rows, m_y.sampleOf(m_lines.begin, stepY) * stepY,
                m_y.sampleOf(m_lines.end - 1, stepY) * stepY);
    }
    if (m_file.codestream.needsAllTiles()) {
        columns = m_x.grid.image;
        rows = m_y.grid.image;
    } else if (m_file.codestream.needsWholeTiles()) {
        columns = m_x.grid.tilesAround(columns);
        rows = m_y.grid.tilesAround(rows);
    }
    if (!decodeArea(columns, rows)) return false;
    // The size is the same for all pieces of a strip, so the pieces already copied stay in place.
    m_strip.resize(m_bands.size() * std::size_t(m_lines.length() * m_x.pixels));
    for (std::size_t index = 0; index < m_bands.size(); ++index)
        if (!copyBand(index, pixels)) return false;
    return true;
}

bool WindowDecoder::decodeArea(const GridRange& columns, const GridRange& rows) {
    const Codestream& codestream = m_file.codestream;
    const std::optional<std::uint64_t> end = codestream.endOfData(columns, rows);
    if (!end) return false;
    // A decoder is used again only for an untiled codestream of which all components are decoded.
    // Otherwise each area gets its own, with the bytes up to the end of that area's data.
    if (!m_decoder || codestream.isTiled() || !m_options.components.empty())
        m_decoder.emplace(codestream.bytes().slice(0, *end), m_options);
    if (m_decoder->decode(columns, rows)) return true;
    // After a failure the next area starts with a new decoder.
    m_decoder.reset();
    return false;
}

bool WindowDecoder::copyBand(std::size_t index, const GridRange& pixels) {
    const Jp2File::Band& band = m_file.bands[std::size_t(m_bands[index])];
    const Codestream::Component& component = componentOf(m_bands[index]);
    // This is only a lookup, since `chooseComponents` has already listed the component. With the
    // list {5, 2}, component 2 is plane 1.
    const OpenJpegDecoder::Plane plane = m_decoder->plane(
        m_options.components.empty() ? band.component
                                     : indexAfterAdding(m_options.components, std::uint32_t(band.component)));
    const std::int64_t stepX = std::int64_t(component.stepX) << m_options.reduction;
    const std::int64_t stepY = std::int64_t(component.stepY) << m_options.reduction;
    std::vector<std::int32_t> columns;
    for (std::int64_t x = pixels.begin; x < pixels.end; ++x)
        columns.push_back(std::int32_t(m_x.sampleOf(x, stepX) - plane.columns.begin));
    // The columns never decrease and a run is never empty, so checking the ends covers all samples
    // read below.
    if (!plane.samples || columns.front() < 0 || columns.back() >= plane.columns.length() ||
        m_y.sampleOf(m_lines.begin, stepY) < plane.rows.begin ||
        m_y.sampleOf(m_lines.end - 1, stepY) >= plane.rows.end)
        return false;

    // A generic lambda is compiled for each conversion, so the kind of sample is decided once per
    // piece and not for each sample.
    const auto copy = [&](auto toByte) {
        for (std::int64_t y = m_lines.begin; y < m_lines.end; ++y) {
            // `rowAt` takes the component's own row number, while `columns` already count from the
            // plane's first column.
            const std::int32_t* const samples = plane.rowAt(m_y.sampleOf(y, stepY));
            std::uint8_t* byte = lineOf(index, y) + pixels.begin;
            for (const std::int32_t column : columns) *byte++ = toByte(samples[column]);
        }
    };
    const SampleDepth depth = component.depth;
    if (!band.palette.empty()) {
        // An index beyond the palette takes the nearest entry: with 16 entries, 20 becomes 15 and
        // -3 becomes 0.
        const int last = int(band.palette.size()) - 1;
        copy([&](std::int32_t sample) { return band.palette[std::size_t(std::clamp(sample, 0, last))]; });
    } else if (depth.bits == 8 && !depth.isSigned) {
        copy([](std::int32_t sample) { return std::uint8_t(sample); });
    } else {
        copy([depth](std::int32_t sample) { return depth.toByte(sample); });
    }
    return true;
}

void WindowDecoder::convertColors() {
    // Comes before the profile, which then finds RGB in the same bytes.
    if (m_isSycc) convertSycc();
    if (m_file.profile)
        m_file.profile->convert(lineOf(0, m_lines.begin), std::size_t(m_lines.length() * m_x.pixels));
}

void WindowDecoder::convertSycc() {
    // The factors of ITU-R BT.601 for full-range samples, times 2^16.
    constexpr int redByCr = 91881, greenByCb = 22554, greenByCr = 46802, blueByCb = 116130, half = 1 << 15;
    std::uint8_t* const red = lineOf(0, m_lines.begin);
    std::uint8_t* const green = lineOf(1, m_lines.begin);
    std::uint8_t* const blue = lineOf(2, m_lines.begin);
    for (std::int64_t i = 0, count = m_lines.length() * m_x.pixels; i < count; ++i) {
        // All three values are read before any is written, because the result replaces them in
        // place.
        const int luma = red[i], cb = green[i] - 128, cr = blue[i] - 128;
        // Adding `half` rounds to nearest. Luma 100 with bytes 128 for Cb and 228 for Cr gives red
        // 100 + 140 = 240, green 100 - 71 = 29 and blue 100.
        red[i] = clampedByte(luma + ((redByCr * cr + half) >> 16));
        green[i] = clampedByte(luma - ((greenByCb * cb + greenByCr * cr + half) >> 16));
        blue[i] = clampedByte(luma + ((blueByCb * cb + half) >> 16));
    }
}

} // namespace Pictor
