/*
 * Keeps for each thread a current kind and one text for each kind, so no lock is needed. A setter
 * installs its kind and text and puts the former ones back when it is destroyed, which lets scopes
 * nest.
 */
#include "Bedrock/Diagnostics/Reports/Antecedent.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"

#include <iterator>

namespace {

struct CurrentAntecedent {
    Antecedent kind = Antecedent::NotIdentified;
    AString texts[9] = {"Not Identified", "Exception",   "DBG_WARN",      "DBG_ASSERT", "DBG_CRASH",
                        "Bitmap Compare", "Missed Pick", "BroadcastExit", "SafeErrors"};

    // The texts follow the order of the enumeration. A kind outside it gets the first text instead
    // of reading past the array.
    AString& textOf(Antecedent of) { return texts[unsigned(of) < std::size(texts) ? unsigned(of) : 0]; }
};

CurrentAntecedent& current() { return ThreadLocal<CurrentAntecedent>::ofThisThread(); }

} // namespace

// The former text is that of the new kind, saved before the body may replace it.
DiagnosticAntecedentSetter::DiagnosticAntecedentSetter(Antecedent kind, const AString& text)
    : m_kind(kind), m_formerKind(std::exchange(current().kind, kind)), m_formerText(current().textOf(kind)) {
    if (!text.isEmpty()) current().textOf(kind) = text;
}

// Must run on the constructing thread and in reverse order of construction, or it would restore
// the wrong values.
DiagnosticAntecedentSetter::~DiagnosticAntecedentSetter() {
    current().textOf(m_kind) = m_formerText;
    current().kind = m_formerKind;
}

const AString& FYI::antecedentString(Antecedent kind) { return current().textOf(kind); }

void FYI::reportAntecedent() {
    if (isVerboseFyi()) fyiWithThread(u"ANTECEDENT: " + antecedentString(current().kind));
}
