// A plain pointer may also lead to an embedded object. This finds those objects in two structures of one
// shape, such as a model and its copy, by the places in which they lie.
#pragma once

#include "Bedrock/Archive/Dictionary/ADDEntry.h"
#include "Bedrock/Core/Containers/AddressMap.h"

#include <functional>
#include <vector>

namespace Archive {

class EmbeddedTargets {
public:
    // Whether sets and maps with pointers in their keys have one order on both sides, or are left out.
    enum class KeyedContainers { Included, LeftOut };
    // `right` is null if the container that should hold it has another size than the left one.
    using Visit = std::function<void(void* left, void* right)>;

    explicit EmbeddedTargets(KeyedContainers keyed);

    // Notes two objects of one class, on the heap or embedded, unless none of their parts can be such a
    // target.
    void note(void* left, void* right, const ARuntimeClass* cls) {
        if (mayHoldTargets(cls)) m_noted.push_back({left, right, cls});
    }
    // Whether a plain pointer may lead to the elements of a field.
    bool isTarget(const ADDEntry& entry) const;
    bool hasNoted() const { return !m_noted.empty(); }
    // Visits the targets in what was noted since the last call, and forgets it.
    void visitNoted(const Visit& visit);

private:
    struct Objects {
        void* left;
        void* right;
        const ARuntimeClass* cls;
    };

    bool mayHoldTargets(const ARuntimeClass* cls) {
        if (cls != m_class) select(cls);
        return m_classMayHoldTargets;
    }
    void select(const ARuntimeClass* cls);
    void visitObjects(const Objects& objects, const Visit& visit);
    void visitFields(const ADDEntry& entry, void* left, void* right, const Visit& visit);

    const KeyedContainers m_keyed;
    const bool m_isAnalysed; // otherwise every class may be that of a target
    std::vector<Objects> m_noted;
    AddressMap<bool> m_results; // by class
    const ARuntimeClass* m_class = nullptr;
    bool m_classMayHoldTargets = false;
};

} // namespace Archive
