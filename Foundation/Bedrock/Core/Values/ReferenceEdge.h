// One element refers to another: an ordered pair of ids, for sets and maps of such references.
#pragma once

#include "Bedrock/Core/Values/ElementId.h"

struct ReferenceEdge {
    constexpr ReferenceEdge(ElementId first, ElementId second) : first(first), second(second) {}
    friend constexpr auto operator<=>(const ReferenceEdge&, const ReferenceEdge&) = default;

    ElementId first;
    ElementId second;
};
