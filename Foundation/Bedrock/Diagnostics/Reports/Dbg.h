// Reports of what must not happen: dbgWarn tells of a condition that the caller survives, dbgCrash of a
// broken invariant. dbgCrash throws DbgCrashException but may also return: leave the operation then, with the
// object unchanged.
#pragma once

#include "Platform/Base/Format.h"

class AString;

enum class DbgWarnSeverity : std::int32_t { Info = 5, Warn = 8, Error = 10, FatalError = 15 };

// Suppress silences a warning of severity Warn.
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

struct DbgCrashException {};

namespace dbg {

void crash(const FormatText& format, FmtArgs args);
void print(const FormatText& format, FmtArgs args);

// Where reports go. With nothing installed they go to stderr. Both setters return what stood there before.
using WarnSink = void (*)(int line, const AString& file, const AString& message, const AString& owner,
                          const AString& date, DbgWarnSeverity severity, DbgWarnSuppressKey key,
                          int docVersion, bool ownerOfFile, const AString& extra);
using CrashSink = void (*)(const char* message);
WarnSink setWarnSink(WarnSink sink);
CrashSink setCrashSink(CrashSink sink);

} // namespace dbg

template <class... A> void dbgCrash(Fmt<std::type_identity_t<A>...> format, const A&... values) {
    dbg::crash(format, fmtArgs(values...));
}
// The fatal diagnostic of a broken rule: "Assertion failed: line %d of %s\n".
void dbgAssertionFailed(int line, const TCHAR* file);

// Writes to the standard dump.
template <class... A> void dbgPrintf(Fmt<std::type_identity_t<A>...> format, const A&... values) {
    dbg::print(format, fmtArgs(values...));
}
