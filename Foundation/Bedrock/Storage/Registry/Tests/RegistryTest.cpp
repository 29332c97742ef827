/*
 * Exercises the two ways to the registry: the access classes, which hold an open key, and the
 * RegUtil functions, which take a key or a path. The tests write below the current user's root and
 * read back through the other class or function, so that types, sizes and failures show. Failed
 * reads are checked for leaving the caller's variables as they were.
 */
#include "Bedrock/Storage/Registry/RegistryAccess.h"
#include "Bedrock/Storage/Registry/RegUtil.h"
#include "Platform/Files/Environment.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

namespace {

const HKEY root = HKEY_CURRENT_USER;

TEST(RegistryAccess, OnlyTheWriterCreatesAKey) {
    EXPECT_FALSE(RegistryAccess(root, u"Maker", u"Tool").isOpen());
    RegistryWriteAccess key(root, u"Maker", u"Tool");
    EXPECT_EQ(key.disposition(), REG_CREATED_NEW_KEY);
    // The path may be given whole with an empty last part. This opens the key that the constructor
    // has just created, hence the other disposition.
    EXPECT_TRUE(key.open(root, u"Maker\\Tool", u""));
    EXPECT_EQ(key.disposition(), REG_OPENED_EXISTING_KEY);
    key.close();
    EXPECT_EQ(key.disposition(), 0u);

    const ReportRecorder reports;
    // After close() there is no key to write to, and the writer throws instead of dropping the
    // value.
    EXPECT_THROW(key.writeDWord(u"x", 1), DbgCrashException);
}

TEST(RegistryAccess, KeepsTypesApart) {
    RegistryWriteAccess writer(root, u"Maker", u"Tool");
    SetEnvironmentVariableW(u"ROOM", u"hall");
    writer.writeString(u"a", u"x");
    writer.writeDWord(u"bb", 5);
    writer.writeQword(u"big", -(Int64(1) << 40));
    writer.writeDWord(u"ccc", 6);
    writer.writeString(u"where", u"in the %ROOM%", /*expandable=*/true);

    RegistryAccess key(root, u"Maker\\Tool", u"");
    DWORD number = 77;
    Int64 big = 0;
    AString text;
    // The three reads are expected to fail, so || evaluates them all. A DWORD is not widened for
    // readQword either.
    EXPECT_FALSE(key.readDWord(u"a", &number) || key.readString(u"bb", &text) || key.readQword(u"bb", &big));
    EXPECT_EQ(number, 77u);
    EXPECT_TRUE(key.readQword(u"big", &big) && key.readString(u"where", &text));
    EXPECT_EQ(big, -(Int64(1) << 40));
    EXPECT_EQ(text, u"in the hall");
    EXPECT_EQ(key.valueType(u"a", &number), REG_SZ);
    // The size is in bytes and includes the terminator: two characters of 2 bytes for "x".
    EXPECT_EQ(number, 4u);

    // The enumeration passes over the string and Qword values between "bb" and "ccc" instead of
    // ending at them.
    std::vector<DWORD> numbers;
    while (key.enumerateDWord(&number)) numbers.push_back(number);
    EXPECT_EQ(numbers, (std::vector<DWORD>{5, 6}));
}

// A key with the probe's name makes the first check fail, but that check also clears it away, so
// the second succeeds and leaves no key behind.
TEST(RegistryAccess, ALeftOverProbeFailsOnce) {
    RegistryWriteAccess(root, u"Ostin Writable Key", u"");
    EXPECT_FALSE(RegistryTestAccess().isWriteable(root));
    EXPECT_TRUE(RegistryTestAccess().isWriteable(root));
    EXPECT_FALSE(RegistryAccess(root, u"Ostin Writable Key", u"").isOpen());
}

TEST(RegUtil, ReadsAnyValueThatFits) {
    HKEY key = nullptr;
    ASSERT_TRUE(RegUtil::openRegKeyForWrite(root, u"Maker", u"", &key));
    RegUtil::writeRegString(key, u"letter", u"x");
    RegUtil::writeRegQword(key, u"big", 1);
    const CommentRecorder journal;
    FYI::g_FyiFilter |= FYI::VerboseNotes;
    Int64 big = -1;
    // readRegQword takes a value of another type if its bytes fit: "x" is stored as 78 00 00 00 in
    // hexadecimal, which reads as 120. The -1 in the variable must not show in the upper bytes.
    EXPECT_TRUE(RegUtil::readRegQword(key, u"letter", &big));
    EXPECT_EQ(journal.comments, std::vector<AString>{u"value(letter)=120"});
    DWORD number = 7;
    AString text = u"kept";
    // Neither value fits. The Qword has 8 bytes for a DWORD's 4, and "x" with its terminator has 4
    // bytes for a limit of 3, which therefore counts bytes, not characters.
    EXPECT_FALSE(RegUtil::readRegDword(key, u"big", &number) ||
                 RegUtil::readRegString(key, u"letter", 3, &text));
    EXPECT_EQ(number, 7u);
    EXPECT_EQ(text, u"kept");
    EXPECT_TRUE(RegUtil::deleteRegValue(root, u"Maker", u"letter"));
    EXPECT_FALSE(RegUtil::readRegString(key, u"letter", 100, &text));
    RegCloseKey(key);
}

TEST(RegUtil, VisitsSubKeysUntilTheVisitorStops) {
    for (const TCHAR* name : {u"a", u"b", u"c"})
        RegistryWriteAccess(root, u"Maker", name).writeString(u"n", name);
    AString seen;
    const auto untilB = [&](HKEY key, const AString& name) {
        AString value;
        RegUtil::readRegString(key, u"n", 4, &value);
        seen += value;
        return name == u"b" ? StopVisiting : ContinueVisiting;
    };
    // The first visit adds "ab" and stops before "c". Key "a" has no subkeys, so the second adds
    // nothing and runs to its end, while a missing key counts as stopped. Without "b" the last
    // visit adds "ac".
    EXPECT_EQ(RegUtil::visitRegSubKeys(root, u"Maker", u"", untilB), StopVisiting);
    EXPECT_EQ(RegUtil::visitRegSubKeys(root, u"Maker", u"a", untilB), ContinueVisiting);
    EXPECT_EQ(RegUtil::visitRegSubKeys(root, u"Nobody", u"", untilB), StopVisiting);
    EXPECT_TRUE(RegUtil::deleteRegKey(root, u"Maker", u"b"));
    EXPECT_EQ(RegUtil::visitRegSubKeys(root, u"Maker", u"", untilB), ContinueVisiting);
    EXPECT_EQ(seen, u"abac");
}

} // namespace
