/*
 * Cuts a file into records of a fixed size, whether or not line breaks part them. readRecord takes
 * a whole record's bytes, shortens them to the first line break, and sets the cursor back to where
 * that line ended.
 */
#include "Pictor/Codecs/Dem/DemRecordReader.h"

#include "Pictor/Codecs/Streams/FieldText.h"

namespace Pictor {

bool DemRecordReader::readRecord() {
    while (isLineBreak(m_cursor.peekByte())) m_cursor.nextByte();
    m_start = position();
    std::string_view text(m_record, m_cursor.readSome(sizeof m_record, m_record));
    text = text.substr(0, text.find('\n'));
    m_length = text.substr(0, text.find('\r')).size();
    if (m_length == sizeof m_record) {
        skipBlanksBeforeLineBreak();
        return true;
    }
    // After a line of 60 characters the rest is blanked, and the next search starts 60 bytes
    // behind this start, at the break.
    std::fill(m_record + m_length, std::end(m_record), ' ');
    continueAt(m_length);
    return m_length > 0;
}

// Some lines are a little longer than a record.
void DemRecordReader::skipBlanksBeforeLineBreak() {
    const std::uint64_t recordEnd = position();
    for (int blanks = 0; blanks < 6 && m_cursor.peekByte() == ' '; ++blanks) m_cursor.nextByte();
    // Without a break behind them, the blanks belong to the next record.
    if (!isLineBreak(m_cursor.peekByte())) seek(recordEnd);
}

std::string readLastDemRecord(const BoundedReader& file) {
    for (std::uint64_t end = file.size(); end >= Dem::recordBytes;) {
        std::string text = file.readText(end - Dem::recordBytes, Dem::recordBytes);
        const std::size_t length = text.find_last_not_of("\r\n") + 1;
        // The window still ends in line breaks, so it moves back by their number and is read
        // again.
        if (length < text.size()) {
            end -= text.size() - length;
            continue;
        }
        text.erase(0, text.find_last_of("\r\n") + 1);
        text.resize(Dem::recordBytes, ' ');
        return text;
    }
    return {};
}

} // namespace Pictor
