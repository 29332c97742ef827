/*
 * Decides what becomes of warnings that reach the sink, and collects the errors of a journal run.
 * handleDbgWarn classifies a warning under `m_lock`, then, with the lock released, journals it,
 * shows the dialog and acts on the answer. A warning that may not be shown now is queued and goes
 * through the same steps again in a functor posted to the main window. The lock guards the ignored
 * places, the directives, the pending warnings and the journal errors. Reports first take their
 * list out by a swap, so that entries added meanwhile go to a fresh one.
 */
#include "Bedrock/Diagnostics/Reports/ManageDiagnostics.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Antecedent.h"
#include "Bedrock/Diagnostics/Reports/DbgWarnSuppressKey.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageUI.h"
#include "Bedrock/Journal/Logs/LogSummary.h"
#include "Bedrock/Journal/Logs/ManageLogging.h"
#include "Bedrock/Journal/Playback/ManageWorkstationInput.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Journal/Records/JournalDiagnostics.h"
#include "Bedrock/Journal/Writing/JournalMgr.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Platform/Base/IgnoreFailure.h"

#include <algorithm>

using namespace DebugModes;

namespace {

// Set for the whole process, not for one thread: decide then journals warnings without a dialog.
constinit std::atomic<bool> g_keepsDumping = false;

bool isSensitive() { return getSensitiveDiagnosticScopeLevel() >= 256; }

JournalError errorAtCurrentLine(const AString& text, JournalErrorSeverity severity) {
    JournalError error(text, severity);
    // Without workstation input the line stays -1, which means not known.
    if (const auto* const input = ManageWorkstationInput::singletonIfExists())
        error.setLineNumber(input->getCurrentlyPlayingLineNumber());
    return error;
}

void writeJournalError(const JournalError& error) {
    FYI::reportAntecedent();
    FYI::fyiWithThread(getJournalMgr()->composeErrorMessage(error));
}

AString textOf(const DbgWarnInfo& warning) {
    return warning.composeWarningMessage(DbgWarnMessageType::Plain);
}

void countDbgWarn(DbgWarnSeverity severity) {
    ++accessDBG_SOMETHING();
    // One Warn and one Info add 2 to DBG_SOMETHING and 1 to DBG_WARNING.
    if (severity != DbgWarnSeverity::Warn) return;
    ++logging()._countDbgWarns();
    ++accessDBG_WARNING();
}

class PostDbgWarnInfo final : public QueuedFunctor {
public:
    void operator()() const override {
        // The manager may be gone by the time that the functor runs.
        if (ManageDiagnostics* const diagnostics = ManageDiagnostics::singletonIfExists())
            diagnostics->processPendingDbgWarns();
    }
};

} // namespace

void ManageDiagnostics::establishPrecursors() {
    dumpFiles(); // a warning may end in a dump
    BroadcastType::addReceiver<&ManageDiagnostics::processBroadcastJournalExit>();
    BroadcastType::addReceiver<&ManageDiagnostics::processRestrictedCleanup>();
}

void ManageDiagnostics::_establishIdentity() {
    Manage::_establishIdentity();
    dbg::setWarnSink([](DbgWarnInfo& warning) {
        // Looks the manager up for each warning; one that arrives while there is none is dropped.
        if (ManageDiagnostics* const diagnostics = singletonIfExists()) diagnostics->handleDbgWarn(warning);
    });
}

void ManageDiagnostics::_breakIdentity() {
    // Withdrawn before the base class breaks the identity, so that later warnings are printed
    // rather than sent to a manager being taken down.
    dbg::setWarnSink(nullptr);
    Published::_breakIdentity();
}

void ManageDiagnostics::handleDbgWarn(DbgWarnInfo& warning) {
    if (processDbgWarn(warning)) postPendingDbgWarns();
}

