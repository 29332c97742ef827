/*
 * Raises archive exceptions and checks the cause they carry, their note in the journal and their
 * text for the user. The helpers catch by the base class CArchiveException and give the pointer to
 * an OwnedException, so that each exception is gone when the helper returns.
 */
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ProgramTexts.h"
#include "Testing/ThrownCause.h"

namespace {

// Needs no return after the handler, because throwException does not return.
int causeOf(int raised) {
    try {
        Archive::throwException(raised, 1, "Test", {}, u"a.dat");
    } catch (CArchiveException* exception) {
        const OwnedException owned(exception);
        // Copied while the exception is still owned; exists() must also be asked before the owner
        // goes.
        const int cause = exception->m_cause;
        EXPECT_TRUE(Archive::Exception::exists());
        return cause;
    }
}

// Tests both ends of the range: 101 and 128 are kept, while 100 and 129 just outside become 101.
TEST(ArchiveException, KeepsTheCausesThatExist) {
    EXPECT_EQ(causeOf(100), 101);
    EXPECT_EQ(causeOf(101), 101);
    EXPECT_EQ(causeOf(128), 128);
    EXPECT_EQ(causeOf(129), 101);
    // Holds only if each exception raised above has been destroyed, as the count includes every
    // live one.
    EXPECT_FALSE(Archive::Exception::exists());
}

TEST(ArchiveException, IsNotedWithThePlaceThatRaisesIt) {
    const CommentRecorder journal;
    using Archive::Exception;
    // The default place is evaluated in this lambda, so the note must name this test's source and
    // not the one that throws.
    thrownCause<Exception>([] { Archive::raiseSoftwareProblemException(nullptr); });
    thrownCause<Exception>([] { Archive::raiseCorruptDataException(nullptr); });
    thrownCause<Exception>([] { Archive::raiseInvalidDDException(nullptr); });
    ASSERT_EQ(journal.comments.size(), 3u);
    for (const AString& comment : journal.comments)
        EXPECT_GT(comment.find(u" of ArchiveExceptionTest"), 0) << testing::PrintToString(comment);
}

AString messageOf(int cause, const TCHAR* fileName) {
    try {
        Archive::throwException(cause, 1, "Test", {}, fileName);
    } catch (CArchiveException* exception) {
        const OwnedException owned(exception);
        TCHAR buffer[100];
        EXPECT_TRUE(exception->GetErrorMessage(buffer, std::size(buffer)));
        // The text is copied into the result before the buffer and the exception go.
        return buffer;
    }
}

TEST(ArchiveException, SpeaksInTheApplicationsWords) {
    // The texts are supplied here by resource id, so the results do not depend on the
    // application's own wording.
    addProgramText(11063, u"problem: %1!s!");
    addProgramText(11067, u"damaged: %1!s!");
    addProgramText(249, u"units: %1!s!, ");
    addProgramText(1960, u"more: %1!s!");
    addProgramText(11065, u"%1!s! is from the future");
    addProgramText(61446, u"unnamed");
    EXPECT_EQ(messageOf(105, u"a.dat"), u"damaged: a.dat");
    // The substitute name stays in lower case within a sentence; with cause 103 below it comes
    // first and gets a capital.
    EXPECT_EQ(messageOf(105, nullptr), u"damaged: unnamed");
    // 120 has a row of its own that shares the text of 105.
    EXPECT_EQ(messageOf(120, u"a.dat"), u"damaged: a.dat");
    EXPECT_EQ(messageOf(103, nullptr), u"Unnamed is from the future");
    // A real file name keeps its spelling even at the start.
    EXPECT_EQ(messageOf(103, u"a.dat"), u"a.dat is from the future");
    EXPECT_EQ(messageOf(108, u"a"), u"units: a, more: a");
    // 113 is within the range but has no row, so it gets the text of 101.
    EXPECT_EQ(messageOf(113, u"a"), u"problem: a");
}

} // namespace
