/*
 * Writes and reads strings as a count followed by raw characters. The reader takes the count as
 * signed and rejects bad values before a buffer is sized by it.
 */
#include "Bedrock/Archive/Graph/ArchiveUtil.h"

#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

namespace ArchiveUtil {

void writeString(MyArchive& stream, const AString& text) {
    const auto length = std::uint32_t(text.getLength());
    stream << length;
    stream.Write(text.astr(), length * sizeof(TCHAR));
}

bool readString(MyArchive& stream, AString& text, int maxLength) {
    text = AString();
    std::int32_t length = 0;
    stream >> length;
    if (length < 0) {
        dbgWarn("Negative length string in transmission data stream");
        return false;
    }
    if (maxLength != 0 && length > maxLength) {
        dbgWarn("Excessive length string in BasicFileInfo stream");
        return false;
    }
    if (length == 0) return true;

    // With 16-bit characters, the largest length, 2^31 - 1, gives 2^32 - 2 bytes, which still
    // fits. The stream is asked first, so a false count costs no memory.
    const auto size = std::uint32_t(length * sizeof(TCHAR));
    if (stream.canDeliver(size) && stream.Read(text.getBufferSetLength(length), size) == size) return true;
    text = AString();
    if (maxLength != 0) dbgWarn("Cannot read string with expected length in BasicFileInfo stream");
    return false;
}

} // namespace ArchiveUtil
