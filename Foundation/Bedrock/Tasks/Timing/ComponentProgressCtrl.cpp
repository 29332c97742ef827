/*
 * Combines the ranges and positions of several proxies into one fraction. createProxyFor() copies
 * the state of the real control once; from then on a proxy moves only its own atomics and asks the
 * real control just whether the user has cancelled. The mutex guards the list, not the values, so
 * a sum may mix slightly different moments.
 */
#include "Bedrock/Tasks/Timing/ComponentProgressCtrl.h"

#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Base/Types.h"

void ComponentProgressCtrl::SetRange(int lower, int upper) {
    m_lower = lower;
    m_upper = upper == lower ? upper + 1 : upper;
}

void ComponentProgressCtrl::GetRange(int& lower, int& upper) {
    lower = m_lower;
    upper = m_upper;
}

int ComponentProgressCtrl::SetPos(int position, bool* userCancelled) {
    const int former = m_position.exchange(position);
    if (userCancelled) *userCancelled = hasUserAlreadyCancelled();
    return former;
}

int ComponentProgressCtrl::OffsetPos(int delta, bool* userCancelled) {
    return SetPos(m_position + delta, userCancelled);
}

bool ComponentProgressCtrl::hasUserAlreadyCancelled() const {
    // A control that is no proxy has nothing to ask and answers false.
    return m_real && m_real->hasUserAlreadyCancelled();
}

ComponentProgressCtrl* ComponentProgressCtrl::createProxyFor(AProgressCtrl* real) const {
    if (!real) {
        dbgAssertionFailed();
        return nullptr;
    }
    auto child = std::make_unique<ComponentProgressCtrl>();
    int lower = -1, upper = -1; // a control without a range leaves them alone
    real->GetRange(lower, upper);
    child->m_lower = lower;
    child->m_upper = upper;
    child->m_position = real->GetPos();
    child->m_real = real;
    const std::lock_guard lock(m_mutex);
    // The proxy is held by pointer, so its address survives growth of the vector.
    return m_children.emplace_back(std::move(child)).get();
}

double ComponentProgressCtrl::computeComponentProgress() const {
    Int64 lower = 0, upper = 0, position = 0;
    {
        const std::lock_guard lock(m_mutex);
        for (const auto& child : m_children) {
            lower += child->m_lower;
            upper += child->m_upper;
            position += child->m_position;
        }
    }
    // Ranges of 0 to 100 and 0 to 300 with positions 50 and 150 give 200 / 400 = 0.5; without
    // proxies the result is 0.
    return double(position - lower) / double(upper == lower ? 1 : upper - lower);
}
