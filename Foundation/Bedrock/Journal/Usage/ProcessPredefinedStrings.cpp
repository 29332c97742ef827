/*
 * Builds the tables of usage-data names at compile time and writes the parts of an entry's XML
 * element. One list of definitions is included once for each table, with a different macro active
 * each time, and the enumerations are made from the same list, which is why an enumerator's value
 * is also its index. The writers keep no state between calls; the caller's order of calls shapes
 * the element.
 */
#include "Bedrock/Journal/Usage/ProcessPredefinedStrings.h"

#include "Bedrock/Core/Text/StringUtil.h"
#include "Bedrock/Diagnostics/Reports/ADumpContext.h"

#include <algorithm>
#include <string_view>

namespace {

// An empty identifier literal has size 1, its terminator alone, and then the name is the prefix
// joined to the key: u"Ozn." and "Command" give u"Ozn.Command". Any longer identifier replaces
// both. The comma comes only with further arguments; fields left out keep the defaults of
// InvolvementEntry.
#define ENTRY(prefix, identifier, key, ...)                                                                  \
    {sizeof(identifier) > 1 ? u"" identifier : prefix key, key __VA_OPT__(, ) __VA_ARGS__},

constexpr InvolvementEntry waypointEntries[] = {
#define WAYPOINT(name, ...) ENTRY(u"Ozn.", __VA_ARGS__)
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};
constexpr InvolvementEntry stateEntries[] = {
#define STATE(name, ...) ENTRY(u"Ozn.State.", __VA_ARGS__)
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};
// Drops the enumerator, so attributes with different enumerators may share a name in usage data.
#define ATTRIBUTE(name, ...) ENTRY(u"Ozn.Attr.", __VA_ARGS__)
constexpr InvolvementEntry stringEntries[] = {
#define STRING_ATTRIBUTE ATTRIBUTE
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};
constexpr InvolvementEntry intEntries[] = {
#define INT_ATTRIBUTE ATTRIBUTE
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};
constexpr InvolvementEntry doubleEntries[] = {
#define DOUBLE_ATTRIBUTE ATTRIBUTE
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};
constexpr InvolvementEntry boolEntries[] = {
#define BOOL_ATTRIBUTE ATTRIBUTE
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};
// This table has no enumeration in InvolvementNames.h.
constexpr InvolvementEntry dateEntries[] = {
#define DATE_ATTRIBUTE ATTRIBUTE
#include "Bedrock/Journal/Usage/InvolvementCatalogue.def"
};

// Counts code units without the terminator: 50 pass, 51 stop the build. The prefix counts too, so
// after u"Ozn.Attr." a key has 41 left.
constexpr bool canBeRegistered(std::span<const InvolvementEntry> entries) {
    return std::ranges::all_of(
        entries, [](const InvolvementEntry& entry) { return std::u16string_view(entry.name).size() <= 50; });
}
static_assert(canBeRegistered(waypointEntries), "Waypoint name too long for ZQH - it can't be registered");
static_assert(canBeRegistered(stateEntries), "State name too long for ZQH - it can't be registered");
static_assert(canBeRegistered(stringEntries) && canBeRegistered(intEntries) &&
                  canBeRegistered(doubleEntries) && canBeRegistered(boolEntries) &&
                  canBeRegistered(dateEntries),
              "Attribute name too long for ZQH - it can't be registered");

// The leading space lets calls follow one another within a start tag.
void writeAttribute(ADumpContext& dc, const char* name, const AString& value, const TCHAR* replacement) {
    dc.printf(" %s=\"%s\"", name, value.isEmpty() ? AString(replacement) : value);
}

} // namespace

namespace ProcessPredefinedStrings {

// Being constinit, the spans are ready before any dynamic initializer runs, so static objects
// elsewhere may read them.
constinit const std::span<const InvolvementEntry> waypoints = waypointEntries, states = stateEntries,
                                                  stringAttributes = stringEntries,
                                                  intAttributes = intEntries,
                                                  doubleAttributes = doubleEntries,
                                                  boolAttributes = boolEntries, dateAttributes = dateEntries;

void writeDescription(ADumpContext& dc, const AString& description) {
    writeAttribute(dc, "description", description,
                   u"Generic entity corresponding to equivalent Ostin journal entity.");
}

void writeCategory(ADumpContext& dc, const AString& category) {
    writeAttribute(dc, "category", category, u"OstinJournal");
}

void setDefaultAgregFunc(ADumpContext& dc, const AString& aggregation) {
    writeAttribute(dc, "default_agreg_func", aggregation, u"distinct");
    dc.printf(">\n");
}

// An empty part between two commas still becomes a group, with an empty name; only a list without
// parts leaves the element out.
void addGroupsIfApplicable(ADumpContext& dc, const AString& groups) {
    Arr<AString> names;
    getStringListFromCommaDelimitedString(groups, &names);
    if (names.empty()) return;
    dc.printf("     <groups>\n");
    for (const AString& name : names) dc.printf("       <group name=\"%s\" />\n", name);
    dc.printf("     </groups>\n");
}

void getStringListFromCommaDelimitedString(const AString& text, Arr<AString>* list) {
    StringUtil::split(text, u',', *list);
}

} // namespace ProcessPredefinedStrings
