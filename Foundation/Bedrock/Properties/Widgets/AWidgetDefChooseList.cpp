/*
 * Translates between a property and the index of a menu entry: a choice list keeps its index in
 * the property, while a float menu finds its index by comparing values and caches it.
 */
#include "Bedrock/Properties/Widgets/AWidgetDefChooseList.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Properties/Assets/APropertyScalars.h"

#include <cmath>

namespace {
constexpr const char* notChoice = "Incorrect type for a choice";
}

int AWidgetDefChooseList::getValue() const {
    // Without a property the answer is -1 and no warning; requireProperty would warn.
    if (!getProperty()) return -1;
    const auto* const property = checkClass<APropertyEnum>(requireProperty(), notChoice);
    return property ? property->getValue() : -1;
}

void AWidgetDefChooseList::setValue(int index) {
    auto* const property = dynamic_cast<APropertyEnum*>(getProperty());
    if (!property) return dbgWarn(notChoice);
    // With no children the upper bound would be -1, below the lower one, which std::clamp does not
    // allow. With three children, index 7 is stored as 2.
    if (!getChilds().empty()) property->setValueInternal(std::clamp(index, 0, getChilds().size() - 1));
}

int AWidgetDefFloatMenu::getValue() const {
    if (m_selectedIndex != undetermined) return m_selectedIndex;
    const AProperty* const property = getProperty();
    if (!property ||
        (property->getType() != PropertyType::Double1 && property->getType() != PropertyType::Distance))
        return undetermined;

    const double value = static_cast<const APropertyOf<double>*>(property)->getValue();
    const FloatValue* const match = std::ranges::find_if(m_floatValues, [value](const FloatValue& entry) {
        return std::abs(std::max(entry.value, value)) * 0.001 >= std::abs(entry.value - value);
    });
    // Without a match the search ends at size(), which becomes the last index. An empty menu gives
    // -1, the same as `undetermined`, so the next call searches again.
    m_selectedIndex = std::min(int(match - m_floatValues.begin()), m_floatValues.size() - 1);
    return m_selectedIndex;
}
