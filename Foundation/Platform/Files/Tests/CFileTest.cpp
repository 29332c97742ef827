/*
 * Tests files on disk through CFile, CStdioFile and the Win32-style functions: which cause a
 * failure carries, what a status change leaves alone, how text is translated, and where paths
 * become too long. Each test makes its own files with writeContent or the class under test and
 * checks the bytes with contentOf where the content matters. causeOf turns a thrown file exception
 * into a number that can be compared.
 */
#include "Platform/Files/CompoundFile.h"
#include "Platform/Files/CStdioFile.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/Values/Xml.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"

#include <functional>

namespace {

// The cause of the file exception that the action raises; none when it raises none.
int causeOf(const std::function<void()>& action) {
    try {
        action();
    } catch (CFileException* exception) {
        // The exception arrives as a pointer, which the handler has to dispose of; the cause is
        // copied out while the owner still holds it. Exceptions of other types pass through.
        const OwnedException owned(exception);
        const int cause = exception->m_cause;
        return cause;
    }
    return CFileException::none;
}

} // namespace

TEST(CFile, FailuresTellTheirCauseAndFile) {
    const CString missing = inTestFolder(u"missing");
    CFileException error;
    CFile file;
    EXPECT_FALSE(file.Open(missing, CFile::modeRead, &error));
    EXPECT_EQ(error.m_cause, CFileException::fileNotFound);
    EXPECT_EQ(error.m_strFileName, missing);
    EXPECT_EQ(causeOf([&] { CFile(missing, CFile::modeRead); }), CFileException::fileNotFound);
    EXPECT_EQ(causeOf([&] { CFile::Remove(missing); }), CFileException::fileNotFound);
    // The failed Open above left the object without a file, so even asking for the length must
    // throw.
    EXPECT_EQ(causeOf([&] { file.GetLength(); }), CFileException::invalidFile);

    // From here on the file exists, and the reader below keeps it open and denies writing, so the
    // second open fails by sharing and not by a missing file.
    writeContent(missing, "0123456789");
    CFile reader(missing, CFile::modeRead | CFile::shareDenyWrite);
    EXPECT_EQ(causeOf([&] { CFile(missing, CFile::modeWrite | CFile::shareDenyWrite); }),
              CFileException::sharingViolation);
    EXPECT_EQ(causeOf([&] { reader.Seek(-1, CFile::begin); }), CFileException::badSeek);
    // Ten bytes less three is position 7, which leaves three bytes for a read that asks for eight.
    EXPECT_EQ(reader.Seek(-3, CFile::end), 7u);
    char rest[8];
    EXPECT_EQ(reader.Read(rest, 8), 3u);
}

