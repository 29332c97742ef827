/*
 * Checks how a command line is split into words, and how child processes start, end and report
 * their exit status.
 */
#include "Platform/System/ChildProcess.h"

#include "Testing/PrintText.h"

#include <fcntl.h>

TEST(CommandLineToArgvW, FollowsTheQuotingRules) {
    const struct {
        const TCHAR* line;
        std::vector<CString> words;
    } cases[] = {
        {u"  ", {}},
        {uR"("C:\a b\" x  "y z" "")", {uR"(C:\a b\)", u"x", u"y z", u""}},
        {uR"(p a\\b "c\\" d\"e)", {u"p", uR"(a\\b)", uR"(c\)", uR"(d"e)"}},
        {uR"(p "a=\"b\\\" c" "open end)", {u"p", uR"(a="b\" c)", u"open end"}},
    };
    for (const auto& [line, words] : cases) EXPECT_EQ(CommandLineToArgvW(line), words);
}

TEST(ChildProcess, ReportsHowItEndedAndInheritsNoFiles) {
    const auto run = [](const CString& script) {
        return platform::ChildProcess(u"C:\\bin\\sh", {u"sh", u"-c", script}).wait();
    };
    EXPECT_EQ(run(u"exit 3"), 3);
    // A death by signal is reported as 128 plus the signal's number, as shells do: 128 + 9 = 137.
    EXPECT_EQ(run(u"kill -9 $$"), 137);
    // dup2 makes 40 without the close-on-exec flag, so a plain exec would hand it on.
    ASSERT_EQ(dup2(open("/dev/null", O_RDONLY), 40), 40);
    EXPECT_EQ(run(u"test -e /proc/$$/fd/40"), 1);
    EXPECT_FALSE(platform::ChildProcess(u"sh", {u"sh"}).isStarted()) << "PATH is not searched";
}
