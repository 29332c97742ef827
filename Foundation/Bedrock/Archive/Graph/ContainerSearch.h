// Finds the containers of a model in memory that have an order to keep.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"

#include <functional>

class ADDEntry;
class ARuntimeClass;

// Visits the sets and maps of all objects that an archive would store with `root`, outer ones first.
void forEachOrderedContainer(const void* root, const ARuntimeClass* cls, const Arr<const void*>* excluded,
                             const std::function<void(const ADDEntry& entry, void* field)>& visit);
