// A CALS file begins with 16 records of 128 bytes. Each is a keyword with its colon, a blank and the value,
// filled up with blanks; the last five are blank. The image follows in Group 4 code, highest bit first.
#pragma once

#include "Pictor/Pixels/Orientation.h"

#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace Pictor {

class BoundedReader;

// In the order of the file.
enum class CalsRecord : std::size_t {
    SourceDocument,
    DestinationDocument,
    TextFile,
    Figure,
    SourceGraphics,
    DocumentClass,
    RasterType,  // 1: one image; 2: tiles, which are not read
    Orientation, // two angles in degrees: the path of the pixels, and the progression of the lines from it
    PixelCount,  // pixels in a line, and lines
    Density,     // pixels per inch
    Notes,
};

class CalsHeader {
public:
    static constexpr std::size_t recordBytes = 128;
    static constexpr std::size_t byteCount = 16 * recordBytes;
    static constexpr int untiledType = 1;

    // With its colon.
    static std::string_view keywordOf(CalsRecord record);
    static std::optional<CalsRecord> recordNamed(std::string_view keyword);

    // An upright image of one pixel at 300 pixels per inch, whose texts are "NONE".
    CalsHeader();
    // What a short file lacks stays as it is.
    void read(const BoundedReader& file);
    const char* bytes() const { return m_bytes.data(); }

    bool hasKeyword(CalsRecord record) const { return recordText(record).starts_with(keywordOf(record)); }
    // What follows the colon, without the blanks around it.
    std::string_view recordValue(CalsRecord record) const;
    // A value that is too long for the record is cut.
    void setRecordValue(CalsRecord record, std::string_view value);
    void resetTexts();

    // A record without digits gives 0.
    int rasterType() const;
    Orientation orientation() const;
    Size2i size() const;
    int density() const;

    void setSize(const Size2i& size);
    void setDensity(int pixelsPerInch);

private:
    std::string_view recordText(CalsRecord record) const;
    std::pair<int, int> numberPair(CalsRecord record) const;

    std::array<char, byteCount> m_bytes;
};

// The records that hold free text.
inline constexpr CalsRecord calsTextRecords[] = {
    CalsRecord::SourceDocument, CalsRecord::DestinationDocument, CalsRecord::TextFile, CalsRecord::Figure,
    CalsRecord::SourceGraphics, CalsRecord::DocumentClass,       CalsRecord::Notes};

} // namespace Pictor
