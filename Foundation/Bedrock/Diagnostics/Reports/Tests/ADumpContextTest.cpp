/*
 * Checks the text that an ADumpContext produces: its indentation, its choice of outputs, and how
 * it fares with several threads or a full disk. Tests that compare a file's content read it only
 * after the block of the context has ended. Copies for the journal or a warning are caught by
 * recorders, which must exist before anything is printed.
 */
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Platform/Faults/Debugger.h"
#include "Testing/CommentRecorder.h"
#include "Testing/FileContent.h"
#include "Testing/FullDisk.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

#include <gmock/gmock.h>
#include <thread>

using testing::ElementsAre;

// Indentation follows a newline, so `a`, which has none before it, stays at the margin in spite of
// the indent of 2.
TEST(ADumpContext, IndentsEachLineThatItBegins) {
    const CString path = inTestFolder(u"dump.txt");
    {
        ADumpContext dc(new CStdioFile(path, CFile::modeCreate | CFile::modeWrite));
        dc.setIndent(2);
        dc.printf("a\nb\n");
        dc.printf("");
        dc << "c" << 5'000'000'000ull;
        {
            // 2 - 5 is below zero, which gives `d` no spaces. The end of `deeper` brings back the
            // 2, as `e` shows.
            const auto deeper = dc.addIndent(-5);
            dc << "\nd";
        }
        dc << "\ne";
    }
    EXPECT_EQ(contentOf(path), "a\n  b\n  c5000000000\nd\n  e");
}

TEST(ADumpContext, CopiesGoWhereItsOutputsSay) {
    static std::vector<AString> s_debugger;
    platform::setDebugOutput([](const TCHAR* text) { s_debugger.push_back(text); });
    CommentRecorder notes;
    ReportRecorder reports;
    ADumpContext(nullptr).printf("debugger");
    ADumpContext(nullptr, ADumpContext::None).printf("nowhere");
    ADumpContext(nullptr, ADumpContext::Journal).printf("journal");
    // With Warning set the text becomes a warning and does not arrive as a journal comment too.
    ADumpContext(nullptr, ADumpContext::Journal | ADumpContext::Warning).printf("warning");
    EXPECT_THAT(s_debugger, ElementsAre(AString("debugger")));
    EXPECT_THAT(notes.comments, ElementsAre(AString("journal")));
    EXPECT_THAT(reports.warnings, ElementsAre(AString("warning")));
}

TEST(ADumpContext, KeepsLinesWholeThatSeveralThreadsWrite) {
    const CString path = inTestFolder(u"dump.txt");
    {
        ADumpContext dc(new CStdioFile(path, CFile::modeCreate | CFile::modeWrite));
        std::vector<std::thread> threads;
        for (const char* const line : {"wall\n", "door\n", "roof\n", "beam\n"})
            threads.emplace_back([&dc, line] {
                for (int i = 0; i < 1000; ++i) dc.print(line);
            });
        for (std::thread& thread : threads) thread.join();
    }
    const std::string text = contentOf(path);
    // 4 threads x 1000 lines x 5 characters. All lines are equally long, so the newlines must
    // stand at 4, 9, 14 and so on.
    EXPECT_EQ(text.size(), 20'000u);
    for (std::size_t at = 4; at < text.size(); at += 5) ASSERT_EQ(text[at], '\n');
}

TEST(ADumpContext, GoesOnWhenTheDiskIsFull) {
    ADumpContext dc(new CStdioFile(inTestFolder(u"dump.txt"), CFile::modeCreate | CFile::modeWrite));
    const FullDisk disk(100);
    EXPECT_NO_THROW(dc.print(AString(u'x', 40'000)));
    dc.print("more");
    EXPECT_NO_THROW(dc.Flush());
}
