/*
 * Gives each thread an add-in stack of its own, so that a query sees only what was pushed on the
 * thread that asks.
 */
#include "Bedrock/Managers/Life/AddInDataStack.h"

#include "Bedrock/Core/Life/ThreadLocal.h"

AddInDataStack* getAddInDataStackForWrite() { return &ThreadLocal<AddInDataStack>::ofThisThread(); }
const AddInDataStack* getAddInDataStack() { return getAddInDataStackForWrite(); }
bool getNativeControlOverride() { return getAddInDataStack()->getNativeCallerOverride(); }

AddInData getActiveAddInData() {
    const AddInDataStack& stack = *getAddInDataStack();
    // Returned by value, so the result outlives a later pop.
    return stack.empty() ? AddInData(GUIDvalue(), "CRVN") : stack.top();
}
