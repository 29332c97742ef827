/*
 * Checks both destinations of an entry: the line in the journal and the calls that reach usage
 * data. journalOf gives the entries a file archive of their own and returns its text, while a
 * UsageMgr on the stack supplies recorders that add to s_usage. The last test calls removePII
 * directly and needs neither.
 */
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Playback/JournalFilter.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Platform/Values/Com.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using Text = InvolvementStringAttributes;
using Waypoint = InvolvementWaypoints;

namespace {

// Shared by all recorders and added to in order of the calls. The exact lists expected below
// assume that it is empty when a test begins.
std::vector<std::string> s_usage;

// Writes down what reaches usage data.
struct RecordedEntry final : ZQHEntryWrapperInterface {
    static void note(const char* what, const AString& value = {}) {
        s_usage.push_back(what + platform::utf8(value.astr()));
    }
    void addState(InvolvementStates, bool) override { note("state"); }
    void addStringAttribute(Text, const AString& value, bool) override { note("text ", value); }
    void addIntAttribute(InvolvementIntAttributes, int value, bool) override {
        note("int ", AString().format("%d", value));
    }
    void addDoubleAttribute(InvolvementDoubleAttributes, double value, bool) override {
        note("double ", AString().format("%g", value));
    }
    // Leaves a trace even without the value, so that a Boolean that should stay out of usage data
    // makes the comparison fail.
    void addBoolAttribute(InvolvementBoolAttributes, bool, bool) override { note("bool"); }
    void startEntry(Waypoint, const AString&, CoreId) override { note("start"); }
    void startGenericEntry(Waypoint, const AString& name) override { note("start ", name); }
    void endEntry() override { note("end"); }
    void reinitialize(bool) override { note("again"); }
};

// Creating one makes it the current manager until it is destroyed, so a test needs only a local
// variable. An entry that is not meant for usage data gets null instead of a recorder; a comment
// gets a recorder whatever its output.
class UsageMgr final : public JournalMgrBase {
    Owner<ZQHEntryWrapperInterface> createZQHEntryWrapperInterface(bool usage) override {
        return Owner<ZQHEntryWrapperInterface>(usage ? new RecordedEntry : nullptr);
    }
    Owner<ZQHEntryWrapperInterface> createZQHEntryWrapperInterface(JournalCommentOutput) override {
        return makeOwner<RecordedEntry>();
    }
};

// What entries write into a journal of their own.
std::string journalOf(const std::function<void(JournalArchiveBase&)>& write) {
    const CString path = inTestFolder(u"journal.txt");
    {
        // The inner block destroys the archive, and with it the file, before the text is read
        // back.
        JournalFileArchive archive(makeOwner<CStdioFile>(path, CFile::modeCreate | CFile::modeWrite));
        write(archive);
    }
    return contentOf(path);
}

// The flags differ on purpose. The first three values are followed by " , " and go to usage data;
// the Boolean ends the line and stays in the journal alone.
void addAll(JournalEntryWrapper& entry, bool respectMute) {
    entry.addStringAttribute(Text::Message, u"Save", true, true, respectMute, false);
    entry.addIntAttribute(InvolvementIntAttributes::Count, 42, 5, true, respectMute, false);
    entry.addDoubleAttribute(InvolvementDoubleAttributes::Scale, 1.5, 0, true, respectMute, false);
    entry.addBoolAttribute(InvolvementBoolAttributes::Value, true, false, respectMute, true);
}

} // namespace

// The width of 5 pads 42 to "   42", which with the blank of the separator makes four blanks. The
// double has six decimals in the journal, but reaches usage data as a number, which the recorder
// prints as 1.5.
TEST(JournalEntryWrapper, WritesOneLineAndReportsItsValues) {
    const UsageMgr mgr;
    EXPECT_EQ(journalOf([](JournalArchiveBase& archive) {
                  JournalEntryWrapper entry(archive, Waypoint::Command, true, true);
                  addAll(entry, true);
              }),
              "Jrn.Command \"Save\" ,    42 , 1.500000 , 1\n");
    EXPECT_THAT(s_usage, ElementsAre("start", "text Save", "int 42", "double 1.5", "end"));
}

