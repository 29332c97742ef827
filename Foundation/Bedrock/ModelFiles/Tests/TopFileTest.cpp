/*
 * Checks that TopFile writes a record it can read back, also after damage, and tells it from other
 * content. Most tests go through holdsTheRecord, which puts bytes in a file, reads them and
 * compares the values with the result. The last test reads two copies at once.
 */
#include "Bedrock/ModelFiles/TopFile.h"

#include "Bedrock/Archive/Streams/FileMultiplex.h"
#include "Bedrock/ModelFiles/NonelementStreamRevisions.h"
#include "Platform/Files/CFile.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

namespace {

using namespace std::string_literals;

// The magic, the workshared flag in bit 31, contents revision 3 and 7, preview revision 12: 20
// bytes. The s suffix keeps the zeros, at which a plain literal would end.
const std::string plain = "\x02\x95\x27\x83\0\0\0\x80\3\0\0\0\7\0\0\0\x0C\0\0\0"s;

bool holdsTheRecord(const std::string& bytes) {
    writeContent(inTestFolder(u"read.ozn"), bytes);
    CFile file(inTestFolder(u"read.ozn"), CFile::modeRead);
    TopFile top;
    // The default is true, as in the record, so only a false start shows that the flag was read.
    top.setIsWorkshared(false);
    const bool isRead = top.read(&file);
    EXPECT_EQ(file.m_hFile, INVALID_HANDLE_VALUE);
    // The values must match exactly when read succeeds; a refused file has to leave them alone.
    // The file is closed either way.
    EXPECT_EQ(top.isWorkshared() && top.previewStreamRevision() == 12 &&
                  top.contentsRevision() == FileVersionNumbers(3, 7),
              isRead);
    return isRead;
}

TEST(TopFile, ReplacesTheContentWithARecordThatSurvivesAFlippedBit) {
    NonelementStreamRevisions revisions;
    revisions.setRevision(StreamIdentifier::Contents, {3, 7});
    revisions.setRevision(StreamIdentifier::Preview, FileVersionNumbers(12));
    TopFile top;
    top.setRevisions(revisions);
    const CString path = inTestFolder(u"model.ozn");
    // Longer than the record, so that write has to cut off the old rest.
    writeContent(path, std::string(100'000, 'x'));
    CFile file(path, CFile::modeReadWrite);
    top.write(&file);

    const std::string bytes = contentOf(path);
    EXPECT_TRUE(bytes.starts_with(plain));
    EXPECT_TRUE(holdsTheRecord(bytes));
    const ReportRecorder reports;
    // One flipped bit in each byte in turn, so the check data behind the 20 plain bytes is damaged
    // too.
    for (std::size_t at = 0; at < bytes.size(); ++at) {
        std::string damaged = bytes;
        damaged[at] ^= 0x10;
        EXPECT_TRUE(holdsTheRecord(damaged)) << at;
    }
    EXPECT_EQ(getFlatPreviewFileName(top.previewStreamRevision()), u"preview.0012.dat");
}

TEST(TopFile, APlainRecordIsReadOnlyWhenItIsExact) {
    const ReportRecorder reports;
    EXPECT_TRUE(holdsTheRecord(plain));
    // One byte too many, one too few, a wrong magic, a version of 1, a long foreign file and an
    // empty one. None has the size of a checksummed record, so no second attempt is made that
    // could warn.
    for (const std::string& bytes : {plain + "x", plain.substr(0, 19), "x" + plain.substr(1),
                                     std::string(plain).replace(4, 1, "\1"), std::string(100'000, 'x'), ""s})
        EXPECT_FALSE(holdsTheRecord(bytes));
    EXPECT_TRUE(reports.warnings.empty()) << "of damage in a file of another kind";
}

TEST(TopFile, IsReadFromCopiesThatDifferInLength) {
    const CString paths[] = {inTestFolder(u"model.ozn"), inTestFolder(u"copy.ozn")};
    for (const CString& path : paths) {
        CFile file(path, CFile::modeCreate | CFile::modeWrite);
        TopFile().write(&file);
    }
    // Now one copy has 49 bytes and the other 50. Reading must still find the size of a
    // checksummed record.
    writeContent(paths[1], contentOf(paths[1]) + "x");
    CFile model(paths[0], CFile::modeRead), copy(paths[1], CFile::modeRead);
    CFile* files[] = {&model, &copy};
    FileMultiplex both(files, 2, /*align=*/true);
    const ReportRecorder reports;
    EXPECT_TRUE(TopFile().read(&both));
}

} // namespace
