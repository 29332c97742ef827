// The life cycle of all managers. Each step notifies the managers with one `BroadcastManagerStateChange`. The
// application makes these calls on its main thread:
//
//     #include "Bedrock/Core/Life/DllStatics.h"
//     #include "Bedrock/Diagnostics/Reports/ManageUI.h"
//     #include "Bedrock/Tasks/Pool/ManageThreadPool.h"
//
//     InitBedrockDLL();
//     getManageUI().onApplicationOpen(/*isUIPresent=*/true); // or it gets the folders of a client application
//     ManageThreadPool::singleton().onApplicationOpen(); // first: managers start tasks on its workers
//     manageManagers().initAll();
//     manageManagers().initDesktop();
//     runApplication();
//     manageManagers().exitAll();
//     manageManagers().afterExitAll();
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class ManageManagers : public Published<ManageManagers, ManageBase> {
public:
    const char* getManagerName() const override { return "ManageManagers"; }

    void initAll();
    void initDesktop();
    void exitAll();
    void afterExitAll();

    // `isInitFinished` turns true before the first manager is notified of the start, `isExitBegun` after the
    // last one has been notified of the end.
    bool isInitFinished() const { return m_isInitFinished; }
    bool isExitBegun() const { return m_isExitBegun; }
    void isInitFinished(bool finished) { m_isInitFinished = finished; }
    void isExitBegun(bool begun) { m_isExitBegun = begun; }

private:
    std::atomic<bool> m_isInitFinished = false;
    std::atomic<bool> m_isExitBegun = false;
};

inline ManageManagers& manageManagers() { return ManageManagers::singleton(); }
