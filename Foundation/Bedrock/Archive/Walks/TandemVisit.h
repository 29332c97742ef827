// Walks two models in step. Where they agree, the visitor is called once for both sides, with two addresses
// or records, left then right. Where they differ (a value, the size of a container, a pointer, the class of a
// heap object, or objects without a partner), it receives
//
//     unsynchronize(Left)   the left part   unsynchronize(Right)   the right part   synchronize()
//
// The walk begins with synchronize(). It is breadth-first, without blobs and tokens, and the visitor cannot
// prune it. Two objects are partners if corresponding owners meet both for the first time. Reference counts
// never differ. Sets and maps with pointers as keys are paired as areObjectsSame pairs them, and visited in
// the right side's order.
#pragma once

#include "Bedrock/Archive/Walks/StructureVisitor.h"

// `options` are not used; asking for tokens is a warning. `unvisited` is null or points to two owners, which
// receive each side's unvisited objects. Throws Archive::InvalidDD for an object with two sole owners.
// Changing the size of a container in a synchronised call is a fatal diagnostic.
void tandemVisitModelsInMemory(const void* left, const void* right, const ARuntimeClass* cls,
                               StructureVisitor* visitor, const StructureVisitingOptions& options = {},
                               Owner<ObjectsByTag>* unvisited = nullptr);
