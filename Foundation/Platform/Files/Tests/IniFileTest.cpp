/*
 * Tests reading and changing INI files, through IniFile itself and through the Windows profile
 * calls that work on a path. Most cases write exact bytes, read or change them and compare the
 * result byte by byte, since a change must leave everything else as it was. SecretIniFile reads
 * several of the same files and must find the same values. Damage, a full disk and two writers at
 * once are covered too.
 */
#include "Platform/Files/IniFile.h"
#include "Platform/Files/DamagedFile.h"
#include "Platform/Files/SecretIniFile.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/MemoryBytes.h"
#include "Testing/PrintText.h"

#include <sys/wait.h>
#include <unistd.h>

using namespace std::string_literals;

namespace {

// Swaps the two bytes of each UTF-16 unit, which turns one byte order into the other. The length
// must be even, as the loop takes bytes in pairs.
std::string swapped(std::string units) {
    for (std::size_t at = 0; at < units.size(); at += 2) std::swap(units[at], units[at + 1]);
    return units;
}

CString valueIn(const IniFile& file, const TCHAR* section, const TCHAR* name) {
    // Stays as it is when nothing is found, which tells a missing entry from an empty one.
    CString value = u"(none)";
    file.find(section, name, value);
    return value;
}

} // namespace

TEST(IniFile, ReadsValuesByTheRulesOfIniFiles) {
    const CString path = inTestFolder(u"a.ini");
    writeContent(path,
                 "lost=1\r\n; comment\n[ First ]\r\n  Name =  two words  \nquoted=\" x \"\n;name=no\nbare\n"
                 "name=second\nempty=\nformula=a=b;c\n[Other]\nname=o\n[FIRST]\nlate=1");
    IniFile file;
    ASSERT_TRUE(file.read(path));
    // An entry before the first heading is lost, and letter case doesn't count. Of equal names or
    // headings the first wins: "name=second" and "late" under [FIRST] are passed over. Quotes keep
    // the blanks inside them, and only the first equals sign divides a line.
    const struct {
        const TCHAR *section, *name, *value;
    } cases[] = {
        {u"first", u"NAME", u"two words"}, {u"First", u"quoted", u" x "},    {u"First", u"bare", u""},
        {u"First", u"empty", u""},         {u"First", u"formula", u"a=b;c"}, {u"First", u"late", u"(none)"},
        {u"Other", u"name", u"o"},         {u"", u"lost", u"(none)"},
    };
    for (const auto& [section, name, value] : cases) EXPECT_EQ(valueIn(file, section, name), value);
    EXPECT_EQ(file.sections().size(), 2u);

    SecretIniFile secrets;
    ASSERT_TRUE(secrets.read(path));
    // The secret reader gives an empty value for a missing entry, so "(none)" is expected as ""
    // here.
    for (const auto& [section, name, value] : cases)
        EXPECT_TRUE(secrets.find(section, name) == (CString(value) == u"(none)" ? u"" : value))
            << testing::PrintToString(CString(name));
}

TEST(IniFile, ReadsEveryEncodingAndWritesItBack) {
    const std::u16string text = u"[Stra\u00DFe]\nname=\u00FC\u4E2D\n";
    const std::string bytes = "[Stra\u00DFe]\nname=\u00FC\u4E2D\n";
    const CString path = inTestFolder(u"encoded.ini");
    // UTF-8 and both byte orders of UTF-16, each with and without a byte order mark. Without one
    // the encoding has to be told from the bytes.
    for (const std::string& content :
         {bytes, "\xEF\xBB\xBF" + bytes, utf16Bytes(u"\uFEFF" + text), utf16Bytes(text),
          swapped(utf16Bytes(u"\uFEFF" + text)), swapped(utf16Bytes(text))}) {
        writeContent(path, content);
        IniFile file;
        ASSERT_TRUE(file.read(path));
        EXPECT_EQ(valueIn(file, u"Stra\u00DFe", u"name"), u"\u00FC\u4E2D");
        // Sets the value that is already there, so the content must come out the same, mark and
        // byte order included.
        EXPECT_TRUE(file.set(u"Stra\u00DFe", u"name", u"\u00FC\u4E2D"));
        EXPECT_EQ(file.content(), content);

        SecretIniFile secrets;
        ASSERT_TRUE(secrets.read(path));
        EXPECT_TRUE(secrets.find(u"Stra\u00DFe", u"name") == u"\u00FC\u4E2D");
    }
}

