#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Exceptions/FloatControl.h"

#include <atomic>
#include <cstdio>
#include <string>

namespace {

constinit std::atomic<dbg::WarnSink> g_warnSink = nullptr;
constinit std::atomic<dbg::CrashSink> g_crashSink = nullptr;
constinit std::atomic<bool> g_assent = false;
constinit thread_local bool t_inCrash = false;

std::string narrow(const TCHAR* text) {
    std::string out(std::size_t(WideCharToMultiByte(CP_UTF8, 0, text, -1, nullptr, 0, nullptr, nullptr)), 0);
    WideCharToMultiByte(CP_UTF8, 0, text, -1, out.data(), int(out.size()), nullptr, nullptr);
    out.pop_back();
    return out;
}

const char* tagOf(DbgWarnSeverity severity) {
    switch (severity) {
    case DbgWarnSeverity::Info:
        return "DBG_INFO";
    case DbgWarnSeverity::Error:
        return "DBG_ERROR";
    case DbgWarnSeverity::FatalError:
        return "DBG_FATAL_ERROR";
    default:
        return "DBG_WARN";
    }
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

dbg::WarnSink dbg::setWarnSink(WarnSink sink) { return g_warnSink.exchange(sink); }
dbg::CrashSink dbg::setCrashSink(CrashSink sink) { return g_crashSink.exchange(sink); }

void dbgWarn(int line, const AString& file, const AString& message, const AString& owner, const AString& date,
             DbgWarnSeverity severity, DbgWarnSuppressKey key, int docVersion, bool ownerOfFile,
             const AString& extra) {
    const FPExceptionMasker masker;
    if (severity == DbgWarnSeverity::Warn && key == DbgWarnSuppressKey::Suppress) return;
    if (const dbg::WarnSink sink = g_warnSink)
        return sink(line, file, message, owner, date, severity, key, docVersion, ownerOfFile, extra);
    dbgPrintf("%s: %s: line %d of %s.\n", tagOf(severity), message, line, file);
}

void dbgWarn(int line, const AString& file, const AString& message, DbgWarnSeverity severity) {
    const AString none;
    dbgWarn(line, file, message, none, none, severity, DbgWarnSuppressKey::DontSuppress, -1, false, none);
}

void dbg::crash(const FormatText& format, FmtArgs args) {
    if (t_inCrash) return; // a report that fails while it is being reported
    t_inCrash = true;
    try {
        const std::string message = narrow(vformat(format, args));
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

void dbg::print(const FormatText& format, FmtArgs args) {
    std::fprintf(stderr, "%s", narrow(vformat(format, args)).c_str());
}
