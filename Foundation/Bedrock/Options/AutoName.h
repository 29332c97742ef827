// Where the product keeps its files, and how it names new ones. Folders are looked up once and stay as they
// were found.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Core/Text/AString.h"

class AutoName : public Published<AutoName, Manage> {
public:
    const char* getManagerName() const override { return "AutoName"; }
    static void establishPrecursors();

    static const AString& installedDirectory();
    static const AString& getProductExecutableName();
    static const AString& getProductExecutablePath();
    static const AString& vmkVersionString();
    static const AString& vmkBranchString();
    static AString getProductReleaseName(bool releasedForm);
    static AString getProductReleaseNumber(bool releasedForm);
    static AString getProductTLA();
    static AString getProductMarketingName() { return "Ostin"; }

    // The folder of the journal that is being played back, if one is; `home` asks for the folder of this
    // session's own journal. Empty before journaling starts.
    static AString journalDirectory(bool home);
    static void setJournalHomeDirectory(const AString& folder);
    // For what diagnostics write: beside the journal, and before there is one where the user's journals go.
    static AString dumpDirectory();
    // Forced journaling keeps to the current folder.
    static void onStartJournaling(bool force);
    static bool forceJournalingPaths();
    static AString getProjectsTopDir(); // "Journals" beside the installation, else the current folder

    // Both are empty when the user has no folder for data, as without a home folder or with one that is
    // read-only.
    static AString getCurrentUsersDataFilePath();
    static AString getOstinIniFilename();

    // The path for a new file "name.0007.ext", or "name.0002.0007.ext" with a first number. Without a number,
    // the one after the highest in the folder. Nothing is created: open it with `modeNew`, since another
    // session may take the same name, and ask again when it did.
    static AString newFile(const AString& folder, const AString& name, const AString& extension,
                           int number = -1, int firstNumber = -1);

    // The path of the journal being recorded, after which dump files are named; empty when there is none.
    static AString getMiniDumpJournalName();

private:
    AString m_journalHome;
    bool m_forceJournalingPaths = false;
    AString m_projectsTopDir;
    AString m_currentUsersDataFolder;
    Latch<AString> m_productIni;
};

inline AutoName& autoName() { return AutoName::singleton(); }
