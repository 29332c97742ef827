/*
 * Checks the fax encoder and decoder against libtiff, and the decoder alone against damaged and
 * random code. For the comparison, pictures are compressed by libtiff into a temporary TIFF file
 * whose raw strip is the expected code. The encoder must produce those very bytes, and the decoder
 * must turn them back into the picture. The other tests write code words as strings of binary
 * digits, or draw random bytes, and look at the rows, the flags and the exception that come out.
 */
#include "Pictor/Codecs/Ccitt/CcittDecoder.h"
#include "Pictor/Codecs/Ccitt/CcittEncoder.h"

#include "Pictor/Codecs/Streams/MemoryStream.h"
#include "Pictor/Pixels/Tests/RowsInMemory.h"
#include "Pictor/Rows/BitRuns.h"

#include <random>
#include <tiffio.h>

namespace Pictor {
namespace {

struct Picture {
    Picture(int width, int height) : width(width), height(height), bytes(rowBytes() * std::size_t(height)) {}
    std::size_t rowBytes() const { return std::size_t(width + 7) / 8; }
    std::uint8_t* row(int y) { return &bytes[rowBytes() * std::size_t(y)]; }

    // These stay ahead of `bytes`: members are initialized in the order of their declaration, and
    // the size of `bytes` is worked out from `width`.
    int width, height;
    Bytes bytes;
};

// Each row is the one above with a few runs painted over it.
Picture randomPicture(std::mt19937& random) {
    const auto below = [&](int limit) { return int(random() % unsigned(limit)); };
    // Half of the pictures are at most 20 pixels wide, so that rows ending within a byte or a
    // 64-bit word are frequent.
    Picture picture(1 + below(below(2) ? 20 : 300), 1 + below(12));
    for (int y = 0; y < picture.height; ++y) {
        // Starting from the row above keeps many changes close to those of the reference row,
        // which the two-dimensional modes code in a different way from distant ones.
        if (y > 0) std::copy_n(picture.row(y - 1), picture.rowBytes(), picture.row(y));
        for (int runs = below(20); runs > 0; --runs) {
            const int x = below(picture.width);
            // Three runs in four have 1 to 4 pixels and the others up to 90; the minimum cuts them
            // at the right edge.
            setBitRun(picture.row(y), below(2), x, std::min(picture.width - x, 1 + below(below(4) ? 4 : 90)));
        }
    }
    return picture;
}

// Row y has y white pixels and then y black ones, so both colors occur in all lengths from 0 to
// 2699, beyond the longest make-up code of 2560. The last run ends at 5398, within the width.
Picture runsOfEveryLength() {
    Picture picture(5400, 2700);
    for (int y = 0; y < picture.height; ++y) setBitRun(picture.row(y), 1, y, y);
    return picture;
}

struct Variant {
    const char* name;
    CcittMode mode;
    std::uint32_t options;
    int tiffCompression;
    int tiffOptions = 0;
    CcittBitOrder order = CcittBitOrder::HighBitFirst;
};

// Takes the picture by value, because libtiff wants a pointer to data that it may change. TMPDIR
// must be set, as the path is built from it.
Bytes encodedByLibtiff(Picture picture, const Variant& variant) {
    const std::string path = std::string(std::getenv("TMPDIR")) + "/fax.tif";
    TIFF* tiff = TIFFOpen(path.c_str(), "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, picture.width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, picture.height);
    // Puts the whole picture into strip 0, the only one that is read back.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, picture.height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 1);
    // Makes a set bit black, as it is for the coders under test.
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, variant.tiffCompression);
    TIFFSetField(tiff, TIFFTAG_FILLORDER,
                 variant.order == CcittBitOrder::HighBitFirst ? FILLORDER_MSB2LSB : FILLORDER_LSB2MSB);
    // Comes after the compression, since libtiff knows this tag only once a Group 3 codec has been
    // chosen.
    if (variant.tiffOptions) TIFFSetField(tiff, TIFFTAG_GROUP3OPTIONS, variant.tiffOptions);
    TIFFWriteEncodedStrip(tiff, 0, picture.bytes.data(), tmsize_t(picture.bytes.size()));
    TIFFClose(tiff);
    // The file was closed first so that its directory is complete. The raw read below then returns
    // the strip without decoding it.
    tiff = TIFFOpen(path.c_str(), "rc");
    Bytes code(TIFFGetStrileByteCount(tiff, 0));
    TIFFReadRawStrip(tiff, 0, code.data(), tmsize_t(code.size()));
    TIFFClose(tiff);
    return code;
}

TEST(CcittCoder, WritesAndReadsTheSameCodeAsLibtiff) {
    using namespace CcittOption;
    const Variant variants[] = {
        {"bytes", CcittMode::ModifiedHuffman, NoEol | AlignToByte, COMPRESSION_CCITTRLE},
        {"words", CcittMode::ModifiedHuffman, NoEol | AlignToWord, COMPRESSION_CCITTRLEW},
        {"Group 3", CcittMode::Group3, None, COMPRESSION_CCITTFAX3},
        {"Group 3, filled", CcittMode::Group3, FillBeforeEol, COMPRESSION_CCITTFAX3, GROUP3OPT_FILLBITS},
        {"Group 3, 2-D", CcittMode::Group3TwoDimensional, None, COMPRESSION_CCITTFAX3, GROUP3OPT_2DENCODING},
        {"Group 4", CcittMode::Group4, None, COMPRESSION_CCITTFAX4},
        {"Group 4, low bit first", CcittMode::Group4, None, COMPRESSION_CCITTFAX4, 0,
         CcittBitOrder::LowBitFirst},
    };
    const auto encoder = createCCITTEncoder();
    const auto decoder = createCCITTDecoder();
    // One generator serves all variants, so each variant gets other pictures, and the fixed seed
    // repeats them in the next run.
    std::mt19937 random(1);
    for (const Variant& variant : variants) {
        for (int round = 0; round < 300; ++round) {
            SCOPED_TRACE(testing::Message() << variant.name << ", round " << round);
            const Picture picture = round == 0 ? runsOfEveryLength() : randomPicture(random);
            const auto width = std::uint32_t(picture.width);
            MemoryStream expected(encodedByLibtiff(picture, variant));

            Bytes code(expected.bytes.size());
            std::size_t count = 0;
            encoder->initialize(variant.mode, variant.order, variant.options, width);
            const auto encodeInto = [&](std::size_t capacity) {
                return encoder->encodeBlock(picture.bytes.data(), picture.bytes.size(), code.data(), capacity,
                                            count);
            };
            // One byte less than libtiff needed has to fail, and the exact size has to succeed
            // right after it, which also shows that an overflow does not outlast `begin`.
            ASSERT_FALSE(encodeInto(code.size() - 1));
            ASSERT_TRUE(encodeInto(code.size()));
            ASSERT_EQ(count, code.size());
            ASSERT_EQ(code, expected.bytes);

            Picture decoded(picture.width, picture.height);
            decoder->initialize(variant.mode, variant.order, variant.options, width);
            decoder->begin(&expected);
            for (int y = 0; y < picture.height; ++y)
                ASSERT_TRUE(decoder->decodeRows(decoded.row(y), decoded.rowBytes()));
            ASSERT_EQ(decoded.bytes, picture.bytes);
            ASSERT_FALSE(decoder->hasRepairedRows());
            // The code holds no further row. This attempt may overwrite row 0, so it comes after
            // the comparison.
            ASSERT_FALSE(decoder->decodeRows(decoded.row(0), decoded.rowBytes()));
        }
    }
}

// Blanks only set the code words apart.
Bytes bytesOfBits(std::string digits) {
    std::erase(digits, ' ');
    // Rounds up, and unused bits at the end stay 0: the 9 digits of "1011 00011" become 0xB1 0x80.
    Bytes bytes((digits.size() + 7) / 8);
    for (std::size_t i = 0; i < digits.size(); ++i)
        setBitRun(bytes.data(), digits[i] == '1', std::ptrdiff_t(i), 1);
    return bytes;
}

TEST(CcittCoder, RepairsOrEndsDamagedRows) {
    const std::string eol = " 000000000001 ";
    // In the first case 4 + 7 pixels exceed the 8 of the row, so the black run is cut to 4, which
    // leaves 0x0F. In "a step backwards" the first row is 0x30, with changes at 2 and 4. The
    // second row goes to 2, and then 3 to the left of 4, which is 1 and lies behind it; so
    // decoding ends there and the row is white.
    const struct {
        const char* name;
        CcittMode mode;
        std::string code;
        Bytes rows; // of 8 pixels
        bool isDecoded = false;
        bool isRepaired = false;
    } cases[] = {
        {"white 4, black 7", CcittMode::ModifiedHuffman, "1011 00011", {0x0F}, true, true},
        {"white 2, black 2, next row",
         CcittMode::Group3,
         eol + "0111 11" + eol + "1011 011",
         {0x30, 0x0F},
         true,
         true},
        {"white 2, black 2, no more", CcittMode::ModifiedHuffman, "0111 11", {0x30, 0}},
        {"no EOL", CcittMode::Group3, "1111 1111 1111 1111", {0}},
        {"end of the image", CcittMode::Group4, "001 1011 011" + eol + eol, {0x0F, 0}},
        {"runs of no pixels", CcittMode::Group4, "001 00110101 0000110111 1 1", {0}},
        {"a step backwards", CcittMode::Group4, "001 0111 11 1  1 0000010 1", {0x30, 0}},
        {"uncompressed mode", CcittMode::Group4, "0000001 1", {0, 0}, true, true},
    };
    const auto decoder = createCCITTDecoder();
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const Bytes code = bytesOfBits(test.code);
        // The pattern shows whether `decodeBlock` clears rows that it never reaches. At a width of
        // 8, each byte is a row.
        Bytes rows(test.rows.size(), 0xAA);
        decoder->initialize(test.mode, CcittBitOrder::HighBitFirst, CcittOption::None, 8);
        EXPECT_EQ(decoder->decodeBlock(code.data(), code.size(), rows.data(), rows.size()), test.isDecoded);
        EXPECT_EQ(rows, test.rows);
        EXPECT_EQ(decoder->hasRepairedRows(), test.isRepaired);
    }
}

TEST(CcittCoder, ABadCodeWordIsReportedWithItsPlace) {
    // The runs take 35 + 2 pixels, so the bad word is met at x 37, where a white run is due; hence
    // the table and the place in the message.
    const Bytes code = bytesOfBits("00010100 11 000000001111 1111"); // white 35, black 2
    std::uint8_t row[8];
    const auto decoder = createCCITTDecoder();
    decoder->initialize(CcittMode::ModifiedHuffman, CcittBitOrder::HighBitFirst, CcittOption::None, 64);
    try {
        decoder->decodeBlock(code.data(), code.size(), row, sizeof row);
        ADD_FAILURE();
    } catch (PICTORException* exception) {
        const OwnedPictorException owned(exception);
        EXPECT_EQ(exception->message().utf8(), "Bad code word in WhiteTable at scanline (x 37)");
    }
}

TEST(CcittCoder, RandomCodeLeavesTheBitsBehindARowAlone) {
    const auto decoder = createCCITTDecoder();
    std::mt19937 random(1);
    for (int round = 0; round < 20000; ++round) {
        Bytes code(random() % 40);
        // In every third round two random values are combined, which leaves about a quarter of the
        // bits set and so makes long runs of zeros more frequent.
        for (std::uint8_t& byte : code) byte = std::uint8_t(random() & (round % 3 ? 0xFF : random()));
        const auto width = std::uint32_t(random() % 70);
        // There is always a byte with bits behind the row: a width of 64 fills 8 bytes and leaves
        // the ninth untouched.
        Bytes row(width / 8 + 1, 0x55);
        decoder->initialize(CcittMode(round % 4), CcittBitOrder::HighBitFirst, CcittOption::AlignToWord,
                            width);
        decoder->begin(code.data(), code.size());
        try {
            while (decoder->decodeRows(row.data(), (width + 7) / 8)) {}
        } catch (PICTORException* exception) {
            const OwnedPictorException owned(exception);
        }
        // The mask covers the bits behind the last pixel. For a width of 13 it is 0xFF >> 5, the
        // lowest 3 bits of the second byte.
        ASSERT_EQ((row.back() ^ 0x55) & 0xFF >> width % 8, 0);
    }
}

} // namespace
} // namespace Pictor
