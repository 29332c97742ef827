// Objects that a model shares through COWPtrs with others, such as the states to which undo returns.
#pragma once

#include <functional>

class ARuntimeClass;

// Before something in a model changes: replaces those objects in which it will, and which others hold as
// well, by copies. Each is copied once, and all COWPtrs and plain pointers of the model then lead to the
// copy, so sets and maps may need a new order. What the model alone holds, or holds by a RefPtr too, stays.
// Returns whether anything was copied. Throws InternalException, and replaces nothing, if an object cannot be
// copied.
bool unshareObjects(void* root, const ARuntimeClass* rootClass,
                    const std::function<bool(void* object, const ARuntimeClass* cls)>& willChange);
