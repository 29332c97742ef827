// The catalogue of usage data, for describing it to the usage-data programme: every entry, and writers for
// the parts of its XML element. Most entries that all products share have only names here; the application
// brings the rest.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

#include <span>

class ADumpContext;

struct InvolvementEntry {
    const TCHAR* name; // in usage data
    const char* key;   // a display name where all products share the entry
    const char* category = "";
    const char* description = "";
    const char* collectionNote = "";
    const char* groups = ""; // separated by commas
    const char* aggregation = "";
};

namespace ProcessPredefinedStrings {

// In the order of their enumerations.
extern const std::span<const InvolvementEntry> waypoints, states, stringAttributes, intAttributes,
    doubleAttributes, boolAttributes, dateAttributes;

// Attributes of the element that describes an entry, in this order; the last one ends its start tag. An empty
// value is replaced by a general one.
void writeDescription(ADumpContext& dc, const AString& description);
void writeCategory(ADumpContext& dc, const AString& category);
void setDefaultAgregFunc(ADumpContext& dc, const AString& aggregation);
// The element inside it that names the groups; nothing when there are none.
void addGroupsIfApplicable(ADumpContext& dc, const AString& groups);

// Appends the parts between commas to `list`, untrimmed. An empty last part is left out.
void getStringListFromCommaDelimitedString(const AString& text, Arr<AString>* list);

} // namespace ProcessPredefinedStrings
