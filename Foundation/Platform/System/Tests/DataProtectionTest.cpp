/*
 * Protects texts with a key kept in a file of the state folder and opens them again, and checks
 * that changed texts are refused and that an unusable key file is put aside.
 */
#include "Platform/System/DataProtection.h"

#include "Platform/Files/Environment.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

using namespace platform;

TEST(DataProtection, ReturnsTheSecretAndNeverTheSameText) {
    for (const CString secret : {u"", u"a", u"ab", u"pass\r\nwörd"}) {
        const CString text = protectForUser(secret).value();
        EXPECT_TRUE(isProtected(text));
        EXPECT_NE(text, protectForUser(secret).value());
        EXPECT_EQ(unprotectForUser(text), secret);
    }
}

TEST(DataProtection, RefusesChangedTextsAndThoseOfAnotherKey) {
    const CString text = protectForUser(u"secret").value();
    // Character 30 becomes B where it is A, and A otherwise, so the text is sure to differ.
    const CString changed = text.Left(30) + (text[30] == u'A' ? u"B" : u"A") + text.Mid(31);
    for (const CString& wrong :
         {changed, text.Left(20), text.Left(12), text.Left(12) + u"==", CString(u"secret")})
        EXPECT_FALSE(unprotectForUser(wrong));

    const CString keyFile = fromNative(stateFolder() + "/DataProtection.key");
    EXPECT_TRUE(isPrivate(keyFile));
    writeContent(keyFile, std::string(32, 'x'));
    EXPECT_FALSE(unprotectForUser(text));

    const std::string zeros(32, '\0');
    // Protecting goes on after the damage. The second file gets a numbered name, as the first
    // still holds .damaged.
    for (const auto& [damaged, keptAs] :
         {std::pair(zeros, u".damaged"), std::pair(std::string("short"), u".damaged2")}) {
        writeContent(keyFile, damaged);
        EXPECT_EQ(unprotectForUser(protectForUser(u"new").value()), u"new");
        EXPECT_EQ(contentOf(keyFile + keptAs), damaged);
    }
}
