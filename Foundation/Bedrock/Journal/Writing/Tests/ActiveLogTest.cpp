/*
 * Checks the text that comments, entries, spy messages and crash reports leave in a journal file,
 * also with several threads, a full disk or an exiting process. A test opens a file with logTo,
 * writes to it, and mostly reads it back through journal(), which closes it first. The active log
 * is shared by the whole process, so the order in which scopes open and close decides what the
 * file holds.
 */
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Diagnostics/Measures/MemoryDeltas.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/JournalComment.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Platform/System/System.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <cstdio>
#include <gmock/gmock.h>
#include <map>
#include <sstream>
#include <thread>
#include <unistd.h>

using testing::MatchesRegex;
using testing::StartsWith;

namespace {

void logTo(const TCHAR* name) {
    // The first comment of a file reports memory; the others only when it changes, which it does not here.
    platform::processMemory = [](PROCESS_MEMORY_COUNTERS*) -> BOOL { return false; };
    platform::memoryStatus = [](MEMORYSTATUSEX*) -> BOOL { return false; };
    SysUtil::checkMemoryDeltas(false);
    ManageLogging::changeActiveLog(
        makeOwner<CStdioFile>(inTestFolder(name), CFile::modeCreate | CFile::modeWrite));
}

// The journal so far, which is then closed.
std::string journal(const TCHAR* name = u"journal.txt") {
    // Closing comes before reading, because comments of a long run may still be held back in
    // memory.
    ManageLogging::changeActiveLog({});
    return contentOf(inTestFolder(name));
}

void comment(const AString& text, bool timeStamped = false, bool bare = true) {
    ActiveLog::writeComment(text, timeStamped, bare, JournalCommentOutput::Always);
}

// A final newline adds no empty line, so the sizes checked below are the numbers of lines written.
std::vector<std::string> linesOf(const std::string& text) {
    std::vector<std::string> lines;
    std::istringstream stream(text);
    for (std::string line; std::getline(stream, line);) lines.push_back(line);
    return lines;
}

} // namespace

// A line break within a text starts a new line with its own apostrophe, so the "Jrn.Command" in
// the spy message stays a comment and cannot pass for an entry. The break at the end of "two" adds
// nothing, and the empty comment leaves no line.
TEST(ActiveLog, WritesComments) {
    logTo(u"journal.txt");
    FYI::fyiComment("one\r\ntwo\n");
    comment("bare");
    comment("");
    ActiveLog::emitSpyMessage("spy\nJrn.Command", false);
    FYI::fyiComment("now", true);
    const std::string stamp = "[0-9][0-9]-[A-Z][a-z][a-z]-[0-9]+ [0-9:]+.[0-9][0-9][0-9]; ";
    EXPECT_THAT(journal(),
                MatchesRegex("' 0:< one\n'two \n'bare \n' spy\n'Jrn.Command\n'C " + stamp + "  0:< now \n"));
}

TEST(ActiveLog, HoldsCommentsBackWhileAnEntryIsWritten) {
    // An application frames the values of its records.
    class ScriptArchive final : public FileArchiveBase {
        bool startArg() override {
            jdc().print(u" , ");
            return true;
        }
        ADumpContext& jdc() override { return m_journal().jdc(); }
        const SafeArchiveScope m_journal;
    };
    logTo(u"journal.txt");
    for (const int value : {1, 2}) {
        ScriptArchive archive;
        // Declared after the archive and so destroyed before it: the line ends while the archive
        // still holds the journal, and the two waiting comments follow it.
        JournalEntryWrapper entry(archive, InvolvementWaypoints::Command, false, false);
        comment("during");
        ActiveLog::emitSpyMessage("spy", false);
        entry.addDefIntAttribute(InvolvementIntAttributes::Count, value, true, false);
    }
    comment("after");
    const SafeArchiveScope archive;
    JournalEntryWrapper entry(archive(), InvolvementWaypoints::Command, true, false);
    comment("crash");
    const ActiveLog::CrashReport report;
    // Ends the unfinished "Jrn.Command " line, so that the crash comments start on lines of their
    // own.
    report.cutOffEntry();
    comment("notes");
    // Read while the entry and the journal are still open, so the report must have reached the
    // file without any closing.
    EXPECT_EQ(contentOf(inTestFolder(u"journal.txt")),
              "Jrn.Command , 1\n'during \n' spy\nJrn.Command , 2\n'during \n' spy\n'after \n"
              "Jrn.Command \n'crash \n'notes \n");
}

