// How much the display enlarges the user interface.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class ManageDPISettings : public Published<ManageDPISettings, Manage> {
public:
    const char* getManagerName() const override { return "ManageDPISettings"; }

    // For example the display's dots per inch, and 96. All results are those of MulDiv.
    void setScale(int actual, int nominal) { m_percent = MulDiv(actual, 100, nominal); }
    int getScaleFactor() const { return m_percent; } // in percent
    template <class T> T scale(T value) const { return MulDiv(value, m_percent, 100); }
    int unscale(int value) const { return MulDiv(value, 100, m_percent); }

private:
    std::atomic<int> m_percent = 100;
};

inline ManageDPISettings& manageDPISettings() { return ManageDPISettings::singleton(); }
