/*
 * Writes, reads, converts and shortens text files, and unpacks a resource into a file. The tests
 * share one path, `textPath`, which `writeLine` and `readLines` open and close around each use, so
 * a test can check both the lines and the raw bytes. `FullDisk` makes writes fail part of the way,
 * after which the earlier content must still be there. `platformResources` supplies the one
 * resource that the last test unpacks.
 */
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Storage/Files/FileFromResource.h"
#include "Bedrock/Storage/Files/FileInMemory.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileSystem.h"
#include "Platform/System/Resources.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"

// A const array at namespace scope is private to its file unless it is declared extern first.
extern "C" const Resource platformResources[];
// The 8 is the length of `template` without its terminating zero; the empty entry ends the table.
const Resource platformResources[] = {{RT_RCDATA, 11, "template", 8}, {}};

namespace {

using namespace std::string_literals;

AString textPath() { return inTestFolder(u"text.txt"); }

// The file is opened without naming an encoding, so the one reported comes from the file.
// `gotLine` tells an empty line from the end of the file.
std::vector<AString> readLines(OpenMode expectedEncoding) {
    OpenMode encoding;
    FILE* const file = FileUtil::openTextFile(textPath(), OpenModeRead, OpenModeEither, &encoding);
    EXPECT_EQ(encoding, expectedEncoding);
    std::vector<AString> lines;
    AString line;
    for (bool gotLine = false; !failed(FileUtil::readTextLine(file, encoding, &line, &gotLine)) && gotLine;)
        lines.push_back(line);
    FileUtil::closeTextFile(file);
    return lines;
}

bool writeLine(OpenMode access, OpenMode encoding, const AString& line) {
    FILE* const file = FileUtil::openTextFile(textPath(), access, encoding, &encoding);
    const bool isWritten = file && !failed(FileUtil::writeTextLine(file, encoding, line));
    // The file is closed even if writing has failed, and both results count, because buffered text
    // may fail to reach the disk only when the file is closed.
    return FileUtil::closeTextFile(file) == 0 && isWritten;
}

TEST(TextFile, AWriterThatDeniesNothingLeavesAHeldFileAlone) {
    writeContent(textPath(), "held");
    for (const UINT holder :
         {CFile::modeReadWrite | CFile::shareExclusive, CFile::modeRead | CFile::shareDenyWrite}) {
        const CFile held(textPath(), holder);
        EXPECT_FALSE(writeLine(OpenModeWrite, OpenModeInternal, u"new"));
        // `modeCreate` empties an existing file, so the refusal must come before that, or `held`
        // would be lost.
        EXPECT_FALSE(CFile().Open(textPath(), CFile::modeCreate | CFile::modeWrite | CFile::shareDenyNone));
        if (holder & CFile::modeReadWrite) {
            EXPECT_FALSE(writeLine(OpenModeAppend, OpenModeEither, u"more"));
        }
    }
    EXPECT_EQ(contentOf(textPath()), "held");
}

TEST(TextFile, LinesComeBackWholeInBothEncodings) {
    // Each line has a trap: 1A ends a file in Windows text mode, U+010A contains the byte 0A of a
    // line feed in UTF-16, an empty line can pass for the end, and 10,000 characters are more than
    // a small buffer holds.
    const std::vector<AString> lines = {u"Höhe \x1A \u010A", u"", AString(u'x', 10'000)};
    for (const OpenMode encoding : {OpenModeExternal, OpenModeInternal}) {
        EXPECT_TRUE(writeLine(OpenModeWrite, encoding, lines[0]));
        // Appending without naming an encoding must go on in the one that the file has.
        EXPECT_TRUE(writeLine(OpenModeAppend, OpenModeEither, lines[1]));
        EXPECT_TRUE(writeLine(OpenModeAppend, encoding, lines[2]));
        EXPECT_TRUE(readLines(encoding) == lines);
    }
    EXPECT_TRUE(contentOf(textPath()).ends_with("x\r\n"));
    // The UTF-8 mark is not part of the first line, a line feed alone ends a line, and the last
    // line needs no ending.
    writeContent(textPath(), "\xEF\xBB\xBF"
                             "a\nb");
    EXPECT_EQ(readLines(OpenModeInternal), (std::vector<AString>{u"a", u"b"}));
}

TEST(TextFile, AppendingMarksANewFileAndKeepsAnOldOne) {
    for (const OpenMode encoding : {OpenModeEither, OpenModeExternal}) {
        std::filesystem::remove(platform::toNative(textPath()));
        EXPECT_TRUE(writeLine(OpenModeAppend, encoding, u"a"));
        EXPECT_EQ(contentOf(textPath()), "\xFF\xFE"
                                         "a\0\r\0\n\0"s);
    }
    {
        // The file has 8 bytes already, so nothing more fits.
        const FullDisk disk(8);
        EXPECT_FALSE(writeLine(OpenModeAppend, OpenModeEither, u"b"));
    }
    FileUtil::markFileReadOnly(textPath(), true);
    EXPECT_FALSE(writeLine(OpenModeAppend, OpenModeEither, u"b"));
    EXPECT_FALSE(writeLine(OpenModeWrite, OpenModeEither, u"b"));
    EXPECT_EQ(readLines(OpenModeExternal), std::vector<AString>{u"a"});
}

TEST(TextFile, ANarrowFileBecomesWideWholeOrNotAtAll) {
    const std::string narrow = "a\0\xC3\xB6\nb\r\n"s;
    writeContent(textPath(), narrow);
    {
        // The wide text needs 9 characters of 2 bytes, 18 in all, so the limit of 10 is reached in
        // the middle of it.
        const FullDisk disk(10);
        EXPECT_FALSE(FileUtil::rewriteNarrowTextFileToWide(textPath()));
    }
    EXPECT_EQ(contentOf(textPath()), narrow);
    // The second round meets a file that is wide already, and must succeed without converting it
    // again.
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(FileUtil::rewriteNarrowTextFileToWide(textPath()));
    AString text;
    EXPECT_EQ(FileUtil::fileToString(textPath(), text), Err::Success);
    // The length is passed because the text contains a zero character. The lone line feed has
    // become a full line ending.
    EXPECT_EQ(std::u16string(text, std::size_t(text.getLength())), u"\uFEFFa\0ö\r\nb\r\n"s);

    writeContent(textPath(), "odd");
    EXPECT_EQ(FileUtil::fileToString(textPath(), text), Err::Success);
    // Without a mark the bytes are read as wide text: 6F and 64 make U+646F, and the odd last byte
    // becomes a character of its own.
    EXPECT_EQ(text, u"\u646Fd");
    std::filesystem::resize_file(platform::toNative(textPath()), FileUtil::FileInMemory::LargestFile + 1);
    EXPECT_FALSE(FileUtil::FileInMemory(textPath()).contents());
    EXPECT_FALSE(FileUtil::rewriteNarrowTextFileToWide(textPath()));
}

TEST(TextFile, IsAbbreviatedOnlyWhenItIsLong) {
    const AString shorter = inTestFolder(u"short.txt");
    writeContent(textPath(), std::string(50, 'a') + std::string(50, 'z'));
    // 60 + 40 is the whole length of 100, so nothing would be left out and no copy is written.
    EXPECT_EQ(FileUtil::abbreviateTextFileIfNeeded(textPath(), shorter, 60, 40), 0);
    EXPECT_EQ(contentOf(shorter), "(none)");
    // 40 characters from the start, 21 for the note with its line feeds, and 40 from the end.
    EXPECT_EQ(FileUtil::abbreviateTextFileIfNeeded(textPath(), shorter, 40, 40), 101);
    // The shorter text would need 20 + 21 + 20 = 61 bytes. The failure must leave the earlier copy
    // as it was.
    const FullDisk disk(30);
    EXPECT_EQ(FileUtil::abbreviateTextFileIfNeeded(textPath(), shorter, 20, 20), 0);
    EXPECT_EQ(contentOf(shorter), std::string(40, 'a') + "\n\nFile abbreviated.\n\n" + std::string(40, 'z'));
    EXPECT_FALSE(FileUtil::makeCopyOfTxtFileIfNeeded(inTestFolder(u"missing"), shorter));
}

TEST(TextFile, StaysReadableWhenItIsAbbreviated) {
    const AString shorter = inTestFolder(u"short.txt");
    const std::u16string text = u"\uFEFF" + std::u16string(50, u'a') + std::u16string(50, u'z');
    FileUtil::memoryToFile(textPath(), text.data(), int(text.size() * sizeof(TCHAR)));
    // The limits are in bytes, and 7 is rounded down to 6 so that no wide character is cut. The
    // start is the mark and two letters, the note takes 21 characters of 2 bytes, and the end is
    // three letters.
    EXPECT_EQ(FileUtil::abbreviateTextFileIfNeeded(textPath(), shorter, 7, 7), 6 + 42 + 6);
    AString abbreviated;
    EXPECT_EQ(FileUtil::fileToString(shorter, abbreviated), Err::Success);
    EXPECT_EQ(abbreviated, u"\uFEFFaa\n\nFile abbreviated.\n\nzzz");
}

TEST(TextFile, IsNotWrittenWhereItCouldNotBeOpened) {
    const AString folder = inTestFolder(CString(u'f', 100)) + u"\\";
    ASSERT_TRUE(CreateDirectoryW(folder));
    // Makes the whole path 260 characters long, one more than MAX_PATH allows, since that includes
    // the terminating zero. The folder is empty afterwards, so nothing was created under a name
    // that could not be opened again.
    const AString path = folder + AString(u'n', 260 - folder.getLength());
    EXPECT_EQ(FileUtil::openTextFile(path, OpenModeWrite, OpenModeInternal, nullptr), nullptr);
    EXPECT_EQ(FileUtil::memoryToFile(path, "text", 4), Err::Failure);
    EXPECT_TRUE(FileUtil::dirIsEmpty(folder));
}

TEST(FileFromResource, LivesAsLongAsItsLastCopy) {
    const ResourceId id(u"", 11);
    AString path;
    {
        // Held in an optional so that the original can be destroyed before its copy. The file must
        // outlive it and go with the copy.
        std::optional<FileUtil::FileFromResource> first(std::in_place, id, u"t.dat", PathKind::Temporary);
        const FileUtil::FileFromResource copy = *first;
        first.reset();
        EXPECT_EQ(copy.getFullPath(&path), Err::Success);
        EXPECT_EQ(contentOf(path), "template");
    }
    EXPECT_EQ(contentOf(path), "(none)");
    {
        const CommentRecorder journal;
        const FullDisk disk(4);
        EXPECT_EQ(FileUtil::FileFromResource(id, u"t.dat", PathKind::Temporary).getFullPath(&path),
                  Err::Failure);
        EXPECT_EQ(journal.comments, std::vector<AString>{u"FileException 0000000d 00000070 " + path});
    }
    // The part that was written before the disk was full has been removed.
    EXPECT_EQ(contentOf(path), "(none)");
    // The object is destroyed at the end of this statement, but the file stays. The check uses the
    // path from before, so the same resource and name must lead to the same file.
    FileUtil::FileFromResource(id, u"t.dat", PathKind::Temporary).persists(true);
    EXPECT_EQ(contentOf(path), "template");
}

} // namespace
