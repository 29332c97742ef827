/*
 * Lists the saved fields of the cached graph results and computes which nodes of a graph lead to
 * which. The constructor of TransitiveClosure numbers the nodes, enters the edges in a square
 * matrix of bits and completes it; the queries then only look up numbers and test bits. The
 * closure does not follow later changes to the graph.
 */
#include "Bedrock/Archive/Analysis/DDGraph.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"

BEDROCK_DEFINE_PERSISTENT(DDGraphSerializable, .schema = 2) {
    DD_ENTRY(m_accMatrix);
    DD_ENTRY(m_depthFirstFields);
    DD_ENTRY(m_targetNames);
    DD_ENTRY(m_nClasses);
    DD_ENTRY(m_nTargets);
}

// Warshall's algorithm, on rows of bits.
TransitiveClosure::TransitiveClosure(const DDGraph& edges) {
    // Nodes that occur only as successors need a number too. emplace leaves a number already given
    // as it is.
    for (const auto& [from, successors] : edges) {
        m_numbers.emplace(from, m_numbers.size());
        for (const DDGraphNode& to : successors) m_numbers.emplace(to, m_numbers.size());
    }
    const std::size_t count = m_numbers.size();
    m_rows.assign(count, std::vector<std::uint64_t>((count + 63) / 64));
    for (const auto& [from, successors] : edges) {
        for (const DDGraphNode& to : successors) {
            const std::size_t column = m_numbers[to];
            // Column 70, for example, is bit 6 of word 1.
            m_rows[m_numbers[from]][column / 64] |= std::uint64_t(1) << column % 64;
        }
    }

    std::vector<std::size_t> usedWords; // most rows are nearly empty
    // After each round, a row has every node that it reaches by way of the pivots so far.
    for (std::size_t pivot = 0; pivot < count; ++pivot) {
        usedWords.clear();
        for (std::size_t word = 0; word < m_rows[pivot].size(); ++word)
            if (m_rows[pivot][word]) usedWords.push_back(word);
        if (usedWords.empty()) continue;
        for (std::size_t row = 0; row < count; ++row)
            if (hasBit(row, pivot))
                for (const std::size_t word : usedWords) m_rows[row][word] |= m_rows[pivot][word];
    }
}

bool TransitiveClosure::reaches(DDGraphNode from, DDGraphNode to) const {
    const auto row = m_numbers.find(from);
    const auto column = m_numbers.find(to);
    return row != m_numbers.end() && column != m_numbers.end() && hasBit(row->second, column->second);
}

vmk::Set<DDGraphNode> TransitiveClosure::nodesThatReach(DDGraphNode to) const {
    vmk::Set<DDGraphNode> nodes;
    const auto column = m_numbers.find(to);
    if (column == m_numbers.end()) return nodes;
    for (const auto& [node, row] : m_numbers)
        if (hasBit(row, column->second)) nodes.insert(node);
    return nodes;
}
