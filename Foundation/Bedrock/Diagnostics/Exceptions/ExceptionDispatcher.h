// Offers a caught application exception to every registered handler. Handlers are held weakly: one that is
// destroyed need not be removed.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/ReferenceableClass.h"

class ApplicationException;

class IExceptionHandler {
public:
    // Returns whether it has handled the exception. `from` is the dispatcher, or null if an earlier handler
    // has already handled it.
    virtual bool onException(const ApplicationException* exception, const IExceptionHandler* from) = 0;

protected:
    ~IExceptionHandler() = default;
};

class ExceptionHandler : public IExceptionHandler, public ReferenceableClass {};

// Not thread-safe. Handlers may add, remove and destroy handlers while they are being called.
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
