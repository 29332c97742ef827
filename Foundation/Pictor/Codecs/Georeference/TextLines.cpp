/*
 * Splits side-car text into lines for callers that keep a pointer into it and pass that pointer
 * back for the next line.
 */
#include "Pictor/Codecs/Georeference/TextLines.h"

#include <cstring>

namespace Pictor {

const char* skipToNextLine(const char* text) {
    const char* end = std::strchr(text, '\n');
    if (!end) end = std::strchr(text, '\r');
    return end ? end + std::strspn(end, "\r\n") : nullptr;
}

bool readTextLine(const char*& cursor, std::string& line) {
    line.clear();
    if (!cursor || !*cursor) return false;
    for (; *cursor && *cursor != '\n'; ++cursor)
        if (*cursor != '\r') line += *cursor;
    // A last line without a line feed leaves the cursor on the NUL, so the next call returns
    // false.
    if (*cursor) ++cursor;
    return true;
}

} // namespace Pictor
