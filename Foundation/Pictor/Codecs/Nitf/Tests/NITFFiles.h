// Small NITF files, spelled out by the fields that a test varies.
#pragma once

#include "Pictor/Codecs/Nitf/NITFDataSet.h"
#include "Pictor/Codecs/Tests/FileBuilder.h"
#include "Pictor/Codecs/Tests/GeoImages.h"

namespace Pictor {

// Also cuts a text that is longer than the width, so that the fields behind it keep their
// positions.
inline std::string padded(std::string text, std::size_t width) {
    text.resize(width, ' ');
    return text;
}

// The number must not have more digits than the width, because the difference below is unsigned.
inline std::string digits(std::uint64_t number, std::size_t width) {
    const std::string text = std::to_string(number);
    return std::string(width - text.size(), '0') + text;
}

inline std::string textOf(const Bytes& bytes) { return std::string(bytes.begin(), bytes.end()); }

// The tag must already have its six characters; shorter ones need trailing blanks, as in "OTHER ".
inline std::string tre(const std::string& tag, const std::string& data) {
    return tag + digits(data.size(), 5) + data;
}

// The length counts the three digits that follow it, but not itself: 15 bytes of records give
// "00018000" and then the records. An empty area is the length 0 alone, without those three
// digits.
inline std::string extensionArea(const std::string& records) {
    return records.empty() ? "00000" : digits(records.size() + 3, 5) + "000" + records;
}

// The sample is 100 + 50 L and the line 0.5 - 20 P, around 10 degrees east, 50 north and a height of 300.
inline std::string linearRpc(const std::string& success = "1",
                             const std::string& longitudeScale = "+002.0000") {
    // A polynomial has 20 coefficients of 12 characters, 240 in all. The factor goes to the place
    // of its term and the blank ones count as 0.
    const auto polynomial = [](std::size_t term, const char* factor) {
        return padded(std::string(12 * term, ' ') + factor, 240);
    };
    // The polynomials come in the order line numerator, line denominator, sample numerator, sample
    // denominator. Term 2 is P and term 1 is L, while term 0 is the constant that makes both
    // denominators 1. The whole record has 1041 bytes, so a replaced scale must keep its nine
    // characters.
    return tre("RPC00B", success + "0001.500002.50" +
                             "0000.5"
                             "00100"
                             "+50.0000"
                             "+010.0000"
                             "+0300" +
                             "000020"
                             "00050"
                             "+01.0000" +
                             longitudeScale + "+0500" + polynomial(2, "-1.0E+0") + polynomial(0, "1") +
                             polynomial(1, "1") + polynomial(0, "1"));
}

struct NitfImage {
    int columns = 3, rows = 2;
    std::string valueType = "INT", representation = "MONO", category = "VIS";
    std::string coordinates = " "; // with the corners
    std::string comment = "";
    std::string compression = "NC"; // with the rate
    int bands = 1;
    std::string lookupTables = "0";
    char interleave = 'B';
    int across = 1, down = 1; // blocks
    // Members are initialized in the order of declaration, so the size of the image has to come
    // before this. A test that sets only the columns gets one block of that width.
    int blockWidth = columns, blockHeight = rows;
    int bits = 8;
    std::string magnification = "1.0 ";
    std::string userData = "", extendedData = "";
    // One byte for each of the 3 * 2 pixels. It does not follow the other fields, so a test that
    // changes the size or the bits keeps these six bytes unless it sets its own.
    Bytes data = {1, 2, 3, 4, 5, 6};
    std::uint64_t dataLength = 0; // if it is not that of `data`

    std::string subheader(const std::string& downgrade) const {
        // Fields are joined without separators, so a value of the wrong width shifts all that
        // follow. The comment is a count and, if there is one, a line of 80 characters. Up to four
        // bands take one digit; five are written as a 0 and then "00005".
        std::string text = padded("IMFIRST     20040102030405", 284) + downgrade + padded("0", 43) +
                           digits(rows, 8) + digits(columns, 8) + padded(valueType, 3) +
                           padded(representation, 8) + padded(category, 8) + "00R" + coordinates +
                           (comment.empty() ? "0" : "1" + padded(comment, 80)) + compression +
                           (bands > 4 ? "0" + digits(bands, 5) : digits(bands, 1));
        // The name of a band is its index, which lets a test tell from a frame's properties which
        // band it shows.
        for (int band = 0; band < bands; ++band)
            text += padded(std::to_string(band), 8) + "N   " + lookupTables;
        // The location is row 7 and then column 9, which the point property gives back as x = 9
        // and y = 7.
        return text + "0" + interleave + digits(across, 4) + digits(down, 4) + digits(blockWidth, 4) +
               digits(blockHeight, 4) + digits(bits, 2) +
               "001000"
               "00007"
               "00009" +
               magnification + extensionArea(userData) + extensionArea(extendedData);
    }
};

struct NitfFile {
    std::vector<NitfImage> images = {{}};
    std::string version = "NITF02.10";
    std::string downgrade = "      "; // of every header, with its event
    std::vector<std::string> texts = {};
    std::string userData = "";

    Bytes bytes() const {
        // The tables of lengths and the segments grow side by side and in the same order, since a
        // segment is found by adding up the lengths before it.
        std::string tables = digits(images.size(), 3), segments;
        for (const NitfImage& image : images) {
            const std::string subheader = image.subheader(downgrade);
            // A dataLength that is not 0 changes the table only; the bytes written stay those of
            // the image.
            tables += digits(subheader.size(), 6) +
                      digits(image.dataLength ? image.dataLength : image.data.size(), 10);
            segments += subheader + textOf(image.data);
        }
        tables += "000000" + digits(texts.size(), 3);
        for (const std::string& text : texts) {
            const std::string subheader =
                padded(padded("TENOTE", 26) + "Title", 267) + downgrade + "0UT100000";
            tables += digits(subheader.size(), 4) + digits(text.size(), 5);
            segments += subheader + text;
        }
        tables += "000000" + extensionArea(userData) + "00000";
        // The color needs its explicit length of 3, because the string would otherwise end at the
        // zero byte. The 12 digits at the end, the length of the file, are left at 0.
        const std::string start = padded(version + "03BF01STATION   20031215093000", 280) + downgrade +
                                  "00000000000" + std::string("\xFF\x00\x80", 3) + padded("Maker", 42) +
                                  digits(0, 12);
        // The header length includes its own six digits, so it can be written only once the tables
        // are complete.
        return bytesOfText(start + digits(start.size() + 6 + tables.size(), 6) + tables + segments);
    }
};

inline Bytes fileWith(const NitfImage& image) { return NitfFile{.images = {image}}.bytes(); }

inline NITFDataSet dataSetOf(const Bytes& bytes) {
    return NITFDataSet(BoundedReader(fileOf("parsed.ntf", bytes)));
}

// The table before the blocks of a masked image; without offsets it has no block mask.
inline FileBuilder maskTable(std::initializer_list<std::int64_t> offsets, const Bytes& pad = {}) {
    // The first number is where the blocks start: 10 fixed bytes, the pad value and 4 bytes for
    // each offset. Sixteen offsets without a pad value give 74, and a pad value of one byte
    // without offsets gives 11. The length of the pad value is stated in bits.
    return FileBuilder()
        .big<std::uint32_t>({std::int64_t(10 + pad.size() + 4 * offsets.size())})
        .big<std::uint16_t>({offsets.size() ? 4 : 0, 0, std::int64_t(8 * pad.size())})
        .add(pad)
        .big<std::uint32_t>(offsets);
}

} // namespace Pictor
