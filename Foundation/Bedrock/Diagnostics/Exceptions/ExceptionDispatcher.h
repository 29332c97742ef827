// Offers an application exception that somebody has caught to every handler that wants to hear of it.
// Handlers are held weakly: one that is destroyed need not be removed.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"

class ApplicationException;

class IExceptionHandler {
public:
    // Answers whether it has handled the exception. `from` is the dispatcher, or null when an earlier handler
    // has handled it already.
    virtual bool onException(const ApplicationException* exception, const IExceptionHandler* from) = 0;

protected:
    ~IExceptionHandler() = default;
};

class ExceptionHandler : public IExceptionHandler, public ReferenceableClass {};

// Not locked. Handlers may add and remove handlers, and end, while they are asked.
class ExceptionDispatcher : public IExceptionHandler {
public:
    ExceptionDispatcher() = default;
    ExceptionDispatcher(const ExceptionDispatcher&) = default;
    ExceptionDispatcher& operator=(const ExceptionDispatcher&) = default;
    virtual ~ExceptionDispatcher() = default;

    void addExceptionHandler(ExceptionHandler* handler);
    bool removeExceptionHandler(ExceptionHandler* handler);
    bool onException(const ApplicationException* exception, const IExceptionHandler* from = nullptr) override;

private:
    int find(const ExceptionHandler* handler) const; // -1: not there

    Arr<ProxyLink> m_handlers;
};
