/*
 * Runs one test per combination of switches, from the private settings through the modes to the
 * lines of the log summary. Each case builds its own MarshallingOptions instead of using the
 * shared one, and calls onInitManagers() directly without a broadcast.
 */
#include "Bedrock/Options/Switches/MarshallingOptions.h"

#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PrintText.h"
#include "Testing/PrivateSettings.h"

#include <algorithm>

namespace {

using enum MarshallingMode;

struct Case {
    const char* switches;
    MarshallingMode hostDocElements, contentDocs, contentDocElements;
    bool compactCaching;
    std::vector<AString> logSummary;
    // Makes the test framework show the switches as the parameter of a failing case.
    friend void PrintTo(const Case& test, std::ostream* out) { *out << test.switches; }
};

class Marshalling : public testing::TestWithParam<Case> {};

TEST_P(Marshalling, FollowsFromTheSwitches) {
    std::string settings = GetParam().switches;
    // Blanks separate the switches in a case; as line breaks they make each switch an entry of the
    // section.
    for (char& character : settings)
        if (character == ' ') character = '\n';
    setPrivateSettings("[Marshalling]\n" + settings);
    MarshallingOptions options;
    options.onInitManagers();
    EXPECT_EQ(options.hostDocElementsMode(), GetParam().hostDocElements);
    EXPECT_EQ(options.contentDocsMode(), GetParam().contentDocs);
    EXPECT_EQ(options.contentDocElementsMode(), GetParam().contentDocElements);
    EXPECT_EQ(options.shouldEngageCompactCaching(), GetParam().compactCaching);

    // Must exist before the flush, which sends the summary to the journal as comments.
    CommentRecorder journal;
    getLogSummary().flushSummary();
    const auto group = std::ranges::find(journal.comments, AString(".Marshalling"));
    // Compares only as many lines as the case lists, so an empty list leaves the lines unchecked.
    EXPECT_EQ(std::vector(group + 1, group + 1 + GetParam().logSummary.size()), GetParam().logSummary);
}

// The lines are expected in alphabetical order, not in that of the report calls. The third and
// fifth cases are contradictory, with masks 34 and 4, and so give the same modes as no switches at
// all.
INSTANTIATE_TEST_SUITE_P(
    Options, Marshalling,
    testing::Values(
        Case{"", CompactCache, CompactCache, CompactCache, true, {"...CompactCaching = 1 (Enabled)"}},
        Case{"ExpandAll=1",
             ExpandOnly,
             ExpandOnly,
             ExpandOnly,
             false,
             {"...CompactCaching = 0 (Disabled)", "...ContentDocElementsMode = 1 (ExpandOnly)",
              "...ContentDocsMode = 1 (ExpandOnly)", "...HostDocElementsMode = 1 (ExpandOnly)",
              "...OptionsCombo = 0 (Valid)"}},
        Case{"ExpandAll=1 ExpandAllContentDocs=1",
             CompactCache,
             CompactCache,
             CompactCache,
             true,
             {"...CompactCaching = 1 (Enabled)"}},
        Case{"RecompressAllElements=1 ExpandAllElements=1",
             ExpandThenCompactCache,
             CompactCache,
             ExpandThenCompactCache,
             true,
             {}},
        Case{"RecompressAllElements=1", CompactCache, CompactCache, CompactCache, true, {}},
        Case{"ExpandContentDocElements=1", CompactCache, CompactCache, ExpandOnly, true, {}}));

} // namespace
