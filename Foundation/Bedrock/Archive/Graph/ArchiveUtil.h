// Strings in a byte stream: the number of characters in 32 bits, then the 16-bit characters.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class MyArchive;

namespace ArchiveUtil {

void writeString(MyArchive& stream, const AString& text);

// Returns false, with `text` empty, if the stored length is negative, exceeds `maxLength` (0: no limit) or
// exceeds what the stream holds.
bool readString(MyArchive& stream, AString& text, int maxLength = 0);

} // namespace ArchiveUtil
