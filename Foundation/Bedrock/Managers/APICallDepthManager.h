// Whether the calling thread serves a call of an add-in, or runs an event handler for one. Scopes on the
// stack say so; anything further down may ask.
#pragma once

#include "Bedrock/Core/Manage.h"

#include <memory>

class APICallDepthManager : public Published<APICallDepthManager, Manage> {
public:
    const char* getManagerName() const override { return "APICallDepthManager"; }

    int getDepth() const;
    int getEventDepth() const;
    bool isOstinInAPIMode() const { return getDepth() > 0; }
    bool isOstinInEventExecuting() const { return getEventDepth() > 0; }
};

inline APICallDepthManager& manageAPICallDepth() { return APICallDepthManager::singleton(); }

// A call of an add-in. It has thread-safe access to the multiplexed model data while it lasts.
class IncrementAPICallDepth {
public:
    IncrementAPICallDepth();
    IncrementAPICallDepth(const IncrementAPICallDepth&) = delete;
    IncrementAPICallDepth& operator=(const IncrementAPICallDepth&) = delete;
    ~IncrementAPICallDepth();

    // Opens that access; null while there is no such data.
    static std::shared_ptr<void> (*s_openChannelAccess)();

private:
    std::shared_ptr<void> m_channelAccess;
};

// An event handler that runs for an add-in.
class IncrementEventExecutingDepth {
public:
    IncrementEventExecutingDepth();
    IncrementEventExecutingDepth(const IncrementEventExecutingDepth&) = delete;
    IncrementEventExecutingDepth& operator=(const IncrementEventExecutingDepth&) = delete;
    ~IncrementEventExecutingDepth();
};
