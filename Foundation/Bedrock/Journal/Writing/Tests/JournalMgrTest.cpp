/*
 * Checks which manager is current as managers come and go, how muting nests, and which files count
 * as journals. Managers register themselves when created, so the tests only create and destroy
 * them.
 */
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Testing/FileContent.h"
#include "Testing/PrintText.h"
#include "Testing/ReportRecorder.h"

TEST(JournalMgr, NewestOneIsCurrentInWhateverOrderTheyGo) {
    JournalMgrBase* const standIn = getJournalMgr();
    auto a = makeOwner<JournalMgrDummy>();
    auto b = makeOwner<JournalMgrDummy>();
    auto c = makeOwner<JournalMgrDummy>();
    // Removes one from the middle, so that after c the current one must be a, not the destroyed b.
    b.destroy();
    EXPECT_EQ(getJournalMgr(), c.get());
    c.destroy();
    EXPECT_EQ(getJournalMgr(), a.get());
    a.destroy();
    EXPECT_EQ(getJournalMgr(), standIn);
}

TEST(JournalMgr, IsMuteWhileAScopeSaysSo) {
    {
        const JournalMgrBase::Mute outer(1);
        { const JournalMgrBase::Mute inner(2); }
        EXPECT_TRUE(getJournalMgr()->isMute());
    }
    EXPECT_FALSE(getJournalMgr()->isMute());
}

// The extension counts too, in either case: "journal" begins with an apostrophe but is refused.
// Only the missing file causes a warning.
TEST(JournalMgr, RecognisesAJournalByItsFirstCharacter) {
    writeContent(inTestFolder(u"journal.0001.TXT"), "' 0:< comment");
    writeContent(inTestFolder(u"notes.txt"), "notes");
    writeContent(inTestFolder(u"empty.txt"), "");
    writeContent(inTestFolder(u"journal"), "'");
    const ReportRecorder reports;
    EXPECT_TRUE(JournalMgrBase::isJournalFile(inTestFolder(u"journal.0001.TXT")));
    for (const TCHAR* const name : {u"notes.txt", u"empty.txt", u"journal"})
        EXPECT_FALSE(JournalMgrBase::isJournalFile(inTestFolder(name)));
    EXPECT_FALSE(JournalMgrBase::isJournalFile(u".txt"));
    EXPECT_TRUE(reports.warnings.empty());
    EXPECT_FALSE(JournalMgrBase::isJournalFile(inTestFolder(u"missing.txt")));
    EXPECT_EQ(reports.warnings.size(), 1u);
}
