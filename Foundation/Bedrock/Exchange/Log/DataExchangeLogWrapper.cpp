#include "Bedrock/Exchange/Log/DataExchangeLogWrapper.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Platform/Base/NeverDestroyed.h"

#include <vector>

namespace {

// Static monitors of other modules use it while they are destroyed.
std::vector<IDataConversionMonitor*>& monitorStack() {
    static NeverDestroyed<std::vector<IDataConversionMonitor*>> stack;
    return *stack;
}

} // namespace

IDataConversionMonitor::~IDataConversionMonitor() { std::erase(monitorStack(), this); }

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
    monitorStack().push_back(newConversionMonitor);
}

IDataConversionMonitor* DataExchangeLogWrapper::popConversionMonitor() {
    IDataConversionMonitor* const monitor = getCurrentConversionMonitor();
    if (monitor) monitorStack().pop_back();
    return monitor;
}

IDataConversionMonitor* DataExchangeLogWrapper::getCurrentConversionMonitor() {
    return monitorStack().empty() ? nullptr : monitorStack().back();
}

void DataExchangeLogWrapper::removeAll(IDataConversionMonitor* deletedConversionMonitor) {
    CHECK_POINTER(deletedConversionMonitor);
    std::erase(monitorStack(), deletedConversionMonitor);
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
    if (!force && !messageVerbosityAcceptable(monitor->getVerbosity(), messageSeverity)) return true;
    return monitor->processMessage(messageId, messageSeverity, arguments);
}

bool DataExchangeLogWrapper::messageVerbosityAcceptable(DataExchangeMessageVerbosity::Enum verbosity,
                                                        DataExchangeMessageSeverity::Enum messageSeverity) {
    CHECK_ENUM(verbosity);
    CHECK_ENUM(messageSeverity);
    if (verbosity == DataExchangeMessageVerbosity::Minimal)
        return messageSeverity == DataExchangeMessageSeverity::FatalError;
    return verbosity == DataExchangeMessageVerbosity::Verbose ||
           messageSeverity != DataExchangeMessageSeverity::Info;
}