TEST(CFile, MarkingAFileReadOnlyKeepsItsTime) {
    const CString path = inTestFolder(u"dated");
    writeContent(path, "x");
    const auto writtenAt = [&] {
        CFile file(path, CFile::modeRead);
        FILETIME time;
        GetFileTime(file.m_hFile, nullptr, nullptr, &time);
        return UInt64(time.dwHighDateTime) << 32 | time.dwLowDateTime;
    };
    const UInt64 before = writtenAt();
    CFileStatus status;
    ASSERT_TRUE(CFile::GetStatus(path, status));
    EXPECT_EQ(status.m_size, 1);
    // The status goes back with just the attribute changed, so the time it carries must be written
    // back exactly, not rounded or set to now.
    status.m_attribute |= CFile::readOnly;
    CFile::SetStatus(path, status);
    EXPECT_EQ(GetFileAttributesW(path), FILE_ATTRIBUTE_READONLY);
    EXPECT_EQ(writtenAt(), before);

    // The file is still read-only here; its time must be changeable all the same.
    status.m_mtime = 1'000'000'000;
    CFile::SetStatus(path, status);
    ASSERT_TRUE(CFile::GetStatus(path, status));
    EXPECT_EQ(status.m_mtime.GetTime(), 1'000'000'000);
}

TEST(CStdioFile, TextHasLineFeedsInMemoryAndBothCharactersOnDisk) {
    const CString path = inTestFolder(u"lines");
    {
        CStdioFile file(path, CFile::modeCreate | CFile::modeReadWrite | CFile::typeText);
        file.WriteString(u"eins\n\u00FCnf\nlast");
        // On disk the text is UTF-8 with a carriage return before each line feed: 6 bytes for the
        // first line, 2 + 2 + 2 for the second and 4 for the last make 16.
        EXPECT_EQ(file.GetPosition(), 16u);
        EXPECT_EQ(file.GetLength(), 16u);
        file.SeekToBegin();
        CString line;
        EXPECT_TRUE(file.ReadString(line));
        EXPECT_EQ(line, u"eins");
        EXPECT_EQ(file.GetPosition(), 6u);
        // Both letters take two bytes, so the overwrite ends exactly before "nf". It also starts
        // at position 6, behind the line just read, and not where any read-ahead stopped.
        file.WriteString(u"\u00DC"); // over the first letter of the second line
        EXPECT_TRUE(file.ReadString(line));
        EXPECT_EQ(line, u"nf");
        EXPECT_TRUE(file.ReadString(line));
        EXPECT_EQ(line, u"last");
        EXPECT_FALSE(file.ReadString(line));
    }
    EXPECT_EQ(contentOf(path), "eins\r\n\u00DCnf\r\nlast");

    writeContent(path, "\xEF\xBB\xBF"
                       "a\rb\r\r\ncaf\xE9");
    CStdioFile file(path, CFile::modeRead | CFile::typeText);
    char text[32];
    // Read drops just the carriage return directly before the line feed; the lone ones, the mark
    // and the last byte come through unchanged.
    EXPECT_EQ(std::string(text, file.Read(text, 32)), "\xEF\xBB\xBF"
                                                      "a\rb\r\ncaf\xE9");
    file.SeekToBegin();
    CString line;
    EXPECT_TRUE(file.ReadString(line));
    // ReadString, unlike Read, skips the mark. The byte E9 is not valid UTF-8 by itself and is
    // read as a single-byte character, despite the mark.
    EXPECT_EQ(line, u"a\rb\r");
    EXPECT_TRUE(file.ReadString(line));
    EXPECT_EQ(line, u"caf\u00E9");
}

TEST(CStdioFile, AFullDiskIsReportedAtTheLatestWhenClosing) {
    CStdioFile file(inTestFolder(u"full"), CFile::modeCreate | CFile::modeWrite);
    file.Write(std::string(200, 'x').data(), 200);
    // The disk fills up after Write has returned, so the error has to come out of Close, which
    // must give up the handle even so.
    const FullDisk disk(100);
    EXPECT_EQ(causeOf([&] { file.Close(); }), CFileException::diskFull);
    EXPECT_EQ(file.m_hFile, INVALID_HANDLE_VALUE);
}

// What can no longer be opened would be lost.
TEST(CFile, RefusesPathsOf260Characters) {
    const CString folder = inTestFolder(CString(u'f', 100)) + u"\\";
    ASSERT_TRUE(CreateDirectoryW(folder));
    const CString source = inTestFolder(u"source");
    // 259 is the longest path that fits into 260 characters with its terminating zero. The name is
    // padded to reach the exact length, so the folder's own path must be shorter than that.
    for (const int length : {259, 260}) {
        const CString path = folder + CString(u'n', length - folder.GetLength());
        writeContent(path, "model");
        CFileStatus status;
        EXPECT_EQ(bool(CFile::GetStatus(path, status)), length < 260);
        EXPECT_EQ(bool(CFile().Open(path, CFile::modeCreate | CFile::modeWrite)), length < 260);
        // An accepted open has emptied the file; a refused one must not have touched it.
        EXPECT_EQ(contentOf(path), length < 260 ? "" : "model");

        writeContent(source, "model");
        EXPECT_EQ(bool(CopyFileW(source, path, /*failIfExists=*/false)), length < 260);
        EXPECT_EQ(bool(MoveFileExW(source, path, MOVEFILE_REPLACE_EXISTING)), length < 260);
        EXPECT_EQ(platform::writeCompoundFile(path, {}), length < 260);
        EXPECT_EQ(platform::XmlDocument().save(path), length < 260);
        // Moving away from a path that is too long works at both lengths, so such a file can still
        // be rescued. It also clears the path for the next round.
        EXPECT_TRUE(MoveFileExW(path, source, MOVEFILE_REPLACE_EXISTING));
    }
}
