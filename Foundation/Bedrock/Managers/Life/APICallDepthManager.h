// Tracks whether the calling thread is serving an add-in's call or running an event handler for one. Scopes
// on the stack record it; any code called from them may query it.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Life/ThreadDepth.h"

#include <memory>

// Gives access to the multiplexed model data until the returned guard is destroyed. It locks nothing: scopes
// of several threads run side by side.
std::shared_ptr<void> openChannelAccess();
extern std::shared_ptr<void> (*g_openChannelAccess)(); // filled by Wiring.cpp

// A call of an add-in.
class IncrementAPICallDepth {
public:
    struct Kind {
        static constexpr char s_warning[] = "Negative APICallDepth";
        static constexpr SourcePlace s_place = SourcePlace::current();
    };

private:
    std::shared_ptr<void> m_channelAccess = openChannelAccess();
    ThreadDepth<Kind> m_depth;
};

// An event handler that runs for an add-in.
class IncrementEventExecutingDepth {
public:
    struct Kind {
        static constexpr char s_warning[] = "Negative EventExecutingDepth";
        static constexpr SourcePlace s_place = SourcePlace::current();
    };

private:
    ThreadDepth<Kind> m_depth;
};

class APICallDepthManager : public Published<APICallDepthManager, Manage> {
public:
    const char* getManagerName() const override { return "APICallDepthManager"; }

    int getDepth() const { return ThreadDepth<IncrementAPICallDepth::Kind>::ofThisThread(); }
    int getEventDepth() const { return ThreadDepth<IncrementEventExecutingDepth::Kind>::ofThisThread(); }
    bool isOstinInAPIMode() const { return getDepth() > 0; }
    bool isOstinInEventExecuting() const { return getEventDepth() > 0; }
};

inline APICallDepthManager& manageAPICallDepth() { return APICallDepthManager::singleton(); }
