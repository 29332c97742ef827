// Names an element that lies in the host model or in a model linked into it: a linked one by the link's own
// element in the host, and the reference into the linked model.
#pragma once

#include "Bedrock/Core/Values/ForeignElemRef.h"

class ADumpContext;

class HostOrLinkElementId {
public:
    BEDROCK_PERSISTENT_VALUE(HostOrLinkElementId)
    static constexpr const char* hasPersistentName(int*) { return "RoomBoundingItem"; }

    constexpr HostOrLinkElementId() = default;
    explicit constexpr HostOrLinkElementId(ElementId host) : m_linkInstOrHostId(host) {}
    constexpr HostOrLinkElementId(ElementId linkInstance, ForeignElemRef element)
        : m_linkInstOrHostId(linkInstance), m_linkRef(element) {}
    // Without a link instance, the element is one of the host.
    constexpr HostOrLinkElementId(ElementId linkInstance, ElementId element)
        : HostOrLinkElementId(linkInstance == ElementId()
                                  ? HostOrLinkElementId(element)
                                  : HostOrLinkElementId(linkInstance, ForeignElemRef(element))) {}

    constexpr ElementId getLinkInstOrHostId() const { return m_linkInstOrHostId; }
    constexpr ElementId getHostElementId() const { return isLink() ? ElementId() : m_linkInstOrHostId; }
    constexpr ElementId getLinkInstanceId() const { return isLink() ? m_linkInstOrHostId : ElementId(); }
    constexpr ForeignElemRef getLinkElementRef() const { return m_linkRef; }
    constexpr bool isIdOfLinkedElement() const { return isLink() && m_linkInstOrHostId != ElementId(); }

    void dump(ADumpContext& dc) const;
    friend constexpr auto operator<=>(const HostOrLinkElementId&, const HostOrLinkElementId&) = default;

private:
    constexpr bool isLink() const { return m_linkRef != ForeignElemRef(); }

    ElementId m_linkInstOrHostId;
    ForeignElemRef m_linkRef;
};
