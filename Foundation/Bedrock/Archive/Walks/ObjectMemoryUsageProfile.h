// The memory of a persistent object, broken down along its access paths and by class. The profile is a tree:
// below an object lie its fields, and below a pointer or a collection the classes of the objects in it. All
// objects at one path share a node.
//
// Each node has two sets of figures. The direct ones follow from the dictionary's sizes; the container ones
// from what the containers report of themselves, including their spare capacity.
#pragma once

#include "Bedrock/Core/Text/AString.h"

#include <map>
#include <memory>
#include <vector>

class ARuntimeClass;
struct ContainerMemoryStats;

class ObjectMemoryUsageProfile {
public:
    struct Stats {
        UInt64 count = 0;     // of objects or elements; 0 for the overheads
        UInt64 own = 0;       // bytes
        UInt64 inclusive = 0; // with those of all nodes below
    };
    struct AllStats {
        Stats payload;
        Stats allocationOverhead;
        Stats structureOverhead;
    };
    // The own figures of containers that report this.
    static AllStats figuresOf(const ContainerMemoryStats& memory);

    struct KeyIntPair {
        void* node;
        int value;
    };

    ObjectMemoryUsageProfile(const void* object, const ARuntimeClass* cls);
    ObjectMemoryUsageProfile(const ObjectMemoryUsageProfile&) = delete;
    ObjectMemoryUsageProfile& operator=(const ObjectMemoryUsageProfile&) = delete;
    ~ObjectMemoryUsageProfile();

    // A node is a handle that is valid as long as the profile. Results that are not wanted may be null.
    void getRoot(void** node, AllStats* direct, AllStats* container, AString* name) const;
    unsigned numChildren(void* node) const;
    // The name is that of a field, or "class " and that of a class. The order of the children varies from run
    // to run.
    void getChild(void* node, unsigned index, void** child, AllStats* direct, AllStats* container,
                  AString* name) const;

    // Steps through the sums of each class: from a null `*cls` to the first class, and from the last one to
    // null. Here both results are required.
    void getClassReport(const ARuntimeClass** cls, AllStats* direct, AllStats* container);

    // For sorting nodes by their direct inclusive payload, largest first.
    static bool compare(void* a, void* b);
    static bool CompareKeyIntPair(const KeyIntPair& a, const KeyIntPair& b) {
        return compare(a.node, b.node);
    }

private:
    struct Node;
    class ObjectMemoryUsageProfiler;

    std::vector<std::unique_ptr<Node>> m_nodes; // the root first, and every node before its children
    const ARuntimeClass* m_rootClass = nullptr;
    std::map<const ARuntimeClass*, std::pair<AllStats, AllStats>> m_classReport;
};
