/*
 * Checks the journal hints in both directions, and how options behave while a journal is played.
 * HintArchive stands in for the journal: it writes a record to a file or feeds it one prepared
 * text. The recording test starts from a broadcast and looks at the written text; the playback
 * tests look at the options during playback and, where it matters, after it or after a restart.
 */
#include "Bedrock/Options/Settings/OptionsJournalHints.h"

#include "Bedrock/Journal/Records/JournalDataClass.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Bedrock/Options/Settings/OptionBroadcasts.h"
#include "Bedrock/Options/Settings/TempDimTextFontSize.h"
#include "Platform/Files/CStdioFile.h"
#include "Testing/CommentRecorder.h"
#include "Testing/PlayingJournal.h"
#include "Testing/TestInstallation.h"

namespace {

// Writes into the file "hints.txt", or reads one text.
class HintArchive final : public FileArchiveBase {
public:
    HintArchive() { isStoring(true); }
    explicit HintArchive(const AString& text) : m_text(text) {}
    ~HintArchive() override = default;

private:
    ADumpContext& jdc() override { return m_dc; }
    // Gives the same text for each string asked for, which is enough because each record transfers
    // just one.
    void deserialize_string(AString& value) override { value = m_text; }

    ADumpContext m_dc{new CStdioFile(testPath(u"hints.txt"), CFile::modeCreate | CFile::modeWrite)};
    AString m_text;
};

void serialize(JournalData& hint, HintArchive&& archive) {
    JournalEntryWrapper entry(archive, InvolvementWaypoints::Command, /*spaceAfter=*/false, /*usage=*/false);
    hint.serialize(entry);
}

// Takes the steps of a playback in their order: create the record by its class name, read it, then
// execute it.
void play(const TCHAR* className, const AString& text) {
    JournalData& hint = *JournalDataClass::getClass(className)->instantiate();
    serialize(hint, HintArchive(text));
    hint.executeDirective();
}

} // namespace

TEST(OptionsJournalHints, RecordTemplatesWithTokensWhenTheDisciplinesChange) {
    struct Recording final : JournalMgrBase {
        // Writes the hint at once, so the file can be examined as soon as the broadcast returns.
        bool lookAhead(JournalData* hint, bool, bool, bool) override {
            serialize(*hint, HintArchive());
            return true;
        }
    } journal;
    install();
    makeFile(testPath(u"Data\\a.ozt"));
    loadOptions("[DirectoriesENU]\nDefaultTemplate=A=..\\Data\\a.ozt, B=b.ozt\n");
    BroadcastDisciplineOptionChange().broadcast();
    EXPECT_THAT(contentOf(testPath(u"hints.txt")), testing::HasSubstr("\"A=$Data\\a.ozt, B=b.ozt\""));
}

TEST(OptionsJournalHints, HoldOnlyWhileTheJournalIsPlayed) {
    install();
    const AString own = makeFile(testPath(u"Program\\own.ozt")),
                  recorded = makeFile(testPath(u"Data\\a.ozt"));
    const Options& options = loadOptions("[DirectoriesENU]\nDefaultTemplate=own.ozt\n");
    {
        // The inner block limits the playback: when this object is destroyed, the user's own
        // values must be back.
        const PlayingJournal playing;
        const CommentRecorder journal;
        // Only a.ozt was created, so "Lost" has to be reported with its recorded path and left out
        // of the list.
        play(u"JournalDefaultTemplate", u"Lost=$Data\\lost.ozt, A=$Data\\a.ozt");
        play(u"JournalDefaultViewDiscipline", u"Plumbing");
        EXPECT_THAT(journal.comments, testing::Contains(AString(u"   $Data\\lost.ozt cannot be found")));
        EXPECT_TRUE(options.getDefaultTemplates() == NamedPaths{NamedPath(u"A", recorded)});
        EXPECT_EQ(options.getDefaultViewDisciplineIndex(), 4);
    }
    EXPECT_EQ(options.getFirstDefaultTemplate(), own);
    EXPECT_EQ(options.getDefaultViewDiscipline(), u"Coordination");
}

TEST(Options, InAPlaybackLeaveTheUsersTabsAloneAndDrawAsTheJournalDid) {
    install();
    Options& options = loadOptions("[Graphics]\nTempDimFontSizeInPoints=12\nUseGraphicsHardware=0\n");
    PlayingJournal playing;
    // During playback the setter succeeds and the getter shows the new value, but options loaded
    // afresh still say true, so the profile was not changed.
    EXPECT_TRUE(options.setStayOnModifyTabInFamily(false));
    EXPECT_FALSE(options.getStayOnModifyTabInFamily());
    EXPECT_TRUE(restarted()->getStayOnModifyTabInFamily());
    // The profile says 0, which is Software, but playback uses hardware mode regardless.
    EXPECT_EQ(options.getUseGraphicsHardware(), HardwareMode::Hardware);
    EXPECT_EQ(TempDimTextFontSize::getTempDimTextFontSizeInPoints(), 12);
    // One step below 1.908, the first version that draws with the user's size, so the fixed 8.5
    // applies instead of 12.
    playing.version = "1.907";
    EXPECT_EQ(TempDimTextFontSize::getTempDimTextFontSizeInPoints(), 8.5);
}
