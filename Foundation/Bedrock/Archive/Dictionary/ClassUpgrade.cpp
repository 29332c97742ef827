/*
 * Gives class upgrades their view of the stored class and of the load's root object, and guards
 * the two functions of a detached block against being absent.
 */
#include "Bedrock/Archive/Dictionary/ClassUpgrade.h"

#include "Bedrock/Archive/Dictionary/PersistentClass.h"
#include "Bedrock/Core/Life/AObject.h"
#include "Bedrock/Diagnostics/Exceptions/ArchiveException.h"

int ClassUpgradeContext::getFromSchema() const { return m_storedClass->getVersion(); }

AObject* ClassUpgradeContext::getTopLevelAObject() const {
    const bool isAObject = m_topClass && m_topClass->isDerivedFrom(AObject::s_GetARunTimeClass());
    // The object is untyped, so only the class check permits this cast; without a top class the
    // result is null.
    return isAObject ? static_cast<AObject*>(m_topObject) : nullptr;
}

bool ClassUpgradeContext::upgradeRanBeforeDocumentWasLastSaved(const GUIDvalue& upgrade) const {
    return m_storedClass->upgradeRanBeforeDocumentWasLastSaved(upgrade);
}

void* ADetached::create() const {
    if (!m_create) Archive::raiseInvalidDDException(nullptr);
    return m_create();
}

void ADetached::destroy(void* block) const {
    if (!m_destroy) Archive::raiseInvalidDDException(nullptr);
    m_destroy(block);
}
