#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

#include "Bedrock/Core/Values/ResourceId.h"
#include "Testing/PrintText.h"

namespace {

int causeOf(int raised) {
    try {
        Archive::throwException(raised, 1, "Test", {}, u"a.dat");
    } catch (CArchiveException* exception) {
        const OwnedException owned(exception);
        const int cause = exception->m_cause;
        EXPECT_TRUE(Archive::Exception::exists());
        return cause;
    }
}

TEST(ArchiveException, KeepsTheCausesThatExist) {
    EXPECT_EQ(causeOf(100), 101);
    EXPECT_EQ(causeOf(101), 101);
    EXPECT_EQ(causeOf(128), 128);
    EXPECT_EQ(causeOf(129), 101);
    EXPECT_FALSE(Archive::Exception::exists());
}

AString messageOf(int cause, const TCHAR* fileName) {
    try {
        Archive::throwException(cause, 1, "Test", {}, fileName);
    } catch (CArchiveException* exception) {
        const OwnedException owned(exception);
        TCHAR buffer[100];
        EXPECT_TRUE(exception->GetErrorMessage(buffer, std::size(buffer)));
        return buffer;
    }
}

TEST(ArchiveException, SpeaksInTheApplicationsWords) {
    ResourceId::s_loadString = [](const ResourceId& id, AString& text) {
        text = id.id() == 61446 ? AString("unnamed") : id.name() + u": %1 ";
        return true;
    };
    EXPECT_EQ(messageOf(105, u"a.dat"), u"IDS_ARCH_BAD_DATA: a.dat ");
    EXPECT_EQ(messageOf(105, nullptr), u"IDS_ARCH_BAD_DATA: unnamed ");
    EXPECT_EQ(messageOf(108, u"a"), u"IDS_ARCH_WRONG_UNIT_SYSTEM: a IDS_ARCH_WRONG_UNIT_SYSTEM_2: a ");
    EXPECT_EQ(messageOf(113, u"a"), u"IDS_ARCH_SW_PROBLEM: a ");
}

} // namespace
