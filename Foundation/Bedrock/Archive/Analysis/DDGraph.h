// The graph of the data dictionary: which classes can lie inside which, along base classes, embedded objects
// and owning pointers.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Core/Text/AString.h"

#include <compare>
#include <map>
#include <vector>

// An object of exactly this class or, with `ownerOf`, whatever an owner of this class may hold.
struct DDGraphNode {
    explicit DDGraphNode(const ARuntimeClass* nodeClass = nullptr, bool isOwnerOf = false)
        : cls(nodeClass), ownerOf(isOwnerOf) {}
    friend auto operator<=>(const DDGraphNode&, const DDGraphNode&) = default;

    const ARuntimeClass* cls;
    bool ownerOf;
};

using DDGraph = vmk::Map<DDGraphNode, vmk::Set<DDGraphNode>>;

// Which nodes of a graph lead to which, in one step or more. Takes n * n bits for n nodes.
class TransitiveClosure {
public:
    explicit TransitiveClosure(const DDGraph& edges);

    bool reaches(DDGraphNode from, DDGraphNode to) const;
    vmk::Set<DDGraphNode> nodesThatReach(DDGraphNode to) const;

private:
    bool hasBit(std::size_t row, std::size_t column) const {
        return m_rows[row][column / 64] >> column % 64 & 1;
    }

    std::map<DDGraphNode, std::size_t> m_numbers;
    std::vector<std::vector<std::uint64_t>> m_rows;
};

// The results of the graph in the form in which they are cached. DDGraphCache.cpp describes the file.
class DDGraphSerializable : public AObject {
public:
    BEDROCK_PERSISTENT(DDGraphSerializable, AObject)

    // Element (t * m_nClasses + c) * 2 + ownerOf says whether target t is accessible from class c. Both count
    // in the order of their persistent names.
    Arr<bool> m_accMatrix;
    vmk::Set<AString> m_depthFirstFields; // "Class::field"
    vmk::Set<AString> m_targetNames;
    int m_nClasses = -1;
    int m_nTargets = -1;
};
