// Puts chosen ids of an array into a wanted order.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/ElementId.h"

class ElemIdUtil {
public:
    // Permutes the ids named in `order` among their own positions so that they appear in that sequence; all
    // others stay in place. Absent and repeated ids are skipped.
    static void orderArr(Arr<ElementId>& ids, const ElementId* order, int count);
};
