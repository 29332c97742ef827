#include "Bedrock/Mux/Objects/Reconciliation.h"

#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/FYI.h"
#include "Bedrock/Mux/Objects/ManageMultiplexing.h"
#include "Bedrock/Mux/Objects/MuxSweeper.h"
#include "Platform/Base/IgnoreFailure.h"

namespace Mux {

void Reconciliation::note(MuxOwner& owner) {
    require(owner.object() != nullptr);
    if (owner.typeId() == TypeId::Channel) return;
    markDirty();
    m_noted.push_back(&owner);
}

ReconciliationScope::ReconciliationScope() : m_state(manageMultiplexing().local()) {
    if (!m_state.reconciliation) m_state.reconciliation = &m_opened.emplace();
}

ReconciliationScope::~ReconciliationScope() noexcept(false) {
    if (!m_opened) return;
    const struct Closer {
        MultiplexingState& state;
        ~Closer() { state.reconciliation = nullptr; }
    } closer{m_state};
    if (!m_opened->isDirty()) return;
    if (std::uncaught_exceptions() == 0)
        MuxSweeper::sweep(*m_opened);
    else
        ignoreFailure([this] { MuxSweeper::sweep(*m_opened); });
}

Reconciliation& ReconciliationScope::reconciliation() const { return required(m_state.reconciliation); }

bool inReconciliationScope() {
    const MultiplexingState* const state = ManageMultiplexing::stateIfExists();
    return state && state->reconciliation;
}

bool inDesiredReconciliationScope(bool wanted) {
    const bool isInScope = inReconciliationScope();
    if (isInScope == wanted || !DebugModes::DbgWarnReentrantChannelAccess.isSet()) return true;
    FYI::fyiWithThread(formatText("Reconciliation mismatch! %d=inReconciliationScope %d=wanted",
                                  int(isInScope), int(wanted)));
    return false;
}

} // namespace Mux
