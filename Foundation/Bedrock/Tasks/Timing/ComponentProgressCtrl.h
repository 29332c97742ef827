// Sums up the progress of an operation whose components run on several threads. Each component reports to a
// proxy of the real control, which begins where that one stands and keeps a position of its own.
//
//     ComponentProgressCtrl progress;
//     for (Component& component : components) component.launch(*progress.createProxyFor(&bar));
//     ... bar.SetPos(int(progress.computeComponentProgress() * 100)) ...
#pragma once

#include "Bedrock/Tasks/Timing/AProgressCtrl.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

class ComponentProgressCtrl final : public AProgressCtrl {
public:
    void SetRange(int lower, int upper) override; // an empty range is widened by 1
    void GetRange(int& lower, int& upper) override;
    int GetPos() override { return m_position; }
    int SetPos(int position, bool* userCancelled = nullptr) override;
    int OffsetPos(int delta, bool* userCancelled = nullptr) override;
    bool userCancelled() override { return hasUserAlreadyCancelled(); }
    bool hasUserAlreadyCancelled() const override;

    // Thread-safe. This control owns the proxy; `real` must outlive its use.
    ComponentProgressCtrl* createProxyFor(AProgressCtrl* real) const;
    // The share of the work that all proxies together have done, from 0 to 1.
    double computeComponentProgress() const;

private:
    std::atomic<int> m_lower = -1, m_upper = -1, m_position = -1;
    AProgressCtrl* m_real = nullptr;

    mutable std::mutex m_mutex;
    mutable std::vector<std::unique_ptr<ComponentProgressCtrl>> m_children;
};
