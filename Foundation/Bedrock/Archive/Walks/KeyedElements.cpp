/*
 * Pairs the elements of sets and maps whose order depends on addresses, by means of labels that
 * come out equal on both sides for what is alike. Containers and known partners go in first; then
 * the caller alternates between `next` and the comparison of the returned pairs, which yields new
 * partners and so settles more pairs. `refine` writes the labels of objects without partners and
 * `Digest` reads them, so a rank holds only until labels change. `next` goes from certain pairs to
 * doubtful ones and finally pairs the rest by position.
 */
#include "Bedrock/Archive/Walks/KeyedElements.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/ContainerMemoryStats.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <tuple>

namespace Archive {
namespace {

// Stopping at the limit leaves more ties, but both sides have then run equally many rounds, so
// what is alike still has equal labels.
constexpr int maxRounds = 16;
constexpr std::size_t maxWorkForTies = 1 << 17; // in objects: some hundredths of a second
constexpr std::size_t maxCandidates = 64;

// The order of the values counts. A product carries bits only upwards, so the upper half is first
// folded into the lower; the added 1 keeps a zero hash and a zero value from yielding zero again.
std::size_t mix(std::size_t hash, std::size_t value) {
    return (hash ^ value ^ hash >> 32) * 0x9E3779B97F4A7C15 + 1;
}
std::size_t hashOf(const void* address) { return mix(1, reinterpret_cast<std::uintptr_t>(address)); }

bool holdsPointers(const ADDEntry& field) {
    const auto isPointer = [](const ADDEntry& entry) { return entry.IsPtrType(); };
    const ADDEntry& entry = field.innermostEntry();
    if (!entry.IsEmbeddedObject()) return isPointer(entry);
    if (dictionaryAnalysis().isComplete()) return !entry.GetRefClass()->hasFlag(ClassFlag::PointerFree);
    return hasFieldThat(isPointer, entry.GetRefClass());
}

// The field of the elements that holds the key; null for a set.
const ADDEntry* mapKeyOf(const ADDEntry& entry, void* field) {
    // The container's memory statistics tell whether it is a map. The first field that the element
    // class itself declares is then the key, so that class needs at least one.
    ContainerMemoryStats stats;
    entry.getContainerManager()->getMemoryStats(field, &stats);
    return stats.kind == ContainerMemoryStats::Map ? &ownFieldsOf(entry.GetRefClass()).front() : nullptr;
}

// Calls visit(entry, pointer) for the pointers that lie in a field, and not behind others.
template <class Visit> void visitPointers(const ADDEntry& entry, void* field, const Visit& visit);

template <class Visit> void visitPointersOf(void* object, const ARuntimeClass* cls, const Visit& visit) {
    for (; cls; cls = walkedBaseOf(cls))
        for (const ADDEntry& entry : ownFieldsOf(cls)) visitPointers(entry, fieldOf(object, entry), visit);
}

// `visit` gets a reference to the pointer's place in the element, which `visitPointersInKey` needs
// in order to pass on its address.
template <class Visit> void visitPointersIn(const ADDEntry& entry, void* element, const Visit& visit) {
    if (entry.IsPtrType())
        visit(entry, pointerAt(element));
    else if (entry.IsRecursive())
        visitPointers(*entry.getSubEntry(), element, visit);
    else
        visitPointersOf(element, entry.GetRefClass(), visit);
}

template <class Visit> void visitPointers(const ADDEntry& entry, void* field, const Visit& visit) {
    // Fields without pointers are passed over without asking for their size. An empty one must not
    // reach the cursor, which needs a first element.
    const std::size_t count = holdsPointers(entry) ? countOf(entry, field) : 0;
    if (count == 0) return;
    ElementCursor element(entry, field);
    for (std::size_t i = 0; i < count; ++i) {
        if (i > 0) ++element;
        visitPointersIn(entry, element.address(), visit);
    }
}

} // namespace

// Null owners do not count: a container of owning pointers that are all null yields false.
bool ownsObjects(const ADDEntry& entry, void* field) {
    bool isFound = false;
    visitPointers(entry, field,
                  [&](const ADDEntry& owner, void* object) { isFound |= owner.IsOwner() && object; });
    return isFound;
}

// A map from integers to pointers yields false, as the integers decide its order; one from
// pointers to integers yields true.
bool isKeyedByPointers(const ADDEntry& entry, void* field) {
    if (!isCollection(entry) || entry.IsRecursive() || !holdsPointers(entry) ||
        entry.getContainerManager()->contiguousStorage(field))
        return false;
    const ADDEntry* const mapKey = mapKeyOf(entry, field);
    return !mapKey || holdsPointers(*mapKey);
}

void visitPointersInKey(const ADDEntry& entry, void* field, void* key,
                        const std::function<void(void* const* pointer)>& visit) {
    // Takes the pointer by reference, as the address of a copy would not be a place in the key.
    const auto visitPlace = [&](const ADDEntry&, void* const& pointer) { visit(&pointer); };
    if (const ADDEntry* const mapKey = mapKeyOf(entry, field))
        visitPointers(*mapKey, key, visitPlace);
    else
        visitPointersIn(entry, key, visitPlace);
}

// A hash that is equal for what compares the same. It takes the labels of the objects that pointers lead to,
// and adds its own value to theirs.
class ElementMatcher::Digest {
public:
    // `Refinement` also notes the targets of pointers, so that `informTargets` can reach them.
    enum class Use { Comparison, Refinement };