// True when it has become a pending one.
bool ManageDiagnostics::processDbgWarn(DbgWarnInfo& warning) {
    // May set `warning.action`, which the steps below read. The lock is free again when it
    // returns, as actOnDbgWarn may take it.
    const Decision decision = classifyDbgWarn(warning);
    if (decision.writeDirective) JournalDiagnostics::JournalDataIgWarn(warning).dropDirective();
    if (warning.action == DbgWarnAction::FailRun) FYI::fyiWithThread("exiting due to DbgWarnFatalInHarness");
    if (decision.journal) writeJournalError(errorAtCurrentLine(textOf(warning), JournalErrorSeverity::Plain));
    if (decision.show) {
        showDbgWarn(warning);
        actOnDbgWarn(warning);
    }
    return decision.defer;
}

ManageDiagnostics::Decision ManageDiagnostics::classifyDbgWarn(DbgWarnInfo& warning) {
    const bool mustDefer =
        getManageUI().isUIPresent() && (!getMainThreadInfo().isInMainThread() || isSensitive());
    const bool isRecursive = JournalDiagnostics::getDbgState().isInDialog;
    Decision decision;
    {
        const std::lock_guard lock(m_lock);
        // A known place ends here, neither counted nor journaled.
        if (m_ignoredLocations.count(warning)) return {};
        decision = decide(warning, isRecursive, mustDefer);
    }
    countDbgWarn(warning.severity);
    return decision;
}

// Needs `m_lock` held, since it reads and changes the guarded lists. The order of the tests
// matters: a warning that is ignored for its severity or for missing assent returns before the
// directives are searched, and so marks none as used.
ManageDiagnostics::Decision ManageDiagnostics::decide(DbgWarnInfo& warning, bool recursive, bool mustDefer) {
    constexpr Decision journalOnly = {.journal = true};
    if ((warning.severity == DbgWarnSeverity::Info && !ShowDbgInfo.isSet()) || !dbgAssent()) {
        rememberAsIgnored(warning);
        return journalOnly;
    }
    if (DisableAllWarningsKeepDumping.isSet() || g_keepsDumping) return journalOnly;
    if (matchIgnoreWarningDirective(warning)) return {};

    Decision decision = {.journal = true, .show = !recursive};
    if (DisableAllWarningsAndOutputDirectives.isSet()) {
        // The warning becomes a directive itself, so the next one like it matches above and writes
        // no second directive. Used keeps processBroadcastJournalExit from listing it as not
        // needed.
        m_directives.push_back(warning);
        m_directives.back().flags |= DbgWarnInfo::Used;
        decision = {.writeDirective = true};
    }
    if (getMainThreadInfo().isNonInteractive()) {
        if (DbgWarnFatalInHarness.isSet()) {
            warning.action = DbgWarnAction::FailRun;
        } else {
            // `show` stays as it is, because actOnDbgWarn runs only with it; showDbgWarn skips the
            // dialog when a UI is present in such a run. Remembering the place normally limits it
            // to one journal error.
            warning.action = DbgWarnAction::JournalError;
            rememberAsIgnored(warning);
        }
    } else if (decision.show && mustDefer) {
        // Queues a copy, since the reference need not outlive the call. A recursive warning is not
        // queued, only journaled.
        m_pendingWarnings.push_back(warning);
        m_pendingWarnings.back().flags |= DbgWarnInfo::Asynchronous;
        decision.show = false;
        decision.defer = true;
    }
    return decision;
}

void ManageDiagnostics::rememberAsIgnored(const DbgWarnInfo& warning) {
    // Needs `m_lock` held. In this mode nothing is remembered, so each repetition is handled anew.
    if (!JournalAllOccurencesOfIgnoredDbg.isSet()) m_ignoredLocations.insert(warning);
}

// An empty owner or date stands for any. Numbers in the message do, too, unless it begins with "**".
bool ManageDiagnostics::matchIgnoreWarningDirective(const DbgWarnInfo& warning) {
    const auto fits = [](const AString& wanted, const AString& text) {
        return wanted.isEmpty() || wanted.compareNoCase(text) == 0;
    };
    const auto matches = [&](const DbgWarnInfo& directive) {
        // The directive "Bad count 12" matches the warning "Bad count 57"; "**Bad count 12" does
        // not. The mark is cut off a copy before comparing.
        const bool isExact = directive.message.find(u"**") == 0;
        DbgWarnInfo pattern = directive;
        if (isExact) pattern.message = directive.message.mid(2);
        return StringUtil::compareFuzzily(pattern.composeFuzzyMessage(!isExact),
                                          warning.composeFuzzyMessage(!isExact)) == 0 &&
               fits(directive.owner, warning.owner) && fits(directive.date, warning.date);
    };
    // Only the first match is marked: a duplicate behind it stays unused and is listed when the
    // journal exits.
    const auto found = std::find_if(m_directives.begin(), m_directives.end(), matches);
    if (found == m_directives.end()) return false;
    found->flags |= DbgWarnInfo::Used;
    return true;
}

