// Tell the parts of the application that a setting of the user has changed. Whoever changes it sends one.
#pragma once

#include "Bedrock/Core/Life/BroadcastType.h"
#include "Bedrock/Managers/Events/Events.h"

class BroadcastDisciplineOptionChange final : public Broadcast<BroadcastDisciplineOptionChange> {
public:
    static constexpr char s_name[] = "BroadcastDisciplineOptionChange";
    BroadcastDisciplineOptionChange() = default;
};

// Design options were switched on or off.
class BroadcastEnableDesignOptionsChange final : public Broadcast<BroadcastEnableDesignOptionsChange> {
public:
    static constexpr char s_name[] = "BroadcastEnableDesignOptionsChange";
    BroadcastEnableDesignOptionsChange() = default;
};

// The application raises it after it has called `Options::setUIUseHardwareAcceleration`.
class OptionUIUseHardwareAccelChangeEvent final
    : public Event<OptionUIUseHardwareAccelChangeEvent, ConstEvent> {
public:
    static constexpr char s_name[] = "OptionUIUseHardwareAccelChangeEvent";
};

enum class SSOStatus : int; // of the sign-on managers

// The user has signed on to the cloud services, or off.
class BroadcastSSOStatus final : public Broadcast<BroadcastSSOStatus> {
public:
    static constexpr char s_name[] = "BroadcastSSOStatus";
    explicit BroadcastSSOStatus(SSOStatus status) : m_status(status) {}
    SSOStatus ssoStatus() const { return m_status; }
    static void broadcastSSOStatus(SSOStatus status) { BroadcastSSOStatus(status).broadcast(); }

private:
    SSOStatus m_status;
};
