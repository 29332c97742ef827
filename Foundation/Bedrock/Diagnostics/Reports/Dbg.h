// Reports of what must not happen: dbgWarn reports a condition that the caller survives, dbgCrash a broken
// invariant. dbgCrash throws DbgCrashException but may also return: leave the operation then, with the object
// unchanged.
//
//     if (count < 0) return dbgWarn("Negative count");
//     if (!m_owner) return dbgAssertionFailed();
//
// Warnings go to the journal, and are lost until the application opens one (see ManageLogging.h). Until then,
// PLATFORM_DEBUG=1 in the environment prints them on the terminal.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Platform/Base/Format.h"
#include "Platform/Base/SourcePlace.h"

#include <cstddef>

struct DbgWarnInfo;

enum class DbgWarnSeverity : std::int32_t { Info = 5, Warn = 8, Error = 10, FatalError = 15 };

// Suppress silences a warning of severity Warn. See DbgWarnSuppressKey.h for keys that a scope toggles.
enum class DbgWarnSuppressKey : std::uint8_t { DontSuppress = 0, Suppress = 1 };
const DbgWarnSuppressKey* getDbgWarnSuppress();
const DbgWarnSuppressKey* getDbgWarnDontSuppress();

// Reports a warning at the caller's line. Repeated warnings are limited by place, so a helper function that
// warns for its callers should take their place and pass it on. Thread-safe.
void dbgWarn(const AString& message, DbgWarnSeverity severity = DbgWarnSeverity::Warn,
             SourcePlace place = SourcePlace::current());

// The full form. `owner` and `date` name who wrote the check and when. `docVersion` is -1 except for warnings
// about a version of the document; `ownerOfFile` shows "Owner of" the file instead of `owner`.
void dbgWarn(int line, const AString& file, const AString& message, const AString& owner, const AString& date,
             DbgWarnSeverity severity, DbgWarnSuppressKey key, int docVersion, bool ownerOfFile,
             const AString& extra);

// Reports a warning under another place than the caller's.
void dbgWarn(int line, const AString& file, const AString& message,
             DbgWarnSeverity severity = DbgWarnSeverity::Warn);

// Whether diagnostics may be shown, and spend time on call stacks. Off until the application assents.
void dbgAssent(bool assent);
bool dbgAssent();

// The application's dialog for a warning, and the meaning of its result.
enum class DbgWarnAction : std::int32_t {
    Break = 0, // into the debugger, or the crash path
    Continue = 1,
    Ignore = 2, // this place in the code, from now on
    JournalError = 10,
    FailRun = 20,
};
using DbgWarnDialog = DbgWarnAction (*)(const AString& text, const AString& owner, const AString& date,
                                        const AString& file, int line, const AString& extra, bool ownerOfFile,
                                        DbgWarnSeverity severity);
void setUIIFunInst_dbgWarn(DbgWarnDialog dialog);
// Returns the dialog that was set. Without one, or with `wantDefault`, returns one that shows nothing and
// continues.
DbgWarnDialog getUIIFunInst_dbgWarn(bool wantDefault = false);

// Warnings that are tagged with a version of the document are all reported until a version is of interest,
// and then only those for that version and older ones.
class GetCurrentDbgWarnDocVersionOfInterest {
public:
    static constexpr int None = -2;
    static int get();
    static void set(int version);
};

// While a sensitive scope is open anywhere, no warning is shown on the main thread.
class SensitiveDiagnosticScope {
public:
    explicit SensitiveDiagnosticScope(bool sensitive = false);
    ~SensitiveDiagnosticScope();
    SensitiveDiagnosticScope(const SensitiveDiagnosticScope&) = delete;
    SensitiveDiagnosticScope& operator=(const SensitiveDiagnosticScope&) = delete;

private:
    int m_weight;
};
int getSensitiveDiagnosticScopeLevel(); // 256 and more: sensitive

struct DbgCrashException {};

// Writes a dump and stops in the debugger, or, with the debug mode "EnableCrashProtectionInDebugger", enters
// the crash path.
void dbgBreak();

// Shows an error box during crash handling. Returns the button pressed.
int showDbgCrashBox(const AString& text, bool withCancel);

namespace dbg {

void crash(const FormatText& format, FmtArgs args);
// For failures that occur before the journal is opened or after it is closed.
void printToStderr(const AString& text);

// The sink handles every warning that is not suppressed: ManageDiagnostics, or a test. Without a sink the
// warning is printed. Both setters return the previous sink.
using WarnSink = void (*)(DbgWarnInfo& warning);
using CrashSink = void (*)(const char* message);
WarnSink setWarnSink(WarnSink sink);
CrashSink setCrashSink(CrashSink sink);

} // namespace dbg

template <class... A> void dbgCrash(Fmt<std::type_identity_t<A>...> format, const A&... values) {
    dbg::crash(format, fmtArgs(values...));
}
inline void dbgCrash(std::nullptr_t) { dbg::crash({}, {}); } // with nothing to say
// The fatal diagnostic of a broken rule: "Assertion failed: line %d of %s\n".
void dbgAssertionFailed(SourcePlace place = SourcePlace::current());
void dbgAssertionFailed(int line, const TCHAR* file);

// Writes to the standard dump.
void dbgVprintf(const FormatText& format, FmtArgs args);
template <class... A> void dbgPrintf(Fmt<std::type_identity_t<A>...> format, const A&... values) {
    dbgVprintf(format, fmtArgs(values...));
}
