/*
 * Answers questions about the product's names and its installation. The names come from a table
 * that is searched for the configured product, the kind of installation from the bootstrap
 * information, and the presence of .NET from the registry. Only the configuration is kept in the
 * object; the rest is looked up at each call.
 */
#include "Bedrock/Options/ManageProduct.h"

#include "Bedrock/Core/Life/BootstrapInfo.h"
#include "Bedrock/Diagnostics/Modes/DebugModeTable.h"
#include "Bedrock/Diagnostics/Reports/Dbg.h"
#include "Platform/Files/Registry.h"

namespace {

struct EditionTexts {
    AccessProduct product;
    const TCHAR *releaseName, *preReleaseName, *releaseNumber, *preReleaseNumber, *threeLetters;
};

// Each product needs a row here, or textsOf() ends in dbgCrash().
constexpr EditionTexts editions[] = {
    {AccessProduct::Ostin, u"Corvanta Ostin 2019", u"Corvanta Ostin 2019 - Preview", u"2019",
     u"Pre-Release 2019", u"OZN"},
    {AccessProduct::OstinLT, u"Corvanta Ostin LT 2019", u"Corvanta Ostin LT 2019 - Preview", u"2019",
     u"Pre-Release 2019", u"OZL"},
};
constexpr EditionTexts noEdition = {{}, u"", u"", u"", u"", u""};

const EditionTexts& textsOf(AccessProduct product) {
    for (const EditionTexts& edition : editions)
        if (edition.product == product) return edition;
    dbgCrash("invalid product configured");
    // Gives the reference something lasting to refer to if dbgCrash() returns.
    return noEdition;
}

} // namespace

AString ManageProduct::getProductReleaseName(bool releasedForm) const {
    // A prototype name wins even over a request for the released form. It does not affect the
    // release number.
    if (!m_configuration.prototypeName.isEmpty()) return m_configuration.prototypeName;
    const EditionTexts& texts = textsOf(m_configuration.product);
    return m_configuration.isPreRelease && !releasedForm ? texts.preReleaseName : texts.releaseName;
}

AString ManageProduct::getProductReleaseNumber(bool releasedForm) const {
    const EditionTexts& texts = textsOf(m_configuration.product);
    return m_configuration.isPreRelease && !releasedForm ? texts.preReleaseNumber : texts.releaseNumber;
}

AString ManageProduct::getProductTLA() const { return textsOf(m_configuration.product).threeLetters; }

bool ManageProduct::isRealInstall() const { return bootstrapInfo().realInstall; }
bool ManageProduct::isRealUIlessInstall() const { return bootstrapInfo().realUIlessInstall; }
bool ManageProduct::isHostedEnvironment() const {
    return bootstrapInfo().hosted || DebugModes::ForceHostedEnvironment.isSet();
}

AString ManageProduct::removeVerticalName(AString text) {
    // The blank goes too, so that no double blank is left. An "LT" at the very end of the text
    // stays.
    text.replace(u"LT ", u"");
    return text;
}

bool ManageProduct::isDotNetInstalled() const {
    HKEY key = nullptr;
    // Any result but zero is an error, such as a missing key. Only the key's existence counts; no
    // value is read.
    if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, u"Software\\Microsoft\\NET Framework Setup\\NDP\\v4\\Full",
                      KEY_READ, &key))
        return false;
    RegCloseKey(key);
    return true;
}
