#include "Bedrock/Archive/Walks/ObjectSameness.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/AddressMap.h"
#include "Bedrock/Core/Containers/ContainerMemoryStats.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <cmath>
#include <cstring>

namespace {

bool areClose(double a, double b, double tolerance) {
    // Each term is scaled by itself, since the sum of two large values may overflow.
    return std::abs(a) + std::abs(b) < tolerance ||
           std::abs(a - b) < std::abs(a) * tolerance + std::abs(b) * tolerance;
}

bool isSetOrMap(const ContainerManager& manager, void* field) {
    ContainerMemoryStats stats;
    manager.getMemoryStats(field, &stats);
    return stats.kind == ContainerMemoryStats::Set || stats.kind == ContainerMemoryStats::Map;
}

// Whether the field is a set or map whose elements begin with a pointer, so that its order may depend on addresses.
bool isKeyedByPointers(const ADDEntry& entry, void* field) {
    const auto isPointerAtStart = [](const ADDEntry& member) {
        return member.getFieldOffset() == 0 && member.IsPtrType() && !member.IsCollType();
    };
    const bool beginsWithPointer =
        entry.IsPtrType() ||
        (entry.IsEmbeddedObject() &&
         std::ranges::any_of(Archive::ownFieldsOf(entry.GetRefClass()), isPointerAtStart));
    return beginsWithPointer && Archive::isCollection(entry) &&
           isSetOrMap(*entry.getContainerManager(), field);
}

// It needs no tags and no visitor: objects correspond if corresponding owners lead to them. Sole owners are not
// looked up at all, so entities compare by value whether or not they share a block.
class Comparison {
public:
    explicit Comparison(double tolerance) : m_tolerance(tolerance) {}

    bool sameModels(void* left, void* right, const ARuntimeClass* cls) {
        m_root = {left, right, cls};
        if (!sameHeapObjects(m_root)) return false;
        std::size_t nextOwned = 0;
        for (std::size_t nextKeyed = 0;; ++nextKeyed) {
            for (; nextOwned < m_owned.size(); ++nextOwned)
                if (!sameHeapObjects(m_owned[nextOwned])) return false;
            if (nextKeyed == m_keyedByPointers.size()) return sameReferences();
            if (!sameKeyedContainers(m_keyedByPointers[nextKeyed])) return false;
        }
    }

private:
    struct Partners {
        void* left;
        void* right;
        const ARuntimeClass* declared;
    };
    // What the plain pointers to one left address lead to on the right.
    struct Reference {
        const void* right;
        bool isInside = false;
    };

    struct Containers {
        const ADDEntry* entry;
        void* left;
        void* right;
    };
    struct KeyedElement {
        const void* key; // as an address of the right side
        void* element;
    };

    const ARuntimeClass* classOf(const void* object, const ARuntimeClass* declared) const {
        return m_isAnalysed ? Archive::actualClassOf(object, declared)
                            : reconcileObjectClass(object, declared);
    }

    bool sameHeapObjects(Partners objects) {
        const ARuntimeClass* const cls = classOf(objects.left, objects.declared);
        return cls == classOf(objects.right, objects.declared) &&
               sameObjects(objects.left, objects.right, cls);
    }

    bool sameObjects(void* left, void* right, const ARuntimeClass* cls) {
        const ARuntimeClass* const base = Archive::walkedBaseOf(cls);
        if (base && !sameObjects(left, right, base)) return false;

        const ADDTable* const table = cls->getDDTable();
        const int blobCount = table && m_isAnalysed ? table->getNumBlobs() : 0;
        const std::span<const ADDEntry> entries = Archive::ownFieldsOf(cls);
        int nextBlob = 0;
        for (std::size_t i = 0; i < entries.size(); ++i) {
            void* const leftField = Archive::fieldOf(left, entries[i]);
            void* const rightField = Archive::fieldOf(right, entries[i]);
            if (nextBlob < blobCount && table->getBlob(nextBlob).firstEntry == i) {
                const ADDTable::NewBlob& blob = table->getBlob(nextBlob++);
                if (std::memcmp(leftField, rightField, blob.size) == 0) {
                    i = blob.lastEntry;
                    continue;
                }
            }
            if (!sameFields(entries[i], leftField, rightField)) return false;
        }
        return true;
    }

    bool sameFields(const ADDEntry& entry, void* leftField, void* rightField) {
        if (!entry.IsCollType()) return sameElements(entry, leftField, rightField);
        const std::size_t count = Archive::countOf(entry, leftField);
        if (count != Archive::countOf(entry, rightField)) return false;
        if (count == 0) return true;
        if (count > 1 && isKeyedByPointers(entry, leftField)) {
            m_keyedByPointers.push_back({&entry, leftField, rightField});
            return true;
        }

        Archive::ElementCursor left(entry, leftField);
        Archive::ElementCursor right(entry, rightField);
        const bool isRaw =
            Archive::isString(entry) || (m_isAnalysed && Archive::isRawContainer(entry, leftField));
        if (isRaw && std::memcmp(left.address(), right.address(), entry.sizeOfElement() * count) == 0)
            return true;
        for (std::size_t i = 0; i < count; ++i) {
            if (i > 0) {
                ++left;
                ++right;
            }
            if (!sameElements(entry, left.address(), right.address())) return false;
        }
        return true;
    }