TEST(IniFile, RefusesNamesThatItCouldNotReadBack) {
    IniFile file;
    // Brackets are fine inside an entry's name, as are parentheses in a section's.
    ASSERT_TRUE(file.set(u"House (old).ozn", u"Zoom [%]", u"5"));
    const std::string before = file.content();
    for (const TCHAR* const section : {u"House [old].ozn", u" House", u"a\nb"})
        EXPECT_FALSE(file.set(section, u"Zoom", u"5")) << testing::PrintToString(CString(section));
    // Read back, these would be a heading, a name cut off at the equals sign, a comment, a name
    // without its blank, and two lines.
    for (const TCHAR* const name : {u"[Colors] House.ozn", u"a=b", u";a", u"a ", u"a\nb"})
        EXPECT_FALSE(file.set(u"Colors", name, u"5")) << testing::PrintToString(CString(name));
    EXPECT_EQ(file.content(), before);
}

TEST(IniFile, ADamagedPlaceCostsOnlyItself) {
    const CString path = inTestFolder(u"damaged.ini");
    // The s suffix keeps the zeros inside the literals. Zeros at the end give way to the new
    // entry, while those elsewhere stay. The last case has 10 units, so 20 bytes; cutting at 19
    // leaves half a line break, which is dropped.
    const struct {
        const char* damage;
        std::string content, afterChange;
    } cases[] = {
        {"zeros at the end", "[A]\nb=1\n\0\0\0"s, "[A]\nb=1\nc=2\n"},
        {"zeros behind an unfinished line", "[A]\nb=1\0"s, "[A]\nb=1\nc=2\n"},
        {"zeros at the start", "\0\0\0\n[A]\nb=1\n"s, "\0\0\0\n[A]\nb=1\nc=2\n"s},
        {"zeros at the start of UTF-16", "\0\0\0\0"s + utf16Bytes(u"\n[A]\nb=1\n"),
         "\0\0\0\0"s + utf16Bytes(u"\n[A]\nb=1\nc=2\n")},
        {"a zero in an entry", "[A]\nx=\0\nb=1\n"s, "[A]\nx=\0\nb=1\nc=2\n"s},
        {"a zero in a heading", "[A]\nb=1\n[\0]\nb=3\n"s, "[A]\nb=1\nc=2\n[\0]\nb=3\n"s},
        {"half a character", utf16Bytes(u"\uFEFF[A]\nb=1\n\n").substr(0, 19),
         utf16Bytes(u"\uFEFF[A]\nb=1\nc=2\n")},
    };
    for (const auto& [damage, content, afterChange] : cases) {
        writeContent(path, content);
        IniFile file;
        EXPECT_TRUE(file.read(path)) << damage;
        // Reading succeeds in spite of the damage, so only this flag tells of it.
        EXPECT_TRUE(file.isDamaged()) << damage;
        EXPECT_EQ(valueIn(file, u"A", u"b"), u"1") << damage;
        SecretIniFile secrets;
        EXPECT_TRUE(secrets.read(path) && secrets.find(u"A", u"b") == u"1") << damage;
        EXPECT_TRUE(WritePrivateProfileStringW(u"A", u"c", u"2", path)) << damage;
        EXPECT_EQ(contentOf(path), afterChange) << damage;
    }
}

TEST(IniFile, AWriteSetsAsideWhatIsNoText) {
    // Static, so that the callback can use it without a capture, also after this test, as the
    // callback stays set.
    static CString s_report;
    platform::DamagedFile::report = [](const CString& from, const CString& keptAs) {
        s_report = from + keptAs;
    };
    const CString path = inTestFolder(u"broken.ini");
    // In the second round the first name is taken, and the earlier copy must not be overwritten.
    for (const TCHAR* const name : {u".damaged", u".damaged2"}) {
        writeContent(path, "SQL\0\1"s);
        EXPECT_FALSE(IniFile().read(path));
        EXPECT_EQ(GetLastError(), ERROR_INVALID_DATA);
        EXPECT_TRUE(WritePrivateProfileStringW(u"A", u"b", u"1", path));
        // The write starts a new file in place of the unreadable one, with Windows line ends.
        EXPECT_EQ(contentOf(path), "[A]\r\nb=1\r\n");
        EXPECT_EQ(contentOf(path + name), "SQL\0\1"s);
        EXPECT_EQ(s_report, path + path + name);
    }
    EXPECT_FALSE(IniFile().read(GetTempPathW()));
}

