#include "Bedrock/Core/Life/BroadcastType.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Diagnostics/Crashes/SystemHooks.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Platform/Faults/Faults.h"

#include <bit>
#include <mutex>

namespace {

struct Registry {
    std::mutex lock;
    vmk::Map<AString, Arr<BroadcastType::Callee>> callees;
    vmk::Set<const ProcessSlot*> receivers;
};

// A receiver that fails while a crash is handled does not keep the next one from being called.
void call(BroadcastType::Callee callee, BroadcastType& broadcast) {
    if (platform::isHandlingFatalFault())
        SystemHooks::tryStep([&] { callee(broadcast); });
    else
        callee(broadcast);
}

} // namespace

void BroadcastType::setLoggingOption(LoggingOption option) {
    m_shouldLog = option == AlwaysLog || (option == LogIfVerbose && FYI::isVerboseFyi());
}

void BroadcastType::broadcast() {
    m_accepted = false;
    doPreBroadcast();
    doTransmissions();
    doPostBroadcast();
}

unsigned BroadcastType::accepted(Manage* manager, unsigned result) {
    if (result == 1) {
        m_accepted = true;
        if (m_shouldLog) logAcceptance(manager);
    }
    return result;
}

void BroadcastType::logAcceptance(Manage* manager) {
    FYI::fyiComment(AString().format("%s received %s (%s)", manager->getManagerName(), getBroadcastTypeName(),
                                     formatBroadcastTypeData()),
                    false, false, JournalCommentOutput::Always);
}

Arr<BroadcastType::Callee>& BroadcastType::getCallees(const AString& name) {
    Registry& registry = sharedInstance<Registry>();
    const std::lock_guard lock(registry.lock);
    return registry.callees[name];
}

void BroadcastType::addCallee(const AString& name, Callee callee) {
    keepModuleLoaded(std::bit_cast<const void*>(callee));
    Registry& registry = sharedInstance<Registry>();
    const std::lock_guard lock(registry.lock);
    registry.callees[name].appendOne(callee);
}

void BroadcastType::addReceiverOnce(const char* name, Callee callee, const ProcessSlot& identity) {
    Registry& registry = sharedInstance<Registry>();
    std::unique_lock lock(registry.lock);
    const bool isNew = registry.receivers.insert(&identity).second;
    lock.unlock();
    if (isNew) addCallee(name, callee);
}

// By position, since a receiver may make a manager that joins the list.
void BroadcastType::Transmitter::transmitForward() {
    for (int i = 0; i < m_callees.size(); ++i) call(m_callees[i], m_broadcast);
}

void BroadcastType::Transmitter::transmitReverse() {
    const Arr<Callee> callees = m_callees;
    for (int i = callees.size(); i-- > 0;) call(callees[i], m_broadcast);
}

bool sendBroadcast(BroadcastType& broadcast) {
    broadcast.broadcast();
    return broadcast.hasBeenAccepted();
}
