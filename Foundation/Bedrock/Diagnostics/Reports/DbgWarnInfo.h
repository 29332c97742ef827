// One warning, as dbgWarn passes it to the sink.
#pragma once

#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

enum class DbgWarnMessageType : std::int32_t { WithMark = 0, Plain = 1 };

struct DbgWarnInfo {
    enum Flags : unsigned {
        Used = 1,         // a directive to ignore such warnings that has matched one
        Asynchronous = 2, // detected earlier, shown now
    };

    DbgWarnSeverity severity = DbgWarnSeverity::Info;
    AString message;
    AString owner;
    AString date;
    AString file;
    int line = 0;
    AString extra; // for the dialog only
    bool ownerOfFile = false;
    DbgWarnAction action = DbgWarnAction::Continue;
    unsigned flags = 0;

    DbgWarnInfo() = default;
    DbgWarnInfo(DbgWarnSeverity severity, const AString& message, const AString& owner, const AString& date,
                const AString& file = {}, int line = 0, const AString& extra = {}, bool ownerOfFile = false);

    // "DBG_WARN: message: line 12 of file.", with single quotes only; assent adds the owner. WithMark says of
    // a warning that it was detected earlier.
    AString composeWarningMessage(DbgWarnMessageType type) const;
    // For comparisons; `wildcards` lets any number stand for any other.
    AString composeFuzzyMessage(bool wildcards) const;

    // By source location: one place in the code is one entry of a set, whatever it says.
    friend bool operator==(const DbgWarnInfo& a, const DbgWarnInfo& b);
    friend bool operator<(const DbgWarnInfo& a, const DbgWarnInfo& b);
};

// Returns whether a warning is dropped before it reaches the sink: suppressed by its key, tagged with a
// document version that is not of interest, or disabled by the debug mode "DisableAllWarnings".
bool isDbgWarnSuppressed(const DbgWarnInfo& warning, DbgWarnSuppressKey key, int docVersion);

// The counters of processed warnings in the log's summary: of all, and of those of severity Warn.
inline AString getDBGWarnFuncKey() { return u"DBG_SOMETHING"; }
inline AString getDBGWarnOnlyFuncKey() { return u"DBG_WARNING"; }