// C++ converts a string literal to bool more readily than to a string class. If the constructors
// allowed that here, "Ribbon" would count as a flag and the line would begin with Jrn.Command.
TEST(JournalEntryWrapper, ChoosesTheEntryByTheTypeOfItsArguments) {
    EXPECT_EQ(
        journalOf([](JournalArchiveBase& archive) {
            JournalEntryWrapper(archive, Waypoint::Command, u"Ribbon", true, false).addQuote();
            JournalEntryWrapper(archive, Waypoint::Command, CoreId(u"ID_SAVE", 7), true, false).addQuote();
            JournalEntryWrapper(archive, Waypoint::Command, true, false, false).addQuote(); // unnamed
            // The percent sign must come through as plain text, and the line break must give
            // "sure" an apostrophe of its own.
            JournalEntryWrapper(archive, Waypoint::COMMON_STARTUP, JournalCommentOutput::Always)
                .addComment(Text::Message, u"100%\r\nsure\n", true, false);
            // An entry without a waypoint writes nothing, not even an empty line. The one below
            // writes its line because initialize opens it.
            JournalEntryWrapper(archive, true); // never opened
            JournalEntryWrapper later(archive, true);
            later.initialize(Waypoint::Key, u"Later", false, true);
        }),
        "Jrn.Ribbon \"\nJrn.Command \"\n\"\n' [Jrn.Product Startup] Ozn.Attr.Message: 100%\n'sure "
        "\nJrn.Later\n");
}

// The inner scope ends first, and the archive must stay mute for the outer one. The line then
// holds only its beginning, while usage data get the values as they are: "a,b" arrives whole, not
// split at its comma.
TEST(JournalEntryWrapper, MutedArchiveTakesNoValuesButUsageDataDo) {
    const UsageMgr mgr;
    EXPECT_EQ(journalOf([](JournalArchiveBase& archive) {
                  const JournalArchiveBaseMuteScope outer(archive);
                  { const JournalArchiveBaseMuteScope inner(archive); }
                  JournalEntryWrapper entry(archive, Waypoint::Command, false, true);
                  addAll(entry, true);
                  entry.addDefStringAttribute(Text::Message, u"a,b", true, true, false);
              }),
              "Jrn.Command\n");
    EXPECT_THAT(s_usage, ElementsAre("start", "text Save", "int 42", "double 1.5", "text a,b", "end"));
}

// The results are Basic expressions. A quote is doubled, and a line break becomes vbLf between two
// strings, since a literal cannot span lines. A comma list is cut after each comma and continued
// with " _" on the next line: "a,b,c" gives three pieces, but "a," only one, with no empty piece
// after it.
TEST(JournalEntryWrapper, QuotesTheValuesOfRecords) {
    const struct {
        const TCHAR* text;
        bool commaList;
        const char* written;
    } cases[] = {
        {u"say \"no\"\nnow", false, "\"say \"\"no\"\"\" & vbLf & \"now\""},
        {u"", true, "\"\""},
        {u"a,b,c", true, " _\n         \"a,\" & _\n         \"b,\" & _\n         \"c\""},
        {u"a,", true, " _\n         \"a,\""},
    };
    for (const auto& [text, commaList, written] : cases)
        EXPECT_EQ(journalOf([&](JournalArchiveBase& archive) {
                      JournalEntryWrapper(archive, Waypoint::Command, false, false)
                          .addDefStringAttribute(Text::Message, text, commaList, true, false);
                  }),
                  std::string("Jrn.Command") + written + "\n");
}

