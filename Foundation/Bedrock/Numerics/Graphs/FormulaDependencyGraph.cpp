/*
 * Stores each dependency at both of its ends, so that the graph can be walked from parents to
 * children and back. The calculation order goes down from the elements without parents, the
 * back-solving order climbs a single chain of parents, and the search for related elements follows
 * both directions.
 */
#include "Bedrock/Numerics/Graphs/FormulaDependencyGraph.h"

void FormulaDependencyGraph::addNode(ElementId id, const vmk::Set<ElementId>& parents, bool canBackSolve) {
    // This reference stays in use while parents are inserted below, so the map must not move its
    // nodes. A parent that has not been added yet gets a default node.
    FormulaDependencyGraphNode& node = m_nodes[id];
    node.setCanBackSolve(canBackSolve);
    for (const ElementId parent : parents) {
        node.addParent(parent);
        m_nodes[parent].addChild(id);
    }
}

bool FormulaDependencyGraph::getCalculationOrder(Arr<ElementId>* order) const {
    order->clear();
    vmk::Map<ElementId, std::uint32_t> numMissingParents;
    vmk::Set<ElementId> ready;
    for (const auto& [id, node] : m_nodes) {
        numMissingParents[id] = node.getParents().size();
        if (node.getParents().empty()) ready.insert(id);
    }
    // The passes visit only the elements that are ready.
    for (auto next = ready.begin(); !ready.empty();) {
        const ElementId id = next == ready.end() ? *ready.begin() : *next;
        ready.erase(id);
        order->push_back(id);
        // The lookup needs no check, because addNode creates a node for both ends of every link.
        for (const ElementId child : m_nodes.find(id)->second.getChildren())
            if (--numMissingParents[child] == 0) ready.insert(child);
        // Searched anew after the insertions: a child with a larger id still joins this pass, a
        // smaller one waits for the next. If 1 reads 3, and 5 reads nothing, the order is 3, 5, 1.
        next = ready.upper_bound(id);
    }
    // Elements on a cycle never run out of missing parents, so they leave the order short.
    return std::uint32_t(order->size()) == m_nodes.size();
}

bool FormulaDependencyGraph::getBackSolveOrder(ElementId start, Arr<ElementId>* order) const {
    order->clear();
    vmk::Set<ElementId> visited = {start};
    for (auto node = m_nodes.find(start); node != m_nodes.end(); node = m_nodes.find(order->last())) {
        const vmk::Set<ElementId>& parents = node->second.getParents();
        // Reached at the top of the chain, or at once if start has no parent, when the order is
        // still empty.
        if (parents.empty()) return !order->empty();
        if (parents.size() > 1 || !node->second.getCanBackSolve() || !visited.insert(*parents.begin()).second)
            return false;
        order->push_back(*parents.begin());
    }
    return false;
}

void FormulaDependencyGraph::getAllRelatedNodes(const vmk::Set<ElementId>& seeds,
                                                vmk::Set<ElementId>* result) const {
    if (!result || seeds.empty()) return;
    vmk::Set<ElementId> related;
    Arr<ElementId> reached;
    const auto reach = [&](const vmk::Set<ElementId>& ids) {
        for (const ElementId id : ids)
            if (related.insert(id).second) reached.push_back(id);
    };
    reach(seeds);
    // The list serves as a queue that grows during the loop, hence the index. Seeds without a node
    // stay in the result but lead nowhere.
    for (int i = 0; i < reached.size(); ++i) {
        const auto node = m_nodes.find(reached[i]);
        if (node == m_nodes.end()) continue;
        reach(node->second.getParents());
        reach(node->second.getChildren());
    }
    result->swap(related);
}
