// Which elements' formulas depend on which others. An element's parents are the elements that its formula
// reads.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Values/ElementId.h"

class FormulaDependencyGraphNode {
public:
    void addParent(ElementId id) { m_parents.insert(id); }
    void addChild(ElementId id) { m_children.insert(id); }
    const vmk::Set<ElementId>& getParents() const { return m_parents; }
    const vmk::Set<ElementId>& getChildren() const { return m_children; }

    // Whether the parent's value can be found from a given value of this element.
    bool getCanBackSolve() const { return m_canBackSolve; }
    void setCanBackSolve(bool canBackSolve) { m_canBackSolve = canBackSolve; }

private:
    vmk::Set<ElementId> m_parents;
    vmk::Set<ElementId> m_children;
    bool m_canBackSolve = true;
};

class FormulaDependencyGraph {
public:
    // Adds to the parents that `id` has already, and replaces its flag.
    void addNode(ElementId id, const vmk::Set<ElementId>& parents, bool canBackSolve);
    void clear() { m_nodes.clear(); }

    // A mark for the owner's use. Nothing resets it.
    bool isInvalid() const { return m_invalid; }
    void setInvalid() { m_invalid = true; }

    // Lists each element behind its parents: in the order of repeated passes by ascending id, each of which
    // takes the elements whose parents are listed by then. Returns false if there is a cycle; its members,
    // and all that depend on them, are missing then.
    bool getCalculationOrder(Arr<ElementId>* order) const;
    // Lists the parent of `start`, its parent and so on, up to an element without parents. Returns false if
    // `start` has no parent, or the chain forks, loops, or meets an element that cannot be solved backwards.
    bool getBackSolveOrder(ElementId start, Arr<ElementId>* order) const;
    // Finds the seeds and all elements linked to them, in either direction. `result` may be `seeds`; it stays
    // as it is if there are none.
    void getAllRelatedNodes(const vmk::Set<ElementId>& seeds, vmk::Set<ElementId>* result) const;

private:
    vmk::Map<ElementId, FormulaDependencyGraphNode> m_nodes;
    bool m_invalid = false;
};
