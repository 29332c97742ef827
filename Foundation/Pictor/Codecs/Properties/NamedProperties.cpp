/*
 * Turns text ids into the localized names of properties, and builds exclusive sets from a list of
 * such ids.
 */
#include "Pictor/Codecs/Properties/NamedProperties.h"

#include "Pictor/Codecs/Properties/LocalizedText.h"

namespace Pictor {

void giveName(FormatCodecPropertyInterface& property, const PropertyLabel& label) {
    property.describe(localizedText(label.name), localizedText(label.description), label.usage, label.flagA,
                      label.flagB);
}

void addChoices(FormatCodecExclusivePropertySetInterface& set, std::initializer_list<int> nameTexts,
                int selection) {
    for (const int text : nameTexts)
        addMember(set, {.name = text, .usage = PropertyUsage::Choice}, ValuelessProperty());
    // Comes after the members, because a set ignores the selection of an index it has no member
    // for.
    set.setSelection(selection);
}

} // namespace Pictor
