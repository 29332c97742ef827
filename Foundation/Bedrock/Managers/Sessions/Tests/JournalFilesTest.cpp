/*
 * Tests which old journals are purged, which are spared, and how a journal manager is started and
 * closed. The fixture works in a folder of its own, gives files a chosen age by setting their
 * write time, and gathers the comments on the purge in one string to compare as a whole.
 */
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Managers/Sessions/ManageJournals.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Options/Settings/Options.h"
#include "Bedrock/Storage/Files/FileUtil.h"
#include "Platform/Files/CFile.h"
#include "Platform/Files/FileSystem.h"
#include "Testing/FileContent.h"
#include "Testing/InstalledProgram.h"
#include "Testing/PrintText.h"

#include <filesystem>

namespace {

namespace fs = std::filesystem;

class JournalFiles : public testing::Test {
protected:
    JournalFiles() {
        FileUtil::createDirectory(folder);
        installIn(folder);
        FileUtil::currentDirectory(folder);
        AutoName::setJournalHomeDirectory(folder);
        FYI::setCommentSink(
            [](const AString& text, bool, bool, JournalCommentOutput) { comments += text + u" "; });
    }
    CString path(const char* name) const { return folder + u"\\" + CString(name); }
    bool exists(const char* name) const { return FileUtil::fileExists(path(name)); }
    // The write time is set last, because writing the content makes the file new again.
    void write(const char* name, std::chrono::minutes age = {}) const {
        writeContent(path(name), "'");
        fs::last_write_time(platform::toNative(path(name)), fs::file_time_type::clock::now() - age);
    }
    // journal.000a.txt is the oldest.
    void writeTwelveJournals(int daysOld) const {
        // Index 11 is the letter after "000". It runs from a to l, which makes journal.000a.txt
        // eleven minutes older than journal.000l.txt.
        for (char name[] = "journal.000a.txt"; name[11] <= 'l'; ++name[11])
            write(name, std::chrono::hours(24 * daysOld) + std::chrono::minutes('l' - name[11]));
    }

    const CString folder = inTestFolder(u"Journals");
    // Static because the comment sink captures nothing. It is not cleared between tests, so the
    // expected texts assume that a test starts in a fresh process.
    static inline AString comments;
};

} // namespace

TEST_F(JournalFiles, TheOldestGoWithTheirWorkersLogs) {
    writeTwelveJournals(30);
    // A day older than the lettered ones, so it has to go first, whatever its name.
    write("journal.10000.txt", std::chrono::hours(24 * 31));
    write("journal.crash.txt", std::chrono::hours(24 * 31)); // which the user has named
    // These logs are new. They must go or stay with their journal and not by their own age, which
    // is why the log of 000c survives.
    for (const char* log :
         {"journal.000a.worker1.log", "journal.000a.worker12.log", "journal.000c.worker1.log"})
        write(log);
    manageJournals().purgeOldJournals();
    // Thirteen numbered journals less three leaves ten.
    EXPECT_EQ(comments, u"3 journal(s) aged out. 2 worker log(s) aged out. ");
    EXPECT_FALSE(exists("journal.10000.txt") || exists("journal.000a.txt") || exists("journal.000b.txt"));
    EXPECT_FALSE(exists("journal.000a.worker1.log") || exists("journal.000a.worker12.log"));
    EXPECT_TRUE(exists("journal.000c.txt") && exists("journal.000c.worker1.log"));
    EXPECT_TRUE(exists("journal.crash.txt"));
}

TEST_F(JournalFiles, StayWhileTheUserWantsThem) {
    writeTwelveJournals(9);
    manageJournals().purgeOldJournals();
    getOptionsForWrite()->setJournalShelfCapacity(0);
    getOptionsForWrite()->setJournalShelfLife(30'000);
    manageJournals().purgeOldJournals();
    EXPECT_EQ(comments, u"");
    getOptionsForWrite()->setJournalShelfLife(1);
    manageJournals().purgeOldJournals();
    // Two of the twelve remain even with a capacity of 0.
    EXPECT_EQ(comments, u"10 journal(s) aged out. ");
}

TEST_F(JournalFiles, StayWhileTheyAreWrittenOrPlayed) {
    writeTwelveJournals(30);
    CFile otherSession;
    // The open handle plays another session that is still writing. Of the twelve journals two are
    // due: 000b goes, while 000a cannot be deleted and is reported.
    ASSERT_TRUE(otherSession.Open(path("journal.000a.txt"), CFile::modeWrite | CFile::shareDenyWrite));
    manageJournals().purgeOldJournals();
    EXPECT_EQ(comments, u"1 journal(s) aged out. 1 journal(s) not aged out. ");
    EXPECT_TRUE(exists("journal.000a.txt"));

    // Eleven journals are left, so 000a is still the one too many. With the file closed, only the
    // playback and then the journaling can protect it.
    otherSession.Close();
    {
        struct : JournalMgrBase {
        } player;
        // The address merely serves as a pointer that is not null. There is no journal file behind
        // it, so it must not be dereferenced.
        player.filePlaying(reinterpret_cast<JournalFile*>(&player));
        manageJournals().purgeOldJournals();
    }
    AutoName::onStartJournaling(true);
    manageJournals().purgeOldJournals();
    EXPECT_TRUE(exists("journal.000a.txt"));
}

namespace {

// Writes down the calls it gets. The text is static so that it outlives the recorder, whose
// destructor adds the last word.
class Recorder final : public JournalMgrBase {
public:
    static inline AString calls;
    ~Recorder() override { calls += u"gone "; }

private:
    void startJournaling(const AString& path) override { calls += u"start " + path + u" "; }
    void stopJournaling() override { calls += u"stop "; }
    void onApplicationClose() override { calls += u"close "; }
    void onWorkerClose() override { calls += u"worker close "; }
};

} // namespace

TEST_F(JournalFiles, AreStartedByTheFirstJournalManagerAndClosedOnce) {
    manageJournals().startJournaling(makeOwner<Recorder>(), true, u"..\\script.txt");
    // The temporary path ends with a backslash, the current directory does not. As the directory
    // has changed by now, the relative script path must have been resolved against the journal
    // folder before that.
    EXPECT_EQ(FileUtil::currentDirectory() + u"\\", AString(GetTempPathW()));
    manageManagers().initAll();
    manageManagers().exitAll();
    // The managers have already exited. These two calls must add nothing to the record.
    manageJournals().onWorkerClose();
    manageJournals().stopJournaling();
    EXPECT_EQ(Recorder::calls, AString(u"start " + inTestFolder(u"script.txt") + u" close stop gone "));
}
