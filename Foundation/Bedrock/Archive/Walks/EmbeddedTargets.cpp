/*
 * Walks pairs of objects in step and reports the embedded ones that a plain pointer may lead to.
 * Noted pairs wait in a list until they are visited, and the walk then descends through base
 * classes, fields and elements. The left side leads; the right one becomes null below a container
 * whose size differs. Results for classes are remembered, so that parts without targets are
 * skipped cheaply.
 */
#include "Bedrock/Archive/Walks/EmbeddedTargets.h"

#include "Bedrock/Archive/Analysis/DictionaryAnalysis.h"
#include "Bedrock/Archive/Walks/FieldAccess.h"
#include "Bedrock/Archive/Walks/KeyedElements.h"

namespace Archive {

EmbeddedTargets::EmbeddedTargets(KeyedContainers keyed)
    : m_keyed(keyed), m_isAnalysed(dictionaryAnalysis().isComplete()) {}

// The flag counts only if the analysis was complete at construction. Otherwise each embedded
// object is taken for a target, which costs time but leaves none out.
bool EmbeddedTargets::isTarget(const ADDEntry& entry) const {
    return entry.IsEmbeddedObject() &&
           (!m_isAnalysed || entry.GetRefClass()->hasFlag(ClassFlag::Referenceable));
}

void EmbeddedTargets::select(const ARuntimeClass* cls) {
    // Many structures are a single object, which needs no table.
    const bool* const known = m_class ? m_results.find(cls) : nullptr;
    const bool mayHoldTargets =
        known ? *known : hasFieldThat([this](const ADDEntry& entry) { return isTarget(entry); }, cls);
    // The first class is remembered in the two members below alone. If it returns after another
    // class, it is examined again and then enters the table.
    if (m_class && !known) m_results.insert(cls, mayHoldTargets);
    m_class = cls;
    m_classMayHoldTargets = mayHoldTargets;
}

void EmbeddedTargets::visitNoted(const Visit& visit) {
    // The list is emptied before the visits, so a note made by `visit` waits for the next call and
    // cannot disturb this loop.
    for (const Objects& objects : std::exchange(m_noted, {})) visitObjects(objects, visit);
}

void EmbeddedTargets::visitObjects(const Objects& objects, const Visit& visit) {
    for (const ARuntimeClass* cls = objects.cls; cls; cls = walkedBaseOf(cls)) {
        for (const ADDEntry& entry : ownFieldsOf(cls)) {
            // For a container of containers the innermost entry decides. An element that is no
            // target itself still counts if something inside it may be one.
            const bool mayLieInIt = entry.IsEmbeddedObject() &&
                                    (isTarget(entry.innermostEntry()) || mayHoldTargets(entry.GetRefClass()));
            if (!mayLieInIt) continue;
            visitFields(entry, fieldOf(objects.left, entry),
                        objects.right ? fieldOf(objects.right, entry) : nullptr, visit);
        }
    }
}

void EmbeddedTargets::visitFields(const ADDEntry& entry, void* left, void* right, const Visit& visit) {
    const std::size_t count = countOf(entry, left);
    // Keys that are pointers can sort differently on the two sides, so equal positions need not
    // match. A single element has just one place and is kept.
    if (count == 0 || (m_keyed == KeyedContainers::LeftOut && count > 1 && isKeyedByPointers(entry, left)))
        return;
    // With different sizes, such as 3 and 2, positions prove nothing, so the left elements are
    // visited without a partner.
    if (right && countOf(entry, right) != count) right = nullptr;
    ElementCursor leftElement(entry, left);
    ElementCursor rightElement = right ? ElementCursor(entry, right) : ElementCursor();
    for (std::size_t i = 0; i < count; ++i) {
        // Advancing before each element but the first keeps the cursors from stepping past the
        // last one.
        if (i > 0) ++leftElement;
        if (i > 0 && right) ++rightElement;
        if (entry.IsRecursive()) {
            // The element is a container itself, so its own count is compared and its elements are
            // paired in turn.
            visitFields(*entry.getSubEntry(), leftElement.address(), rightElement.address(), visit);
        } else {
            if (isTarget(entry)) visit(leftElement.address(), rightElement.address());
            // A target is searched as well, since further targets may be embedded in it.
            visitObjects({leftElement.address(), rightElement.address(), entry.GetRefClass()}, visit);
        }
    }
}

} // namespace Archive
