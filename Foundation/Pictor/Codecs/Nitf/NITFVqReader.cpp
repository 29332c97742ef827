/*
 * Decodes one block at a time: readPart() loads all its codes and has decompressRow() expand each
 * wanted row over the block's full width, from which the wanted columns are copied. No decoded
 * pixels are kept between calls.
 */
#include "Pictor/Codecs/Nitf/NITFVqReader.h"

namespace Pictor {

namespace {

constexpr int side = NITFImageHeader::vqBlockSide, kernelSide = 4;
// 256 / 4 = 64 codes of 12 bits take 96 bytes.
constexpr int codeRowBytes = side / kernelSide * 12 / 8;

} // namespace

bool NITFVqReader::readPart(std::uint64_t block, const NITFWindow& part) {
    const auto start = m_image.blocks.blockStart(0, block);
    if (!start) return true;
    std::uint8_t codes[NITFBlockTable::vqBlockBytes];
    if (!m_file.read(*start / 8, sizeof codes, codes)) return false;
    for (int row = 0; row < part.height; ++row) {
        std::uint8_t pixels[side];
        decompressRow(codes, part.y + row, pixels);
        std::copy_n(pixels + part.x, part.width, part.pixels + part.startOfRow(row));
    }
    return true;
}

void NITFVqReader::decompressRow(const std::uint8_t* codes, int y, std::uint8_t* pixels) const {
    // The lookup tables are split by kernel row: row 5 of a block uses table 5 % 4 = 1 and the
    // codes from byte 5 / 4 * 96 = 96 on.
    const std::uint8_t* const table = &m_tables[std::size_t(y % kernelSide) * NITFFileHeader::vqTableBytes];
    const std::uint8_t* pair = codes + y / kernelSide * codeRowBytes;
    for (int x = 0; x < side; x += 2 * kernelSide, pair += 3) {
        // Three bytes hold two codes: AB C0 01 gives 0xABC and 0x001.
        const int first = pair[0] << 4 | pair[1] >> 4, second = (pair[1] & 0xF) << 8 | pair[2];
        std::memcpy(pixels + x, table + first * kernelSide, kernelSide);
        std::memcpy(pixels + x + kernelSide, table + second * kernelSide, kernelSide);
    }
}

} // namespace Pictor
