#include "Bedrock/Options/Product/ProductConfiguration.h"

#include "Bedrock/Options/Product/DeploymentSettings.h"
#include "Bedrock/Options/Product/EditionTexts.h"

namespace {

AccessProduct editionNamed(const AString& name) {
    if (name.isEmpty()) return AccessProduct::Ostin;
    for (const EditionTexts& edition : EditionTexts::all())
        if (name.compareNoCase(edition.name) == 0) return edition.product;
    return AccessProduct::Invalid;
}

} // namespace

ProductConfiguration ProductConfiguration::from(const DeploymentSettings& settings) {
    return {.product = editionNamed(settings.get(u"Product", u"Edition")),
            .isPreRelease = _wtoi(settings.get(u"Product", u"PreRelease")) != 0,
            .prototypeName = settings.get(u"Product", u"PrototypeName"),
            .productLineID = settings.get(u"Product", u"ProductLineID")};
}

AString ProductConfiguration::getProductLineID() const {
    const EditionTexts* const edition = EditionTexts::find(product);
    return productLineID.isEmpty() && edition ? AString().loadStr(edition->threeLetters) : productLineID;
}
