// What the library settled while it was loaded, before any other of its objects was made: where it and the
// process were started, which folders the command line names, where journals and settings of this session
// live.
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
    // The product version that a program or a library names; without one the text stays.
    static void readProductVersion(AString& version, const AString& path);

    // The folder that a journal or a test configuration was started from, else the current folder at the
    // start.
    const AString& configurationFolder() const;
};

// An empty record before the library is loaded and after it is unloaded.
const BootstrapInfo& bootstrapInfo();
// Makes a record the one that all read; null takes it away.
void publishBootstrapInfo(const BootstrapInfo* info);
