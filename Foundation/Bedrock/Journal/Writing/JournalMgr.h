// The application records and plays journals; the library reaches it through this interface. Of several
// managers the newest is the current one. While the application has none, one stands in that records and
// plays nothing.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Text/AString.h"

enum class JournalCommentOutput : std::int32_t;
enum class JournalState : std::int32_t; // the application's
class JournalData;
class JournalError;
class JournalFile; // the application's
class ZQHEntryWrapperInterface;

// What the application reports usage data through.
class InvolvementInterfaceBase {
public:
    virtual ~InvolvementInterfaceBase() = default;
};

class JournalMgrBase {
public:
    virtual ~JournalMgrBase() = 0;

    virtual void initialize() {}

    // Return whether the journal being played continues with this record, or with one of this name.
    virtual bool lookAhead(JournalData* data, bool first, bool second, bool third);
    virtual bool peekAhead(const AString& name, bool flag);
    virtual void dropHint(JournalData*) {}
    virtual void dropDirective(JournalData*) {}
    virtual void executeDirectiveIfFound(const AString&) {}
    virtual void executeAvailableDirectives() {}

    virtual AString composeErrorMessage(const JournalError& error);
    virtual void onJournalError(const JournalError& error);

    virtual AString journalizePath(const AString& path) { return path; }
    virtual AString unjournalizePath(const AString& path, bool) { return path; }
    virtual AString getCurrentlyPlayingFolder() { return {}; }
    virtual bool filePlayingIsOlderThan(const char*) { return false; }
    virtual AString reverseLookupIDS(const AString&) { return {}; }
    virtual bool journalVersionIsFromFile() { return false; }
    virtual bool isJournalRecording() { return false; }

    // Empty when the entry is no usage data.
    virtual Owner<ZQHEntryWrapperInterface> createZQHEntryWrapperInterface(JournalCommentOutput output);
    virtual Owner<ZQHEntryWrapperInterface> createZQHEntryWrapperInterface(bool usage);
    virtual Owner<InvolvementInterfaceBase> createInvolvementInterface() { return {}; }

    JournalFile* filePlaying() const { return m_filePlaying; }
    JournalFile* fileRecording() const { return m_fileRecording; }
    void filePlaying(JournalFile* file) { m_filePlaying = file; }
    void fileRecording(JournalFile* file) { m_fileRecording = file; }
    bool isInRegressionOrPlayback() const { return m_filePlaying || m_apiRegression; }
    bool isMute() const { return m_muteCount > 0; }
    // Writes the errors of the run into the journal. Sets `firstErrorLine` to the line of the first, or -1.
    void reportSessionDiagnostics(int* firstErrorLine);

    // Mutes the current manager until the end of the scope.
    class Mute {
    public:
        explicit Mute(int amount);
        Mute(const Mute&) = delete;
        Mute& operator=(const Mute&) = delete;
        ~Mute();

    private:
        int m_amount;
    };

    // Whether it is a ".txt" file that begins with a comment, as every journal does.
    static bool isJournalFile(const AString& path);

protected:
    JournalMgrBase();
    JournalMgrBase(const JournalMgrBase&) = default; // a copy does not become current
    JournalMgrBase& operator=(const JournalMgrBase&) = default;

    virtual void launchJournal(const AString&, bool, bool) {}
    virtual void setPlayingState(JournalState) {}
    virtual void stopPlayback() {}
    virtual void stopRecording() {}
    virtual void startJournaling(const AString&) {}
    virtual void stopJournaling() {}
    virtual void onApplicationOpen() {}
    virtual void onApplicationClose() {}
    virtual void onWorkerOpen() {}
    virtual void onWorkerClose() {}
    virtual void onCommandPlayback(const AString&) {}
    virtual void onCommandRecord() {}
    virtual void onCommandStop() {}
    void turnOnAPIRegression() { m_apiRegression = true; }

private:
    friend class ManageJournals; // gives the application's commands
    int m_muteCount = 0;
    JournalFile* m_filePlaying = nullptr;
    JournalFile* m_fileRecording = nullptr;
    JournalMgrBase* m_previous = nullptr;
    bool m_apiRegression = false;
};

class JournalMgrDummy final : public JournalMgrBase {};

JournalMgrBase* getJournalMgr(); // never null
