#include "Bedrock/Cloud/AddIns/AddInId.h"

#include "Bedrock/Archive/Dictionary/DefinePersistent.h"
#include "Bedrock/Cloud/AddIns/AddInRecordManager.h"
#include "Bedrock/Cloud/AddIns/OstinAPILinkBinder.h"
#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Options/Folders/AutoName.h"

BEDROCK_DEFINE_PERSISTENT(AddInId, .schema = 2) { DD_ENTRY(m_value); }

AString AddInId::getAddInName() const { return TRANSLATED(getAddInNameFromDocument_(nullptr)); }

AString AddInId::getAddInNameFromDocument(const ADocument* aDoc) const {
    CHECK_POINTER(aDoc);
    return getAddInNameFromDocument_(aDoc);
}

AString AddInId::getAddInNameFromDocument_(const ADocument* aDoc) const {
    if (m_value == ostinApplicationGUID) return AutoName::getProductMarketingName();
    AString name;
    if (aDoc && OstinAPILinkBinder::getAddInNameFromDoc(aDoc, *this, &name)) return name;
    if (getAddInRecordManager()->getAddInData(m_value, &name, nullptr)) return name;
    return "Unknown";
}
