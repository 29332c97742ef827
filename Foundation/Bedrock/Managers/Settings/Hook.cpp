/*
 * Keeps the chain of hooks and consults it when memory runs out or the program ends. A `Hook`
 * joins the list of `ManageHooks` in its constructor and leaves it in its destructor; the first
 * one also connects the allocators. A failed allocation arrives in `releaseMemoryFor` or
 * `onAllocationFailed`, and both go through `Hook::onOutOfMemory`, which asks the hooks in turn.
 */
#include "Bedrock/Managers/Settings/Hook.h"

#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/MessageBoxHook.h"
#include "Platform/Base/IgnoreFailure.h"
#include "Platform/Faults/OutOfMemory.h"

#include <mutex>
#include <new>
#include <tbb/scalable_allocator.h>

namespace {

// The standard has the handler return only when there is memory again, and does not tell how much is asked
// for.
void onAllocationFailed() {
    if (!Hook::onOutOfMemory(OutOfMemoryContext::DefaultAllocator, 0)) throw std::bad_alloc();
}

bool releaseMemoryFor(std::size_t size) noexcept {
    if (!ManageHooks::singletonIfExists()) return false; // the process ends
    bool isReleased = false;
    // An exception that left this noexcept function would terminate the program. If a hook throws,
    // the answer stays false.
    ignoreFailure([&] { isReleased = Hook::onOutOfMemory(OutOfMemoryContext::DefaultAllocator, size); });
    // What was in containers goes back to the system, so that every allocator finds it.
    if (isReleased) scalable_allocation_command(TBBMALLOC_CLEAN_ALL_BUFFERS, nullptr);
    return isReleased;
}

// Stops at the first hook that released something; younger hooks then keep their memory.
bool releaseMemory(OutOfMemoryContext context, std::size_t size) {
    bool isReleased = false;
    manageHooks()._forEachHook([&](Hook& hook) {
        isReleased = hook.handleOutOfMemory(context, size) == OutOfMemoryHandlerStatus::Released;
        return !isReleased;
    });
    return isReleased;
}

} // namespace

constinit Hook::Action Hook::s_dropPendingExceptions = nullptr;

Hook::Hook() {
    static std::once_flag isPrepared;
    std::call_once(isPrepared, [] {
        // The new handler is the fallback for when the releaser cannot be set.
        if (!platform::setMemoryReleaser(releaseMemoryFor)) std::set_new_handler(onAllocationFailed);
        systemHooks().hookUnhandledExceptions(true);
    });
    manageHooks()._addHook(this);
}

Hook::~Hook() {
    // A hook may outlive the manager, which must not be created again just to remove it.
    if (ManageHooks* const hooks = ManageHooks::singletonIfExists()) hooks->_removeHook(this);
}

// Asks the chain twice at most: with the given context, then with `LastAttempt`, for hooks that
// give up memory only in need. A call that already is the last attempt is not repeated.
int Hook::onOutOfMemory(OutOfMemoryContext context, std::size_t size) {
    if (releaseMemory(context, size)) return s_handled;
    if (context >= OutOfMemoryContext::LastAttempt) return s_notHandled;
    return releaseMemory(OutOfMemoryContext::LastAttempt, size) ? s_handled : s_notHandled;
}

int Hook::onTerminateProgram(CrashSeverity severity) {
    bool showMessage = true;
    int result = s_notHandled;
    s_dropPendingExceptions();
    manageHooks()._forEachHook([&](Hook& hook) {
        const int answer = hook.handleTerminateProgram(severity, &showMessage);
        // Once handled, the result stays so. With the answers 0, -1, 0 it is -1; an answer of -2
        // also makes it -1 and ends the walk.
        if (answer == s_handled || answer == s_handledLast) result = s_handled;
        return answer != s_handledLast;
    });
    AString message;
    // The hooks share one flag, so any that is called can suppress the message.
    if (showMessage && ManageDumpFiles::isInteractive() && getMainThreadInfo().isInMainThread() &&
        message.loadString(ResourceId(u"", 38572)))
        getUIIFunInst_displayMessageBox()(message, 0, 0);
    return result;
}

ManageHooks::~ManageHooks() { platform::setMemoryReleaser(nullptr); } // the library may be unloaded

// Walks along the links themselves, so an empty list needs no special case. Appending keeps the
// oldest hook first.
void ManageHooks::_addHook(Hook* hook) {
    Hook** end = &m_first;
    while (*end) end = &(*end)->m_next;
    *end = hook;
}

// An unknown hook is ignored. The hook is unlinked and not deleted, as the list does not own it.
void ManageHooks::_removeHook(Hook* hook) {
    Hook** link = &m_first;
    while (*link && *link != hook) link = &(*link)->m_next;
    if (*link) *link = hook->m_next;
}
