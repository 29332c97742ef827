#include "Bedrock/Core/Life/DllStatics.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Managers/Libraries/ADynLinkLibrary.h"
#include "Bedrock/Storage/Resources/ResourceMap.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/ManageTasking.h"
#include "Platform/Threads/Threads.h"

int DllStatics::DllMainFunc(HMODULE module, unsigned reason) {
    switch (reason) {
    case ProcessAttach:
        instance = module;
        if (!initExtensionModule(module)) return 0;
        if (!deferLinkLibrary) makeNewLinkLibrary();
        break;
    case ProcessDetach:
        detachThreadLocals(true);
        termExtensionModule();
        break;
    case ThreadDetach:
        detachThreadLocals(false);
        break;
    }
    return 1;
}

void DllStatics::ThreadFunc(unsigned reason) {
    if (reason == ThreadAttach) {
        const TCHAR* const tag = getMainThreadInfo().getThreadTagStr();
        if (*tag) tasking().tagThisThreadInDllMain(tag);
    }
    if (reason == ThreadDetach) getThreadIdToTagMap().removeFromThreadTagMap(GetCurrentThreadId());
}

void DllStatics::detachThreadLocals(bool isLast) { ThreadLocalSingleton::detachAllFromThread(roots, isLast); }

int DllStatics::initExtensionModule(HMODULE module) {
    if (FYI::g_FyiFilter & FYI::VerboseNotes)
        FYI::fyiComment(AString().format("%hs Initializing!", libraryName), false, false,
                        JournalCommentOutput::WhenVerbose);
    return AfxInitExtensionModule(extensionModule, module);
}

void DllStatics::termExtensionModule() {
    if (FYI::g_FyiFilter & FYI::VerboseNotes)
        FYI::fyiComment(AString().format("%hs Terminating!", libraryName), false, false,
                        JournalCommentOutput::WhenVerbose);
    AfxTermExtensionModule(extensionModule);
}

void DllStatics::makeNewLinkLibrary() {
    Owner<ADynLinkLibrary> library(
        new ADynLinkLibrary(extensionModule, primaryResourceNames, instance, resourceNames));
    if (ResourceMap* const map = library->getResourceMap(); map && projectSetName)
        map->setProjectSetName(projectSetName);
    static_cast<void>(library.relinquish()); // the list of such libraries owns it
}
