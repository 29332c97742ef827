// Whether models can be exchanged as IFC files in this run.
#pragma once

#include "Bedrock/Core/Life/Manage.h"

class ManageEnableIFC : public Published<ManageEnableIFC, Manage> {
public:
    const char* getManagerName() const override { return "ManageEnableIFC"; }

    bool getEnableIFC() const { return m_isEnabled; }
    void setEnableIFC(bool enable) { m_isEnabled = enable; }

private:
    bool m_isEnabled = true;
};

inline ManageEnableIFC* manageEnableIFC() { return &ManageEnableIFC::singleton(); }