// Always reports that there was a comment, but not its text, so the path stays out of usage data.
// ToAttribute sends the text as well. The second list still contains the first two calls.
TEST(JournalEntryWrapper, ReportsOnlyCommentsThatAreMeantForUsageData) {
    const UsageMgr mgr;
    Logging::writeCommentEntry(u"opened C:\\plans\\house.ozn", true, JournalCommentOutput::Always);
    EXPECT_THAT(s_usage, ElementsAre("start", "end"));
    Logging::writeCommentEntry(u"opened a plan", true, JournalCommentOutput::ToAttribute);
    EXPECT_THAT(s_usage, ElementsAre("start", "end", "start", "text opened a plan", "end"));
}

// The number is the place in the order of registration, counted from 0, so {guid-11} becomes |11|
// and {guid-01} becomes |1|. Upper and lower case count as different, which leaves {GUID-01}
// alone.
TEST(JournalEntryWrapper, PutsNewGuidsByTheirOrder) {
    const UsageMgr mgr;
    DebugModes::DebugModeManager::getInstance().setMode(u"RegressionTestCloudBasedWorkflow", true);
    for (int i = 0; i < 12; ++i)
        JournalFilter::registerNewGUIDForJournalSubstitution(AString().format("{guid-%02d}", i));
    AString text = u"{guid-11}, {guid-01} and {GUID-01}";
    EXPECT_EQ(journalOf([&](JournalArchiveBase& archive) {
                  JournalEntryWrapper(archive, Waypoint::Command, true, true)
                      .addStringAttribute(Text::Message, text, false, false, true, false);
              }),
              "Jrn.Command |11|, |1| and {GUID-01}\n");
    // Usage data get the text without substitution; index 0 is "start".
    EXPECT_EQ(s_usage[1], "text " + platform::utf8(text.astr()));
    // Copied first, so that the comparison holds even if encoding changes its argument.
    const AString original = text;
    EXPECT_EQ(JournalFilter::decodeGUIDs(JournalFilter::encodeGUIDs(text)), original);
    EXPECT_EQ(JournalFilter::convert_variant_string(_variant_t(u"|11|")), u"{guid-11}");
}

// The numbers are hashes of the replaced path, so any change to the hash or to where a path ends
// changes them. Only lower-case ".ozn" gets the OZN tag. An ending takes three characters after
// its dot, so "c.html!" leaves "l!" behind. The last case stays as it is: one backslash alone, no
// ending, no name before the ending, and no backslash after the drive.
TEST(JournalEntryWrapper, PutsHashesForPaths) {
    const struct {
        const TCHAR *text, *cleaned;
    } cases[] = {
        {u"open C:\\a\\b.txt, then \\\\srv\\plans_backup now",
         u"open Backup File[1128662531851482513], then Backup Folder[14156313934730141623] now"},
        {u"C:\\plan.ozn", u"OZN[10228315194358729470]"},
        {u"C:\\plan.OZN", u"Backup File[2438149224074388766]"},
        {u"from ..\\..\\home\\ann\\plan.ozn to ..\\a.txt",
         u"from OZN[11696020214123401157] to Backup File[17558015904792077734]"},
        {u"C:\\a.b\\c.html!", u"Backup File[12538997627776737957]l!"},
        {u"\\relative.txt C:\\folder C:\\.txt a:b.txt", u"\\relative.txt C:\\folder C:\\.txt a:b.txt"},
    };
    for (const auto& [text, cleaned] : cases) EXPECT_EQ(JournalEntryWrapper::removePII(text), cleaned);
    // At this length, a search that took time by the square of the length would be noticed.
    // Without an ending the text must come back unchanged.
    const AString million = u"C:\\" + AString(u'x', 1'000'000);
    EXPECT_EQ(JournalEntryWrapper::removePII(million + u".txt"), u"Backup File[8424725856891218118]");
    EXPECT_EQ(JournalEntryWrapper::removePII(million), million);
}
