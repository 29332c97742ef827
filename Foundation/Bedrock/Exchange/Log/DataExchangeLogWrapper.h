// Carries the messages of a data conversion to the monitor of whoever runs it. A converter pushes its monitor
// when it starts and pops it when it ends; any code in between logs without knowing the monitor. Each thread
// has monitors of its own. One that has none, such as a worker, reports to the conversion of another thread
// if only that thread has monitors: these may then be called on several threads at once. An enumeration value
// without a name throws ArgumentOutOfRangeException, a null monitor ArgumentNullException.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Life/InterfaceBase.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"
#include "Bedrock/Core/Text/AString.h"
#include "Bedrock/Interface/DataExchangeEnums.h"

// Other modules implement its two private operations.
class IDataConversionMonitor : public ReferenceableClass, public InterfaceBase {
public:
    ~IDataConversionMonitor() override; // leaves every stack, also when an exception ends the conversion

    // The result is the monitor's own, and is passed to the code that logged the message.
    bool processMessage(DataExchangeMessageId::Enum messageId,
                        DataExchangeMessageSeverity::Enum messageSeverity, Arr<const AString> arguments);
    // Minimal admits only FatalError, Default everything but Info, Verbose everything.
    DataExchangeMessageVerbosity::Enum getVerbosity() const;

protected:
    IDataConversionMonitor() = default;

private:
    virtual bool processMessage_(DataExchangeMessageId::Enum messageId,
                                 DataExchangeMessageSeverity::Enum messageSeverity,
                                 Arr<const AString> arguments) = 0;
    virtual DataExchangeMessageVerbosity::Enum getVerbosity_() const = 0;
};

class DataExchangeLogWrapper {
public:
    // The calling thread's stack does not own its monitors. The last one pushed is the current one; it may be
    // pushed more than once.
    static void pushConversionMonitor(IDataConversionMonitor* newConversionMonitor);
    // Call it on the thread that pushed the monitor. Returns null if the stack is empty.
    static IDataConversionMonitor* popConversionMonitor();
    // If the stack is empty, returns the current monitor of the only thread that has any, or null.
    static IDataConversionMonitor* getCurrentConversionMonitor();
    // From the stacks of all threads. Any thread may call it.
    static void removeAll(IDataConversionMonitor* deletedConversionMonitor);

    // Passes a message to the current monitor, if its verbosity admits the severity or `force` is set.
    // Returns the monitor's result, or true if the message went nowhere.
    static bool logMessage(DataExchangeMessageId::Enum messageId,
                           DataExchangeMessageSeverity::Enum messageSeverity,
                           const Arr<const AString>& arguments, bool force);
    static bool logMessage(DataExchangeMessageId::Enum messageId,
                           DataExchangeMessageSeverity::Enum messageSeverity, AString argument, bool force);
    static bool logMessage(DataExchangeMessageId::Enum messageId,
                           DataExchangeMessageSeverity::Enum messageSeverity, bool force);

private:
    static bool logMessage_(DataExchangeMessageId::Enum messageId,
                            DataExchangeMessageSeverity::Enum messageSeverity,
                            const Arr<const AString>& arguments, bool force);
    static bool messageVerbosityAcceptable(DataExchangeMessageVerbosity::Enum verbosity,
                                           DataExchangeMessageSeverity::Enum messageSeverity);
};
