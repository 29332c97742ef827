// Collects the changes that a thread makes while it has a ChannelAccess open, for one sweep at the end.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"

#include <optional>
#include <utility>

struct MultiplexingState;

namespace Mux {

class MuxOwner;

class Reconciliation {
public:
    void markDirty() { m_isDirty = true; }
    bool isDirty() const { return m_isDirty; }
    // Makes a new owner, which no list holds yet, known to the sweep. It must hold an object. A channel's
    // owner is ignored.
    void note(MuxOwner& owner);

private:
    friend class MuxSweeper;

    Arr<MuxOwner*> m_noted; // the oldest first
    bool m_isDirty = false;
};

// Opens the thread's reconciliation, unless one is open already.
class ReconciliationScope {
public:
    ReconciliationScope();
    ReconciliationScope(const ReconciliationScope&) = delete;
    ReconciliationScope& operator=(const ReconciliationScope&) = delete;
    // Sweeps if it opened the reconciliation and that is dirty. A failure of the sweep is thrown, unless
    // another exception is under way; the reconciliation is closed in any case.
    ~ReconciliationScope() noexcept(false);

    Reconciliation& reconciliation() const;

private:
    MultiplexingState& m_state;
    std::optional<Reconciliation> m_opened;
};

bool inReconciliationScope();
// Returns false, after a note in the journal, only with the debug mode DbgWarnReentrantChannelAccess.
bool inDesiredReconciliationScope(bool wanted);

} // namespace Mux
