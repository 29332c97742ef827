/*
 * Checks how the basic information of a model file is read, written and extracted from a compound
 * file. streamOf builds the bytes of a record field by field for a chosen version, and read and
 * written pass records through an archive, so that tests can compare whole records or exact bytes.
 * Later tests put such a record into a compound file, intact or damaged, and extract it by path.
 * Files go into the test folder, where some tests overwrite their own file several times.
 */
#include "Bedrock/ModelFiles/BasicFileInfo.h"

#include "Bedrock/Archive/Streams/MyArchive.h"
#include "Bedrock/Core/Classes/ARuntimeClass.h"
#include "Bedrock/ModelFiles/BasicFileInfoStream.h"
#include "Platform/Files/CMemFile.h"
#include "Platform/Files/CompoundFile.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/MemoryBytes.h"
#include "Testing/PrintText.h"
#include "Testing/Refusal.h"
#include "Testing/ReportRecorder.h"

namespace {

using namespace std::string_literals;

// Each GUID repeats a digit of its own, so a value read into the wrong field shows at once in a
// failed comparison.
constexpr TCHAR central[] = u"11111111-1111-1111-1111-111111111111";
constexpr TCHAR episode[] = u"22222222-2222-2222-2222-222222222222";
constexpr TCHAR document[] = u"33333333-3333-3333-3333-333333333333";
constexpr TCHAR model[] = u"44444444-4444-4444-4444-444444444444";

// The bytes of an int as they lie in memory, which is how the record stores its numbers.
std::string number(int value) { return bytesOfValue(value); }
std::string units(const AString& text) { return utf16Bytes({text.astr(), std::size_t(text.getLength())}); }
// A length in UTF-16 units, not bytes, and then the units without a terminator: "Ann" takes 4 + 6
// = 10 bytes.
std::string string(const AString& text) { return number(text.getLength()) + units(text); }

// A stream as a release of that version wrote it.
std::string streamOf(int version, const AString& year = u"2016") {
    // The suffix s keeps the zero byte, at which a plain literal would end.
    std::string bytes = number(version) + "\1\0"s + string(u"Ann") + string(u"N:\\central.ozn");
    // Up to version 11 release and build share one text, "Name 2016 (Build: 16.0(x64))"; from 12
    // on the year and the build are separate strings.
    bytes +=
        version < 12 ? string(u"Name " + year + u" (Build: 16.0(x64))") : string(year) + string(u"16.0(x64)");
    // From here a version only appends to what its predecessor held, so the order of these lines
    // is the order in the stream.
    if (version >= 1) bytes += string(u"C:\\local.ozn");
    if (version >= 3) bytes += number(2);
    if (version >= 4) bytes += "\1";
    if (version >= 5) bytes += string(central);
    if (version >= 6) bytes += string(u"deu");
    if (version >= 7) bytes += "\1";
    if (version >= 8) bytes += number(41) + string(episode);
    if (version >= 9) bytes += string(document) + string(u"17");
    if (version >= 10) bytes += string(model);
    if (version >= 11) bytes += "\1";
    if (version >= 13) bytes += string(u"Other Maker");
    return bytes;
}

// Takes the bytes by value, since the memory file works on this buffer and needs it writable and
// alive. A false result and an archive exception both become nullopt; an exception of another type
// escapes and fails the test.
std::optional<BasicFileInfo> read(std::string bytes) {
    CMemFile file(reinterpret_cast<BYTE*>(bytes.data()), UINT(bytes.size()));
    MyArchive archive(&file, MyArchive::load);
    BasicFileInfo info;
    try {
        if (readBasicFileInfo(&archive, info)) return info;
    } catch (CArchiveException* failure) {
        // MFC throws exceptions by pointer, and whoever catches one has to delete it.
        const OwnedException owned(failure);
    }
    return std::nullopt;
}

std::string written(const BasicFileInfo& info) {
    {
        // The inner scope ends the archive first and then the file, so that everything is on disk
        // before the content is read back.
        CFile file(inTestFolder(u"stream"), CFile::modeCreate | CFile::modeWrite);
        MyArchive archive(&file, MyArchive::store);
        writeBasicFileInfo(&archive, info);
    }
    return contentOf(inTestFolder(u"stream"));
}

TEST(BasicFileInfo, ReadsWhatEachVersionHolds) {
    // Fields newer than the stream keep their defaults: an unknown language before 6, -1 for the
    // central version before 8, no saves before 9 and a fixed model identity before 10. From 12 on
    // the release name is put together from the year alone.
    for (int version = 0; version <= 13; ++version) {
        SCOPED_TRACE(version);
        const BasicFileInfo info = read(streamOf(version)).value();
        EXPECT_TRUE(info.isCentral());
        EXPECT_EQ(info.getFormat(), u"2016");
        EXPECT_EQ(info.m_vmkVersion, u"16.0(x64)");
        EXPECT_EQ(info.getSavedInVersion(), version < 12 ? u"Name 2016" : u"Corvanta Ostin 2016");
        EXPECT_EQ(info.getLanguageWhenSaved(), version < 6 ? LanguageType::Unknown : LanguageType::German);
        EXPECT_EQ(info.getLatestCentralVersion(), version < 8 ? -1 : 41);
        EXPECT_EQ(info.getDocumentVersion().getNumberOfSaves(), version < 9 ? 0 : 17);
        EXPECT_EQ(info.getModelIdentity().asAString(),
                  version < 10 ? u"2e8b291a-064b-473f-81c8-8dacd671e8ad" : model);
        // Only version 13 names an author, and one other than the expected makes the file foreign.
        EXPECT_EQ(info.isForeign(), version == 13);
    }
    // The dump of the oldest record has just these three lines, without format or build, although
    // getFormat does return the year.
    EXPECT_EQ(read(streamOf(0))->debugDump(),
              u"Worksharing: Central\r\nUsername: Ann\r\nCentral Model Path: N:\\central.ozn");
}

TEST(BasicFileInfo, WritesTheRecordAndThenItsText) {
    const AString dump =
        AString().format("Worksharing: Central\r\nUsername: Ann\r\nCentral Model Path: "
                         "N:\\central.ozn\r\nFormat: 2016\r\nBuild: 16.0(x64)\r\n"
                         "Last Save Path: C:\\local.ozn\r\nOpen Workset Default: 2\r\nProject Kestrel File: "
                         "1\r\nCentral Model Identity: %s\r\n"
                         "Locale when saved: deu\r\nAll Local Changes Saved To Central: 1\r\n"
                         "Central model's version number corresponding to the last reload latest: 41\r\n"
                         "Central model's episode GUID corresponding to the last reload latest: %s\r\nUnique "
                         "Document GUID: %s\r\n"
                         "Unique Document Increments: 17\r\nModel Identity: %s\r\nIsSingleUserCloudModel: "
                         "True\r\nAuthor: Other Maker",
                         central, episode, document, model);
    // The binary record comes first, then the same data as UTF-16 text between two line ends of
    // single bytes.
    EXPECT_EQ(written(*read(streamOf(13))), streamOf(13) + "\r\n" + units(dump) + "\r\n");
    // Also shows that the reader isn't disturbed by the text behind the record.
    EXPECT_TRUE(read(written(BasicFileInfo())) == BasicFileInfo());
}

TEST(BasicFileInfo, KnowsWhetherAnEarlierOrALaterReleaseSavedTheFile) {
    // These cases hold for a current release of 2019. A beta of that year counts as neither
    // current nor later. Versions 11 and 13 cover both ways of storing the build.
    const struct {
        int version;
        const TCHAR* year;
        bool isCurrent, isLater;
    } cases[] = {{11, u"2018", false, false}, {11, u"2019", true, false}, {11, u"2019 Beta 2", false, false},
                 {13, u"2018", false, false}, {13, u"2019", true, false}, {12, u"2020", false, true}};
    for (const auto& [version, year, isCurrent, isLater] : cases) {
        const BasicFileInfo info = read(streamOf(version, year)).value();
        EXPECT_EQ(info.isSavedInCurrentVersion(), isCurrent) << testing::PrintToString(info.m_buildVersion);
        EXPECT_EQ(info.isSavedInLaterVersion(), isLater) << testing::PrintToString(info.m_buildVersion);
        // The joined text has one form, whether it was stored whole or put together from its
        // parts.
        EXPECT_EQ(info.m_buildVersion, info.getSavedInVersion() + u" (Build: 16.0(x64))");
    }
    BasicFileInfo info;
    // An empty build still splits: the name is "N" and the version is empty.
    info.buildVersion(u"N (Build:)").splitBuildVersionToReleaseNameAndVmkVersion();
    EXPECT_EQ(info.m_productReleaseName + u"|" + info.m_vmkVersion, u"N|");
}

TEST(BasicFileInfo, ALongPathCostsOnlyItself) {
    const ReportRecorder reports;
    // 260 units is the longest text that survives. The saved path has 261 and comes back empty
    // with one warning, while the user name beside it stays whole.
    const AString longest(u'x', 260);
    const auto info = read(written(BasicFileInfo().username(longest).savedPath(longest + u"x")));
    EXPECT_EQ(info.value().getUsername(), longest);
    EXPECT_EQ(info->m_savedPath, u"");
    EXPECT_EQ(reports.warnings.size(), 1u);
}

TEST(BasicFileInfo, RefusesDamagedStreams) {
    const ReportRecorder reports;
    // The first 6 bytes are the version and the two single bytes, just before the user name.
    const std::string whole = streamOf(13), start = whole.substr(0, 6);
    // A record cut anywhere before its end is refused, even when only the last byte is missing.
    for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_FALSE(read(whole.substr(0, size))) << size;
    // In turn: a version past 13, a second flag byte of 4, a negative length with plenty of bytes
    // behind it, and a user name of 261 units. In the last, substr(16) skips 6 + 10 bytes, the
    // start and "Ann", so the rest of the record is intact.
    for (const std::string& bytes :
         {number(14) + whole.substr(4), number(13) + "\1\4" + whole.substr(6), start + number(-1) + whole,
          start + string(AString(u'x', 261)) + whole.substr(16)})
        EXPECT_FALSE(read(bytes));
}

TEST(BasicFileInfo, IsExtractedFromAFileThatAnotherProgramWroteAndHolds) {
    writeContent(inTestFolder(u"BasicFileInfo"), streamOf(13));
    // Compound files keep streams below 4096 bytes in small sectors. The record has 469 bytes and
    // this stream 100,000, so the file holds both kinds.
    writeContent(inTestFolder(u"Contents"), std::string(100'000, 'x'));
    // The command gets bare names, so the current directory has to be the folder with the two
    // streams.
    ASSERT_TRUE(SetCurrentDirectoryW(GetTempPathW()));
    if (std::system("gsf createole house.ozn Contents BasicFileInfo >/dev/null 2>&1") != 0)
        GTEST_SKIP() << "gsf is not installed";
    // Stays open during the extraction, which has to work although this handle denies sharing.
    const CFile held(u"house.ozn", CFile::modeReadWrite | CFile::shareExclusive);
    EXPECT_TRUE(*BasicFileInfo::extract(u"house.ozn") == read(streamOf(13)));
}

TEST(BasicFileInfo, ExtractionSaysWhyItFails) {
    const AString path = inTestFolder(u"house.ozn");
    // Runs the extraction anew at each call, so each result reflects what the path holds at that
    // moment.
    const auto refusal = [&] { return refusalOf([&] { BasicFileInfo::extract(path); }).summary; };
    EXPECT_EQ(refusal(), u"FileArgumentNotFoundException(file): File does not exist.");
    writeContent(path, "plain text");
    EXPECT_EQ(refusal().find(u"InvalidOperationException: The file is a newer format file"), 0);

    const platform::NamedStream other[] = {{u"Contents", "x"}};
    ASSERT_TRUE(platform::writeCompoundFile(path, other));
    const CommentRecorder journal;
    BasicFileInfo info;
    // Unlike BasicFileInfo::extract, this function returns false and leaves a note in the journal.
    EXPECT_FALSE(extractBasicFileInfo_FilePath(path, info));
    EXPECT_EQ(journal.comments,
              std::vector<AString>{u"OpenStream FileException 00000002 80030002 BasicFileInfo"});
}

TEST(BasicFileInfo, ADamagedCompoundFileDoesNoHarm) {
    const ReportRecorder reports;
    const AString path = inTestFolder(u"house.ozn");
    const std::string record = streamOf(13);
    // The name in capitals shows that the stream is found regardless of case.
    const platform::NamedStream streams[] = {{u"BASICFILEINFO", record}};
    ASSERT_TRUE(platform::writeCompoundFile(path, streams));
    const std::string whole = contentOf(path);
    const auto isRead = [&](const std::string& bytes) {
        writeContent(path, bytes);
        BasicFileInfo info;
        return extractBasicFileInfo_FilePath(path, info);
    };
    EXPECT_TRUE(isRead(whole));
    // The step of 97 has no common factor with the sector size of 512, so the cuts fall at varying
    // places within sectors. Cuts inside the last 512 bytes aren't tried.
    for (std::size_t size = 0; size + 512 < whole.size(); size += 97)
        EXPECT_FALSE(isRead(whole.substr(0, size))) << size;
    // Changes one byte at a time, odd offsets in seven bits and even ones in the lowest. The
    // result isn't checked, since an altered letter can still give a readable record; the call
    // only has to return.
    for (std::size_t at = 0; at < whole.size(); ++at) {
        std::string altered = whole;
        altered[at] = char(altered[at] ^ (at % 2 ? 0x7F : 0x01));
        isRead(altered);
    }
}

TEST(DocumentVersion, IsValidWithAGuidOrASave) {
    // Either part is enough: one save without a GUID, or a GUID with -1 saves. A missing GUID
    // together with -1 is invalid.
    EXPECT_EQ(DocumentVersion().toString(), u"00000000-0000-0000-0000-000000000000_0");
    EXPECT_TRUE(DocumentVersion({}, 1).isValid() &&
                DocumentVersion(GUIDvalue(AString(document)), -1).isValid());
    EXPECT_FALSE(DocumentVersion({}, -1).isValid() || DocumentVersion({}, 1).isEqual({}));
    EXPECT_EQ(DocumentVersion::s_GetARunTimeClass()->getPersistentName(),
              u"UniqueDocumentVersionIdentifierNew");
    EXPECT_EQ(ModelIdentity::identityForFileBasedModel.getGUID().asAString(),
              u"face0000-1223-3344-4455-555666666333");
}

} // namespace
