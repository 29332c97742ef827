#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Exceptions/FloatControl.h"
#include "Bedrock/Diagnostics/Modes/DebugMode.h"
#include "Bedrock/Diagnostics/Reports/DbgWarnInfo.h"
#include "Platform/Base/Utf8.h"
#include "Platform/Faults/Debugger.h"
#include "Platform/Faults/Faults.h"

#include <atomic>
#include <cstdio>

namespace {

constinit std::atomic<dbg::WarnSink> g_warnSink = nullptr;
constinit std::atomic<dbg::CrashSink> g_crashSink = nullptr;
constinit std::atomic<bool> g_assent = false;
constinit std::atomic<DbgWarnDialog> g_dialog = nullptr;
constinit std::atomic<int> g_docVersionOfInterest = GetCurrentDbgWarnDocVersionOfInterest::None;
constinit std::atomic<int> g_sensitiveLevel = 0;
constinit thread_local bool t_inCrash = false;

DbgWarnAction showNothing(const AString&, const AString&, const AString&, const AString&, int, const AString&,
                          bool, DbgWarnSeverity) {
    return DbgWarnAction::Continue;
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
    const DbgWarnDialog dialog = g_dialog;
    return dialog && !wantDefault ? dialog : showNothing;
}

int GetCurrentDbgWarnDocVersionOfInterest::get() { return g_docVersionOfInterest; }
void GetCurrentDbgWarnDocVersionOfInterest::set(int version) { g_docVersionOfInterest = version; }

SensitiveDiagnosticScope::SensitiveDiagnosticScope(bool sensitive) : m_weight(sensitive ? 256 : 1) {
    g_sensitiveLevel += m_weight;
}
SensitiveDiagnosticScope::~SensitiveDiagnosticScope() { g_sensitiveLevel -= m_weight; }
int getSensitiveDiagnosticScopeLevel() { return g_sensitiveLevel; }

dbg::WarnSink dbg::setWarnSink(WarnSink sink) { return g_warnSink.exchange(sink); }
dbg::CrashSink dbg::setCrashSink(CrashSink sink) { return g_crashSink.exchange(sink); }

void dbgWarn(int line, const AString& file, const AString& message, const AString& owner, const AString& date,
             DbgWarnSeverity severity, DbgWarnSuppressKey key, int docVersion, bool ownerOfFile,
             const AString& extra) {
    const FPExceptionMasker masker;
    DbgWarnInfo warning(severity, message, owner, date, file, line, extra, ownerOfFile);
    if (isDbgWarnSuppressed(warning, key, docVersion) || DebugModes::isDebugModeSet(u"TestMatching_Research"))
        return;
    if (const dbg::WarnSink sink = g_warnSink) return sink(warning);
    dbgPrintf("%s\n", warning.composeWarningMessage(DbgWarnMessageType::Plain));
}

void dbgWarn(int line, const AString& file, const AString& message, DbgWarnSeverity severity) {
    const AString none;
    dbgWarn(line, file, message, none, none, severity, DbgWarnSuppressKey::DontSuppress, -1, false, none);
}

void dbg::crash(const FormatText& format, FmtArgs args) {
    if (t_inCrash) return; // a report that fails while it is being reported
    t_inCrash = true;
    try {
        const std::string message = platform::utf8(vformat(format, args).GetString());
        if (const CrashSink sink = g_crashSink)
            sink(message.c_str());
        else
            std::fprintf(stderr, "%s", message.c_str());
    } catch (...) {
        t_inCrash = false;
        throw;
    }
    t_inCrash = false;
    throw DbgCrashException();
}

void dbgAssertionFailed(int line, const TCHAR* file) {
    dbgCrash("Assertion failed: line %d of %s\n", line, file);
}

void dbgBreak() { DebugBreak(); }

int showDbgCrashBox(const AString& text, bool withCancel) {
    return MessageBoxW(nullptr, text, u"InHouse Diagnostic",
                       MB_ICONERROR | MB_TASKMODAL | MB_SETFOREGROUND | (withCancel ? MB_OKCANCEL : MB_OK));
}

void dbg::print(const FormatText& format, FmtArgs args) {
    std::fprintf(stderr, "%s", platform::utf8(vformat(format, args).GetString()).c_str());
}