    Digest(ElementMatcher& matcher, Side side, Use use = Use::Comparison)
        : m_matcher(matcher), m_side(side), m_use(use) {}

    std::size_t value() const { return m_value; }
    double doubles() const { return m_doubles; }

    void add(std::size_t value) { m_value = mix(m_value, value); }
    void addObject(void* object, const ARuntimeClass* cls) {
        add(hashOf(cls->getESSchema() ? cls->getBaseClass() : cls)); // schemas may be alike
        for (; cls; cls = walkedBaseOf(cls))
            for (const ADDEntry& entry : ownFieldsOf(cls)) addField(entry, fieldOf(object, entry));
    }
    void addField(const ADDEntry& entry, void* field) {
        if (!entry.IsCollType()) return addElement(entry, field);
        const std::size_t count = countOf(entry, field);
        // The count goes in first, so that elements cannot drift between neighbouring fields: {a},
        // {b, c} and {a, b}, {c} differ.
        add(count);
        if (count == 0) return;
        ElementCursor element(entry, field);
        if (isString(entry) || isPlainBlock(entry, field))
            return addBytes(element.address(), count * entry.sizeOfElement());
        // Elements without a dependable order are hashed from the same start and their hashes
        // added up: 7 + 9 gives 16 in either order. Unlike an exclusive or, a sum does not let two
        // equal hashes cancel out.
        const bool isUnordered = count > 1 && isKeyedByPointers(entry, field);
        const std::size_t before = m_value;
        std::size_t sum = 0;
        for (std::size_t i = 0; i < count; ++i) {
            if (i > 0) ++element;
            if (isUnordered) m_value = before;
            addElement(entry, element.address());
            sum += m_value;
        }
        if (isUnordered) m_value = mix(before, sum);
    }
    // Reference counts add nothing, as objects that are otherwise alike may have differently many
    // owners. With a tolerance, doubles bypass the hash, where the slightest difference would give
    // another label.
    void addElement(const ADDEntry& entry, void* element) {
        if (entry.IsPtrType())
            addPointer(entry, pointerAt(element));
        else if (entry.IsRecursive())
            addField(*entry.getSubEntry(), element);
        else if (entry.IsEmbeddedObject())
            addObject(element, entry.GetRefClass());
        else if (isSkipped(entry))
            addDouble(*static_cast<const double*>(element));
        else if (!entry.getFieldDetails().hasFlag(FieldFlag::ReferenceCount))
            addBytes(element, entry.sizeOfElement());
    }

