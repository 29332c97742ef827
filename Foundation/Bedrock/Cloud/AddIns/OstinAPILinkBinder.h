// Binds the application to the two libraries that implement the add-in interface, "OstinAPILink.dll" and
// "OstinAPIMacrosInterop.dll" in the installation folder. The first call decides whether the interface is
// available and loads them. While it is not, and after shut-down, the operations do nothing and return false.
// Main thread only.
//
// The link library exports these functions as `extern "C"`:
//
//     void ostinAPIDBAppStartup(MFCApp* app);
//     void ostinAPIDBAppShutdown();
//     bool getAddInNameFromDoc(const ADocument* document, AddInId id, AString* name); // false: no name
//     bool ostinAddin_IsDBAddInActive();
//     void initializeAddInManagerDB();
//     void raiseTypedManagedApplicationException(ApplicationException& exception);
//
// and the macros library these:
//
//     void ostinAPIDBAppMacrosStartup(MFCApp* app);
//     void ostinAPIDBAppMacrosShutdown();
#pragma once

#include "Bedrock/Managers/Events/Events.h"

class AddInId;
class ADocument; // the application's
class ApplicationException;
class MFCApp; // the application's

// Raised at the end of `ostinAPIDBAppStartup`, also when the interface is not available.
class APIStartupCompleted : public Event<APIStartupCompleted, ConstEvent> {
public:
    static constexpr char s_name[] = "APIStartupCompleted";
    explicit APIStartupCompleted(bool isAPIEnabled) : m_isAPIEnabled(isAPIEnabled) {}
    bool isAPIEnabled() const { return m_isAPIEnabled; }

private:
    bool m_isAPIEnabled;
};

class OstinAPILinkBinder {
public:
    static bool isAPIEnabled();
    static bool hasAPIStarted() { return m_apiStarted; }
    // Whether the macros library was found. It is called only if it also loads.
    static bool isMacrosAPIEnabled() { return m_enableMacrosAPI; }

    static void ostinAPIDBAppStartup(MFCApp* app);
    // Stops the interface for the rest of the process.
    static void ostinAPIDBAppShutdown();

    // The single steps of start-up and shut-down.
    static void ostinAPIDBAppStartupInternal(MFCApp* app);
    static void ostinAPIDBAppMacrosStartupInternal(MFCApp* app);
    static void ostinAPIDBAppMacrosShutdownInternal();
    static void raiseAPIStartupCompletedEvent();

    // Returns whether the document records a name for the add-in.
    static bool getAddInNameFromDoc(const ADocument* document, const AddInId& id, AString* name);
    static bool ostinAddin_IsDBAddInActive();
    static void initializeAddInManagerDB();
    // Has the link library raise the exception's typed counterpart.
    static void raiseAPITypedException(ApplicationException& exception);

    // The text under which running an external command is recorded in the journal.
    static AString getExecuteExternalCommandJournalString() { return "Execute external command"; }

private:
    static bool loadLibraries();

    static bool m_apiStarted;
    static bool m_enableMacrosAPI;
};
