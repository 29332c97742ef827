// The broadcasts of the life cycle and of the process as a whole.
#pragma once

#include "Bedrock/Core/Life/BroadcastType.h"

enum class ManagerState { InitManagers, ApplicationOpen, DesktopOpen, ExitManagers, AfterExitManagers };

// Reaches the managers in the order in which they were made, from DesktopOpen on the newest first.
class BroadcastManagerStateChange final : public Broadcast<BroadcastManagerStateChange> {
public:
    static constexpr char s_name[] = "BroadcastManagerStateChange";
    explicit BroadcastManagerStateChange(ManagerState state = ManagerState::InitManagers) : m_state(state) {}
    ManagerState state() const { return m_state; }
    AString formatBroadcastTypeData() const override;
    bool reverseIteration() const override { return m_state > ManagerState::ApplicationOpen; }

private:
    ManagerState m_state;
};

class BroadcastHeartbeat final : public Broadcast<BroadcastHeartbeat> {
public:
    static constexpr char s_name[] = "BroadcastHeartbeat";
    explicit BroadcastHeartbeat(int pulseType) : Broadcast(NeverLog), m_pulseType(pulseType) {}
    int pulseType() const { return m_pulseType; }

private:
    int m_pulseType;
};
// Sends a heartbeat. Returns whether a receiver acted on it. The application calls this regularly on its main
// thread: each heartbeat adds up the costs of the tasks that have ended, which pile up until then.
// `pulseType` is for the application's own receivers; those of this library ignore it.
bool broadcastPulseDetectEcho(int pulseType);

enum class InvolvementStatus : int {}; // the application's

class BroadcastInvolvementStatus final : public Broadcast<BroadcastInvolvementStatus> {
public:
    static constexpr char s_name[] = "BroadcastInvolvementStatus";
    explicit BroadcastInvolvementStatus(InvolvementStatus status) : m_status(status) {}
    InvolvementStatus involvementStatus() const { return m_status; }
    static void broadcastInvolvementStatus(InvolvementStatus status);

private:
    InvolvementStatus m_status;
};

// Sent when the debug modes have been read.
class BroadcastDebugModesInitialized final : public Broadcast<BroadcastDebugModesInitialized> {
public:
    static constexpr char s_name[] = "BroadcastDebugModesInitialized";
    BroadcastDebugModesInitialized() = default;
};
