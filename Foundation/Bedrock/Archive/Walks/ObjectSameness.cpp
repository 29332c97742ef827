#include "Bedrock/Archive/Walks/ObjectSameness.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/ClassMaps/SchemaClasses.h"
#include "Bedrock/Archive/Graph/DynamicObject.h"
#include "Bedrock/Archive/Graph/LargeVector.h"
#include "Bedrock/Archive/Graph/LookAhead.h"
#include "Bedrock/Archive/Walks/EmbeddedTargets.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"
#include "Bedrock/Archive/Walks/StructureVisitor.h"
#include "Bedrock/Core/Containers/AddressMap.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"

#include <cmath>
#include <cstring>

namespace {

bool areClose(double a, double b, double tolerance) {
    // Each term is scaled by itself, since the sum of two large values may overflow.
    return std::abs(a) + std::abs(b) < tolerance ||
           std::abs(a - b) < std::abs(a) * tolerance + std::abs(b) * tolerance;
}

// It needs no tags and no visitor: objects correspond if corresponding owners lead to them. Sole owners are
// not looked up at all, so entities compare by value whether or not they share a block.
class Comparison {
public:
    using Goal = Archive::ElementMatcher::Goal;

    // With Goal::Similarity it passes over differences, and only finds out how to pair keyed elements.
    explicit Comparison(double tolerance, Goal goal = Goal::Equality)
        : m_tolerance(tolerance), m_goal(goal), m_matcher(goal, tolerance) {}

    bool sameModels(void* left, void* right, const ARuntimeClass* cls) {
        m_root = {left, right, cls};
        if (!sameHeapObjects(m_root)) return false;
        for (std::size_t nextOwned = 0;;) {
            for (; nextOwned < m_owned.size(); ++nextOwned) {
                lookAheadOf(nextOwned);
                if (!sameHeapObjects(m_owned[nextOwned])) return false;
            }
            if (m_matcher.isDone()) return sameReferences();
            announcePartners();
            const Archive::ElementMatcher::Match match = m_matcher.next();
            for (const auto& [leftElement, rightElement] : match.pairs)
                if (!sameKeyedElements(*match.entry, leftElement, rightElement)) return false;
        }
    }

    Archive::PairedContainersByLeftField takePairedContainers() { return m_matcher.takePairs(); }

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

    bool passesOverDifferences() const { return m_goal == Goal::Similarity; }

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
        const ARuntimeClass* const other = classOf(objects.right, objects.declared);
        if (cls != other && !Archive::SchemaClasses::s_hooks.areClassesAlike(cls, other))
            return passesOverDifferences();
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
        if (count > 1 && Archive::isKeyedByPointers(entry, leftField)) {
            m_matcher.add(entry, leftField, rightField);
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

    bool sameKeyedElements(const ADDEntry& entry, void* left, void* right) {
        if (entry.IsEmbeddedObject()) {
            m_embedded.note(left, right, entry.GetRefClass());
            if (m_embedded.isTarget(entry)) m_embeddedPartners.push_back({left, right, nullptr});
        }
        return sameElements(entry, left, right);
    }

    // Plain pointers that were compared count too, since they correspond if the models are the same.
    void announcePartners() {
        m_matcher.expectPartners(m_owned.size() - m_announcedCount);
        if (m_announcedCount == 0) announce(m_root);
        for (; m_announcedCount < m_owned.size(); ++m_announcedCount) announce(m_owned[m_announcedCount]);
        findEmbeddedPartners();
        for (; m_announcedEmbeddedCount < m_embeddedPartners.size(); ++m_announcedEmbeddedCount)
            announce(m_embeddedPartners[m_announcedEmbeddedCount]);
        if (m_announcesReferences || passesOverDifferences()) return;
        m_announcesReferences = true;
        m_references.forEach([&](const void* left, const Reference& reference) {
            m_matcher.addReferences(left, reference.right);
        });
    }

    void announce(const Partners& partners) {
        m_matcher.addPartners(partners.left, partners.right, Archive::isReferenceCounted(partners.declared));
    }

    // Finds those in what was compared since the last call.
    void findEmbeddedPartners() {
        const auto note = [&](const Partners& partners) {
            m_embedded.note(partners.left, partners.right, classOf(partners.left, partners.declared));
        };
        if (m_inspectedCount == 0) note(m_root);
        for (; m_inspectedCount < m_owned.size(); ++m_inspectedCount) note(m_owned[m_inspectedCount]);
        m_embedded.visitNoted([&](void* left, void* right) {
            if (right) m_embeddedPartners.push_back({left, right, nullptr});
        });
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
        if (!entry.IsOwner()) {
            const auto [reference, isNew] = m_references.insert(left, {right});
            if (isNew && m_announcesReferences) m_matcher.addReferences(left, right);
            return reference.right == right;
        }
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
        m_owned.push_back(m_root);
        if (!agreeWithReferences(m_owned)) return false;
        if (m_insideCount == m_references.size()) return true;
        findEmbeddedPartners();
        if (!agreeWithReferences(m_embeddedPartners)) return false;

        bool areOutsideSame = true;
        m_references.forEach([&](const void* left, const Reference& reference) {
            areOutsideSame &= reference.isInside || left == reference.right;
        });
        return areOutsideSame && !leadOutsideTo(m_owned) && !leadOutsideTo(m_embeddedPartners);
    }

    bool agreeWithReferences(const LargeVector<Partners>& partners) {
        for (std::size_t i = 0; i < partners.size(); ++i) {
            if (i + LookAhead::s_distance < partners.size())
                m_references.prefetch(partners[i + LookAhead::s_distance].left);
            Reference* const reference = m_references.find(partners[i].left);
            if (!reference) continue;
            if (reference->right != partners[i].right) return false;
            if (!std::exchange(reference->isInside, true)) ++m_insideCount;
        }
        return true;
    }

    // Whether a pointer out of the left structure leads into the right one.
    bool leadOutsideTo(const LargeVector<Partners>& partners) {
        const auto isTarget = [&](const Partners& one) {
            const Reference* const reference = m_references.find(one.right);
            return reference && !reference->isInside;
        };
        return m_insideCount < m_references.size() && std::ranges::any_of(partners, isTarget);
    }

    const double m_tolerance;
    const Goal m_goal;
    const bool m_isAnalysed = dictionaryAnalysis().isComplete();
    Partners m_root = {};
    LargeVector<Partners> m_owned; // in the order in which they are compared; the root comes last
    // These containers wait until all that can be paired without them is.
    Archive::ElementMatcher m_matcher;
    std::size_t m_announcedCount = 0; // of m_owned
    bool m_announcesReferences = false;
    Archive::EmbeddedTargets m_embedded{Archive::EmbeddedTargets::KeyedContainers::LeftOut};
    LargeVector<Partners>
        m_embeddedPartners; // in the first m_inspectedCount of m_owned, and in keyed elements
    std::size_t m_inspectedCount = 0;
    std::size_t m_announcedEmbeddedCount = 0;
    AddressMap<const void*> m_sharedPartners;
    AddressMap<bool> m_sharedOnRight;
    AddressMap<Reference> m_references;
    std::size_t m_insideCount = 0; // of m_references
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
    Comparison forEquality(ExactComparison);
    if (forEquality.sameModels(left, right, cls)) return forEquality.takePairedContainers();
    Comparison forSimilarity(ExactComparison, ElementMatcher::Goal::Similarity);
    forSimilarity.sameModels(left, right, cls);
    return forSimilarity.takePairedContainers();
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
