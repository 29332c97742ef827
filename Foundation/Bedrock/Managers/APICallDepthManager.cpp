/*
 * Counts the open scopes of each thread in two thread-local numbers, which the constructors raise,
 * the destructors lower and the manager reads. A scope must therefore end on the thread where it
 * began.
 */
#include "Bedrock/Managers/APICallDepthManager.h"

#include "Bedrock/Core/AString.h"
#include "Bedrock/Core/ThreadLocal.h"
#include "Bedrock/Diagnostics/Dbg.h"

namespace {

struct ThreadLocalAPIState {
    int callDepth = 0;
    int eventDepth = 0;
};

ThreadLocalAPIState& getThreadLocalAPIState() { return ThreadLocal<ThreadLocalAPIState>::ofThisThread(); }

// A scope that is left more often than entered stays below zero until as many have been entered.
void decrement(int& depth, const char* warning) {
    if (--depth < 0) dbgWarn(__LINE__, u"APICallDepthManager", warning);
}

} // namespace

constinit std::shared_ptr<void> (*IncrementAPICallDepth::s_openChannelAccess)() = nullptr;

int APICallDepthManager::getDepth() const { return getThreadLocalAPIState().callDepth; }
int APICallDepthManager::getEventDepth() const { return getThreadLocalAPIState().eventDepth; }

IncrementAPICallDepth::IncrementAPICallDepth() {
    // Opened before the count goes up: if this throws, no destructor runs and the depth is still
    // right. The access is released after the destructor's body, so it outlasts the count.
    if (s_openChannelAccess) m_channelAccess = s_openChannelAccess();
    ++getThreadLocalAPIState().callDepth;
}

IncrementAPICallDepth::~IncrementAPICallDepth() {
    decrement(getThreadLocalAPIState().callDepth, "Negative APICallDepth");
}

IncrementEventExecutingDepth::IncrementEventExecutingDepth() { ++getThreadLocalAPIState().eventDepth; }

IncrementEventExecutingDepth::~IncrementEventExecutingDepth() {
    decrement(getThreadLocalAPIState().eventDepth, "Negative EventExecutingDepth");
}
