// The order of a set or map with pointers in its keys depends on addresses, and so differs between a model
// and its copy. Comparisons take the elements of two such containers in the pairs that are found here.
#pragma once

#include "Bedrock/Core/Containers/AddressMap.h"

#include <array>
#include <functional>
#include <unordered_map>
#include <vector>

class ADDEntry;
class ARuntimeClass;

namespace Archive {

// Whether the field, its containers and its embedded objects own any object.
bool ownsObjects(const ADDEntry& entry, void* field);
// Whether the field is a set or map whose keys hold pointers, be it in pairs or embedded objects.
bool isKeyedByPointers(const ADDEntry& entry, void* field);
// Visits the places of the pointers in a key of such a set or map, also of those in containers that are part
// of it.
void visitPointersInKey(const ADDEntry& entry, void* field, void* key,
                        const std::function<void(void* const* pointer)>& visit);

// Left, then right.
using ElementPairs = std::vector<std::array<void*, 2>>;

struct PairedContainers {
    void* rightField;
    ElementPairs elements; // in the order of the right container
};
using PairedContainersByLeftField = std::unordered_map<const void*, PairedContainers>;

// Returns the pairs that areObjectsSame forms in two models that are the same. In others, what is alike is
// paired.
PairedContainersByLeftField pairKeyedContainers(void* left, void* right, const ARuntimeClass* cls);

// Pairs elements whose keys lead to partners. Objects that only such containers own have no partners yet:
// they are told apart by colour refinement. Each gets a label from its values, then from the labels of its
// neighbours, and so on until no more labels become different.
class ElementMatcher {
public:
    enum class Goal {
        Equality,   // finds the right pairs if the models are the same
        Similarity, // a difference in one object does not keep its neighbours from being paired
    };

    // With a positive tolerance, doubles do not count.
    ElementMatcher(Goal goal, double tolerance) : m_goal(goal), m_skipsDoubles(tolerance > 0) {}

    // The containers must have one size.
    void add(const ADDEntry& entry, void* leftField, void* rightField);
    bool isDone() const { return m_current == m_containers.size(); }

    // States that two objects are compared with each other, and whether other owners may lead to them. Wanted
    // for all that are, before a call of `next`.
    void addPartners(const void* left, const void* right, bool areShared);
    void expectPartners(std::size_t count) { m_labels[Left].reserveMore(count); }
    // States that plain pointers in corresponding places lead to these.
    void addReferences(const void* left, const void* right);

    struct Match {
        const ADDEntry* entry;
        ElementPairs pairs;
    };
    // Returns some pairs of the first container that is not done, never none. The caller compares them, and
    // all that they own, before it asks again: what they point to may settle other pairs.
    Match next();

    PairedContainersByLeftField takePairs();

private:
    enum Side { Left, Right };
    enum class Ties { LeftOut, First, InOrder };

    struct Label {
        static constexpr std::uint32_t s_compared = UINT32_MAX;

        std::size_t value = 0;
        std::uint32_t pass = 0;      // of the refinement that last met the object, until it has been compared
        std::uint32_t node : 31 = 0; // its place in that refinement
        bool hasPartner : 1 = false; // `value` stands for the partner
    };
    struct Node {
        void* object;
        const ARuntimeClass* cls;
        std::size_t label = 0;
        std::size_t sumOfReferrers = 0;
    };
    struct Element {
        void* address;
        std::size_t index;
        std::size_t label = 0;
    };
    // What is alike has one label. With a tolerance, doubles do not count for it, but put the like in order.
    struct Rank {
        std::size_t label = 0;
        double doubles = 0;
    };
    using Elements = std::vector<Element>;
    struct Containers {
        const ADDEntry* entry;
        void* fields[2];
        const ADDEntry* mapKey; // null for a set
        Elements unmatched[2] = {};
        ElementPairs pairs = {};
        std::size_t labelsWhenPostponed = 0; // without new ones it need not be tried again
    };
    using ContainersIterator = std::vector<Containers>::iterator;
    using RankOf = std::function<Rank(Side side, void* element)>;

    class Digest;

    void pairCertain(ElementPairs& found);
    bool canWait() const;
    void refine(ContainersIterator first, ContainersIterator last);
    void collectNodes(Side side, ContainersIterator first, ContainersIterator last);
    void relabelNodes(Side side, ContainersIterator first, ContainersIterator last);
    Rank rankOfKey(Side side, const Containers& containers, void* element);
    Rank rankOfElement(Side side, const Containers& containers, void* element);
    void pairByLabels(Containers& containers, const RankOf& rankOf, Ties ties, ElementPairs& found);
    void pairByFields(Containers& containers, ElementPairs& found);
    void addParts(Side side, const ADDEntry& entry, void* element, std::vector<std::size_t>& parts);
    static void accept(Containers& containers, Element& left, Element& right, ElementPairs& found);

    const Goal m_goal;
    const bool m_skipsDoubles;
    std::vector<Containers> m_containers;
    std::size_t m_current = 0;
    AddressMap<Label> m_labels[2];
    std::vector<Node> m_nodes[2];     // of the current refinement
    std::vector<double> m_doubles[2]; // with a tolerance: the sums of the nodes
    std::uint32_t m_pass = 0;
    bool m_hasUnknownTargets = false;  // whether a key on the left points to what has no label yet
    bool m_hasInnerReferences = false; // whether objects without partners point to each other
    std::size_t m_work = 0;            // objects that were labelled for the sake of ties
};

} // namespace Archive
