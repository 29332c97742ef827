// A note and a warning on their way: the journal, the application's dialog, and the counts in the log
// summary.
#include "Host.h"

#include "Bedrock/Diagnostics/Measures/MemoryStatistics.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Files/Paths.h"
#include "Platform/System/System.h"

#include <algorithm>
#include <cstdio>

namespace fs = std::filesystem;

namespace {

DbgWarnAction showWarning(const AString& text, const AString&, const AString&, const AString& file, int line,
                          const AString&, bool, DbgWarnSeverity) {
    std::printf("The dialog shows: %s (%s, line %d)\n", platform::utf8(text.astr()).c_str(),
                platform::utf8(file.astr()).c_str(), line);
    return DbgWarnAction::Ignore; // this place in the code, from now on
}

// What this program holds in memory, and which of its libraries is the largest.
void lookAtMemory() {
    dumpMemoryStats();
    const auto libraries = platform::loadedModules();
    const auto largest = std::max_element(libraries.begin(), libraries.end(),
                                          [](const auto& a, const auto& b) { return a.size < b.size; });
    FYI::fyiComment(AString().format("%d libraries are loaded", int(libraries.size())));
    const AString path(platform::toNative(largest->path).c_str());
    dbgWarn(AString().format("%s takes %I64u KB", path, largest->size / 1024));
}

} // namespace

void showDiagnostics() {
    const fs::path path = hostFile("diagnostics.txt");
    ManageLogging::changeActiveLog(
        makeOwner<CStdioFile>(path.u16string().c_str(), CFile::modeCreate | CFile::modeWrite));
    std::puts("The same warning is raised twice. The user chooses to ignore it, so it appears once.");
    setUIIFunInst_dbgWarn(showWarning);
    dbgAssent(true);                            // without it warnings are written down and not shown
    for (int i = 0; i < 2; ++i) lookAtMemory(); // the second warning ends at the answer to the first
    logging().flushSummary();
    ManageLogging::changeActiveLog({});
    dbgAssent(false);

    printFile(path);
}
