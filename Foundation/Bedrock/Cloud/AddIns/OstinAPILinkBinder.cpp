#include "Bedrock/Cloud/AddIns/OstinAPILinkBinder.h"

#include "Bedrock/Cloud/AddIns/AddInId.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Managers/Libraries/ADynamicLinkLibrary.h"
#include "Bedrock/Options/Folders/AutoName.h"
#include "Bedrock/Storage/Files/FileUtil.h"

namespace {

struct Binding {
    ADynamicLinkLibrary link;
    ADynamicLinkLibrary macros;
    bool isDecided = false;
    bool isAvailable = false;
};

Binding& binding() { return sharedInstance<Binding>(); }

// Null, after a fatal diagnostic, if the library lacks it.
template <class Function> Function* entryPoint(const ADynamicLinkLibrary& library, const char* name) {
    return reinterpret_cast<Function*>(library.getProcAddress(name, /*mayFail=*/false));
}

bool canCallMacros() { return OstinAPILinkBinder::isAPIEnabled() && binding().macros.isLoaded(); }

} // namespace

constinit bool OstinAPILinkBinder::m_apiStarted = false;
constinit bool OstinAPILinkBinder::m_enableMacrosAPI = false;

bool OstinAPILinkBinder::isAPIEnabled() {
    Binding& state = binding();
    if (!std::exchange(state.isDecided, true)) state.isAvailable = loadLibraries();
    return state.isAvailable;
}

bool OstinAPILinkBinder::loadLibraries() {
    const AString folder = AutoName::installedDirectory() + u"\\";
    const bool isLinkLoaded = binding().link.loadLibrary(folder + u"OstinAPILink.dll", /*mayFail=*/true);
    const AString macrosPath = folder + u"OstinAPIMacrosInterop.dll";
    if (FileUtil::fileExists(macrosPath)) {
        binding().macros.loadLibrary(macrosPath, /*mayFail=*/true);
        m_enableMacrosAPI = true;
    }
    return isLinkLoaded;
}

void OstinAPILinkBinder::ostinAPIDBAppStartup(MFCApp* app) {
    ostinAPIDBAppStartupInternal(app);
    ostinAPIDBAppMacrosStartupInternal(app);
    raiseAPIStartupCompletedEvent();
}

void OstinAPILinkBinder::ostinAPIDBAppShutdown() {
    if (!isAPIEnabled()) return;
    static auto* const shutDown = entryPoint<void()>(binding().link, "ostinAPIDBAppShutdown");
    if (shutDown) shutDown();
    ostinAPIDBAppMacrosShutdownInternal();
    binding().isAvailable = false;
    m_apiStarted = false;
}

void OstinAPILinkBinder::ostinAPIDBAppStartupInternal(MFCApp* app) {
    if (!isAPIEnabled()) return;
    static auto* const startUp = entryPoint<void(MFCApp*)>(binding().link, "ostinAPIDBAppStartup");
    if (!startUp) return;
    startUp(app);
    m_apiStarted = true;
}

void OstinAPILinkBinder::ostinAPIDBAppMacrosStartupInternal(MFCApp* app) {
    if (!canCallMacros()) return;
    static auto* const startUp = entryPoint<void(MFCApp*)>(binding().macros, "ostinAPIDBAppMacrosStartup");
    if (startUp) startUp(app);
}

void OstinAPILinkBinder::ostinAPIDBAppMacrosShutdownInternal() {
    if (!canCallMacros()) return;
    static auto* const shutDown = entryPoint<void()>(binding().macros, "ostinAPIDBAppMacrosShutdown");
    if (shutDown) shutDown();
}

void OstinAPILinkBinder::raiseAPIStartupCompletedEvent() { APIStartupCompleted(isAPIEnabled()).raise(); }

bool OstinAPILinkBinder::getAddInNameFromDoc(const ADocument* document, const AddInId& id, AString* name) {
    if (!isAPIEnabled()) return false;
    static auto* const getName =
        entryPoint<bool(const ADocument*, AddInId, AString*)>(binding().link, "getAddInNameFromDoc");
    return getName && getName(document, id, name);
}

bool OstinAPILinkBinder::ostinAddin_IsDBAddInActive() {
    if (!isAPIEnabled()) return false;
    static auto* const isActive = entryPoint<bool()>(binding().link, "ostinAddin_IsDBAddInActive");
    return isActive && isActive();
}

void OstinAPILinkBinder::initializeAddInManagerDB() {
    if (!isAPIEnabled()) return;
    static auto* const initialize = entryPoint<void()>(binding().link, "initializeAddInManagerDB");
    if (initialize) initialize();
}

void OstinAPILinkBinder::raiseAPITypedException(ApplicationException& exception) {
    if (!isAPIEnabled()) return;
    const FARPROC raise =
        binding().link.getProcAddress("raiseTypedManagedApplicationException", /*mayFail=*/true);
    if (!raise)
        return dbgWarn("Could not locate 'raiseTypedManagedApplicationException' function in OstinAPILink");
    reinterpret_cast<void (*)(ApplicationException&)>(raise)(exception);
}
