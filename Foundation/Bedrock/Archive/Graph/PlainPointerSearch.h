// Finds where the plain pointers of a model are, to name those that a store or a load cannot resolve.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Text/AString.h"

#include <functional>

class ARuntimeClass;

// Returns a text such as "R::m_parts[2]->P::m_neighbour".
using PathOfPointer = std::function<AString()>;

// Calls `visit` for every stored plain pointer in `root` and in all that it owns, except in `excluded` (may
// be null).
void forEachPlainPointer(const void* root, const ARuntimeClass* cls, const Arr<const void*>* excluded,
                         const std::function<void(void* const* pointer, const PathOfPointer& path)>& visit);
