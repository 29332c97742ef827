// What the installed product is called, and what kind of installation this is.
#pragma once

#include "Bedrock/Core/Life/Manage.h"
#include "Bedrock/Core/Text/AString.h"

enum class AccessProduct : int { Ostin = 7, OstinLT = 8 };

// Comes from the installation. The application installs it before it asks for names.
struct ProductConfiguration {
    AccessProduct product = AccessProduct::Ostin;
    bool isPreRelease = false;
    AString prototypeName; // takes the place of the release name
};

class ManageProduct : public Published<ManageProduct, Manage> {
public:
    const char* getManagerName() const override { return "ManageProduct"; }

    void configure(const ProductConfiguration& configuration) { m_configuration = configuration; }

    // A pre-release has names of its own, unless the released form is asked for.
    AString getProductReleaseName(bool releasedForm) const;
    AString getProductReleaseNumber(bool releasedForm) const;
    AString getProductTLA() const; // three letters

    AString getProductLineID() const { return getProductTLA(); }
    bool isDotNetInstalled() const;
    bool isUACOn() const { return false; }

    bool isRealInstall() const;
    bool isRealUIlessInstall() const;
    bool isHostedEnvironment() const;

    static AString removeVerticalName(AString text); // "Corvanta Ostin LT 2019" becomes "Corvanta Ostin 2019"

private:
    ProductConfiguration m_configuration;
};

inline ManageProduct& product() { return ManageProduct::singleton(); }
