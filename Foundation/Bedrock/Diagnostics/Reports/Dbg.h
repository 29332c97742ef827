// Reports of what must not happen: dbgWarn tells of a condition that the caller survives, dbgCrash of a
// broken invariant. dbgCrash throws DbgCrashException but may also return: leave the operation then, with the
// object unchanged.
#pragma once

#include "Platform/Base/Format.h"

#include <cstddef>

class AString;
struct DbgWarnInfo;

enum class DbgWarnSeverity : std::int32_t { Info = 5, Warn = 8, Error = 10, FatalError = 15 };

// Suppress silences a warning of severity Warn. See DbgWarnSuppressKey.h for keys that scopes turn.
enum class DbgWarnSuppressKey : std::uint8_t { DontSuppress = 0, Suppress = 1 };
const DbgWarnSuppressKey* getDbgWarnSuppress();
const DbgWarnSuppressKey* getDbgWarnDontSuppress();

// Owner and date name who wrote the check and when. docVersion is -1 but for warnings about a version of the
// document; ownerOfFile puts "Owner of" the file in the place of the owner.
void dbgWarn(int line, const AString& file, const AString& message, const AString& owner, const AString& date,
             DbgWarnSeverity severity, DbgWarnSuppressKey key, int docVersion, bool ownerOfFile,
             const AString& extra);

// The same, with nothing more to tell.
void dbgWarn(int line, const AString& file, const AString& message,
             DbgWarnSeverity severity = DbgWarnSeverity::Warn);

// Whether diagnostics may be shown, and spend time on call stacks. Off until the application assents.
void dbgAssent(bool assent);
bool dbgAssent();

// The application's dialog for a warning, and what its answer means.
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
// Without a dialog, or when the default is asked for: one that shows nothing and continues.
DbgWarnDialog getUIIFunInst_dbgWarn(bool wantDefault = false);

// Warnings that are tagged with a version of the document are reported while one is of interest, and only for
// that version and older ones.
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

// An error box on the road of a crash. Answers the chosen button.
int showDbgCrashBox(const AString& text, bool withCancel);

namespace dbg {

void crash(const FormatText& format, FmtArgs args);
// For what must be heard although nobody listens yet, or any more.
void printToStderr(const AString& text);

// Who decides what becomes of a warning that is not suppressed: ManageDiagnostics, or a test. Without anybody
// it is printed. Both setters return what stood there before.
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
void dbgAssertionFailed(int line, const TCHAR* file);

// Writes to the standard dump.
void dbgVprintf(const FormatText& format, FmtArgs args);
template <class... A> void dbgPrintf(Fmt<std::type_identity_t<A>...> format, const A&... values) {
    dbgVprintf(format, fmtArgs(values...));
}
