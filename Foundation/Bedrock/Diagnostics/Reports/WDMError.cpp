/*
 * Turns a finding into one journal line with a key and numbered detail, and remembers the keys
 * that fail a run. The constructor scrubs the texts, getKey() and getAdditionalInformation() build
 * the two values, and post() or a callback delivers them. Only report() goes on to look up the
 * type and the key in the profile; the finding classes just deliver. The numbering and the failing
 * keys are shared instances, each with its own mutex, and the failing keys are listed when the
 * journal ends.
 */
#include "Bedrock/Diagnostics/Reports/WDMError.h"

#include "Bedrock/Diagnostics/Reports/ADumpContext.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Diagnostics/Reports/ManageDiagnostics.h"
#include "Bedrock/Journal/Records/JournalBroadcasts.h"
#include "Bedrock/Managers/Settings/ManagePrivateProfiles.h"

#include <algorithm>
#include <map>
#include <mutex>

namespace {

struct Kind {
    WDMErrorType type;
    const char* text;
    WDMError::WDMRegressionJobType run;
};

constexpr Kind s_kinds[] = {
#define WDM_ERROR(text, name, value, run) {WDMErrorType::text, #text, WDMError::run},
#include "Bedrock/Diagnostics/Reports/WDMErrorTypes.def"
#undef WDM_ERROR
};

// One without a type of its own comes last.
constexpr Kind s_illegal = {WDMErrorType::Illegal, "???WDMErrorType.Illegal", WDMError::RegularRun};

// A value that is not in the table, such as WDMErrorType(8) in the tests, yields s_illegal, so
// callers always get a usable entry.
const Kind& kindOf(WDMErrorType type) {
    const auto found = std::find_if(std::begin(s_kinds), std::end(s_kinds),
                                    [type](const Kind& kind) { return kind.type == type; });
    return found == std::end(s_kinds) ? s_illegal : *found;
}

// A report is one line whose values stand between apostrophes.
AString scrub(AString text) {
    // Line breaks are removed, not turned into blanks: "a\nb" becomes "ab".
    text.replace("\n", "");
    text.replace("\r", "");
    text.replace(u'\'', u'"');
    return text.trim();
}

// Sixteen digits, of which the first tells an address from a name: AddElementToView is none.
bool isAddress(const AString& value) {
    // Compares as text, not as a number, which works because the caller passes exactly sixteen
    // characters.
    if (value.compare(u"0000000000000000") < 0 || value.compare(u"FFFFFFFFFFFFFFFF") > 0) return false;
    const auto isHexadecimal = [](TCHAR unit) { return wcschr(u"0123456789ABCDEFabcdef", unit) != nullptr; };
    return value[0] <= '9' || std::all_of(value.astr(), value.astr() + value.getLength(), isHexadecimal);
}

// Functions without a name are given by their address, which differs from run to run.
AString scrubAddresses(AString text) {
    const AString start = "FunctionName=\"";
    const int startLength = start.getLength(), digits = 16;
    // The zeros are as long as the address they replace, so `at` still fits the changed text and
    // the search can go on behind the opening quotation mark.
    for (int at = 0; (at = text.find(start, at)) >= 0; at += startLength) {
        const int end = at + startLength + digits;
        // The closing quotation mark must follow exactly sixteen characters. A shorter or longer
        // name is left alone, as is one cut off by the end of the text.
        if (end >= text.getLength() || text[end] != '"') continue;
        const AString address = text.mid(at + startLength, digits);
        if (isAddress(address)) text.replace(start + address + u'"', start + AString(u'0', digits) + u'"');
    }
    return text;
}

// Gives each new text the next number and writes a known one as the number alone: "a", "b", "a"
// become "#1# a", "#2# b", "#1#".
class Numbering {
public:
    AString numbered(const AString& text) {
        const std::lock_guard lock(m_lock);
        // Forgetting everything at 1000 texts bounds the memory. The offset keeps later numbers
        // from repeating earlier ones: the next text gets 1000 + 0 + 1 = 1001, even if it was
        // known before.
        if (m_numbers.size() == s_most) {
            m_numbers.clear();
            m_offset += s_most;
        }
        // The size is read before the insertion, hence the + 1. For a known text the new number is
        // dropped and the old entry returned.
        const auto [entry, isNew] = m_numbers.try_emplace(text, m_offset + int(m_numbers.size()) + 1);
        return isNew ? AString().format("#%d# %s", entry->second, text)
                     : AString().format("#%d#", entry->second);
    }

private:
    static constexpr int s_most = 1000;
    std::mutex m_lock;
    std::map<AString, int, AStringLessWithCase> m_numbers;
    int m_offset = 0;
};

// Keys that fail the run.
struct Failures {
    // Held while keys are inserted or copied; getWDMRegistry() hands the set out without it.
    std::mutex lock;
    vmk::Set<AString> keys;
};

void registerKey(const AString& key) {
    AString variable = key;
    // Profile variables are looked up without blanks, while the set keeps the key as it is: cls{My
    // Room} is found as cls{MyRoom} but listed as cls{My Room}.
    variable.replace(" ", "");
    int mark = 0;
    // A variable that is missing, not a number or 0 doesn't fail the run; 7 counts as much as 1.
    if (!managePrivateProfiles().getIniVarString("WDMError", variable).get().toInt(&mark) || !mark) return;
    Failures& failures = sharedInstance<Failures>();
    const std::lock_guard lock(failures.lock);
    failures.keys.insert(key);
}

} // namespace