    // Tells the objects that the pointers lead to who points to them.
    void informTargets() const {
        // To be called when the digest is complete: `m_value` then stands for the whole referrer,
        // and `place` for what had been hashed when the pointer was met, so two pointers of one
        // object inform their targets differently. The sum does not depend on the order of the
        // referrers.
        for (const auto& [node, place] : m_targets) node->sumOfReferrers += mix(m_value, place);
    }

private:
    bool isSkipped(const ADDEntry& entry) const {
        return m_matcher.m_skipsDoubles && entry.getDataType() == ADataType::Double;
    }
    bool isPlainBlock(const ADDEntry& entry, void* field) const {
        return !entry.IsPtrType() && FieldType::IsPlainDataType(entry.getDataType()) && !isSkipped(entry) &&
               entry.getContainerManager()->contiguousStorage(field);
    }
    void addBytes(const void* bytes, std::size_t size) {
        add(std::hash<std::string_view>()({static_cast<const char*>(bytes), size}));
    }

    // Values that are close, by their size, yield close sums.
    void addDouble(double value) {
        // The factor makes the order count: 1 then 0 gives 0.618 * 0.693 = 0.428, but 0 then 1
        // gives 0.693. A NaN would spoil the order that `pairByLabels` sorts by.
        if (std::isfinite(value))
            m_doubles = 0.618 * m_doubles + std::copysign(std::log1p(std::abs(value)), value);
    }

    void addPointer(const ADDEntry& entry, void* target) {
        if (!target) return add(0);
        const Label* const label = m_matcher.m_labels[m_side].find(target);
        if (!label) {
            // Without a label the address is hashed, so two pointers to the very same object are
            // alike. Only the left raises the flag, since on the right even an object with a
            // partner may lack a label.
            m_matcher.m_hasUnknownTargets |= m_side == Left;
            return add(hashOf(target));
        }
        // The node index belongs to the refinement that set it, so it may be used only if that is
        // the current one.
        if (m_matcher.m_skipsDoubles && label->pass == m_matcher.m_pass)
            addDouble(m_matcher.m_doubles[m_side][label->node]);
        if (!label->hasPartner) {
            const bool isSoleOwner = entry.IsOwner() && !isShared(entry);
            if (!isSoleOwner) m_matcher.m_hasInnerReferences = true;
            if (m_use == Use::Refinement) {
                // Such a pointer counts merely as not null and its target is not informed, so that
                // a difference does not spread along plain pointers.
                if (m_matcher.m_goal == Goal::Similarity && !entry.IsOwner()) return add(1);
                if (label->pass == m_matcher.m_pass)
                    m_targets.emplace_back(&m_matcher.m_nodes[m_side][label->node], m_value);
            }
        }
        add(label->value);
    }

