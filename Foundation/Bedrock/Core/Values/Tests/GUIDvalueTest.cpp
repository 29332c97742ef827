/*
 * Tests the two text forms of a GUID, its order and hash, and the synthetic GUIDs that count on
 * from one run to the next. Each synthetic run takes place in a child process, which hands its
 * first number back as the exit code. A counter file in the journal folder is all that links the
 * children, so those steps depend on their order.
 */
#include "Bedrock/Core/Values/GUIDvalue.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Core/Values/GUIDradix32.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Platform/Files/FileSystem.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

using namespace ConversionBetweenGUIDandRadix32;

TEST(GUIDvalue, IsReadFromTheTextItGives) {
    const GUIDvalue guid(GUIDconstructNew);
    EXPECT_FALSE(guid.isNull());
    EXPECT_EQ(GUIDvalue(guid.asAString()), guid);
    EXPECT_EQ(GUIDvalue(7, guid.getGuid()), guid);
    EXPECT_EQ(GUIDvalue(AString(guid.asAString()).toUpper()), guid);
    EXPECT_TRUE(GUIDvalue(u"{" + guid.asAString() + u"}").isNull());
    EXPECT_EQ(GUIDvalue().asAString(), u"00000000-0000-0000-0000-000000000000");

    GUIDvalue read;
    AString name;
    EXPECT_TRUE(StringUtil::splitGuidNamePair(StringUtil::makeGuidNamePair(guid, u"a}b"), &read, &name));
    EXPECT_EQ(read, guid);
    EXPECT_EQ(name, u"a}b");
    EXPECT_FALSE(StringUtil::splitGuidNamePair(u"}{", &read, &name));
}

TEST(GUIDvalue, IsOrderedAndHashedByItsBytes) {
    // The low byte of Data1 comes first in memory: 256 begins 00 01 and 1 begins 01 00, so 256
    // sorts first.
    EXPECT_LT(GUIDvalue(GUID{256, 0, 0, {}}), GUIDvalue(GUID{1, 0, 0, {}}));
    EXPECT_EQ(GUIDvalue().hash(), 0u);
    EXPECT_EQ(GUIDvalue(GUID{'a', 0, 0, {}}).hash(), 0xC1E1EA78530E0A01u);
}

TEST(GUIDradix32, IsReadFromTheTextItGives) {
    ReportRecorder reports;
    // 26 digits of 5 bits make 130 bits, two more than a GUID has, so the first digit is at most
    // 7. The last bytes 4 and 1 are 0x0401, whose groups of five bits from the right are 1, 0 and
    // 1.
    const struct {
        GUID guid;
        const TCHAR* text;
    } cases[] = {
        {{0xFFFFFFFF, 0xFFFF, 0xFFFF, {255, 255, 255, 255, 255, 255, 255, 255}},
         u"7VVVVVVVVVVVVVVVVVVVVVVVVV"},
        {{0xE0000000, 0, 0, {}}, u"70000000000000000000000000"},
        {{0, 0, 0, {0, 0, 0, 0, 0, 0, 4, 1}}, u"00000000000000000000000101"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(guidAsRadix32(c.guid), c.text);
        EXPECT_EQ(radix32AsGuid(AString(c.text).toLower()), c.guid) << readable(c.text);
    }
    // V is 11111 in binary; its two surplus top bits are dropped, which leaves 7.
    EXPECT_EQ(radix32AsGuid(u"V0000000000000000000000000"), GUID({0xE0000000, 0, 0, {}}));
    const GUIDvalue random(GUIDconstructNew);
    EXPECT_EQ(radix32AsGuid(guidAsRadix32(random)), random);
    EXPECT_TRUE(reports.warnings.empty());
    for (const AString& bad :
         {AString(), AString(u'1', 25), AString(u'1', 27), AString(u'1', 1000), AString(u'w', 26)})
        EXPECT_TRUE(radix32AsGuid(bad).isNull()) << readable(bad);
    EXPECT_EQ(reports.warnings.size(), 5u);
}

namespace {

// Ends the process with the number of the first GUID that a run makes once there is a journal folder, and
// reports its warnings.
void makeSyntheticGUIDs(int count, int countBefore = 0) {
    ReportRecorder reports;
    DebugModes::DebugModeManager::getInstance().setMode("SyntheticGUIDs", true);
    while (countBefore-- > 0) GUIDvalue{GUIDconstructNew};
    AutoName::setJournalHomeDirectory(GetTempPathW());
    const DWORD first = GUIDvalue(GUIDconstructNew).asGUID().Data1;
    while (--count > 0) GUIDvalue{GUIDconstructNew};
    std::fprintf(stderr, "%zu warnings", reports.warnings.size());
    // An exit status keeps only 8 bits on POSIX, hence the remainder. _Exit runs no destructors,
    // so the counter file must be written by then.
    std::_Exit(int(first % 255));
}

TEST(SyntheticGUIDs, AreNotRepeatedByTheNextRun) {
    const CString file = inTestFolder(u"synthGUID.dat");
    EXPECT_EXIT(makeSyntheticGUIDs(4096), testing::ExitedWithCode(1), "^0 warnings");
    EXPECT_EQ(contentOf(file), std::string("\0\x10\0\0\0\0\0\0", 8));
    // Numbers are reserved in blocks of 4096: this run makes just number 4097, yet the file moves
    // on to 8192 (0x2000).
    EXPECT_EXIT(makeSyntheticGUIDs(1), testing::ExitedWithCode(4097 % 255), "^0 warnings");
    EXPECT_EQ(contentOf(file), std::string("\0\x20\0\0\0\0\0\0", 8));
    writeContent(file, "short");
    EXPECT_EXIT(makeSyntheticGUIDs(1), testing::ExitedWithCode(1), "^1 warnings");

    DeleteFileW(file);
    EXPECT_EXIT(makeSyntheticGUIDs(1, /*countBefore=*/1), testing::ExitedWithCode(2), "^0 warnings");
    // The early GUID took number 1 before the folder was known. The 4096 from the file is then
    // added to the count, which gives 4096 + 2.
    EXPECT_EXIT(makeSyntheticGUIDs(1, /*countBefore=*/1), testing::ExitedWithCode(4098 % 255), "^0 warnings");
}

} // namespace
