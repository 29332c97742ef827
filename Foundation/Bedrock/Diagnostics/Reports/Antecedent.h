// What the calling thread was doing when something went wrong: a short text that verbose journals show before
// each error.
#pragma once

#include "Bedrock/Core/Text/AString.h"

enum class Antecedent : std::int32_t {
    NotIdentified,
    Exception,
    DbgWarn,
    DbgAssert,
    DbgCrash,
    BitmapCompare,
    MissedPick,
    BroadcastExit,
    SafeErrors
};

class DiagnosticAntecedentSetter {
public:
    // An empty `text` keeps the kind's current one.
    DiagnosticAntecedentSetter(Antecedent kind, const AString& text);
    ~DiagnosticAntecedentSetter();
    DiagnosticAntecedentSetter(const DiagnosticAntecedentSetter&) = delete;
    DiagnosticAntecedentSetter& operator=(const DiagnosticAntecedentSetter&) = delete;

private:
    Antecedent m_kind, m_formerKind;
    AString m_formerText;
};

namespace FYI {
const AString& antecedentString(Antecedent kind); // of the calling thread
void reportAntecedent();                          // when notes are verbose
} // namespace FYI
