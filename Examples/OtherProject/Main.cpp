// A program that uses the installed libraries: it starts the managers, opens a journal, loads a module of its
// own, and writes and reads a picture. It ends with code 0 if all of that worked.
#include "Bedrock/Core/Life/DllStatics.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "MoveWall.h"
#include "Picture.h"

#include <cstdio>

namespace {

// Until a journal is open, warnings are lost.
void openJournal() {
    AutoName::onStartJournaling(/*force=*/false);
    const AString path = AutoName::newFile(AutoName::journalDirectory(/*home=*/true), u"journal", u"txt");
    ManageLogging::changeActiveLog(
        makeOwner<CStdioFile>(path, CFile::modeCreate | CFile::modeNew | CFile::modeWrite));
    logging().recordingJournalFilename(path);
}

bool moduleRefusesToMoveTheWall() {
    ADynamicLinkLibrary rails;
    if (!rails.loadLibrary("Rails.dll", /*mayFail=*/true)) return false;
    rails.getProcAddress("startRails", /*mayFail=*/false)();

    MoveWall question;
    question.raise();
    std::puts(question.getRetval() ? "The wall is moved" : "The wall stays");
    return !question.getRetval();
}

} // namespace

int main() {
    InitBedrockDLL();
    openJournal();
    ManageThreadPool::singleton().onApplicationOpen(); // first: managers start tasks on its workers
    manageManagers().initAll();
    manageManagers().initDesktop();

    const bool worked = moduleRefusesToMoveTheWall() && pictureComesBack();
    if (!worked) dbgWarn("The example did not work");

    manageManagers().exitAll();
    manageManagers().afterExitAll();
    return worked ? 0 : 1;
}
