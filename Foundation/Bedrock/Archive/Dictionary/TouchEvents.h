// What a `DataAccessToken` announces about its element. The application observes these events to lock, load
// or record the element.
#pragma once

#include "Bedrock/Archive/Dictionary/DataAccessToken.h"
#include "Bedrock/Managers/Events/Events.h"

class EventPreTouchElement : public Event<EventPreTouchElement, ConstEvent> {
public:
    static constexpr char s_name[] = "EventPreTouchElement";

    explicit EventPreTouchElement(const Element* element) : m_element(element) {}
    const Element* getElem() const { return m_element; }

private:
    const Element* m_element;
};

class EventMarkAtomTouched : public Event<EventMarkAtomTouched, ConstEvent> {
public:
    static constexpr char s_name[] = "EventMarkAtomTouched";
    static constexpr int s_noData = -1;

    EventMarkAtomTouched(Element* element, ElementId otherId, int otherData, AtomType type)
        : m_element(element), m_otherId(otherId), m_otherData(otherData), m_type(type) {}

    Element* getElem() const { return m_element; }
    ElementId getOtherId() const { return m_otherId; } // invalid unless given
    int getOtherData() const { return m_otherData; }   // `s_noData` unless given
    AtomType getType() const { return m_type; }

private:
    Element* m_element;
    ElementId m_otherId;
    int m_otherData;
    AtomType m_type;
};
