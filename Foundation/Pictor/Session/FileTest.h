// The result of asking a codec, or all of them, whether a file can be read.
#pragma once

namespace Pictor {

enum FileTest {
    FileReadable = 0,
    FileEncodingUnsupported = 1, // the format is the codec's, the encoding is not
    FileOfOtherFormat = 2,       // also: the file is missing or cannot be opened
    FileTruncated = 3,           // damaged, or shorter than its own header says
};

} // namespace Pictor
