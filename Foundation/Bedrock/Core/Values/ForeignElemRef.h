// Identifies an element of another document, such as a linked model, by its id there. It is not affected when
// the elements of this document are renumbered.
#pragma once

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Values/ElementId.h"

class ForeignElemRef {
public:
    BEDROCK_PERSISTENT_VALUE(ForeignElemRef)

    constexpr ForeignElemRef() = default;
    explicit constexpr ForeignElemRef(ElementId id) : m_id(id.asInteger()) {}

    constexpr void assign(const ForeignElemRef& other) { *this = other; }
    constexpr ElementId id() const { return ElementId(m_id); }
    friend constexpr auto operator<=>(const ForeignElemRef&, const ForeignElemRef&) = default;

private:
    int m_id = -1;
};

struct ForeignElemRefMapUtil {
    static vmk::Map<ElementId, ElementId> toIdMap(const vmk::Map<ElementId, ForeignElemRef>& references);
    static vmk::Map<ElementId, ForeignElemRef> fromIdMap(const vmk::Map<ElementId, ElementId>& ids);
};
