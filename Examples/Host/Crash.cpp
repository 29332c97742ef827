// A program that crashes says so by its exit code, and leaves a journal and a dump file that tell what
// happened.
#include "Host.h"

#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Options/Folders/AutoName.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <sys/wait.h>

namespace fs = std::filesystem;

void crash(const fs::path& folder) {
    const AString journal = (folder / "journal.txt").u16string().c_str();
    AutoName::setJournalHomeDirectory(folder.u16string().c_str()); // for the dump file too
    logging().recordingJournalFilename(journal);
    ManageLogging::changeActiveLog(makeOwner<CStdioFile>(journal, CFile::modeCreate | CFile::modeWrite));
    systemHooks().hookUnhandledExceptionsInUIless();
    *static_cast<volatile int*>(nullptr) = 1;
}

void showCrash() {
    const fs::path folder = hostFile("crash"), program = fs::read_symlink("/proc/self/exe");
    fs::create_directory(folder);
    const int status = std::system(("'" + program.string() + "' --crash '" + folder.string() + "'").c_str());
    std::printf("A program that crashed ended with code %d\n", WEXITSTATUS(status));
    check(WIFEXITED(status) && WEXITSTATUS(status) != 0, "the crash is handled");
    printFile(folder / "journal.txt");
    for (const fs::directory_entry& file : fs::directory_iterator(folder))
        if (file.path().extension() == ".dmp") std::printf("lldb -c %s shows where\n", file.path().c_str());
}
