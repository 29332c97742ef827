// The language that the application asks for in this run, for example on its command line. It comes before
// the one in the user's settings.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Interface/ApplicationEnums.h"

class ManagePreferredLanguage : public Published<ManagePreferredLanguage, Manage> {
public:
    const char* getManagerName() const override { return "ManagePreferredLanguage"; }

    LanguageType::Enum getPreferredLanguage() const { return m_language; } // Unknown if there is none
    void setPreferredLanguage(LanguageType::Enum language) { m_language = language; }

private:
    LanguageType::Enum m_language = LanguageType::Unknown;
};

inline ManagePreferredLanguage* managePreferredLanguage() { return &ManagePreferredLanguage::singleton(); }
