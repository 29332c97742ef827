// The order of a set or map with pointers as keys depends on addresses, and so differs between a model and its copy.
// Comparisons take the elements of two such containers in the pairs that are found here.
#pragma once

#include <array>
#include <functional>
#include <unordered_map>
#include <vector>

class ADDEntry;
class ARuntimeClass;

namespace Archive {

// Left, then right. They come in the order of the right container.
using ElementPairs = std::vector<std::array<void*, 2>>;

// Returns the pointer that the elements begin with if the field is a set or map of such, and otherwise null.
const ADDEntry* pointerKeyOf(const ADDEntry& entry, void* field);

// Pairs the elements of two containers of one size: first those whose keys are partners, then those that agree in
// their first values and in those of what they own, then the rest in order. `partnerOf` takes a left key, and returns
// that key if it knows no partner. A positive `tolerance` leaves doubles out.
ElementPairs pairElements(const ADDEntry& entry, void* leftField, void* rightField,
                          const std::function<const void*(const void*)>& partnerOf, double tolerance);

struct PairedContainers {
    const void* rightField;
    ElementPairs elements;
};
using PairedContainersByLeftField = std::unordered_map<const void*, PairedContainers>;

// Returns the pairs that areObjectsSame would form in two models if it went on after a difference.
PairedContainersByLeftField pairKeyedContainers(void* left, void* right, const ARuntimeClass* cls);

} // namespace Archive
