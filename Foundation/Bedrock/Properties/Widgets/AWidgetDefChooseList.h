// The kinds of widget whose value is the index of one of several entries.
#pragma once

#include "Bedrock/Properties/Widgets/AWidgetDefNumeric.h"

// Edits an Enumeration. Its entries are its children.
class AWidgetDefChooseList : public virtual AWidgetDef {
public:
    WIDGET_KIND(ChooseList)

    int getValue() const; // -1 without an Enumeration
    // Stores the nearest index that an entry has; nothing if there are no entries.
    void setValue(int index);

    bool getFullyVisible() const { return m_fullyVisible; }
    void setFullyVisible(bool fullyVisible) { m_fullyVisible = fullyVisible; }
    bool getSorted() const { return m_sorted; }
    void setSorted(bool sorted) { m_sorted = sorted; }

private:
    bool m_fullyVisible = false;
    bool m_sorted = false;
};

// A menu of values for a Double1 or Distance. The number itself is reached through AWidgetDefFloat.
class AWidgetDefFloatMenu : public AWidgetDefFloat, public AWidgetDefChooseList {
public:
    WIDGET_KIND(FloatMenu)

    struct FloatValue {
        AString text;
        double value = 0;
    };
    static constexpr int undetermined = -1;

    Arr<FloatValue>& getFloatValues() { return m_floatValues; }
    const Arr<FloatValue>& getFloatValues() const { return m_floatValues; }

    // Returns the selected index. While that is undetermined, it selects the first entry within 0.1 % of the
    // property, or else the last; without entries or a readable property it stays undetermined.
    int getValue() const;
    void setValue(int index) { m_selectedIndex = index; } // leaves the property alone

private:
    Arr<FloatValue> m_floatValues;
    mutable int m_selectedIndex = undetermined;
};
