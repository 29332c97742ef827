/*
 * Turns the header text into the description of a frame: size, position, no-data value, cell type
 * and the offset of the first cell. read() parses the header, then goes through the cells up to
 * twice, once for a cell that holds data and once for a sign of real numbers. It stores the
 * results in the data set, from which addProperties() makes the properties, so read() must have
 * succeeded before.
 */
#include "Pictor/Codecs/AaiGrid/AaiGridDataSet.h"

#include "Pictor/Codecs/AaiGrid/AaiGridValues.h"
#include "Pictor/Codecs/Georeference/NoData.h"
#include "Pictor/Codecs/Properties/NamedProperties.h"
#include "Pictor/Codecs/Streams/FieldText.h"

#include <cmath>

namespace Pictor {

namespace {

constexpr std::size_t headerBytes = 1024;
constexpr double defaultNoData = -9999;

// The value of each keyword, as a part of the text; empty for one that is absent.
struct AAIGridHeader {
    explicit AAIGridHeader(const BoundedReader& file) : text(file.readText(0, headerBytes)) {
        // A file that is too short is left with no text, so no keyword is found and it counts as
        // another format.
        if (text.size() < headerBytes) text.clear();
        // Cuts the text at its first zero byte. This must come before the searches, as the views
        // they return point into the text and would not survive a later change.
        text.resize(std::strlen(text.c_str()));
        ncols = find("ncols");
        nrows = find("nrows");
        cellsize = find("cellsize");
        xllcorner = find("xllcorner");
        yllcorner = find("yllcorner");
        xllcenter = find("xllcenter");
        yllcenter = find("yllcenter");
        nodata = find("NODATA_value");
    }
    // The views of a copy would still point into the text of the original.
    AAIGridHeader(const AAIGridHeader&) = delete;

    bool hasCorner() const { return !xllcorner.empty() && !yllcorner.empty(); }
    bool hasCenter() const { return !xllcenter.empty() && !yllcenter.empty(); }
    // A position needs both halves of one pair: xllcorner with yllcenter is none.
    bool hasKeywords() const {
        return !ncols.empty() && !nrows.empty() && !cellsize.empty() && (hasCorner() || hasCenter());
    }

    // Looks at the first word after each line break, from the last header value on. With
    // "byteorder LSBFIRST" and a blank line before "1 2 3", the first word is no cell, so its line
    // is skipped; the next word is 1, and its offset is returned. The first cell must begin within
    // the header bytes, or the result is empty.
    std::optional<std::size_t> findDataStart() const {
        for (std::size_t end = text.find('\n', valuesEnd); end != std::string::npos;
             end = text.find('\n', end)) {
            std::string_view rest = std::string_view(text).substr(end);
            const std::string_view word = takeWord(rest);
            if (word.empty()) break;
            // The word is a view of the text, which was read from offset 0, so the distance is
            // also the offset in the file.
            const auto start = std::size_t(word.data() - text.data());
            if (isCell(word)) return start;
            end = start;
        }
        return {};
    }

    std::string text;
    std::string_view ncols, nrows, cellsize, xllcorner, yllcorner, xllcenter, yllcenter, nodata;
    std::size_t valuesEnd = 0;

private:
    std::string_view find(std::string_view keyword) {
        std::string_view rest = text;
        for (std::string_view word = takeWord(rest); !word.empty(); word = takeWord(rest)) {
            // The keyword has to begin with the word, not the other way round, so "nodata" finds
            // NODATA_value.
            if (rest.empty() || !startsWithNoCase(keyword, word))
                continue; // the last word may be a part of one
            const std::string_view value = takeWord(rest);
            // Keywords come in any order, so the end of the furthest value is kept, whichever
            // search finds it.
            valuesEnd = std::max(valuesEnd, text.size() - rest.size());
            return value;
        }
        return {};
    }

