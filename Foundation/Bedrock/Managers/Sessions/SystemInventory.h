// Notes in the journal, once a session, what machine it runs on. That is done in steps while the application
// is idle.
#pragma once

#include "Bedrock/Core/Ownership/Owner.h"

class SystemInventory {
public:
    // Returns null in an unattended session.
    static Owner<SystemInventory> create();

    void step();
    void shutdown() { m_state = s_over; }

private:
    SystemInventory() = default;

    static constexpr int s_over = 5;
    int m_state = 0; // what comes next
};