void ManageDiagnostics::showDbgWarn(DbgWarnInfo& warning) {
    // A reference to this thread's flag. While it is set, a warning raised from within the dialog
    // is classified as recursive and does not open another.
    bool& isInDialog = JournalDiagnostics::getDbgState().isInDialog;
    const bool isForHarness = getMainThreadInfo().isNonInteractive() && getManageUI().isUIPresent();
    // Returning here leaves `warning.action` as it was before the call.
    if (isInDialog || !dbgAssent() || isForHarness) return;
    const TemporaryValueSetter<bool> inDialog(isInDialog, true);
    AString fuzzyMessage = warning.message;
    StringUtil::makeFuzzy(&fuzzyMessage);
    const DiagnosticAntecedentSetter antecedent(Antecedent::DbgWarn, fuzzyMessage);
    const AString mark =
        warning.flags & DbgWarnInfo::Asynchronous ? "(asynchronous i.e. previously detected)" : "";
    warning.action =
        getUIIFunInst_dbgWarn()(mark + warning.message, warning.owner, warning.date, warning.file,
                                warning.line, warning.extra, warning.ownerOfFile, warning.severity);
}

void ManageDiagnostics::actOnDbgWarn(const DbgWarnInfo& warning) {
    switch (warning.action) {
    case DbgWarnAction::Break:
        return dbgBreak();
    case DbgWarnAction::Ignore: {
        // rememberAsIgnored expects the lock, which processDbgWarn no longer holds.
        const std::lock_guard lock(m_lock);
        return rememberAsIgnored(warning);
    }
    case DbgWarnAction::JournalError:
        // Quiet, because processDbgWarn has already written this text to the journal.
        return recordJournalError(errorAtCurrentLine(textOf(warning), JournalErrorSeverity::Error), true);
    case DbgWarnAction::FailRun:
        return systemHooks().fatalForRegressionTest(SystemHooks::WarningFailedTheRun);
    case DbgWarnAction::Continue:
        break;
    }
}

void ManageDiagnostics::postPendingDbgWarns() {
    Owner<QueuedFunctor> functor(new PostDbgWarnInfo);
    getMainThreadInfo().postFunctorToMainWindow(functor, QueuedFunctor::RunAlsoWhenDiscarded);
}

void ManageDiagnostics::onSensitiveScopesEnded() noexcept {
    // After a failure, the next warning posts them.
    ignoreFailure([&] {
        {
            const std::lock_guard lock(m_lock);
            if (m_pendingWarnings.empty()) return;
        }
        postPendingDbgWarns();
    });
}

void ManageDiagnostics::processPendingDbgWarns() {
    std::vector<DbgWarnInfo> warnings;
    {
        const std::lock_guard lock(m_lock);
        // Takes the whole list, because processDbgWarn locks again and may add to
        // `m_pendingWarnings`.
        warnings.swap(m_pendingWarnings);
    }
    bool isPendingAgain = false;
    // The |= calls processDbgWarn for every warning, also after one was queued again.
    for (DbgWarnInfo& warning : warnings) isPendingAgain |= processDbgWarn(warning);
    // While a sensitive scope is open they wait for its end: posted at once, they would keep this thread
    // busy.
    if (isPendingAgain && !isSensitive()) postPendingDbgWarns();
}

void ManageDiagnostics::expectDbgWarn(const DbgWarnInfo& directive) {
    const std::lock_guard lock(m_lock);
    m_directives.push_back(directive);
}

