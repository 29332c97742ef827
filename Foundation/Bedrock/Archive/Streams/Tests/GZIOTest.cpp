/*
 * Checks GZIO against gzip files put together by hand from a header, a stored block and a trailer.
 * Writing must give exactly those bytes. Reading goes from gz_open through gzread to gzclose, and
 * only the status of gzclose tells what was wrong with the file.
 */
#include "Bedrock/Archive/Streams/GZIO.h"

#include "Bedrock/Archive/Streams/Tests/TestFile.h"
#include "Testing/ReportRecorder.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace {

// The s suffix keeps the NUL bytes, at which a plain literal would end. The result has 3 + 1 + 4 +
// 2 = 10 bytes, the fixed part of a gzip header.
std::string header(char flags = 0, const std::string& time = "\0\0\0\0"s) {
    return "\x1F\x8B\x08"s + flags + time + "\0\x0B"s;
}

// "abc" as one stored deflate block, its CRC-32 and length, and the Adler-32 of that block.
const std::string Data = "\x01\x03\0\xFC\xFF"
                         "abc"s;
const std::string Crc = "\xC2\x41\x24\x35";
const std::string Length = "\3\0\0\0"s;
const std::string PostCrc = "\x26\x03\x57\x0B";
const std::string Wrong = "????";

TEST(GZIO, WritesHeaderDataAndTrailer) {
    TestFile file;
    GZIO gzio;
    gzio_stream* const stream = gzio.gz_open(u"", u"wb", -1, &file, /*level=*/0);
    EXPECT_EQ(gzio.gzwrite(stream, "abc", 3), 3u);
    EXPECT_EQ(gzio.gzclose(stream), GZIO::FileClosed);
    EXPECT_EQ(file.bytes, header() + Data + Crc + Length);
    EXPECT_EQ(file.closes, 1);
    // A mode with neither r nor w is refused with a null stream.
    EXPECT_EQ(gzio.gz_open(u"", u"b9", -1, &file, 0), nullptr);
}

TEST(GZIO, ReadsHeadersAndChecksTrailers) {
    // A case names only what differs from a clean read of "abc". The time field "post" announces a
    // third word in the trailer. "tsop" does so too, but with a warning. If both CRC and length
    // are wrong, the length decides the status.
    const struct {
        const char* name;
        std::string file;
        int status = GZIO::FileClosed;
        std::string data = "abc";
        std::size_t warnings = 0;
    } cases[] = {
        {"plain", header() + Data + Crc + Length},
        {"all optional fields", header(0x1E) +
                                    "\2\0xy"
                                    "name\0"
                                    "comment\0"
                                    "cc"s +
                                    Data + Crc + Length},
        {"third word", header(0, "post") + Data + Crc + Length + PostCrc},
        {.name = "reversed mark", .file = header(0, "tsop") + Data + Crc + Length + PostCrc, .warnings = 1},
        {.name = "a real time", .file = header(0, "time") + Data + Crc + Length, .warnings = 1},
        {"empty", "", GZIO::BadHeader, ""},
        {"wrong magic", "\x1F\x8C" + header().substr(2) + Data, GZIO::BadHeader, ""},
        {"reserved flag", header(0x20) + Data, GZIO::BadHeader, ""},
        {"header only", header(), GZIO::BadHeader, ""},
        {"name to the end", header(0x08) + "ab", GZIO::NothingAfterHeader, ""},
        {"extra field beyond the end", header(0x04) + "\xFF\xFF" + Data, GZIO::NothingAfterHeader, ""},
        {"bad block type", header() + "\7", GZIO::DataError, ""},
        {"cut off", header() + Data.substr(0, 7), GZIO::BufferError, "ab"},
        {"wrong CRC", header() + Data + Wrong + Length, GZIO::CrcMismatch},
        {"wrong CRC and length", header() + Data + Wrong + Wrong, GZIO::SizeMismatch},
        {"wrong third word", header(0, "post") + Data + Crc + Length + Wrong, GZIO::PostCrcMismatch},
        {"missing third word", header(0, "post") + Data + Crc + Length, GZIO::IncompleteTrailer},
    };
    for (const auto& test : cases) {
        // With one byte per read, each header field and trailer word arrives in parts and has to
        // be put together across reads.
        for (const UINT largestRead : {1, 4096}) {
            SCOPED_TRACE(test.name);
            const ReportRecorder reports;
            TestFile file(test.file);
            file.largestRead = largestRead;
            GZIO gzio;
            gzio_stream* const stream = gzio.gz_open(u"", u"rb", -1, &file, 0);
            char data[10];
            // Ten bytes are asked for, more than any case holds, so the read runs into the end or
            // the damage. "cut off" keeps 7 bytes of the block, 5 before the text and 2 of it,
            // hence "ab".
            EXPECT_EQ(std::string(data, gzio.gzread(stream, data, sizeof data)), test.data);
            EXPECT_EQ(gzio.gzread(stream, data, sizeof data), 0u);
            EXPECT_EQ(gzio.gzclose(stream), test.status);
            EXPECT_EQ(reports.warnings.size(), test.warnings);
        }
    }
}

} // namespace
