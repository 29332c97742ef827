/*
 * Copies a rectangle out of blocks stored without compression. readPart() chooses the path: a
 * single band goes through readBand(), a composite of three through readTriplets() when its
 * samples lie side by side, and otherwise through readPlanes(), which calls readBand() for each
 * band and merges the results. The bytes are fetched in readRows(), which hands each row to a
 * callback. Block starts and steps are counted in bits. A result of false means that the file
 * ended before the part did; rows delivered until then stay in place.
 */
#include "Pictor/Codecs/Nitf/NITFUncompressedReader.h"

#include "Pictor/Codecs/Framework/RowConversions.h"

namespace Pictor {

namespace {

// Rows are read together, with what lies between them, unless that is more than a read of its own costs.
constexpr std::uint64_t largestGapBytes = 4096;
constexpr std::uint64_t largestReadBytes = 256 << 10;

// Samples lie `step` bits apart, and each begins on a byte or in its middle.
void unpack12BitSamples(const std::uint8_t* stored, std::size_t firstBit, std::size_t step, std::size_t count,
                        NITFValueType type, std::uint8_t* words) {
    // Flipping the sign bit and subtracting it extends the sign: 0xFFE becomes 0x7FE - 0x800 = -2,
    // while 0x7FF becomes 0xFFF - 0x800 = 2047.
    const int sign = type == NITFValueType::Signed ? 0x800 : 0;
    for (std::size_t i = 0, bit = firstBit; i < count; ++i, bit += step) {
        // A sample that begins on a byte is the upper 12 of the 16 bits loaded (shift 4), one that
        // begins in its middle the lower 12 (shift 0).
        const int sample = bigEndian<std::uint16_t>(stored + bit / 8) >> (4 - bit % 8) & 0xFFF;
        putLittleEndian<std::int16_t>(words + 2 * i, std::int16_t((sample ^ sign) - sign));
    }
}

} // namespace

// Calls deliver(row, bytes, firstBit) for each row of the part that the file has whole.
template <class Deliver>
bool NITFUncompressedReader::readRows(std::uint64_t blockStart, std::uint64_t pixelBits,
                                      const NITFWindow& part, Deliver deliver) {
    const std::uint64_t lineStep = m_image.blocks.lineStep(), pixelStep = m_image.blocks.pixelStep();
    // From the first bit of the row's first sample to the last bit of its last one; what follows
    // up to lineStep is the gap.
    const std::uint64_t rowBits = std::uint64_t(part.width - 1) * pixelStep + pixelBits;
    // Both sides of the comparison are in bits. With a small gap and lines of 1024 bytes, 2097152
    // / 8192 + 1 = 257 rows are read at once.
    const int rowsPerRead =
        lineStep - rowBits > 8 * largestGapBytes ? 1 : int(8 * largestReadBytes / lineStep) + 1;
    for (int top = 0; top < part.height; top += rowsPerRead) {
        const int rows = std::min(rowsPerRead, part.height - top);
        const std::uint64_t start =
            blockStart + std::uint64_t(part.y + top) * lineStep + std::uint64_t(part.x) * pixelStep;
        // Only the first row has to be there; the buffer is not grown for a read that could not
        // deliver even that one. Later rows may be missing, which the loop below finds out.
        if (!m_file.holds(start / 8, (start % 8 + rowBits + 7) / 8)) return false;
        // The last row counts without its gap, so a file that ends right after the last sample
        // needed is still whole.
        const std::size_t bytes = (start % 8 + std::uint64_t(rows - 1) * lineStep + rowBits + 7) / 8;
        if (m_stored.size() < bytes) m_stored.resize(bytes);
        const std::uint64_t bitsRead = 8 * m_file.readSome(start / 8, bytes, m_stored.data());
        std::uint64_t bit = start % 8;
        for (int row = top; row < top + rows; ++row, bit += lineStep) {
            // A row that is there only in part is not delivered, and keeps what the caller had put
            // in its place.
            if (bit + rowBits > bitsRead) return false;
            deliver(row, &m_stored[bit / 8], bit % 8);
        }
    }
    return true;
}

bool NITFUncompressedReader::readPart(std::uint64_t block, const NITFWindow& part) {
    if (!isComposite()) return readBand(m_band, block, part);
    const NITFBlockTable& blocks = m_image.blocks;
    // An absent band has no start and so compares unequal to any position, which sends a partly
    // masked pixel to readPlanes().
    const auto start = blocks.blockStart(0, block);
    const bool hasTriplets = start && m_image.interleave == NITFInterleave::Pixel &&
                             blocks.blockStart(1, block) == *start + 8 &&
                             blocks.blockStart(2, block) == *start + 16;
    return hasTriplets ? readTriplets(*start, part) : readPlanes(block, part);
}

bool NITFUncompressedReader::readBand(int band, std::uint64_t block, const NITFWindow& part) {
    const auto start = m_image.blocks.blockStart(band, block);
    // A block that the file leaves out is no damage: the result is true and the pixels stay as
    // they were.
    return !start || readRows(*start, std::uint64_t(m_image.bitsPerSample), part,
                              [&](int row, const std::uint8_t* stored, std::size_t firstBit) {
                                  unpackRow(stored, firstBit, part, row);
                              });
}

bool NITFUncompressedReader::readTriplets(std::uint64_t blockStart, const NITFWindow& part) {
    return readRows(blockStart, 24, part, [&](int row, const std::uint8_t* stored, std::size_t) {
        widenToRgba(stored, StoredOrder::Rgb, std::size_t(part.width),
                    part.pixels + 4 * part.startOfRow(row));
    });
}

// A band that the file lacks becomes the pad value, as in the frame's fill value.
bool NITFUncompressedReader::readPlanes(std::uint64_t block, const NITFWindow& part) {
    const auto width = std::size_t(part.width), planeBytes = width * std::size_t(part.height);
    // The planes take one byte for each sample. Filled anew for each part, they also give the pad
    // value to rows that cannot be read.
    m_planes.assign(3 * planeBytes, std::uint8_t(m_image.padSample()));
    // The &= below does not stop at the first failure, so the other bands are still read after one
    // is cut off.
    bool isWhole = true;
    for (int band = 0; band < 3; ++band)
        isWhole &= readBand(
            band, block,
            {part.x, part.y, part.width, part.height, &m_planes[std::size_t(band) * planeBytes], width});
    for (int row = 0; row < part.height; ++row) {
        // Green and blue lie one and two planes behind red, at the same row.
        const std::uint8_t* const red = &m_planes[std::size_t(row) * width];
        planesToRgba(red, red + planeBytes, red + 2 * planeBytes, nullptr, width,
                     part.pixels + 4 * part.startOfRow(row));
    }
    return isWhole;
}

void NITFUncompressedReader::unpackRow(const std::uint8_t* stored, std::size_t firstBit,
                                       const NITFWindow& part, int row) const {
    const std::size_t step = m_image.blocks.pixelStep(), count = std::size_t(part.width),
                      at = part.startOfRow(row);
    if (m_image.bitsPerSample == 1) {
        // Adjacent bits are copied in one go; bits with those of other bands between them have to
        // be copied one by one.
        const std::size_t run = step == 1 ? count : 1;
        for (std::size_t i = 0; i < count; i += run)
            copyBits(part.pixels, std::ptrdiff_t(at + i), stored, std::ptrdiff_t(firstBit + i * step),
                     int(run));
    } else if (m_image.bitsPerSample == 12) {
        unpack12BitSamples(stored, firstBit, step, count, m_image.valueType, part.pixels + 2 * at);
    } else {
        // Samples of whole bytes are first packed together in their stored order and then turned
        // into the host's, both in the destination.
        const auto bytes = std::size_t(m_image.bitsPerSample / 8);
        copySamples(stored, step / 8, part.pixels + at * bytes, bytes, bytes, count);
        swapBytes(part.pixels + at * bytes, bytes, count);
    }
}

} // namespace Pictor