void ManageDiagnostics::recordJournalError(const JournalError& error, bool quiet) {
    {
        const std::lock_guard lock(m_lock);
        // Only errors are compared with earlier ones; for other severities the end iterator means
        // that nothing is known.
        const auto earlier =
            error.getSeverity() != JournalErrorSeverity::Error
                ? m_journalErrors.end()
                : std::find_if(m_journalErrors.begin(), m_journalErrors.end(),
                               [&](const JournalError& other) { return other.isEquivalent(error); });
        const bool isKnown = earlier != m_journalErrors.end();
        // Must come before push_back, which may move the elements and leave `earlier` dangling.
        if (isKnown) earlier->countOccurrence();
        if (error.getSeverity() != JournalErrorSeverity::Summary) m_journalErrors.push_back(error);
        // A repetition is neither written nor passed on to the journal manager.
        if (isKnown) return;
    }
    if (!quiet) writeJournalError(error);
    getJournalMgr()->onJournalError(error);
}

void ManageDiagnostics::reportSessionDiagnostics(int* firstErrorLine) {
    // A nested call returns at once and leaves `firstErrorLine` untouched.
    if (m_isReporting) return;
    const TemporaryValueSetter reporting(m_isReporting, true);
    std::vector<JournalError> errors;
    {
        const std::lock_guard lock(m_lock);
        errors.swap(m_journalErrors);
    }
    int firstLine = -1;
    bool hasErrors = false;
    for (auto error = errors.rbegin(); error != errors.rend(); ++error) {
        FYI::fyiComment(error->composeErrorMessage());
        // Plain texts and warnings are written, but call for no summary.
        if (error->getSeverity() != JournalErrorSeverity::Error) continue;
        const int line = error->getLineNumber();
        if (line > 0) firstLine = hasErrors ? std::min(firstLine, line) : line;
        hasErrors = true;
    }
    if (hasErrors) {
        const DiagnosticAntecedentSetter antecedent(Antecedent::SafeErrors, "");
        JournalError summary("There were errors when running the journal file",
                             JournalErrorSeverity::Summary);
        summary.setLineNumber(firstLine);
        writeJournalError(summary);
        getJournalMgr()->onJournalError(summary);
    }
    if (firstErrorLine) *firstErrorLine = firstLine;
}

unsigned ManageDiagnostics::processBroadcastJournalExit(BroadcastJournalExit& notice) {
    std::vector<DbgWarnInfo> directives;
    {
        const std::lock_guard lock(m_lock);
        directives.swap(m_directives);
    }
    if (directives.empty()) return 0;
    bool areAllNeeded = true;
    for (const DbgWarnInfo& directive : directives) {
        if (directive.flags & DbgWarnInfo::Used) continue;
        // exchange returns true only once, so the heading comes before the first unneeded
        // directive alone.
        if (std::exchange(areAllNeeded, false))
            FYI::fyiComment("\nERROR: Following IgnoreWarning directives are not needed in this journal:\n");
        FYI::fyiComment(AString().format("  IgnoreWarning \" %s \", \" %s \", \" %s \" ", directive.message,
                                         directive.owner, directive.date));
    }
    if (!DontFailIfExtraneousIgnoreWarnings.isSet()) notice.addFailureStatus(!areAllNeeded);
    return 1;
}

unsigned ManageDiagnostics::processRestrictedCleanup(RestrictedCleanup&) {
    if (isOffMainThreadOrMultithreaded()) return 0;
    const std::unique_lock lock(m_lock, std::try_to_lock); // this thread may have crashed while it held it
    if (!lock) return 0;
    // Places ignored so far are reported again from here on.
    m_ignoredLocations.clear();
    return 1;
}

void FYI::reportError(const AString& text, JournalErrorSeverity severity) {
    ManageDiagnostics::singleton().recordJournalError(errorAtCurrentLine(text, severity));
}

TemporaryValueSetter<bool, std::atomic<bool>> tempDisableAllWarningsKeepDumping(bool on) {
    // The returned object carries the setting, so the caller has to keep it for as long as
    // warnings are to be journaled only.
    return {g_keepsDumping, on};
}
