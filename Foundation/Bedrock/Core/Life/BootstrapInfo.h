// What the library determined while it was loaded, before its other objects were constructed: where it and
// the process were started, which folders the command line names, and where journals and settings are kept.
#pragma once

#include "Bedrock/Core/Ownership/Latch.h"
#include "Bedrock/Core/Text/AString.h"

struct BootstrapInfo {
    int phase = 1; // of the steps that fill it; 0 when all are done
    Latch<AString> startupProblem;

    AString executableName;
    AString executablePath;
    AString startDirectory;
    AString journalFolderArg;    // of the journal that is the first argument
    AString testConfigFolderArg; // of the test configuration that is the first argument
    AString installedDirectory;
    AString registryRoot;
    AString repositoryKey;
    AString identityIniPath;
    AString clientIniPath;
    AString journalsFolder; // the user's
    AString branchString;
    AString versionString;

    bool realInstall = false;
    bool realUIlessInstall = false;
    bool hosted = false;

    // Fills the record, step by step, from the system's and the library's own services.
    void run();
    void makeJournalsFolder();
    // Sets `version` to the product version of the program or library at `path`; leaves it unchanged if there
    // is none.
    static void readProductVersion(AString& version, const AString& path);

    // The folder that a journal or a test configuration was started from, else the current folder at the
    // start.
    const AString& configurationFolder() const;
};

// An empty record before the library is loaded and after it is unloaded.
const BootstrapInfo& bootstrapInfo();
// Sets the record that `bootstrapInfo` returns; null withdraws it.
void publishBootstrapInfo(const BootstrapInfo* info);