TEST(IniFile, AChangeKeepsOrderCommentsAndForeignBytes) {
    const CString path = inTestFolder(u"kept.ini");
    // The byte E9 alone is not valid UTF-8 and must survive each change. The last line has no end,
    // so adding f has to supply one.
    writeContent(path, "; caf\xE9\r\n[A]\r\n  b = 1\r\n;note\r\nc=2\r\n\r\n; about D\r\n[D]\r\ne=3");
    // A new entry goes behind the last one of its section, before the blank line and the comment
    // that follow. A null value removes the entry.
    const struct {
        const TCHAR *section, *name, *value;
    } changes[] = {{u"a", u"B", u"10"},
                   {u"A", u"new", u"\u00FC"},
                   {u"d", u"f", u"4"},
                   {u"G", u"h", u"5"},
                   {u"A", u"c", nullptr}};
    for (const auto& [section, name, value] : changes)
        EXPECT_TRUE(WritePrivateProfileStringW(section, name, value, path));
    EXPECT_EQ(contentOf(path), "; caf\xE9\r\n[A]\r\nB=10\r\n;note\r\nnew=\u00FC\r\n\r\n; about "
                               "D\r\n[D]\r\ne=3\r\nf=4\r\n[G]\r\nh=5\r\n");
    // A null name removes the whole section. The comment about D stays, because it stands above
    // the heading.
    EXPECT_TRUE(WritePrivateProfileStringW(u"D", nullptr, nullptr, path));
    EXPECT_EQ(contentOf(path),
              "; caf\xE9\r\n[A]\r\nB=10\r\n;note\r\nnew=\u00FC\r\n\r\n; about D\r\n[G]\r\nh=5\r\n");
    // The line break would start a new section when read back.
    EXPECT_FALSE(WritePrivateProfileStringW(u"A", u"b", u"1\n[Injected]", path));
}

TEST(IniFile, ProcessesThatWriteAtOnceLoseNothing) {
    const CString path = inTestFolder(u"shared.ini");
    // Each call changes one entry but replaces the whole file. Without a lock from reading to
    // replacing, one process would undo what the other has just written.
    const auto write = [&](const TCHAR* section) {
        for (TCHAR name[] = u"a"; name[0] <= u'z'; ++name[0])
            if (!WritePrivateProfileStringW(section, name, u"1", path)) return false;
        return true;
    };
    const pid_t child = fork();
    if (child == 0) _exit(write(u"Child") ? 0 : 1);
    EXPECT_TRUE(write(u"Parent"));
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    IniFile file;
    ASSERT_TRUE(file.read(path));
    ASSERT_EQ(file.sections().size(), 2u);
    // Both processes wrote a to z, so a single lost write would show as fewer than 26.
    for (const IniFile::Section& section : file.sections()) EXPECT_EQ(section.entries.size(), 26u);
}

TEST(IniFile, AFullDiskKeepsTheOldFile) {
    const CString path = inTestFolder(u"old.ini");
    // 6 + 90 + 1 = 97 bytes, which fit under the limit of 100. The new line of 13 bytes would make
    // it 110.
    const std::string content = "[A]\nb=" + std::string(90, 'x') + "\n";
    writeContent(path, content);
    const FullDisk disk(100);
    EXPECT_FALSE(WritePrivateProfileStringW(u"A", u"c", u"yyyyyyyyyy", path));
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    EXPECT_EQ(contentOf(path), content);
}

TEST(IniFile, IsParsedAgainOnlyWhenItHasChanged) {
    const CString path = inTestFolder(u"cached.ini");
    // A missing file gives null, and this must not hide the file that is written next.
    EXPECT_EQ(IniFile::readCached(path), nullptr);
    writeContent(path, "[A]\nb=0\n");
    const std::shared_ptr<const IniFile> first = IniFile::readCached(path);
    EXPECT_EQ(IniFile::readCached(path), first);
    for (const char digit : std::string("123456789")) { // with the same size, and faster than the clock ticks
        writeContent(path, std::string("[A]\nb=") + digit + "\n");
        // The length is passed along because a single character has no terminating zero.
        EXPECT_EQ(GetPrivateProfileStringW(u"a", u"B", nullptr, path), CString(&digit, 1));
    }
}
