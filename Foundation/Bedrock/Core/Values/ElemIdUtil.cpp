/*
 * Collects the positions of the chosen ids, then refills these positions in ascending order with
 * the ids in the wanted sequence: {1, 2, 3, 4} ordered by {4, 2} becomes {1, 4, 3, 2}.
 */
#include "Bedrock/Core/Values/ElemIdUtil.h"

#include "Bedrock/Core/Containers/VMKxtree.h"

void ElemIdUtil::orderArr(Arr<ElementId>& ids, const ElementId* order, int count) {
    if (!order) return;
    vmk::Map<ElementId, int> firstPlaces;
    // Inserting does not overwrite, so an id that occurs twice keeps its first position.
    for (int i = 0; i < ids.size(); ++i) firstPlaces.insert({ids[i], i});

    vmk::Set<int> places;
    Arr<ElementId> found;
    for (int i = 0; i < count; ++i) {
        const auto place = firstPlaces.find(order[i]);
        // A repeated id fails to insert its place and is skipped, which keeps places and found
        // equally long for the loop below.
        if (place != firstPlaces.end() && places.insert(place->second).second) found.appendOne(order[i]);
    }
    int next = 0;
    for (const int place : places) ids[place] = found[next++];
}
