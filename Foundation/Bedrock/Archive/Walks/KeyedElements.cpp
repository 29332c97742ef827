#include "Bedrock/Archive/Walks/KeyedElements.h"

#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/ContainerMemoryStats.h"

#include <algorithm>
#include <string_view>

namespace Archive {
namespace {

bool isSetOrMap(const ContainerManager& manager, void* field) {
    ContainerMemoryStats stats;
    manager.getMemoryStats(field, &stats);
    return stats.kind == ContainerMemoryStats::Set || stats.kind == ContainerMemoryStats::Map;
}

// A hash that is equal for elements that compare the same. It looks only so far, since elements may share what they
// own, also in a ring.
class Digest {
public:
    Digest(const ADDEntry& entry, void* element, double tolerance) : m_skipsDoubles(tolerance > 0) {
        addElement(entry, element, s_ownerDepth);
    }
    std::size_t value() const { return m_value; }

private:
    static constexpr int s_ownerDepth = 3;
    static constexpr std::size_t s_elementsPerContainer = 16;

    void add(std::size_t value) { m_value = (m_value ^ value ^ m_value >> 32) * 0x9E3779B97F4A7C15; }
    void addBytes(const void* bytes, std::size_t size) {
        add(std::hash<std::string_view>()({static_cast<const char*>(bytes), size}));
    }

    void addObject(void* object, const ARuntimeClass* cls, int depth) {
        add(std::hash<const void*>()(cls));
        for (; cls; cls = walkedBaseOf(cls))
            for (const ADDEntry& entry : ownFieldsOf(cls)) addField(entry, fieldOf(object, entry), depth);
    }

    void addField(const ADDEntry& entry, void* field, int depth) {
        const std::size_t count = countOf(entry, field);
        add(count);
        if (count == 0 || (count > 1 && pointerKeyOf(entry, field))) return;
        ElementCursor element(entry, field);
        if (isString(entry)) return addBytes(element.address(), count * sizeof(TCHAR));
        for (std::size_t i = 0; i < std::min(count, s_elementsPerContainer); ++i) {
            if (i > 0) ++element;
            addElement(entry, element.address(), depth);
        }
    }

    void addElement(const ADDEntry& entry, void* element, int depth) {
        if (entry.IsPtrType()) {
            void* const target = pointerAt(element);
            add(target != nullptr);
            if (target && entry.IsOwner() && depth > 0)
                addObject(target, reconcileObjectClass(target, entry.GetRefClass()), depth - 1);
        } else if (entry.IsRecursive()) {
            addField(*entry.getSubEntry(), element, depth);
        } else if (entry.IsEmbeddedObject()) {
            addObject(element, entry.GetRefClass(), depth);
        } else if (!entry.getFieldDetails().hasFlag(FieldFlag::ReferenceCount) &&
                   !(m_skipsDoubles && entry.getDataType() == ADataType::Double)) {
            addBytes(element, entry.sizeOfElement());
        }
    }

    const bool m_skipsDoubles;
    std::size_t m_value = 1;
};

struct Element {
    void* address;
    std::size_t index;
    std::uintptr_t label = 0;
};
using Elements = std::vector<Element>;

Elements elementsOf(const ADDEntry& entry, void* field) {
    Elements elements(countOf(entry, field));
    ElementCursor cursor(entry, field);
    for (std::size_t i = 0; i < elements.size(); ++i) {
        if (i > 0) ++cursor;
        elements[i] = {cursor.address(), i};
    }
    return elements;
}

template <class LabelOf> void sortByLabels(Elements& elements, LabelOf labelOf) {
    for (Element& element : elements) element.label = std::uintptr_t(labelOf(element.address));
    std::ranges::sort(elements, {},
                      [](const Element& element) { return std::pair(element.label, element.index); });
}

// Moves the elements that have a label in common from `left` and `right` into `pairs`.
template <class LeftLabelOf, class RightLabelOf>
void pairByLabels(Elements& left, LeftLabelOf leftLabelOf, Elements& right, RightLabelOf rightLabelOf,
                  ElementPairs& pairs) {
    sortByLabels(left, leftLabelOf);
    sortByLabels(right, rightLabelOf);
    auto candidate = left.begin();
    for (Element& element : right) {
        while (candidate != left.end() && candidate->label < element.label) ++candidate;
        if (candidate == left.end() || candidate->label != element.label) continue;
        pairs[element.index] = {std::exchange(candidate->address, nullptr),
                                std::exchange(element.address, nullptr)};
        ++candidate;
    }
    for (Elements* const side : {&left, &right})
        std::erase_if(*side, [](const Element& element) { return !element.address; });
}

} // namespace

const ADDEntry* pointerKeyOf(const ADDEntry& entry, void* field) {
    if (!isCollection(entry)) return nullptr;
    const ADDEntry* key = entry.IsPtrType() ? &entry : nullptr;
    if (entry.IsEmbeddedObject()) {
        for (const ADDEntry& member : ownFieldsOf(entry.GetRefClass()))
            if (member.getFieldOffset() == 0 && member.IsPtrType() && !member.IsCollType()) key = &member;
    }
    return key && isSetOrMap(*entry.getContainerManager(), field) ? key : nullptr;
}

ElementPairs pairElements(const ADDEntry& entry, void* leftField, void* rightField,
                          const std::function<const void*(const void*)>& partnerOf, double tolerance) {
    Elements left = elementsOf(entry, leftField);
    Elements right = elementsOf(entry, rightField);
    ElementPairs pairs(right.size());
    const auto partnerOfKey = [&](void* element) { return partnerOf(pointerAt(element)); };
    const auto digestOf = [&](void* element) { return Digest(entry, element, tolerance).value(); };
    const auto noLabel = [](void*) { return 0; };
    pairByLabels(left, partnerOfKey, right, pointerAt, pairs);
    pairByLabels(left, digestOf, right, digestOf, pairs);
    pairByLabels(left, noLabel, right, noLabel, pairs);
    return pairs;
}

} // namespace Archive
