/*
 * Tests how a function's signature is matched with the operation it implements, when the making of
 * an application exception warns, and what survives a throw through a base class. Warnings are
 * counted with a ReportRecorder, which has to exist before the exception is made, since it is the
 * constructor that reports.
 */
#include "Bedrock/Diagnostics/Exceptions/ApplicationExceptions.h"

#include "Bedrock/Diagnostics/Exceptions/SafeAppExceptionScope.h"
#include "Bedrock/Managers/Life/APICallDepthManager.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <functional>
#include <optional>

namespace {

// Its signature turns up again in the warning text that the last test expects.
const FunctionId g_id("Walls", 12, "void __cdecl Wall::join_(int)");

TEST(FunctionId, KnowsTheOperationThatItImplements) {
    // An implementation has the operation's name with an underscore added, and the rest must
    // agree: a different parameter type or an extra `const` is no match. A constructor is
    // implemented by `constructor_`, whose `void` the operation lacks, and the class must match
    // with its namespace. The Box case has a space within its template argument and a constructor
    // name without that argument.
    const struct {
        const char *function, *signature;
        bool implements;
    } cases[] = {
        {"void __cdecl Wall::join_(int)", "void __cdecl Wall::join(int)", true},
        {"void __cdecl Wall::join(int)", "void __cdecl Wall::join(int)", false},
        {"void __cdecl Wall::join_(int)", "void __cdecl Wall::join(long)", false},
        {"bool __cdecl Wall::ok_(void) const", "bool __cdecl Wall::ok(void)", false},
        {"void __cdecl Wall::constructor_(int)", "__cdecl Wall::Wall(int)", true},
        {"void Wall::constructor_(int)", "Wall::Wall(int)", true},
        {"void __cdecl Wall::constructor_(int)", "__cdecl Door::Door(int)", false},
        {"void __cdecl tools::Wall::constructor_(int)", "__cdecl tools::Wall::Wall(int)", true},
        {"void __cdecl tools::Wall::constructor_(int)", "__cdecl Wall::Wall(int)", false},
        {"void __cdecl Box<unsigned int>::constructor_(int)", "__cdecl Box<unsigned int>::Box(int)", true},
        {"", "", false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(FunctionId("", 0, c.function).isImplementationOf(c.signature), c.implements)
            << c.function << " of " << c.signature;
}

// Where an exception is made decides whether it writes a dump and warns.
TEST(ApplicationException, ReportsWhereItIsNotExpected) {
    // The cases cover each combination that occurs: a warning only outside API calls, in both
    // places, or in neither. For CentralModelMissingException the last argument makes the
    // difference.
    const struct {
        std::function<void()> make;
        bool warnsOutside, warnsInApiMode;
    } cases[] = {
        {[] { ArgumentException(g_id, "wall", "No such wall"); }, true, false},
        {[] { InternalException{g_id}; }, true, true},
        {[] { HttpRequestFailedException(g_id, "Gone", 410); }, false, false},
        {[] { CentralModelMissingException(g_id, "Gone", false); }, false, false},
        {[] { CentralModelMissingException(g_id, "Gone", true); }, true, false},
    };
    const auto countWarnings = [](const std::function<void()>& make) {
        // A new recorder for each count, so that warnings from earlier calls are not included.
        const ReportRecorder reports;
        // The exception is made and destroyed but not thrown; making it is enough to warn.
        make();
        return reports.warnings.size();
    };
    // The guards live until the end of the pass, so each case goes from outside, to an API call,
    // to a safe scope within that call, and the next one starts outside again.
    for (const auto& c : cases) {
        // The size is compared with a bool, where true counts as 1: exactly one warning is
        // expected, not just some.
        EXPECT_EQ(countWarnings(c.make), c.warnsOutside);
        const IncrementAPICallDepth serving;
        EXPECT_EQ(countWarnings(c.make), c.warnsInApiMode);
        const IncrementSafeAppExceptionScope safe;
        EXPECT_EQ(countWarnings(c.make), 0u);
    }
}

TEST(ApplicationException, ReportsItsDumpOnceAndIsCaughtByEveryBase) {
    const ReportRecorder reports;
    const CentralModelContentionRetryDismissedException original(g_id, "Ann works on it", true);
    // Stops the test here if there is no warning, since the next check reads the first one.
    ASSERT_EQ(reports.warnings.size(), 1u);
    EXPECT_EQ(
        reports.warnings[0],
        u"Ann works on it\r\n\r\nExpect a soft crash after this warning.\r\n\r\nApplicationException is "
        u"being thrown on behalf of the function <void __cdecl Wall::join_(int)>. Dump file: " +
            original.getDumpFile());
    EXPECT_TRUE(FileUtil::fileExists(original.getDumpFile()));
    // Throwing through a reference to a base must still give the full type: the handler catches a
    // class in between and then asks for the class name.
    const CentralModelException& base = original;
    try {
        base.throwMe();
    } catch (const CentralModelContentionException& caught) {
        EXPECT_EQ(caught.getClassName(), u"CentralModelContentionRetryDismissedException");
        EXPECT_EQ(int(caught.getErrorCode()), 118);
        // The caught exception refers to the same dump as the original, so none was written for
        // the throw.
        EXPECT_EQ(caught.getDumpFile(), original.getDumpFile());
    }
    // Still the one warning from the constructor; the throw adds none.
    EXPECT_EQ(reports.warnings.size(), 1u);
}

} // namespace
