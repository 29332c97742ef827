// The life cycle of all managers. The application calls `initAll`, `initDesktop`, `exitAll` and
// `afterExitAll`, in this order and on its main thread; each tells the managers with one
// `BroadcastManagerStateChange`.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class ManageManagers : public Published<ManageManagers, ManageBase> {
public:
    const char* getManagerName() const override { return "ManageManagers"; }

    void initAll();
    void initDesktop();
    void exitAll();
    void afterExitAll();

    // True from before the first manager hears of the start, and from after the last one has heard of the
    // end.
    bool isInitFinished() const { return m_isInitFinished; }
    bool isExitBegun() const { return m_isExitBegun; }
    void isInitFinished(bool finished) { m_isInitFinished = finished; }
    void isExitBegun(bool begun) { m_isExitBegun = begun; }

private:
    std::atomic<bool> m_isInitFinished = false;
    std::atomic<bool> m_isExitBegun = false;
};

inline ManageManagers& manageManagers() { return ManageManagers::singleton(); }
