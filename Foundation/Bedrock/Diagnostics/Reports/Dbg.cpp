/*
 * Takes warnings, failed assertions and fatal diagnostics to a sink, the journal, the error stream
 * or a message box. Warnings meet in the longest dbgWarn, which may suppress them, and then return
 * to the caller. Fatal ones go through dbg::crash, which throws DbgCrashException or hands over to
 * the system hooks to end the process. The settings are atomics shared by all threads, and a
 * replaced sink is returned so that the caller can put it back.
 */
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Core/Values/Limits.h"
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Diagnostics/Exceptions/FloatControl.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Antecedent.h"
#include "Bedrock/Diagnostics/Reports/DbgWarnInfo.h"
#include "Bedrock/Diagnostics/Reports/DrawingImproperMeter.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageDiagnostics.h"
#include "Bedrock/Journal/Logs/DumpContexts.h"
#include "Bedrock/Journal/Writing/ActiveLog.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Faults/Debugger.h"
#include "Platform/Threads/Messages.h"

#include <atomic>
#include <cstdio>

namespace {

// These are initialized at compile time, because a diagnostic may be raised while static objects
// are still being constructed.
constinit std::atomic<dbg::WarnSink> g_warnSink = nullptr;
constinit std::atomic<dbg::CrashSink> g_crashSink = nullptr;
constinit std::atomic<bool> g_assent = false;
constinit std::atomic<DbgWarnDialog> g_dialog = nullptr;
constinit std::atomic<int> g_docVersionOfInterest = GetCurrentDbgWarnDocVersionOfInterest::None;
constinit std::atomic<int> g_sensitiveLevel = 0;

// Stands in when no dialog is installed, so callers can call what they get without a null test.
DbgWarnAction showNothing(const AString&, const AString&, const AString&, const AString&, int, const AString&,
                          bool, DbgWarnSeverity) {
    return DbgWarnAction::Continue;
}

struct InDbgCrash {
    // A guard object, since dbg::crash can leave by an exception and the mark must be cleared then
    // too.
    InDbgCrash() { SystemHooks::inDbgCrash(true); }
    ~InDbgCrash() { SystemHooks::inDbgCrash(false); }
};

// To the block that handles this thread's crashes, or through the crash protection, which may come back.
[[noreturn]] void enterCrashPath() {
    // Without a handler on this thread the filter is called directly. Should it return, the
    // exception is thrown all the same, so the caller is never resumed.
    if (!SystemHooks::InTryBlockSwapper::inTryBlock()) {
        systemHooks().broadcastCrashStatus(CrashStatus::Entered, CrashSeverity::Plain);
        systemHooks().unhandledExceptionFilter(nullptr);
    }
    throw DbgCrashException();
}

} // namespace

const DbgWarnSuppressKey* getDbgWarnSuppress() {
    static constexpr DbgWarnSuppressKey key = DbgWarnSuppressKey::Suppress;
    return &key;
}

const DbgWarnSuppressKey* getDbgWarnDontSuppress() {
    static constexpr DbgWarnSuppressKey key = DbgWarnSuppressKey::DontSuppress;
    return &key;
}

void dbgAssent(bool assent) { g_assent = assent; }
bool dbgAssent() { return g_assent; }

void setUIIFunInst_dbgWarn(DbgWarnDialog dialog) { g_dialog = dialog; }
DbgWarnDialog getUIIFunInst_dbgWarn(bool wantDefault) {
    // Read once, so the test and the result agree even if another thread replaces the dialog
    // meanwhile.
    const DbgWarnDialog dialog = g_dialog;
    return dialog && !wantDefault ? dialog : showNothing;
}

int GetCurrentDbgWarnDocVersionOfInterest::get() { return g_docVersionOfInterest; }
void GetCurrentDbgWarnDocVersionOfInterest::set(int version) { g_docVersionOfInterest = version; }

// One counter holds both kinds of scope: two sensitive and three plain ones make 2 * 256 + 3 =
// 515. A level of 256 or more means that a sensitive scope is open, as long as fewer than 256
// plain ones are.
SensitiveDiagnosticScope::SensitiveDiagnosticScope(bool sensitive) : m_weight(sensitive ? 256 : 1) {
    g_sensitiveLevel += m_weight;
}
SensitiveDiagnosticScope::~SensitiveDiagnosticScope() {
    // The subtraction returns the value before it, so just the thread that crosses 256 goes on.
    // From 257 to 1 crosses; from 513 to 257 does not, as another sensitive scope is still open.
    const int before = g_sensitiveLevel.fetch_sub(m_weight);
    if (before < 256 || before - m_weight >= 256) return;
    // Asks only for an existing object, so the end of a scope does not create one.
    if (ManageDiagnostics* const diagnostics = ManageDiagnostics::singletonIfExists())
        diagnostics->onSensitiveScopesEnded();
}
int getSensitiveDiagnosticScopeLevel() { return g_sensitiveLevel; }

dbg::WarnSink dbg::setWarnSink(WarnSink sink) { return g_warnSink.exchange(sink); }
dbg::CrashSink dbg::setCrashSink(CrashSink sink) { return g_crashSink.exchange(sink); }

void dbgWarn(int line, const AString& file, const AString& message, const AString& owner, const AString& date,
             DbgWarnSeverity severity, DbgWarnSuppressKey key, int docVersion, bool ownerOfFile,
             const AString& extra) {
    const FPExceptionMasker masker;
    DbgWarnInfo warning(severity, message, owner, date, file, line, extra, ownerOfFile);
    // Comes before the sink, which therefore does not see suppressed warnings.
    if (isDbgWarnSuppressed(warning, key, docVersion) || DebugModes::TestMatching_Research.isSet()) return;
    // A sink replaces the journal note and the line on the error stream.
    if (const dbg::WarnSink sink = g_warnSink) return sink(warning);
    const AString text = warning.composeWarningMessage(DbgWarnMessageType::Plain);
    FYI::fyiComment(text);
    dbg::printToStderr(text);
}

