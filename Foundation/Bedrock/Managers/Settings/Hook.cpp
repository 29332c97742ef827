#include "Bedrock/Managers/Settings/Hook.h"

#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Diagnostics/Crashes/ManageDumpFiles.h"
#include "Bedrock/Diagnostics/Crashes/ManageSystemHooks.h"
#include "Bedrock/Tasks/Threads/MainThreadInfo.h"
#include "Bedrock/Tasks/Threads/MessageBoxHook.h"

#include <mutex>
#include <new>

namespace {

// The standard has the handler return only when there is memory again, and does not tell how much is asked
// for.
void onAllocationFailed() {
    if (!Hook::onOutOfMemory(OutOfMemoryContext::DefaultAllocator, 0)) throw std::bad_alloc();
}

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
        std::set_new_handler(onAllocationFailed);
        systemHooks().hookUnhandledExceptions(true);
    });
    manageHooks()._addHook(this);
}

Hook::~Hook() {
    if (ManageHooks* const hooks = ManageHooks::singletonIfExists()) hooks->_removeHook(this);
}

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
        if (answer == s_handled || answer == s_handledLast) result = s_handled;
        return answer != s_handledLast;
    });
    AString message;
    if (showMessage && ManageDumpFiles::isInteractive() && getMainThreadInfo().isInMainThread() &&
        message.loadString(ResourceId(u"", 38572)))
        getUIIFunInst_displayMessageBox()(message, 0, 0);
    return result;
}

void ManageHooks::_addHook(Hook* hook) {
    Hook** end = &m_first;
    while (*end) end = &(*end)->m_next;
    *end = hook;
}

void ManageHooks::_removeHook(Hook* hook) {
    Hook** link = &m_first;
    while (*link && *link != hook) link = &(*link)->m_next;
    if (*link) *link = hook->m_next;
}
