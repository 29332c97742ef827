/*
 * Checks what a warning passes on its way out: suppression by key or document version, and the
 * composition of its message; also DbgPrintHelper, which prints to the journal. Recorders catch
 * what would be reported, with a new one for each case of the table. No guard restores the version
 * of interest, so each case sets its own.
 */
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/DbgPrintHelper.h"
#include "Bedrock/Diagnostics/Reports/DbgWarnInfo.h"
#include "Bedrock/Diagnostics/Reports/DbgWarnSuppressKey.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>
#include <thread>

namespace {

void warn(DbgWarnSeverity severity, DbgWarnSuppressKey key, int docVersion) {
    dbgWarn(12, u"Wall", u"M", {}, {}, severity, key, docVersion, false, {});
}

// Suppress silences a Warn but not an Error. With an interest of 4, versions 2 and 4 are reported,
// 5 and -3 are not, and -1 is; with an interest of -2, even 5 and -3 are.
TEST(DbgWarn, IsSuppressedByItsKeyAndByTheVersionOfInterest) {
    constexpr auto Suppress = DbgWarnSuppressKey::Suppress, DontSuppress = DbgWarnSuppressKey::DontSuppress;
    const struct {
        int interest, docVersion;
        DbgWarnSeverity severity;
        DbgWarnSuppressKey key;
        bool isReported;
    } cases[] = {
        {-2, -1, DbgWarnSeverity::Warn, Suppress, false},
        {-2, -1, DbgWarnSeverity::Error, Suppress, true},
        {4, 4, DbgWarnSeverity::Warn, DontSuppress, true},
        {4, 2, DbgWarnSeverity::Warn, DontSuppress, true},
        {4, 5, DbgWarnSeverity::Warn, DontSuppress, false},
        {4, -3, DbgWarnSeverity::Warn, DontSuppress, false},
        {4, -1, DbgWarnSeverity::Warn, DontSuppress, true},
        {-2, 5, DbgWarnSeverity::Warn, DontSuppress, true},
        {-2, -3, DbgWarnSeverity::Warn, DontSuppress, true},
    };
    for (const auto& c : cases) {
        const ReportRecorder reports;
        GetCurrentDbgWarnDocVersionOfInterest::set(c.interest);
        warn(c.severity, c.key, c.docVersion);
        EXPECT_EQ(reports.warnings.size(), c.isReported) << c.interest << " " << c.docVersion;
    }
}

struct Key : DbgWarnSuppressKeyAccess {
    Key() : DbgWarnSuppressKeyAccess(u"Joins") {}
};
// Nothing but the name `Joins` links a Scope to the Key that it silences.
struct Scope : TempSuppressDbgWarnBase {
    explicit Scope(bool suppress) : TempSuppressDbgWarnBase(u"Joins", suppress) {}
};

TEST(DbgWarnSuppressKey, SilencesAWarningOnOneThreadForAScope) {
    const Key key;
    const auto isSilent = [&] { return key.getKey() == DbgWarnSuppressKey::Suppress; };
    EXPECT_FALSE(isSilent());
    {
        const Scope outer(true);
        EXPECT_TRUE(isSilent());
        // Suppression belongs to the thread that opened the scope, so another thread still gets
        // the warning.
        std::thread([&] { EXPECT_FALSE(isSilent()); }).join();
        {
            // The innermost scope decides, even when it lifts the suppression; its end brings back
            // the outer value.
            const Scope inner(false);
            EXPECT_FALSE(isSilent());
        }
        EXPECT_TRUE(isSilent());
    }
    EXPECT_FALSE(isSilent());

    const ReportRecorder reports;
    // `key` still holds the name, so registering it again warns.
    const Key second;
    ASSERT_EQ(reports.warnings.size(), 1u);
    EXPECT_EQ(reports.warnings[0], u"Warning suppression key can be registered only once");
}

TEST(DbgWarnInfo, ReportsWhatAndWhere) {
    DbgWarnInfo warning(DbgWarnSeverity::Warn, u"a \"b\"", u"Ann", {}, u"F", 12);
    warning.flags = DbgWarnInfo::Asynchronous;
    EXPECT_EQ(warning.composeWarningMessage(DbgWarnMessageType::Plain), u"DBG_WARN: a 'b': line 12 of F.");
    dbgAssent(true);
    // Assent adds the owner, Ann. WithMark adds the mark of the Asynchronous flag, which Plain
    // left out above although the flag was set.
    EXPECT_EQ(warning.composeWarningMessage(DbgWarnMessageType::WithMark),
              u"(asynchronous i.e. previously detected)Ann DBG_WARN: a 'b': line 12 of F.");
}

TEST(DbgPrintHelper, PrintsEachTextOnceWhenAskedTo) {
    const CommentRecorder comments;
    for (int i = 0; i < 2; ++i) {
        // The last argument limits a text to one appearance: two rounds give one line here, but
        // two for the next call, which passes false.
        DbgPrintHelper(ADumpContext::Journal, "Walls", true).printf("%d joined", 3);
        DbgPrintHelper(ADumpContext::Journal, nullptr, false).printf("again");
        DbgPrintHelper(ADumpContext::None, nullptr, false).printf("never");
    }
    EXPECT_THAT(comments.comments, testing::ElementsAre(u"Walls: 3 joined", u"again", u"again"));
}

} // namespace
