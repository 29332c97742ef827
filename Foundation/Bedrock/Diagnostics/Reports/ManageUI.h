// Whether the application has a user interface.
#pragma once

#include <atomic>

class ManageUI {
public:
    bool isUIPresent() const { return m_isUIPresent; }
    void onApplicationOpen(bool isUIPresent) { m_isUIPresent = isUIPresent; }

private:
    std::atomic<bool> m_isUIPresent = false;
};

ManageUI& getManageUI();
