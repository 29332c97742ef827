/*
 * Gives out one block per call and reports other counts as a failed assertion.
 */
#include "Bedrock/Core/Containers/TreeNodeAllocator.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"

void* TreeNodeAllocator::allocateOne(unsigned count, std::size_t size, const void*) {
    if (count == 1) return Allor::Native::newObject(size);
    dbgAssertionFailed(82, u"TreeNodeAllocator");
    return nullptr;
}