    ElementMatcher& m_matcher;
    const Side m_side;
    const Use m_use;
    std::size_t m_value = 1;
    double m_doubles = 0;
    std::vector<std::pair<Node*, std::size_t>> m_targets;
};

// The positions stored here survive the sorting and later give the pairs the order of the right
// container. Neither container may be empty, as a cursor needs a first element.
void ElementMatcher::add(const ADDEntry& entry, void* leftField, void* rightField) {
    Containers& containers =
        m_containers.emplace_back(Containers{&entry, {leftField, rightField}, mapKeyOf(entry, leftField)});
    for (const Side side : {Left, Right}) {
        Elements& elements = containers.unmatched[side];
        elements.resize(countOf(entry, containers.fields[side]));
        ElementCursor cursor(entry, containers.fields[side]);
        for (std::size_t i = 0; i < elements.size(); ++i) {
            if (i > 0) ++cursor;
            elements[i] = {cursor.address(), i};
        }
    }
    containers.pairs.resize(containers.unmatched[Right].size());
}

// On the right, an address without a label counts as the label of its partner.
void ElementMatcher::addPartners(const void* left, const void* right, bool areShared) {
    // `s_compared` keeps later refinements from collecting the object as a node.
    const Label label = {.value = hashOf(right), .pass = Label::s_compared, .hasPartner = true};
    m_labels[Left].insert(left).first = label;
    // A right object that other owners may lead to needs the mark as well. Otherwise no entry is
    // made, but an existing one must be replaced, as its label from a refinement may not match the
    // partner's.
    if (areShared)
        m_labels[Right].insert(right).first = label;
    else if (Label* const known = m_labels[Right].find(right))
        *known = label;
}

void ElementMatcher::addReferences(const void* left, const void* right) {
    Label& leftLabel = m_labels[Left].insert(left).first;
    // The first partner stays. `pass` is left as it is, unlike in `addPartners`, so a refinement
    // can still collect the objects and follow what they own.
    if (leftLabel.hasPartner) return;
    Label& rightLabel = m_labels[Right].insert(right).first;
    if (rightLabel.hasPartner) return;
    leftLabel.value = rightLabel.value = hashOf(right);
    leftLabel.hasPartner = rightLabel.hasPartner = true;
}

ElementMatcher::Match ElementMatcher::next() {
    // The first refinement covers the waiting containers together, so that keys which point to
    // objects owned by another container already find labels.
    if (m_pass == 0) refine(m_containers.begin() + std::ptrdiff_t(m_current), m_containers.end());
    ElementPairs certain;
    // A container that must wait goes behind the others.
    for (pairCertain(certain); canWait(); pairCertain(certain)) {
        m_work += m_containers[m_current].unmatched[Left].size();
        Containers waiting = std::move(m_containers[m_current++]);
        waiting.labelsWhenPostponed = m_labels[Left].size();
        m_containers.push_back(std::move(waiting));
        // These pairs are returned although their container waits, as comparing them may bring the
        // labels it lacks.
        if (!certain.empty()) return {m_containers.back().entry, std::move(certain)};
    }

    // Taken only now, since the loop above appends to the vector and may move its contents.
    const auto containers = m_containers.begin() + std::ptrdiff_t(m_current);
    Match match = {containers->entry, std::move(certain)};
    const auto rankOfElementIn = [&](Side side, void* element) {
        return rankOfElement(side, *containers, element);
    };
    // Elements that are still tied may be linked to each other, so pairing them all in order could
    // contradict the links. Only the certain pairs, or one chosen pair, are returned and
    // `m_current` stays: the partners that the comparison adds can then split the other ties.
    const bool mayChoose = m_goal == Goal::Equality && m_hasInnerReferences && m_work < maxWorkForTies;
    if (!containers->unmatched[Left].empty() && mayChoose) {
        m_work += m_nodes[Left].size() + containers->unmatched[Left].size();
        if (match.pairs.empty()) pairByLabels(*containers, rankOfElementIn, Ties::First, match.pairs);
        if (!match.pairs.empty()) return match;
    }
    // The rest is paired at once, by falling likeness: equal labels, common fields, then position.
    // With `noRank` the labels are all 0, and as both containers have one size, nothing is left
    // over.
    if (!containers->unmatched[Left].empty()) {
        pairByLabels(*containers, rankOfElementIn, Ties::InOrder, match.pairs);
        if (m_goal == Goal::Similarity) pairByFields(*containers, match.pairs);
        const auto noRank = [](Side, void*) { return Rank(); };
        pairByLabels(*containers, noRank, Ties::InOrder, match.pairs);
    }
    ++m_current;
    return match;
}

// Pairs the elements of the current container that are alike, and like no other.
void ElementMatcher::pairCertain(ElementPairs& found) {
    const auto containers = m_containers.begin() + std::ptrdiff_t(m_current);
    m_hasUnknownTargets = false;
    // Keys come first, so that map elements with equal keys are paired even if their values
    // differ. What remains is refined again, since partners added in the meantime can tell it
    // apart.
    pairByLabels(
        *containers, [&](Side side, void* element) { return rankOfKey(side, *containers, element); },
        Ties::LeftOut, found);
    if (containers->unmatched[Left].empty()) return;
    refine(containers, containers + 1);
    pairByLabels(
        *containers, [&](Side side, void* element) { return rankOfElement(side, *containers, element); },
        Ties::LeftOut, found);
}

// Whether other containers may settle what the keys of the current one point to.
bool ElementMatcher::canWait() const {
    // Without new labels a container is not put off twice: postponed at 40 and still at 40, it has
    // to be settled. Containers that wait for each other thus do not take turns without end.
    const Containers& containers = m_containers[m_current];
    return !containers.unmatched[Left].empty() && m_hasUnknownTargets &&
           m_current + 1 < m_containers.size() && containers.labelsWhenPostponed < m_labels[Left].size() &&
           m_work < maxWorkForTies;
}

PairedContainersByLeftField ElementMatcher::takePairs() {
    PairedContainersByLeftField paired;
    // A postponed container left an emptied entry at its former place. The real one lies further
    // back and overwrites that result, so the loop must run forwards. The pairs are moved out, so
    // a second call would find none.
    for (Containers& containers : m_containers)
        paired[containers.fields[Left]] = {containers.fields[Right], std::move(containers.pairs)};
    return paired;
}

// Labels what the unmatched elements own and has no partner.
void ElementMatcher::refine(ContainersIterator first, ContainersIterator last) {
    // The first pass is 1, so a new label, whose pass is 0, does not look collected.
    ++m_pass;
    for (const Side side : {Left, Right}) collectNodes(side, first, last);
    std::vector<std::size_t> labels(m_nodes[Left].size());
    std::size_t distinctBefore = 0;
    // Ends when no new distinctions appear or none are possible: with five nodes, counts of 2, 4,
    // 5 take three rounds, and so do 2, 4, 4. The left alone is counted, but both sides are
    // relabelled, as labels are comparable only after equally many rounds.
    for (int round = 0; round < maxRounds && distinctBefore < labels.size(); ++round) {
        for (const Side side : {Left, Right}) relabelNodes(side, first, last);
        std::ranges::transform(m_nodes[Left], labels.begin(), &Node::label);
        std::ranges::sort(labels);
        const auto distinct = std::size_t(std::ranges::unique(labels).begin() - labels.begin());
        if (distinct == distinctBefore) return;
        distinctBefore = distinct;
    }
}

void ElementMatcher::collectNodes(Side side, ContainersIterator first, ContainersIterator last) {
    std::vector<Node>& nodes = m_nodes[side];
    nodes.clear();
    const auto collect = [&](const ADDEntry& entry, void* target) {
        if (!target || !entry.IsOwner()) return;
        Label& label = m_labels[side].insert(target).first;
        // The pass number stops cycles and makes one node of an object with several owners. The
        // old `value` stays and seeds the next round.
        if (label.pass == Label::s_compared || label.pass == m_pass) return;
        label.pass = m_pass;
        label.node = std::uint32_t(nodes.size());
        nodes.push_back({target, reconcileObjectClass(target, entry.GetRefClass())});
    };
    for (auto containers = first; containers != last; ++containers) {
        if (!holdsPointers(*containers->entry)) continue;
        for (const Element& element : containers->unmatched[side])
            visitPointersIn(*containers->entry, element.address, collect);
    }
    // The vector grows during this loop, as owned objects are appended, so it goes by index;
    // iterators would dangle.
    for (std::size_t i = 0; i < nodes.size(); ++i) visitPointersOf(nodes[i].object, nodes[i].cls, collect);
    if (m_skipsDoubles) m_doubles[side].assign(nodes.size(), 0);
}

void ElementMatcher::relabelNodes(Side side, ContainersIterator first, ContainersIterator last) {
    for (Node& node : m_nodes[side]) {
        Digest digest(*this, side, Digest::Use::Refinement);
        digest.add(m_labels[side].find(node.object)->value);
        digest.addObject(node.object, node.cls);
        digest.informTargets();
        // Held back in the node until the loops are done. If nodes read labels of the same round,
        // the result would depend on their order, which may differ between the sides.
        node.label = digest.value();
        if (m_skipsDoubles) m_doubles[side][std::size_t(&node - m_nodes[side].data())] = digest.doubles();
    }
    for (auto containers = first; m_goal == Goal::Equality && containers != last; ++containers) {
        const bool isSoleOwner = containers->entry->IsOwner() && !isShared(*containers->entry);
        if (isSoleOwner) continue; // nothing new for its target
        for (const Element& element : containers->unmatched[side]) {
            Digest digest(*this, side, Digest::Use::Refinement);
            // The container's number is the same on both sides, so a target of the first container
            // is told apart from one of the second.
            digest.add(std::size_t(containers - first));
            digest.addElement(*containers->entry, element.address);
            digest.informTargets();
        }
    }
    for (Node& node : m_nodes[side]) {
        Label& label = *m_labels[side].find(node.object);
        node.label = label.hasPartner ? label.value : mix(node.label, node.sumOfReferrers);
        // Back to 0, or the next round would add to the referrers of this one.
        node.sumOfReferrers = 0;
        label.value = node.label;
    }
}

ElementMatcher::Rank ElementMatcher::rankOfKey(Side side, const Containers& containers, void* element) {
    // In a set the whole element is the key.
    if (!containers.mapKey) return rankOfElement(side, containers, element);
    Digest digest(*this, side);
    digest.addField(*containers.mapKey, fieldOf(element, *containers.mapKey));
    return {digest.value(), digest.doubles()};
}

ElementMatcher::Rank ElementMatcher::rankOfElement(Side side, const Containers& containers, void* element) {
    Digest digest(*this, side);
    digest.addElement(*containers.entry, element);
    return {digest.value(), digest.doubles()};
}

void ElementMatcher::accept(Containers& containers, Element& left, Element& right, ElementPairs& found) {
    // The null address marks an element as used. Erasing it here would shift the others under the
    // loops of the callers, which clean up at their end.
    found.push_back({std::exchange(left.address, nullptr), std::exchange(right.address, nullptr)});
    containers.pairs[right.index] = found.back();
}

void ElementMatcher::pairByLabels(Containers& containers, const RankOf& rankOf, Ties ties,
                                  ElementPairs& found) {
    for (const Side side : {Left, Right}) {
        Elements& elements = containers.unmatched[side];
        // Indexed by position in the container, which may exceed the number of elements still
        // unmatched.
        std::vector<double> doubles(m_skipsDoubles ? containers.pairs.size() : 0);
        for (Element& element : elements) {
            const Rank rank = rankOf(side, element.address);
            element.label = rank.label;
            if (m_skipsDoubles) doubles[element.index] = rank.doubles;
        }
        // The sort is not stable, so the position has to decide between equal labels.
        const auto byOrder = [](const Element& element) { return std::pair(element.label, element.index); };
        const auto byDoubles = [&](const Element& element) {
            return std::tuple(element.label, doubles[element.index], element.index);
        };
        if (m_skipsDoubles)
            std::ranges::sort(elements, {}, byDoubles);
        else
            std::ranges::sort(elements, {}, byOrder);
    }
    auto& [lefts, rights] = containers.unmatched;
    const auto endOfTie = [](auto element, auto end) {
        return std::find_if(element, end,
                            [=](const Element& other) { return other.label != element->label; });
    };
    // Merges the sorted sides. Of the labels 3, 5, 5, 8 and 3, 5, 5, 9 the 3s are paired; the 5s
    // are skipped with `LeftOut` and paired in turn with `InOrder`; 8 and 9 find no partner.
    for (auto left = lefts.begin(), right = rights.begin(); left != lefts.end() && right != rights.end();) {
        if (left->label != right->label) {
            ++(left->label < right->label ? left : right);
            continue;
        }
        if (ties != Ties::LeftOut) {
            accept(containers, *left++, *right++, found);
            if (ties == Ties::First) break;
            continue;
        }
        const auto leftEnd = endOfTie(left, lefts.end());
        const auto rightEnd = endOfTie(right, rights.end());
        if (leftEnd - left == 1 && rightEnd - right == 1) accept(containers, *left, *right, found);
        left = leftEnd;
        right = rightEnd;
    }
    for (Elements& elements : containers.unmatched)
        std::erase_if(elements, [](const Element& element) { return !element.address; });
}

// Pairs elements that agree in most of their fields, or in those of the object that they own.
void ElementMatcher::pairByFields(Containers& containers, ElementPairs& found) {
    // An entry here belongs to the unmatched element of the same index, so nothing may be erased
    // or sorted before the loops are over.
    std::vector<std::vector<std::size_t>> parts[2];
    for (const Side side : {Left, Right})
        for (const Element& element : containers.unmatched[side])
            addParts(side, *containers.entry, element.address, parts[side].emplace_back());

    auto& [lefts, rights] = containers.unmatched;
    std::size_t firstLeft = 0;
    for (std::size_t i = 0; i < rights.size(); ++i) {
        while (firstLeft < lefts.size() && !lefts[firstLeft].address) ++firstLeft;
        std::ptrdiff_t mostInCommon = 0;
        Element* best = nullptr;
        // The limit includes used elements and keeps the cost from growing with the square of the
        // container's size.
        for (std::size_t j = firstLeft; j < std::min(lefts.size(), firstLeft + maxCandidates); ++j) {
            const auto inCommon = std::ranges::count_if(parts[Left][j], [&](std::size_t part) {
                return std::ranges::count(parts[Right][i], part) > 0;
            });
            // The earlier of equally good candidates wins, and nothing in common is not enough.
            // With left parts {1, 2, 3} and {1, 5, 6}, right parts {1, 2, 9} take the first, by 2
            // to 1.
            if (!lefts[j].address || inCommon <= mostInCommon) continue;
            mostInCommon = inCommon;
            best = &lefts[j];
        }
        if (best) accept(containers, *best, rights[i], found);
    }
    for (Elements& elements : containers.unmatched)
        std::erase_if(elements, [](const Element& element) { return !element.address; });
}

// Appends a hash for each field, which includes the field's identity.
void ElementMatcher::addParts(Side side, const ADDEntry& entry, void* element,
                              std::vector<std::size_t>& parts) {
    // A map element with an integer key and an owning pointer to an object of three fields yields
    // 1 + 3 = 4 parts; with a null pointer it yields 2.
    const bool isOwner = entry.IsOwner() && pointerAt(element);
    if (!isOwner && (entry.IsPtrType() || entry.IsRecursive() || !entry.IsEmbeddedObject())) {
        Digest digest(*this, side);
        digest.add(hashOf(&entry));
        digest.addElement(entry, element);
        parts.push_back(digest.value());
        return;
    }
    void* const object = isOwner ? pointerAt(element) : element;
    const ARuntimeClass* cls =
        isOwner ? reconcileObjectClass(object, entry.GetRefClass()) : entry.GetRefClass();
    for (; cls; cls = walkedBaseOf(cls)) {
        for (const ADDEntry& field : ownFieldsOf(cls)) {
            // Embedded objects are opened further, whereas a field of an owned object is a single
            // part, which ends the descent after one owning pointer.
            if (!isOwner && !field.IsCollType()) {
                addParts(side, field, fieldOf(object, field), parts);
                continue;
            }
            Digest digest(*this, side);
            digest.add(hashOf(&field));
            digest.addField(field, fieldOf(object, field));
            parts.push_back(digest.value());
        }
    }
}

} // namespace Archive
