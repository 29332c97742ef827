#include "Bedrock/Core/Life/BroadcastType.h"

#include "Bedrock/Core/Containers/VMKxtree.h"
#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"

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
    return sharedInstance<vmk::Map<AString, Arr<Callee>>>()[name];
}

// By position, since a receiver may make a manager that joins the list.
void BroadcastType::Transmitter::transmitForward() {
    for (int i = 0; i < m_callees.size(); ++i) m_callees[i](m_broadcast);
}

void BroadcastType::Transmitter::transmitReverse() {
    const Arr<Callee> callees = m_callees;
    for (int i = callees.size(); i-- > 0;) callees[i](m_broadcast);
}

bool sendBroadcast(BroadcastType& broadcast) {
    broadcast.broadcast();
    return broadcast.hasBeenAccepted();
}
