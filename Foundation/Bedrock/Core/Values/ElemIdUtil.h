// Puts chosen ids of an array into a wanted order.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Values/ElementId.h"

class ElemIdUtil {
public:
    // The ids that `order` names exchange their places among each other, until they stand in its sequence;
    // all others stay. Ids that are not there, and repeated ones, are passed over.
    static void orderArr(Arr<ElementId>& ids, const ElementId* order, int count);
};
