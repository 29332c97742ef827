// Estimates the memory that a persistent object and all that it owns take, from the data dictionary alone.
// ObjectMemoryUsageProfile.h breaks the figures down.
#pragma once

#include "Platform/Base/Types.h"

class ADumpContext;
class ARuntimeClass;

struct ObjectMemoryUsage {
    UInt64 bytes = 0;
};

// Adds the sizes of the heap objects and of the elements of collections and strings, without any overhead.
void accumulateObjectMemoryUsage(const void* object, const ARuntimeClass* cls, ObjectMemoryUsage* usage);
// Lists the same sizes, one on each line, indented by their depth.
void printDetailedObjectMemoryUsage(ADumpContext& dc, const void* object, const ARuntimeClass* cls);
// Returns the bytes including the overhead of the allocator and the containers. Returns 0 for null and, after
// a warning, for 4 GB or more.
DWORD getObjectMemoryUsage(const void* object, const ARuntimeClass* cls);
