/*
 * Builds the texts of a warning, orders warnings by place and decides which are dropped early. The
 * journal text names severity, line and file, while the fuzzy text serves comparison only. The
 * comparison operators ignore message and severity, so a set holds one entry for each place.
 */
#include "Bedrock/Diagnostics/Reports/DbgWarnInfo.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Journal/Playback/JournalFilter.h"

namespace {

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

// Tags of warnings about the document's versions; -1 stands for none.
bool isOfInterest(int docVersion) {
    constexpr int OnlyWithoutInterest = -3;
    // Tag -3 is reported only while no version is of interest. With interest 5, a warning tagged 5
    // passes and one tagged 7 does not; -1 and -2 pass regardless.
    if (docVersion == -1 || docVersion == -2) return true;
    const int interest = GetCurrentDbgWarnDocVersionOfInterest::get();
    if (interest == GetCurrentDbgWarnDocVersionOfInterest::None || interest == OnlyWithoutInterest)
        return true;
    return docVersion != OnlyWithoutInterest && docVersion <= interest;
}

} // namespace

// The initializers read the parameter `file`, not the member, which is declared after `owner` and
// not yet set at that point.
DbgWarnInfo::DbgWarnInfo(DbgWarnSeverity severity, const AString& message, const AString& owner,
                         const AString& date, const AString& file, int line, const AString& extra,
                         bool ownerOfFile)
    : severity(severity), message(message), owner(ownerOfFile ? "Owner of " + file : owner), date(date),
      file(file), line(line), extra(extra), ownerOfFile(ownerOfFile) {}

AString DbgWarnInfo::composeWarningMessage(DbgWarnMessageType type) const {
    AString text;
    if (type == DbgWarnMessageType::WithMark && flags & Asynchronous)
        text = u"(asynchronous i.e. previously detected)";
    if (dbgAssent()) text += owner + u" ";
    text += AString().format("%s: %s: line %d of %s.", tagOf(severity), message, line, file);
    text.replace(u"\"", u"'");
    return text;
}

AString DbgWarnInfo::composeFuzzyMessage(bool wildcards) const {
    AString text = message;
    JournalFilter::encodeGUIDs(text);
    // A digit at the very beginning would not count as a number.
    return wildcards ? StringUtil::convertNumbersToWildcards(u" " + text) : text;
}

bool operator==(const DbgWarnInfo& a, const DbgWarnInfo& b) {
    return a.line == b.line && a.file.compareNoCase(b.file) == 0;
}

bool operator<(const DbgWarnInfo& a, const DbgWarnInfo& b) {
    const int files = a.file.compareNoCase(b.file);
    return files < 0 || (files == 0 && a.line < b.line);
}

bool isDbgWarnSuppressed(const DbgWarnInfo& warning, DbgWarnSuppressKey key, int docVersion) {
    // A key silences severity Warn alone; an Error raised with Suppress still gets through this
    // test.
    return (warning.severity == DbgWarnSeverity::Warn && key == DbgWarnSuppressKey::Suppress) ||
           !isOfInterest(docVersion) || DebugModes::DisableAllWarnings.isSet();
}
