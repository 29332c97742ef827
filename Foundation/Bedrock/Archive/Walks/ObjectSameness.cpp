#include "Bedrock/Archive/Walks/ObjectSameness.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Graph/LargeVector.h"
#include "Bedrock/Archive/Graph/LookAhead.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/AddressMap.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <cmath>
#include <cstring>
#include <list>

namespace {

bool areClose(double a, double b, double tolerance) {
    // Each term is scaled by itself, since the sum of two large values may overflow.
    return std::abs(a) + std::abs(b) < tolerance ||
           std::abs(a - b) < std::abs(a) * tolerance + std::abs(b) * tolerance;
}

// It needs no tags and no visitor: objects correspond if corresponding owners lead to them. Sole owners are not
// looked up at all, so entities compare by value whether or not they share a block.
class Comparison {
public:
    // With `pairedContainers` it passes over differences, and only records how it pairs keyed elements.
    explicit Comparison(double tolerance, Archive::PairedContainersByLeftField* pairedContainers = nullptr)
        : m_tolerance(tolerance), m_pairedContainers(pairedContainers) {}

    bool sameModels(void* left, void* right, const ARuntimeClass* cls) {
        m_root = {left, right, cls};
        if (!sameHeapObjects(m_root)) return false;
        for (std::size_t nextOwned = 0;;) {
            for (; nextOwned < m_owned.size(); ++nextOwned) {
                lookAheadOf(nextOwned);
                if (!sameHeapObjects(m_owned[nextOwned])) return false;
            }
            std::list<Containers>& waiting = m_keyedByOwners.empty() ? m_keyedByReferences : m_keyedByOwners;
            if (waiting.empty()) return sameReferences();
            const Containers next = waiting.front();
            waiting.pop_front();
            if (!sameKeyedContainers(next)) return false;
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

    bool passesOverDifferences() const { return m_pairedContainers != nullptr; }

    const ARuntimeClass* classOf(const void* object, const ARuntimeClass* declared) const {
        return m_isAnalysed ? Archive::actualClassOf(object, declared)
                            : reconcileObjectClass(object, declared);
    }

    void lookAheadOf(std::size_t index) {
        if (index + 2 * LookAhead::s_distance >= m_owned.size()) return;
        __builtin_prefetch(m_owned[index + 2 * LookAhead::s_distance].left);
        __builtin_prefetch(m_owned[index + 2 * LookAhead::s_distance].right);
        const Partners& coming = m_owned[index + LookAhead::s_distance];
        if (!m_references.empty())
            m_lookAhead.announce(coming.left, classOf(coming.left, coming.declared), m_references);
    }

    bool sameHeapObjects(Partners objects) {
        const ARuntimeClass* const cls = classOf(objects.left, objects.declared);
        if (cls != classOf(objects.right, objects.declared)) return passesOverDifferences();
        return sameObjects(objects.left, objects.right, cls);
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
        if (count != Archive::countOf(entry, rightField)) return passesOverDifferences();
        if (count == 0) return true;
        if (const ADDEntry* const key = count > 1 && Archive::isCollection(entry)
                                            ? Archive::pointerKeyOf(entry, leftField)
                                            : nullptr) {
            (key->IsOwner() ? m_keyedByOwners : m_keyedByReferences)
                .push_back({&entry, leftField, rightField});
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

    bool sameKeyedContainers(const Containers& containers) {
        const ADDEntry& entry = *containers.entry;
        Archive::ElementPairs pairs = Archive::pairElements(
            entry, containers.left, containers.right, [this](const void* key) { return partnerOrSelf(key); },
            m_tolerance);
        for (const auto& [left, right] : pairs)
            if (!sameElements(entry, left, right)) return false;
        if (m_pairedContainers) (*m_pairedContainers)[containers.left] = {containers.right, std::move(pairs)};
        return true;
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
            return samePointers(entry, Archive::pointerAt(left), Archive::pointerAt(right)) ||
                   passesOverDifferences();
        if (entry.IsRecursive()) return sameFields(*entry.getSubEntry(), left, right);
        if (entry.IsEmbeddedObject()) return sameObjects(left, right, entry.GetRefClass());
        return areBasicValuesSame(entry, left, right, m_tolerance) || passesOverDifferences();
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
        for (std::size_t i = 0; i < m_owned.size(); ++i) {
            if (i + LookAhead::s_distance < m_owned.size())
                m_references.prefetch(m_owned[i + LookAhead::s_distance].left);
            const Partners& owned = m_owned[i];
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
    Archive::PairedContainersByLeftField* const m_pairedContainers;
    const bool m_isAnalysed = dictionaryAnalysis().isComplete();
    Partners m_root = {};
    LargeVector<Partners> m_owned; // in the order in which they are compared
    // These wait until all that can be paired without them is; the second also for the first, which may own its keys.
    std::list<Containers> m_keyedByOwners;
    std::list<Containers> m_keyedByReferences;
    AddressMap<const void*> m_partners; // of the first m_indexedCount of m_owned; filled only for such keys
    std::size_t m_indexedCount = 0;
    AddressMap<const void*> m_sharedPartners;
    AddressMap<bool> m_sharedOnRight;
    AddressMap<Reference> m_references;
    LookAhead m_lookAhead;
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

Archive::PairedContainersByLeftField Archive::pairKeyedContainers(void* left, void* right,
                                                                  const ARuntimeClass* cls) {
    PairedContainersByLeftField paired;
    Comparison(ExactComparison, &paired).sameModels(left, right, cls);
    return paired;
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
