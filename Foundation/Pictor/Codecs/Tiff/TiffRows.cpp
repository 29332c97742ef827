/*
 * Delivers the rows of a TIFF image as a frame's pixels: one band, colors with alpha, or pixels
 * that libtiff has converted. The constructor settles which samples are needed and opens a plane
 * for each, or a single one that holds them all. readPixels then puts a row together from runs,
 * the stretches that a plane hands out at once, and converts or fills each run. The record of
 * missing pixels lasts from one call of begin to the next.
 */
#include "Pictor/Codecs/Tiff/TiffRows.h"

#include "Pictor/Codecs/Framework/RowConversions.h"

namespace Pictor {

namespace {

using Kind = TiffPixelSource::Kind;

// The bytes of a sample of full opacity.
std::uint32_t opaqueSample(const FrameDescription& frame) {
    // Callers copy only the first bytes of the result, so on a little-endian machine 0xFFFF also
    // serves 8-bit samples, as 0xFF. 0x3C00 is 1.0 as a half float.
    constexpr std::uint32_t halfOne = 0x3C00;
    if (frame.modelKind == ModelKind::Rgb16f) return halfOne;
    return frame.modelKind == ModelKind::Rgb32f ? std::bit_cast<std::uint32_t>(1.0f) : 0xFFFF;
}

// Color 64 with alpha 128 becomes 64 / 0.502, cut to 127. A color above its alpha would pass 255
// and is capped; alpha 0 gives black instead of a division by zero.
void divideByAlpha(std::uint8_t* pixels, std::size_t count) {
    for (std::uint8_t* const end = pixels + 4 * count; pixels != end; pixels += 4) {
        if (pixels[3] == 255) continue;
        const float alpha = pixels[3] / 255.0f;
        for (int channel = 0; channel < 3; ++channel)
            pixels[channel] = pixels[3] ? std::uint8_t(std::min(pixels[channel] / alpha, 255.0f)) : 0;
    }
}

// Samples of 9 to 15 bits, the first in the highest bits, become words. The first byte begins with
// `skippedBits` of others.
void unpackToWords(const std::uint8_t* packed, int bits, int skippedBits, std::size_t count,
                   std::uint8_t* words) {
    std::uint32_t held = *packed++;
    int heldBits = 8 - skippedBits;
    for (std::size_t i = 0; i < count; ++i) {
        // Used bits stay in `held` until they run off its top, and the mask hides them. At 12
        // bits, the bytes AB CD EF give 0xABC with 4 bits left over, then 0xDEF.
        for (; heldBits < bits; heldBits += 8) held = held << 8 | *packed++;
        heldBits -= bits;
        putLittleEndian<std::uint16_t>(words + 2 * i, std::uint16_t(held >> heldBits & ((1U << bits) - 1)));
    }
}

} // namespace

TiffRowIterator::TiffRowIterator(const FrameDescription& frame, const TiffDirectory& directory,
                                 const TiffPixelSource& source, const std::shared_ptr<TiffHandle>& handle)
    : BasicRegionRowIterator(frame), m_directory(directory), m_source(source), m_samples{source.band} {
    // The place in m_samples is the channel number in convertColor, so alpha has to come fourth.
    if (source.kind == Kind::Color) m_samples = {0, 1, 2};
    if (source.alphaSample) m_samples.push_back(*source.alphaSample);
    if (source.kind == Kind::Converted) {
        m_planes.push_back(openTiffRgbaPlane(handle, directory));
    } else if (directory.hasSeparatePlanes) {
        for (const int sample : m_samples) m_planes.push_back(openTiffPlane(handle, directory, sample));
    } else {
        m_planes.push_back(openTiffPlane(handle, directory, /*plane=*/0));
    }
}

void TiffRowIterator::begin() {
    BasicRegionRowIterator::begin();
    m_lacksPixels = false;
}

bool TiffRowIterator::readRow(int y, std::uint8_t* pixels) {
    readPixels(y, firstColumn(), width(), pixels);
    return true;
}

void TiffRowIterator::readPixels(int y, int x, int count, std::uint8_t* pixels) {
    while (count > 0) {
        Channels channels = {};
        TiffRun run;
        bool isWhole = true;
        for (std::size_t i = 0; i < m_samples.size(); ++i) {
            // Interleaved samples share one plane, so the run fetched for the first channel serves
            // the others too. The last run's length stands for all channels, so separate planes
            // have to end their runs at the same column.
            if (i < m_planes.size()) run = m_planes[i]->run(y, x, count);
            // The third of interleaved 16-bit samples starts 2 * 16 / 8 = 4 bytes into the pixel.
            const int skipped = m_directory.hasSeparatePlanes ? 0 : m_samples[i] * m_directory.bits / 8;
            if (run.samples) channels[i] = run.samples + skipped;
            isWhole &= run.samples != nullptr;
            // A sparse run is filled as well, but does not count as damage.
            m_lacksPixels |= !run.samples && !run.isSparse;
        }
        const auto runPixels = std::size_t(run.count);
        if (!isWhole) {
            fillMissingPixels(m_frame, pixels, run.count);
        } else if (m_source.kind == Kind::Band) {
            convertBand(channels[0], x, runPixels, pixels);
        } else if (m_source.kind == Kind::Color) {
            convertColor(channels, runPixels, pixels);
        } else {
            std::copy_n(channels[0], 4 * runPixels, pixels);
        }
        pixels += m_frame.rowBytes(run.count);
        x += run.count;
        count -= run.count;
    }
}

void TiffRowIterator::convertBand(const std::uint8_t* samples, int x, std::size_t count,
                                  std::uint8_t* pixels) const {
    const int bits = m_directory.bits;
    const auto bytes = std::size_t(m_frame.rowBytes(int(count)));
    if (bits == 2 || bits == 4) {
        // Gray is spread over 0 to 255, 2 bits by a factor of 85 and 4 bits by 17. Other values,
        // such as palette indices, must stay as they are.
        const int scale = m_directory.isGray() ? 255 / ((1 << bits) - 1) : 1;
        unpackSamples(samples, bits, std::size_t(x % (8 / bits)), count, pixels, scale);
    } else if (bits > 8 && bits < 16) {
        // At 12 bits, column 3 starts 36 bits into the row, so the first 4 bits of its first byte
        // belong to column 2.
        unpackToWords(samples, bits, x % 8 * bits % 8, count, pixels);
    } else if (m_directory.planeSamples() == 1) {
        std::copy_n(samples, bytes, pixels);
    } else {
        const std::size_t sampleBytes = std::size_t(bits) / 8;
        copySamples(samples, sampleBytes * m_directory.samples, pixels, sampleBytes, sampleBytes, count);
    }
    // Follows the scaling, so a 4-bit gray of 3 becomes 51 and then 204.
    if (m_source.isInverted) complementBits(pixels, bytes);
}

void TiffRowIterator::convertColor(const Channels& channels, std::size_t count, std::uint8_t* pixels) const {
    const std::size_t sampleBytes = m_directory.bits / 8;
    const int samples = m_directory.planeSamples();
    if (samples == 4 && m_source.alphaSample == 3) {
        std::copy_n(channels[0], 4 * sampleBytes * count, pixels);
    } else if (samples == 3 && sampleBytes == 1) {
        widenToRgba(channels[0], StoredOrder::Rgb, count, pixels);
    } else if (samples == 1 && sampleBytes == 1) {
        planesToRgba(channels[0], channels[1], channels[2], channels[3], count, pixels);
    } else {
        const std::uint32_t opaque = opaqueSample(m_frame);
        for (std::size_t i = 0; i < channels.size(); ++i) {
            // Only alpha can be absent here, as readPixels fills runs that lack a needed channel.
            // A step of 0 repeats the opaque sample for each pixel. Interleaved 16-bit RGB is read
            // in steps of 6 bytes and written in steps of 8.
            const void* const first = channels[i] ? static_cast<const void*>(channels[i]) : &opaque;
            const std::size_t step = channels[i] ? sampleBytes * std::size_t(samples) : 0;
            copySamples(first, step, pixels + i * sampleBytes, 4 * sampleBytes, sampleBytes, count);
        }
    }
    if (m_source.dividesByAlpha) divideByAlpha(pixels, count);
}

} // namespace Pictor
