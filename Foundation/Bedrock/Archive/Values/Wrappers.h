// Containers as persistent classes, for places that need a class: the root of an archive, the target of a
// pointer.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Core/Values/ElementId.h"

class ArrOfElementId {
public:
    BEDROCK_PERSISTENT_VALUE(ArrOfElementId)

    Arr<ElementId> m_arr;
};

class AStringSetWrapper {
public:
    BEDROCK_PERSISTENT_VALUE(AStringSetWrapper)

    vmk::Set<AString> m_set; // holds one of two strings that differ only in case
};