void dbgWarn(int line, const AString& file, const AString& message, DbgWarnSeverity severity) {
    const AString none;
    dbgWarn(line, file, message, none, none, severity, DbgWarnSuppressKey::DontSuppress, -1, false, none);
}

void dbgWarn(const AString& message, DbgWarnSeverity severity, SourcePlace place) {
    dbgWarn(place.line, place.unit(), message, severity);
}

// Callers must allow for a return: a nested call on a thread that is already reporting comes
// straight back. Other calls throw or go on to the exit.
void dbg::crash(const FormatText& format, FmtArgs args) {
    // What fails while a failure is being reported is not reported; another thread must still not go on.
    if (SystemHooks::isThisThreadInDbgCrash()) return;
    const ActiveLog::CrashReport report;
    // A crash may come without a format. The message is then empty, and the steps below that print
    // it are left out.
    const AString message = format.narrow || format.wide ? AString(vformat(format, args)) : AString();
    // This thread was ruled out above, so it is another one that is reporting. The exit code is
    // latched first, then the message is noted and this thread is stopped by the exception.
    if (SystemHooks::inDbgCrash()) {
        // This thread may end the process before the first one has said anything.
        SystemHooks::latchExitCode(SystemHooks::FatalDiagnostic);
        FYI::fyiWithThread(message);
        throw DbgCrashException();
    }
    // Set only after both checks, which it would otherwise trip. From here on a failure on this
    // thread returns at the top.
    const InDbgCrash inDbgCrash;
    if (const CrashSink sink = g_crashSink) {
        // The converted text is a temporary that lasts until the sink returns, so a sink must copy
        // what it wants to keep.
        sink(platform::utf8(message.astr()).c_str());
        throw DbgCrashException();
    }
    if (!message.isEmpty()) printToStderr(message);
    // While the library is loaded or unloaded there is nobody else to tell.
    ManageSystemHooks* const hooks = ManageSystemHooks::singletonIfExists();
    if (!hooks) throw DbgCrashException();
    const DrawingImproperMeter drawingImproper;
    // Made from the format, not from the finished message, so the antecedent does not change with
    // the values printed.
    AString fuzzyFormat = format.narrow ? AString(format.narrow)
                          : format.wide ? AString(format.wide)
                                        : "dbgCrash";
    StringUtil::makeFuzzy(&fuzzyFormat);
    // Must precede reportAntecedent, which writes the text of the current kind.
    const DiagnosticAntecedentSetter antecedent(Antecedent::DbgCrash, fuzzyFormat);
    FYI::reportAntecedent();
    if (!message.isEmpty()) FYI::fyiComment(message, true);
    // Stands before the box, which would wait for an answer.
    hooks->fatalForRegressionTest(SystemHooks::FatalDiagnostic);
    // With this mode on, control does not come back, so neither the box nor the exit below is
    // reached.
    if (DebugModes::EnableCrashProtectionInDebugger.isSet()) enterCrashPath();
    // Assent is off at first, so without a call to dbgAssent(true) the process goes to its exit
    // with no box.
    if (dbgAssent()) showDbgCrashBox(message, false);
    hooks->crashexit(SystemHooks::FatalDiagnostic);
}

void dbgAssertionFailed(SourcePlace place) { dbgAssertionFailed(place.line, place.unit()); }

void dbgAssertionFailed(int line, const TCHAR* file) {
    dbgCrash("Assertion failed: line %d of %s\n", line, file);
}

void dbgBreak() {
    AString path;
    // Written first, so that the dump shows the state before the crash path or the breakpoint
    // changes it.
    ManageDumpFiles::createMiniDump(path, MiniDumpNormal, nullptr);
    if (DebugModes::EnableCrashProtectionInDebugger.isSet()) enterCrashPath();
    // The hook is taken off so that the breakpoint is not treated as a crash of the program, and
    // put back if execution continues.
    systemHooks().hookUnhandledExceptions(false);
    DebugBreak();
    systemHooks().hookUnhandledExceptions(true);
}

int showDbgCrashBox(const AString& text, bool withCancel) {
    systemHooks().broadcastCrashStatus(CrashStatus::Entered, CrashSeverity::Plain);
    // The box has a message loop of its own, which a pending end of the program would close at once.
    MSG quit;
    // Takes a waiting quit message out of the queue. It is posted again after the box with the
    // same exit code, so the program still ends. The structure is filled only when a message was
    // found, hence the test there.
    const bool isQuitting = PeekMessageW(&quit, nullptr, WM_QUIT, WM_QUIT, PM_REMOVE);
    const int answer =
        MessageBoxW(nullptr, text, u"InHouse Diagnostic",
                    MB_ICONERROR | MB_TASKMODAL | MB_SETFOREGROUND | (withCancel ? MB_OKCANCEL : MB_OK));
    if (isQuitting) PostQuitMessage(limit_cast<int>(quit.wParam, "dbg", 74));
    systemHooks().broadcastCrashStatus(CrashStatus::BoxClosed, CrashSeverity::Plain);
    return answer;
}

void dbgVprintf(const FormatText& format, FmtArgs args) { stdOut(false).print(vformat(format, args)); }

void dbg::printToStderr(const AString& text) {
    const std::string line = platform::utf8(text.astr());
    // The text is an argument and not the format, so percent signs in it are printed as they are.
    // A line break is added only when the text has none at its end.
    std::fprintf(stderr, line.ends_with('\n') ? "%s" : "%s\n", line.c_str());
}