// The first 5000 comments, 0 to 4999, are written at once, and of the rest the last 5000 are kept.
// Of 10'003 that leaves out 5000, 5001 and 5002, hence "3 skipped" and 5003 as the next line. With
// the note and "next" this makes 5000 + 1 + 5000 + 1 = 10'002 lines.
TEST(ActiveLog, KeepsTheFirstAndTheLastOfALongRun) {
    logTo(u"journal.txt");
    for (int i = 0; i < 10'003; ++i) comment(AString().format("%d", i));
    // Writes the kept tail and ends the run, so "next" is written in the plain form again.
    logging().flushComments();
    comment("next");
    const std::vector<std::string> lines = linesOf(journal());
    ASSERT_EQ(lines.size(), 10'002u);
    EXPECT_EQ(lines[4999], "'4999 ");
    EXPECT_EQ(lines[5000], "' 3 journal comments skipped for brevity");
    EXPECT_EQ(lines[5001], "' 5003");
    EXPECT_EQ(lines[10'000], "' 10002");
    EXPECT_EQ(lines[10'001], "'next ");
}

TEST(ActiveLog, KeepsAllAndWarnsOnceWhenAsked) {
    logTo(u"journal.txt");
    ReportRecorder reports;
    // The inner scope ends before the comments are written, and must not switch off what the outer
    // one still asks for.
    const KeepAllFyiCommentsScope outer;
    { const KeepAllFyiCommentsScope inner; }
    for (int i = 0; i < 100'005; ++i) comment("x");
    EXPECT_EQ(linesOf(journal()).size(), 100'005u);
    ASSERT_EQ(reports.warnings.size(), 1u);
    EXPECT_THAT(platform::utf8(reports.warnings[0].astr()), StartsWith("Tons (100000) of consecutive"));
}

// Even numbers are written as entries and odd ones as stamped comments, so both ways into the
// journal compete. The file changes under the threads, but files 0 to 3 read one after the other
// must still show the lines of every thread as 0, 1, 2 and so on, without a gap.
TEST(ActiveLog, HoldsEveryLineOfEightThreadsWholeAndInOrder) {
    constexpr int count = 500;
    logTo(u"0");
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 8; ++thread)
        threads.emplace_back([thread] {
            for (int i = 0; i < count; ++i) {
                const AString text = AString().format("thread %d line %d", thread, i);
                if (i % 2) {
                    comment(text, true);
                    continue;
                }
                const SafeArchiveScope archive;
                JournalEntryWrapper entry(archive(), InvolvementWaypoints::Command, true, false);
                entry.addStringAttribute(InvolvementStringAttributes::Message, text, false, false, true,
                                         true);
            }
        });
    for (const TCHAR* const next : {u"1", u"2", u"3"}) logTo(next); // while they write
    for (std::thread& thread : threads) thread.join();

    std::map<int, int> next;
    std::string lastStamp;
    // Called only to close file 3, so that its last lines can be read below.
    journal();
    for (const TCHAR* const name : {u"0", u"1", u"2", u"3"})
        for (const std::string& text : linesOf(contentOf(inTestFolder(name)))) {
            char stamp[20] = "";
            int thread = 0, line = 0, length = 0;
            // The %n stores a length only if everything before it matched. Zero therefore means
            // that this is no stamped comment, and the line is tried as an entry next.
            std::sscanf(text.c_str(), "'C %*s %19[0-9:.];  thread %d line %d %n", stamp, &thread, &line,
                        &length);
            if (!length)
                std::sscanf(text.c_str(), "Jrn.Command thread %d line %d %n", &thread, &line, &length);
            // The match must cover the whole line; text of another thread mixed into it would make
            // the two lengths differ.
            ASSERT_EQ(length, std::ssize(text)) << text;
            ASSERT_EQ(line, next[thread]++) << text;
            if (!*stamp) continue;
            // Times of equal width compare correctly as text. Entries carry no stamp and were
            // passed over above.
            ASSERT_LE(lastStamp, stamp);
            lastStamp = stamp;
        }
    for (int thread = 0; thread < 8; ++thread) EXPECT_EQ(next[thread], count);
}

// Flushing is tried before an entry begins and in the middle of one. The second flush must not put
// "during" between "a" and "b".
TEST(ActiveLog, FlushesCommentsBehindAnOpenEntry) {
    logTo(u"journal.txt");
    {
        const SafeArchiveScope archive;
        logging().flushComments();
        JournalEntryWrapper entry(archive(), InvolvementWaypoints::Command, /*spaceAfter=*/true,
                                  /*usage=*/false);
        entry.addFormatting("a");
        comment("during");
        logging().flushComments();
        entry.addFormatting("b");
    }
    EXPECT_EQ(journal(), "Jrn.Command ab\n'during \n");
}

TEST(ActiveLog, WritesACrashReportPastAWriterThatWaitsForIt) {
    logTo(u"journal.txt");
    // Uses up the 5000 comments that are written at once, so that the next one has to wait in
    // memory.
    for (int i = 0; i < 5000; ++i) comment("early");
    comment("held back");
    {
        const SafeArchiveScope archive;
        JournalEntryWrapper entry(archive(), InvolvementWaypoints::Command, /*spaceAfter=*/true,
                                  /*usage=*/false);
        entry.addFormatting("a");
        // This thread waits in join while it holds the archive, so a report that waited for the
        // archive would never return. The report goes past it: first the comment held back, then
        // the reason. The half-written entry is not lost and follows as one line.
        std::thread([] {
            const ActiveLog::CrashReport report;
            comment("reason");
        }).join();
        entry.addFormatting("b");
    }
    EXPECT_THAT(journal(), testing::EndsWith("'early \n' held back\n'reason \nJrn.Command ab\n"));
}

// Two losses in a row leave a single gap comment, as nothing could be written between them. No
// part of the long entry or of the lost comments may remain in the file.
TEST(ActiveLog, MarksTheGapThatAFullDiskLeaves) {
    logTo(u"journal.txt");
    comment("first");
    {
        // Declared first and so destroyed last: the entry and the archive end while the disk is
        // still full.
        const FullDisk disk(12);
        const SafeArchiveScope archive;
        JournalEntryWrapper(archive(), InvolvementWaypoints::Command, /*spaceAfter=*/true, /*usage=*/false)
            .addFormatting(std::string(40'000, 'x').c_str());
    }
    {
        const FullDisk disk(12);
        for (int i = 0; i < 6000; ++i) comment("lost");
        logging().flushComments();
    }
    comment("last");
    EXPECT_EQ(journal(),
              "'first \n' Part of this journal is missing here: it could not be written.\n'last \n");
}

// Runs in a child process, since it ends in std::exit. A cleanup at exit that waited for the stuck
// thread's archive would hang, and code 4 shows that it got through.
TEST(ActiveLog, LetsTheProcessEndThoughAThreadIsStuckInAnEntry) {
    const auto run = [] {
        logTo(u"journal.txt");
        std::atomic<bool> isStuck = false;
        std::thread([&isStuck] {
            const SafeArchiveScope journal;
            isStuck = true;
            isStuck.notify_one();
            for (;;) pause();
        }).detach();
        // Exiting before the thread holds the archive would test nothing. The thread may refer to
        // this local variable because std::exit does not unwind the stack.
        isStuck.wait(false);
        std::exit(4);
    };
    EXPECT_EXIT(run(), testing::ExitedWithCode(4), "");
}
