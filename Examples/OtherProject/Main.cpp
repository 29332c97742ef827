// A program that uses the installed libraries. It loads a module by its name, saves a model with the module's
// parts, draws the model's picture and records a journal. Then a second process loads it all. It ends with
// code 0 if all of that worked.
#include "../Host/ModelStorage.h"
#include "Bedrock/Core/Life/DllStatics.h"
#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Bedrock/Journal/Writing/JournalEntryWrapper.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"
#include "Bedrock/Managers/Life/ManageManagers.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Tasks/Pool/ManageThreadPool.h"
#include "Facade.h"
#include "PartEvents.h"
#include "Picture.h"
#include "Platform/Files/Paths.h"

#include <cstdio>
#include <fstream>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr char modelFile[] = "facade.model";

bool check(bool holds, const char* what) {
    std::printf("%s: %s\n", holds ? "ok" : "FAILED", what);
    return holds;
}

// Until a journal is open, warnings are lost. Returns its native path.
std::string openJournal() {
    AutoName::onStartJournaling(/*force=*/false);
    return platform::toNative(ManageLogging::openNumberedJournal(u"journal"));
}

void recordCommand(const TCHAR* command) {
    // Or the journal of a long day loses warnings.
    logging().flushComments();
    const SafeArchiveScope journal;
    JournalEntryWrapper entry(journal(), InvolvementWaypoints::Command, /*spaceAfter=*/true, /*usage=*/true);
    entry.addStringAttribute(InvolvementStringAttributes::StringValue1, command, /*quote=*/true,
                             /*separator=*/false, /*respectMute=*/true, /*silent=*/false);
}

bool startModule(ADynamicLinkLibrary& module) {
    if (!module.loadLibrary("Rails.dll", /*mayFail=*/true)) return false;
    module.getProcAddress("startRails", /*mayFail=*/false)();
    return true;
}

bool save() {
    std::remove("photo.png");
    if (!check(writePicture(u"photo.png", brick), "the photo is written")) return false;
    const Owner<Facade> facade = makeFacade("photo.png");
    std::remove("photo.png"); // the model keeps the picture

    AddParts offer;
    offer.raise();
    facade->m_parts = std::move(offer.m_parts);

    recordCommand(u"SaveFacade");
    saveModel(*facade, modelFile);
    return check(drawnColorOf(*facade) == brick, "the photo is drawn");
}

bool load(const char* journalOfTheSave) {
    const Owner<Facade> facade = loadModel<Facade>(modelFile);
    if (!check(facade && facade->m_parts.size() == 1, "the facade is loaded with its part")) return false;

    DescribePart question(*facade->m_parts[0]);
    question.raise();
    std::printf("The part is %s\n", StringUtil::toUtf8(question.m_description).c_str());

    std::ifstream file(journalOfTheSave);
    const std::string journal{std::istreambuf_iterator<char>(file), {}};

    return check(question.m_description == u"a sound rail, 1.1 m high, to (3, 4)",
                 "the part and its entity") &&
           check(facade->m_units->getDisplayUnitType() == DisplayUnitType::DUT_METERS, "the units") &&
           check(facade->m_bounds.getMaximumPoint()[2] == 8, "the bounds") &&
           check(drawnColorOf(*facade) == brick, "the loaded photo is drawn") &&
           check(journal.find("Jrn.Command \"SaveFacade\"") != journal.npos, "the journal has the command") &&
           check(journal.find("DBG_WARN") == journal.npos, "the journal has no warning");
}

bool loadInASecondProcess(char* program, std::string journal) {
    char* const arguments[] = {program, journal.data(), nullptr};
    pid_t child = 0;
    int status = -1;
    std::fflush(stdout);
    if (posix_spawn(&child, "/proc/self/exe", nullptr, nullptr, arguments, environ) == 0)
        waitpid(child, &status, 0);
    return status == 0;
}

} // namespace

int main(int argc, char** argv) {
    InitBedrockDLL();
    // An application with a user interface calls getManageUI().onApplicationOpen(true) here, or its journals
    // go to the folders of a client program.
    const std::string journal = openJournal();
    ManageThreadPool::singleton().onApplicationOpen(); // first: managers start tasks on its workers
    manageManagers().initAll();
    manageManagers().initDesktop();
    ARasterImage::initializePictor();

    // Before the first model is saved or loaded, which fixes the set of persistent classes.
    ADynamicLinkLibrary rails;
    const bool worked = check(startModule(rails), "the module is loaded") &&
                        (argc > 1 ? load(argv[1]) : save() && loadInASecondProcess(argv[0], journal));

    ARasterImage::destroyPictor();
    manageManagers().exitAll();
    manageManagers().afterExitAll();
    return worked ? 0 : 1;
}
