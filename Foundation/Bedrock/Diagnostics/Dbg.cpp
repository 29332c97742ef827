/*
 * Passes warnings and crash reports to a replaceable sink, or prints them to standard error while
 * none is set. A warning returns to its caller, whereas dbg::crash() ends by throwing
 * DbgCrashException unless its thread is already reporting a crash. The sinks are shared by all
 * threads and atomic, so one can be exchanged while another thread reports. The mark for a crash
 * in progress belongs to each thread.
 */
#include "Bedrock/Diagnostics/Dbg.h"

#include <atomic>
#include <cstdio>
#include <string>

namespace {

constinit std::atomic<dbg::WarnSink> g_warnSink = nullptr;
constinit std::atomic<dbg::CrashSink> g_crashSink = nullptr;
constinit thread_local bool t_inCrash = false;

void append(std::string& out, const char16_t* text) {
    if (!text) text = u"(null)";
    // Goes by UTF-16 unit: each one outside ASCII becomes a question mark, so a surrogate pair
    // gives two.
    for (; *text; ++text) out += *text < 0x80 ? char(*text) : '?';
}

// The text of an AString is what its one pointer points at.
const char16_t* textOf(const AString& string) {
    const char16_t* const text = *reinterpret_cast<const char16_t* const*>(&string);
    return text ? text : u"";
}

std::string formatMessage(const char* format, const dbg::CrashArg* args, std::size_t count) {
    std::string message;
    for (std::size_t next = 0; *format; ++format) {
        // Anything else is copied as it stands, including a placeholder without an argument: "%s
        // of %d" with only "Walls" gives "Walls of %d".
        const bool known = format[0] == '%' && (format[1] == 's' || format[1] == 'd') && next < count;
        if (!known) {
            message += *format;
            continue;
        }
        const dbg::CrashArg& arg = args[next++];
        // The argument's own kind comes first, so text is printed even for %d. A number given for
        // %s has no text and prints "(null)".
        if (arg.narrow)
            message += arg.narrow;
        else if (arg.wide || format[1] == 's')
            append(message, arg.wide);
        else
            message += std::to_string(arg.number);
        ++format;
    }
    return message;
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

// Returns the previous sink, so that a caller can put it back.
dbg::WarnSink dbg::setWarnSink(WarnSink sink) { return g_warnSink.exchange(sink); }
dbg::CrashSink dbg::setCrashSink(CrashSink sink) { return g_crashSink.exchange(sink); }

void dbgWarn(int line, const AString& file, const AString& message, const AString& owner, const AString& date,
             DbgWarnSeverity severity, DbgWarnSuppressKey key, int docVersion, bool ownerOfFile,
             const AString& extra) {
    // Only plain warnings can be suppressed; other severities get through whatever the key says.
    if (severity == DbgWarnSeverity::Warn && key == DbgWarnSuppressKey::Suppress) return;
    if (const dbg::WarnSink sink = g_warnSink)
        return sink(line, file, message, owner, date, severity, key, docVersion, ownerOfFile, extra);
    std::string text = "DBG_WARN: ";
    append(text, textOf(message));
    text += ": line " + std::to_string(line) + " of ";
    append(text, textOf(file));
    std::fprintf(stderr, "%s.\n", text.c_str());
}

void dbgWarn(int line, const AString& file, const AString& message, DbgWarnSeverity severity) {
    static constexpr const char16_t* empty = nullptr;
    const AString& none = *reinterpret_cast<const AString*>(&empty);
    dbgWarn(line, file, message, none, none, severity, DbgWarnSuppressKey::DontSuppress, -1, false, none);
}

void dbg::crash(const char* format, const CrashArg* args, std::size_t count) {
    if (t_inCrash) return; // a report that fails while it is being reported
    t_inCrash = true;
    try {
        const std::string message = format ? formatMessage(format, args, count) : std::string();
        if (const CrashSink sink = g_crashSink)
            sink(message.c_str());
        else
            std::fprintf(stderr, "%s", message.c_str());
    } catch (...) {
        // Without this, a sink that throws would silence all later crashes of the thread. Its
        // exception replaces DbgCrashException.
        t_inCrash = false;
        throw;
    }
    t_inCrash = false;
    throw DbgCrashException();
}
