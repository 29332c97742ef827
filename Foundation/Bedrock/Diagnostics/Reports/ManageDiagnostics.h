// Decides what becomes of each warning that is not suppressed. It is noted in the journal; in a run with a
// user it is shown, on the main thread, by the application's dialog; in a run that a test harness drives it
// is an error of the run. A played journal may say which warnings it expects.
//
// Errors of a journal's playback are collected here too, and reported when it ends.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Ownership/TemporaryValueSetter.h"
#include "Bedrock/Diagnostics/Reports/DbgWarnInfo.h"
#include "Bedrock/Diagnostics/Reports/JournalError.h"

#include <mutex>
#include <vector>

class BroadcastJournalExit;
class RestrictedCleanup;

class ManageDiagnostics : public Published<ManageDiagnostics, Manage> {
public:
    const char* getManagerName() const override { return "ManageDiagnostics"; }
    static void establishPrecursors();
    void _establishIdentity() override;
    void _breakIdentity() override;

    void handleDbgWarn(DbgWarnInfo& warning);
    // Shows the warnings that were raised where they could not be shown. Runs on the main thread.
    void processPendingDbgWarns();
    void onSensitiveScopesEnded() noexcept;

    // A warning that the played journal expects. One that never comes is reported when the journal ends.
    void expectDbgWarn(const DbgWarnInfo& directive);

    // A quiet error is in the report at the end only.
    void recordJournalError(const JournalError& error, bool quiet = false);
    // Writes the errors recorded so far into the journal. Sets `firstErrorLine` to the journal line of the
    // first, or -1.
    void reportSessionDiagnostics(int* firstErrorLine);

    unsigned processBroadcastJournalExit(BroadcastJournalExit& notice);
    unsigned processRestrictedCleanup(RestrictedCleanup&);

private:
    struct Decision {
        bool journal = false, show = false, defer = false;
        bool writeDirective = false;
    };

    bool processDbgWarn(DbgWarnInfo& warning);
    Decision classifyDbgWarn(DbgWarnInfo& warning);
    Decision decide(DbgWarnInfo& warning, bool recursive, bool mustDefer);
    bool matchIgnoreWarningDirective(const DbgWarnInfo& warning);
    void rememberAsIgnored(const DbgWarnInfo& warning);

    void showDbgWarn(DbgWarnInfo& warning);
    void actOnDbgWarn(const DbgWarnInfo& warning);
    void postPendingDbgWarns();

    // Guards only the lists; it is never held while writing, showing or waiting.
    std::mutex m_lock;
    std::vector<JournalError> m_journalErrors;
    std::vector<DbgWarnInfo> m_pendingWarnings;
    std::vector<DbgWarnInfo> m_directives;
    vmk::Set<DbgWarnInfo> m_ignoredLocations;
    std::atomic<bool> m_isReporting = false;
};

namespace FYI {
void reportError(const AString& text, JournalErrorSeverity severity);
}

// If `on` is set, warnings go to the journal and are not shown until the returned guard is destroyed.
[[nodiscard]] TemporaryValueSetter<bool, std::atomic<bool>> tempDisableAllWarningsKeepDumping(bool on);