    // Matches the elements by the partners of their keys. If the keys do not match, which they cannot where only these
    // containers own them, the elements are taken in their order.
    bool sameKeyedContainers(Containers containers) {
        const ADDEntry& entry = *containers.entry;
        std::vector<KeyedElement> left = elementsOf(entry, containers.left);
        std::vector<KeyedElement> right = elementsOf(entry, containers.right);
        for (KeyedElement& element : left) element.key = partnerOrSelf(element.key);
        std::ranges::stable_sort(left, {}, &KeyedElement::key);
        std::ranges::stable_sort(right, {}, &KeyedElement::key);
        if (!std::ranges::equal(left, right, {}, &KeyedElement::key, &KeyedElement::key)) {
            left = elementsOf(entry, containers.left);
            right = elementsOf(entry, containers.right);
        }
        for (std::size_t i = 0; i < left.size(); ++i)
            if (!sameElements(entry, left[i].element, right[i].element)) return false;
        return true;
    }

    static std::vector<KeyedElement> elementsOf(const ADDEntry& entry, void* field) {
        std::vector<KeyedElement> elements(Archive::countOf(entry, field));
        Archive::ElementCursor cursor(entry, field);
        for (std::size_t i = 0; i < elements.size(); ++i) {
            if (i > 0) ++cursor;
            elements[i] = {Archive::pointerAt(cursor.address()), cursor.address()};
        }
        return elements;
    }

    const void* partnerOrSelf(const void* left) {
        if (left == m_root.left) return m_root.right;
        for (; m_indexedCount < m_owned.size(); ++m_indexedCount)
            m_partners.insert(m_owned[m_indexedCount].left, m_owned[m_indexedCount].right);
        const void* const* const partner = left ? m_partners.find(left) : nullptr;
        return partner ? *partner : left;
    }

    bool sameElements(const ADDEntry& entry, void* left, void* right) {
        if (entry.IsPtrType())
            return samePointers(entry, Archive::pointerAt(left), Archive::pointerAt(right));
        if (entry.IsRecursive()) return sameFields(*entry.getSubEntry(), left, right);
        if (entry.IsEmbeddedObject()) return sameObjects(left, right, entry.GetRefClass());
        return areBasicValuesSame(entry, left, right, m_tolerance);
    }

    bool samePointers(const ADDEntry& entry, void* left, void* right) {
        if (!left || !right) return left == right;
        if (!entry.IsOwner()) return m_references.insert(left, {right}).first.right == right;
        if (Archive::isShared(entry)) {
            if (left == m_root.left || right == m_root.right)
                return left == m_root.left && right == m_root.right;
            const auto [partner, isNew] = m_sharedPartners.insert(left, right);
            if (!isNew) return partner == right;
            if (!m_sharedOnRight.insert(right).second) return false;
        }
        m_owned.push_back({left, right, entry.GetRefClass()});
        return true;
    }

    // Plain pointers must lead to partners, or to one object that neither side owns.
    bool sameReferences() {
        if (m_references.empty()) return true;
        bool hasOutside = false;
        m_owned.push_back(m_root);
        for (const Partners& owned : m_owned) {
            Reference* const reference = m_references.find(owned.left);
            if (!reference) continue;
            if (reference->right != owned.right) return false;
            reference->isInside = true;
        }
        bool areOutsideSame = true;
        m_references.forEach([&](const void* left, const Reference& reference) {
            hasOutside |= !reference.isInside;
            areOutsideSame &= reference.isInside || left == reference.right;
        });
        if (!hasOutside || !areOutsideSame) return areOutsideSame;
        return std::ranges::none_of(m_owned, [&](const Partners& owned) {
            const Reference* const reference = m_references.find(owned.right);
            return reference && !reference->isInside;
        });
    }

    const double m_tolerance;
    const bool m_isAnalysed = dictionaryAnalysis().isComplete();
    Partners m_root = {};
    std::vector<Partners> m_owned;             // in the order in which they are compared
    std::vector<Containers> m_keyedByPointers; // compared when the partners of their keys are known
    AddressMap<const void*> m_partners; // of the first m_indexedCount of m_owned; filled only for such keys
    std::size_t m_indexedCount = 0;
    AddressMap<const void*> m_sharedPartners;
    AddressMap<bool> m_sharedOnRight;
    AddressMap<Reference> m_references;
};

} // namespace

bool areObjectsSame(const void* left, const void* right, const ARuntimeClass* cls, double tolerance) {
    if (!left || !right) return left == right;
    if (!cls) {
        dbgAssertionFailed();
        return false;
    }
    return Comparison(tolerance).sameModels(const_cast<void*>(left), const_cast<void*>(right), cls);
}

bool areBasicValuesSame(const ADDEntry& entry, const void* left, const void* right, double tolerance) {
    if (!FieldType::IsPlainDataType(entry.getDataType())) {
        dbgAssertionFailed();
        return false;
    }
    // A count includes the references from outside the structure.
    if (entry.getFieldDetails().hasFlag(FieldFlag::ReferenceCount)) return true;
    if (std::memcmp(left, right, entry.sizeOfElement()) == 0) return true;
    return entry.getDataType() == ADataType::Double && tolerance > 0 &&
           areClose(*static_cast<const double*>(left), *static_cast<const double*>(right), tolerance);
}