WDMError::WDMError(WDMErrorType type, const AString& className, const AString& diag,
                   const AString& additionalInformation, const AString& altName, const AString& fnName,
                   const AString& modName)
    : m_type(type), m_className(scrub(className)), m_diag(scrub(diag)), m_altName(scrub(altName)),
      m_fnName(scrub(fnName)), m_modName(scrub(modName)),
      m_additionalInformation(scrubAddresses(scrub(additionalInformation))) {}

WDMError::WDMRegressionJobType WDMError::getRunType() const { return kindOf(m_type).run; }

AString WDMError::getModName() const {
    AString file = m_modName;
    file.replace(u'/', u'\\'); // as __FILE__ has them
    const AString sources = "\\source\\";
    const int at = file.find(sources);
    // Keeps the last 100 characters at most. The next line then drops the first folder, or what
    // the cut left of it: \source\Lib\Sub\file gives Sub\file, and a bare file name stays whole.
    const AString path = (at < 0 ? file : file.mid(at + sources.getLength())).right(100);
    return path.mid(path.find(u'\\') + 1);
}

AString WDMError::getKey() const {
    const Kind& kind = kindOf(m_type);
    AString key = AString().format("wdm%s{%s}", getRunType() == SlowDebugRun ? "SlowDebug" : "", kind.text);
    const auto append = [&key](const char* name, const AString& value) {
        if (!value.isEmpty()) key += AString().format("%s{%s}", name, value);
    };
    // The order of the parts belongs to the key: a profile entry matches only if it lists them in
    // this order and omits the empty ones.
    append("cls", m_className);
    append("diag", m_diag);
    append("alt", m_altName);
    append("fn", m_fnName);
    append("mod", getModName());
    return key;
}

AString WDMError::getAdditionalInformation() const {
    // Each call counts as a writing of the text, so a second call for the same finding would
    // return just its number.
    return sharedInstance<Numbering>().numbered(m_additionalInformation);
}

void WDMError::post() const {
    ADumpContext(nullptr, ADumpContext::Debugger | ADumpContext::Journal)
        .printf("<WDMError> key='%s' addInfo='%s' </WDMError>", getKey(), getAdditionalInformation());
}

void WDMError::postWithCallback(Callback callback) const {
    // Without a callback nothing is built, so the text doesn't take a number either.
    if (callback) callback(getKey(), getAdditionalInformation());
}

WDMErrorType WDMError::WDMType(const AString& name) {
    for (const Kind& kind : s_kinds)
        if (!name.compareNoCase(AString(kind.text))) return kind.type;
    dbgWarn(AString().format("Illegal WDMError type: '%s'", name), DbgWarnSeverity::Info);
    return WDMErrorType::Illegal;
}

bool WDMError::report(WDMErrorType type, const AString& className, const AString& diag,
                      const AString& additionalInformation, const AString& altName, const AString& fnName,
                      const AString& modName, Callback callback) {
    const Kind& kind = kindOf(type);
    const WDMError error(kind.type, className, diag, additionalInformation, altName, fnName, modName);
    // A memory leak ends here, whether or not there is a callback: it is neither posted nor able
    // to fail the run.
    if (kind.type == WDMErrorType::CheckMemoryLeaks) {
        error.postWithCallback(callback);
        return true;
    }
    const bool isLegal = kind.type != WDMErrorType::Illegal;
    if (isLegal) error.post();
    if (FYI::isInRegressionOrPlayback()) {
        // Both are tried, so a profile can fail every finding of a type or just one particular
        // key.
        registerKey(kind.text);
        registerKey(error.getKey());
    }
    return isLegal;
}

vmk::Set<AString>& getWDMRegistry() { return sharedInstance<Failures>().keys; }

void ReportWDMErrors::establishPrecursors() {
    BroadcastType::addReceiver<&ReportWDMErrors::processBroadcastJournalExit>();
}

unsigned ReportWDMErrors::processBroadcastJournalExit(BroadcastJournalExit&) {
    vmk::Set<AString> keys;
    {
        // Copies under the lock and writes after it, so no comment is written while the lock is
        // held.
        Failures& failures = sharedInstance<Failures>();
        const std::lock_guard lock(failures.lock);
        keys = failures.keys;
    }
    if (keys.empty()) return 0;
    for (const AString& key : keys) FYI::fyiComment(AString().format("WDMError failure key: %s", key));
    FYI::reportError("For WDMError detailed information see the journal.", JournalErrorSeverity::Error);
    return 1;
}