    bool isCell(std::string_view word) const {
        // Setting bit 0x20 makes ASCII capitals small. A word that begins with a digit, sign or
        // point is a cell at once; one that begins with a letter must be the no-data text or a
        // number such as "nan". The word must not be empty.
        const char lowerCase = char(word.front() | 0x20);
        double number;
        return lowerCase < 'a' || lowerCase > 'z' || word == nodata || parseGridValue(word, number);
    }
};

double realOr(double fallback, std::string_view text) {
    double value;
    return parseGridValue(text, value) ? value : fallback;
}

// Looks for a decimal point, an exponent, and the last letter of "nan" and the second of "inf".
bool hasRealValue(const BoundedReader& file, std::uint64_t offset) {
    std::vector<std::uint8_t> block(64 * 1024);
    while (const std::size_t count = file.readSome(offset, block.size(), block.data())) {
        std::uint8_t found = 0;
        for (std::size_t i = 0; i < count; ++i) { // no branch, so that it is vectorised
            // The point is compared with the byte as it is, because byte 0x0E with this bit set
            // would pass for one.
            const auto lowerCase = std::uint8_t(block[i] | 0x20);
            found |= std::uint8_t((block[i] == '.') | (lowerCase == 'e') | (lowerCase == 'n'));
        }
        if (found) return true;
        offset += count;
    }
    return false;
}

bool hasData(const BoundedReader& file, const AAIGridDataSet& grid) {
    AAIGridValues values(file);
    values.seek(grid.dataStart);
    // Only as many values as the grid has cells are looked at, so a 7 behind six no-data cells
    // does not count. The product is taken in 64 bits, as two int factors can exceed an int.
    for (std::int64_t left = std::int64_t(grid.width) * grid.height; left > 0; --left) {
        const std::string_view value = values.next();
        if (value.empty()) return false;
        // Texts are compared, not numbers: "-99.0" is data where the header says "-99". Without
        // the keyword the text is empty and the first value counts as data.
        if (value != grid.noDataText) return true;
    }
    return false;
}

template <class Cell> void addCellProperties(FormatCodecPropertySetIterator& list, int format, Cell noData) {
    constexpr int choice = PropertyUsage::Choice;
    list.add(withNoData(named(FormatCodecTransparency(TransparencyKind::Colors),
                              {.name = 21108, .usage = choice, .flagA = 1}),
                        noData));
    list.add(named(FormatCodecSampleFormatProperty(format), {.name = 21106, .usage = choice, .flagA = 1}));
    list.add(withNoData(named(FormatCodecVoidDataProperty(PropertyValue::None), {.name = 21111, .flagA = 1}),
                        noData));
}

} // namespace

bool AAIGridDataSet::testHeader(const BoundedReader& file) { return AAIGridHeader(file).hasKeywords(); }

FileTest AAIGridDataSet::read(const BoundedReader& file) {
    const AAIGridHeader header(file);
    if (!header.hasKeywords()) return FileOfOtherFormat;
    const std::optional<std::size_t> start = header.findDataStart();
    width = leadingInteger(header.ncols);
    height = leadingInteger(header.nrows);
    if (!start || !hasValidSize() || (header.hasCorner() && header.hasCenter()))
        return FileEncodingUnsupported;
    // A cell takes a digit and a separator at least.
    if (imageBytes(width, height, 2) > file.size()) return FileTruncated;

    cellSize = realOr(NAN, header.cellsize);
    // A centre of 105 with cells of 10 gives the corner 105 - 10 / 2 = 100. A value that is no
    // number becomes NaN and carries through the subtraction, so it spoils the position but not
    // the cells.
    xll = header.hasCorner() ? realOr(NAN, header.xllcorner) : realOr(NAN, header.xllcenter) - cellSize / 2;
    yll = header.hasCorner() ? realOr(NAN, header.yllcorner) : realOr(NAN, header.yllcenter) - cellSize / 2;
    noDataText = header.nodata;
    dataStart = *start;
    // Uses the size, the no-data text and the start of the data, which must all be set by now.
    if (!hasData(file, *this)) return FileEncodingUnsupported;

    const double noData = realOr(defaultNoData, noDataText);
    if (hasRealValue(file, dataStart)) {
        setModel(ModelKind::Gray32f);
        fillValue.set(PixelType::Gray32f, float(noData));
    } else {
        setModel(ModelKind::Gray32i);
        dataType = SampleFormat::Signed;
        bitsPerPixel = 31; // the sign does not count
        // A value outside the range goes to the nearer end: -3.4e38 becomes INT32_MIN.
        fillValue.set(PixelType::Gray32i,
                      truncatedToInt32(noData).value_or(noData > 0 ? INT32_MAX : INT32_MIN));
    }
    return FileReadable;
}

void AAIGridDataSet::addProperties(FormatCodecPropertySetIterator& list) const {
    auto placement = named(FormatCodecGeoCorrelation(), {.name = 21104, .usage = PropertyUsage::Choice});
    placement.setOrigin({xll, yll, 0});
    placement.setSecondVector({cellSize, cellSize});
    placement.setVerticalUnits(GroundUnits{1}); // the file names none; this code stands for no listed unit
    placement.validate();
    list.add(placement);
    // The fill value must be fetched in the type in which read() stored it, which follows the
    // model.
    if (isFloat()) {
        addCellProperties(list, SampleFormatCode::Float, fillValue.get<float>());
    } else {
        addCellProperties(list, SampleFormatCode::Signed, fillValue.get<std::int32_t>());
    }
}

} // namespace Pictor
