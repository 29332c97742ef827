// Which product an installation is. The section "Product" of its deployment settings says so, and the library
// reads it while it loads, since folders and registry keys are named after the product.
#pragma once

#include "Bedrock/Core/Text/AString.h"

class DeploymentSettings;

enum class AccessProduct : int { Invalid = 0, Ostin = 7, OstinLT = 8 };

struct ProductConfiguration {
    // Without settings it is the released full product.
    static ProductConfiguration from(const DeploymentSettings& settings);

    // Identifies the product to the web services: the configured id, else the edition's three letters.
    AString getProductLineID() const;

    AccessProduct product = AccessProduct::Ostin;
    bool isPreRelease = false;
    AString prototypeName = {}; // takes the place of the release name
    AString productLineID = {};
};
