/*
 * Swaps registered GUIDs for numbered placeholders in journal text and back, and converts VARIANT
 * values for playback. Registering appends to a shared list under a lock, and the position in that
 * list is the number in the placeholder. Strings read from a VARIANT are decoded on the way out.
 */
#include "Bedrock/Journal/Playback/JournalFilter.h"

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Values/Com.h"

#include <mutex>

namespace {

// Both are initialised at compile time, so code that runs during static initialisation can already
// register.
constinit std::mutex g_lock;
constinit Arr<AString> g_guids;

// The third GUID registered becomes |2|, so text decodes correctly only if GUIDs are registered in
// the order used when it was encoded.
AString placeholderOf(int index) { return AString().format("|%d|", index); }

template <class Replace> AString& substitute(AString& text, const Replace& replace) {
    // Without this mode text stays as it is, though GUIDs are still collected.
    if (!DebugModes::RegressionTestCloudBasedWorkflow.isSet()) return text;
    const std::lock_guard lock(g_lock);
    for (int i = 0; i < g_guids.size(); ++i) replace(g_guids[i], placeholderOf(i));
    return text;
}

COleVariant converted(const VARIANT& value, VARTYPE type) {
    // Works on a copy, since the caller's value is const and ChangeType changes in place.
    COleVariant result = value;
    if (result.vt != type) result.ChangeType(type);
    return result;
}

} // namespace

void JournalFilter::registerNewGUIDForJournalSubstitution(const AString& guid) {
    const std::lock_guard lock(g_lock);
    g_guids.appendOne(guid);
}

AString& JournalFilter::encodeGUIDs(AString& text) {
    return substitute(text, [&](const AString& guid, const AString& place) { text.replace(guid, place); });
}

AString& JournalFilter::decodeGUIDs(AString& text) {
    return substitute(text, [&](const AString& guid, const AString& place) { text.replace(place, guid); });
}

CString& JournalFilter::decodeGUIDs(CString& text) {
    AString decoded = text;
    return text = decodeGUIDs(decoded).astr();
}

bool JournalFilter::convert_variant_bool(const VARIANT& value) { return converted(value, VT_BOOL).boolVal; }
double JournalFilter::convert_variant_double(const VARIANT& value) { return converted(value, VT_R8).dblVal; }
int JournalFilter::convert_variant_integer(const VARIANT& value) { return converted(value, VT_I4).lVal; }

AString JournalFilter::convert_variant_string(const VARIANT& value) {
    AString text = converted(value, VT_BSTR).bstrVal;
    return decodeGUIDs(text);
}

void registerNewGUIDForJournalSubstitution(const AString& guid) {
    JournalFilter::registerNewGUIDForJournalSubstitution(guid);
    FYI::fyiComment(u"Registered new GUID: " + guid);
}
