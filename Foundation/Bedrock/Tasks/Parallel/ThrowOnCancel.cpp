/*
 * Keeps an exception type per thread, which scopes set and restore, and lets ThrowOnCancel collect
 * the cancel in a flag of its own and throw that type from afterSetPos.
 */
#include "Bedrock/Tasks/Parallel/ThrowOnCancel.h"

#include "Bedrock/Core/Life/ThreadLocal.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Bedrock/Tasks/Timing/ProgressTracking.h"

namespace {
ThrowOnCancelState& state() { return ThreadLocal<ThrowOnCancelState>::ofThisThread(); }
} // namespace

// m_state has to be declared before m_formerType, because the exchange already goes through it.
ThrowOnCancelScope::ThrowOnCancelScope(int exceptionType)
    : m_state(state()), m_formerType(std::exchange(m_state.exceptionType, exceptionType)) {
    ++m_state.recursionLevel;
}

ThrowOnCancelScope::~ThrowOnCancelScope() {
    --m_state.recursionLevel;
    m_state.exceptionType = m_formerType;
}

int ThrowOnCancelScope::currentExceptionType() { return state().exceptionType; }
int ThrowOnCancelScope::currentRecursionLevel() { return state().recursionLevel; }

ThrowOnCancel::ThrowOnCancel(bool* userCancelled) : m_flag(userCancelled) {
    if (ProgressTracking* const tracking = ProgressTracking::singletonIfExists()) tracking->sampleNow();
    // With a type set, the caller's flag is replaced and stays untouched.
    if (state().exceptionType && !DebugModes::DisableThrowOnCancel.isSet()) m_flag = &m_isCancelled;
}

void ThrowOnCancel::afterSetPos(const AString& fileName) const {
    // The type is read anew, so the scope seen by the constructor must still be open.
    if (m_isCancelled) Archive::throwException(state().exceptionType, AString(), fileName);
}

void reportUnsafe() {
    if (!ThrowOnCancelScope::currentExceptionType()) dbgCrash("unsafe access to static data");
}
