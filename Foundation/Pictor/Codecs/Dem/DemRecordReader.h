// Takes the records of a DEM from a file with or without line breaks.
#pragma once

#include "Pictor/Codecs/Dem/DemFormat.h"
#include "Pictor/Codecs/Streams/ByteCursor.h"

#include <string_view>

namespace Pictor {

class DemRecordReader {
public:
    explicit DemRecordReader(BoundedReader file, std::uint64_t position = 0)
        : m_cursor(std::move(file), position) {}

    // Where the next record is looked for.
    std::uint64_t position() const { return m_cursor.position(); }
    void seek(std::uint64_t position) { m_cursor.seek(position); }
    std::uint64_t fileBytes() const { return m_cursor.file().size(); }

    // Skips line breaks, then reads up to the end of the record or of its line. Returns false at the end of
    // the file.
    bool readRecord();
    // Always a whole record: filled up with blanks behind the `length` characters that the file has.
    std::string_view record() const { return {m_record, sizeof m_record}; }
    std::size_t length() const { return m_length; }
    // The next record begins at this place of the current one.
    void continueAt(std::size_t offset) { seek(m_start + offset); }

private:
    void skipBlanksBeforeLineBreak();

    ByteCursor m_cursor;
    char m_record[Dem::recordBytes] = {};
    std::size_t m_length = 0;
    std::uint64_t m_start = 0;
};

// The last record of the file, filled up with blanks; empty when the file is shorter than a record.
std::string readLastDemRecord(const BoundedReader& file);

} // namespace Pictor
