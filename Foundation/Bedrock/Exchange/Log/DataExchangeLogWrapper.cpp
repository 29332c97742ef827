/*
 * Routes each message of a conversion to the monitor that is current on the logging thread. The
 * pushed monitors of all threads stand in one list, in the order of their pushes and tagged with
 * the thread, behind one mutex. A message passes from a `logMessage` overload to `logMessage_`,
 * which looks up the monitor, asks for its verbosity and hands the message over. The mutex is held
 * only for work on the list, not while a monitor is called, so a monitor may itself log, push or
 * pop.
 */
#include "Bedrock/Exchange/Log/DataExchangeLogWrapper.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Platform/Base/NeverDestroyed.h"
#include "Platform/Threads/Threads.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace {

struct PushedMonitor {
    DWORD thread;
    IDataConversionMonitor* monitor;
};

// The stacks of all threads, since a monitor may be destroyed on another one. Static monitors of other
// modules use it while they are destroyed.
struct MonitorStacks {
    std::mutex mutex;
    std::vector<PushedMonitor> monitors;

    // Returns the end if the calling thread's stack is empty.
    auto current() {
        // Searches from the back and skips the entries of other threads: after thread 1 pushes A,
        // thread 2 B and thread 1 C, thread 1 finds C, and A once C is popped. The caller must
        // hold `mutex`, which is not recursive, for as long as it uses the iterator.
        return std::find_if(monitors.rbegin(), monitors.rend(), [](const PushedMonitor& pushed) {
            return pushed.thread == GetCurrentThreadId();
        });
    }
    void remove(const IDataConversionMonitor* monitor) {
        const std::lock_guard lock(mutex);
        std::erase_if(monitors, [monitor](const PushedMonitor& pushed) { return pushed.monitor == monitor; });
    }
};

MonitorStacks& monitorStacks() {
    static NeverDestroyed<MonitorStacks> stacks;
    return *stacks;
}

} // namespace

// The derived part is already destroyed here, so the monitor is only compared by address and none
// of its virtual functions is called.
IDataConversionMonitor::~IDataConversionMonitor() { monitorStacks().remove(this); }

bool IDataConversionMonitor::processMessage(DataExchangeMessageId::Enum messageId,
                                            DataExchangeMessageSeverity::Enum messageSeverity,
                                            Arr<const AString> arguments) {
    CHECK_ENUM(messageId);
    CHECK_ENUM(messageSeverity);
    return TRANSLATED(processMessage_(messageId, messageSeverity, std::move(arguments)));
}

DataExchangeMessageVerbosity::Enum IDataConversionMonitor::getVerbosity() const {
    return TRANSLATED(getVerbosity_());
}

void DataExchangeLogWrapper::pushConversionMonitor(IDataConversionMonitor* newConversionMonitor) {
    CHECK_POINTER(newConversionMonitor);
    MonitorStacks& stacks = monitorStacks();
    const std::lock_guard lock(stacks.mutex);
    stacks.monitors.push_back({GetCurrentThreadId(), newConversionMonitor});
}

IDataConversionMonitor* DataExchangeLogWrapper::popConversionMonitor() {
    MonitorStacks& stacks = monitorStacks();
    const std::lock_guard lock(stacks.mutex);
    const auto current = stacks.current();
    if (current == stacks.monitors.rend()) return nullptr;
    // Copied first, because erasing the entry invalidates `current`.
    IDataConversionMonitor* const monitor = current->monitor;
    // The base of a reverse iterator lies one past its element. For index 1 of 3, `current.base()`
    // is at 2 and `next(current).base()` at 1, the entry to erase.
    stacks.monitors.erase(std::next(current).base());
    return monitor;
}

IDataConversionMonitor* DataExchangeLogWrapper::getCurrentConversionMonitor() {
    MonitorStacks& stacks = monitorStacks();
    const std::lock_guard lock(stacks.mutex);
    const auto current = stacks.current();
    if (current != stacks.monitors.rend()) return current->monitor;
    if (stacks.monitors.empty()) return nullptr;
    const PushedMonitor& last = stacks.monitors.back();
    // A thread without monitors borrows one only if a single thread has pushed all of them. With
    // two such threads nothing tells which conversion the caller works for, so it gets null.
    const bool isOnly = std::ranges::all_of(
        stacks.monitors, [&last](const PushedMonitor& pushed) { return pushed.thread == last.thread; });
    return isOnly ? last.monitor : nullptr;
}

void DataExchangeLogWrapper::removeAll(IDataConversionMonitor* deletedConversionMonitor) {
    CHECK_POINTER(deletedConversionMonitor);
    monitorStacks().remove(deletedConversionMonitor);
}

bool DataExchangeLogWrapper::logMessage(DataExchangeMessageId::Enum messageId,
                                        DataExchangeMessageSeverity::Enum messageSeverity,
                                        const Arr<const AString>& arguments, bool force) {
    CHECK_ENUM(messageId);
    CHECK_ENUM(messageSeverity);
    return logMessage_(messageId, messageSeverity, arguments, force);
}

bool DataExchangeLogWrapper::logMessage(DataExchangeMessageId::Enum messageId,
                                        DataExchangeMessageSeverity::Enum messageSeverity, AString argument,
                                        bool force) {
    CHECK_ENUM(messageId);
    CHECK_ENUM(messageSeverity);
    return logMessage_(messageId, messageSeverity, {std::move(argument)}, force);
}

bool DataExchangeLogWrapper::logMessage(DataExchangeMessageId::Enum messageId,
                                        DataExchangeMessageSeverity::Enum messageSeverity, bool force) {
    CHECK_ENUM(messageId);
    CHECK_ENUM(messageSeverity);
    return logMessage_(messageId, messageSeverity, {}, force);
}

bool DataExchangeLogWrapper::logMessage_(DataExchangeMessageId::Enum messageId,
                                         DataExchangeMessageSeverity::Enum messageSeverity,
                                         const Arr<const AString>& arguments, bool force) {
    IDataConversionMonitor* const monitor = getCurrentConversionMonitor();
    if (!monitor) return true;
    // A forced message does not even ask for the verbosity.
    if (!force && !messageVerbosityAcceptable(monitor->getVerbosity(), messageSeverity)) return true;
    return monitor->processMessage(messageId, messageSeverity, arguments);
}

bool DataExchangeLogWrapper::messageVerbosityAcceptable(DataExchangeMessageVerbosity::Enum verbosity,
                                                        DataExchangeMessageSeverity::Enum messageSeverity) {
    // The verbosity comes from the monitor's own implementation, so it is checked for each message
    // that is not forced.
    CHECK_ENUM(verbosity);
    CHECK_ENUM(messageSeverity);
    if (verbosity == DataExchangeMessageVerbosity::Minimal)
        return messageSeverity == DataExchangeMessageSeverity::FatalError;
    return verbosity == DataExchangeMessageVerbosity::Verbose ||
           messageSeverity != DataExchangeMessageSeverity::Info;
}
