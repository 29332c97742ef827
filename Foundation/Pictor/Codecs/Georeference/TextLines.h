// Walks the lines of a side-car's text, which ends with a NUL.
#pragma once

#include <string>

namespace Pictor {

// Returns the position after the first line feed and all line breaks that follow it. In a text without a line
// feed the first carriage return counts; null when there is neither.
const char* skipToNextLine(const char* text);

// Copies the line at the cursor, without carriage returns, and moves the cursor past its line feed. Returns
// false, and an empty line, for a cursor that is null or at the end.
bool readTextLine(const char*& cursor, std::string& line);

} // namespace Pictor
