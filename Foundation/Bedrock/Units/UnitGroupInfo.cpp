/*
 * Builds the table of unit groups and looks records up in it by group. Both the list and the
 * lookups go through catalog(), so they share the same records.
 */
#include "Bedrock/Units/UnitGroupInfo.h"

#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Units/CatalogTable.h"

namespace {

using namespace UnitCatalog;

// A group that is missing here has no record, and a lookup for it finds none even though its name
// is valid.
Arr<UnitGroupInfo> makeRecords() {
    return {UnitGroupInfo(UnitGroup::Common).setNameResId(IDS_UNITDISCIPLINE_COMMON),
            UnitGroupInfo(UnitGroup::Structural).setNameResId(IDS_UNITDISCIPLINE_STRUCTURAL),
            UnitGroupInfo(UnitGroup::HVAC).setNameResId(IDS_UNITDISCIPLINE_HVAC),
            UnitGroupInfo(UnitGroup::Electrical).setNameResId(IDS_UNITDISCIPLINE_ELECTRICAL),
            UnitGroupInfo(UnitGroup::Piping).setNameResId(IDS_UNITDISCIPLINE_PIPING),
            UnitGroupInfo(UnitGroup::Energy).setNameResId(IDS_UNITDISCIPLINE_ENERGY)};
}

const Table<UnitGroupInfo>& catalog() {
    return table<UnitGroupInfo, makeRecords, &UnitGroupInfo::getUnitGroup>();
}

} // namespace

const Arr<UnitGroupInfo>& UnitGroupInfo::getUnitGroupInfoArr() { return catalog().records(); }

const UnitGroupInfo* UnitGroupInfo::getUnitGroupInfo(UnitGroup::Enum unitGroup) {
    // Rejects a value without a name by throwing, before the lookup that would answer null.
    CHECK_ENUM(unitGroup);
    return getUnitGroupInfo_(unitGroup);
}

const UnitGroupInfo* UnitGroupInfo::getUnitGroupInfo_(UnitGroup::Enum unitGroup) {
    return catalog().find(unitGroup);
}

UnitGroupInfo::UnitGroupInfo(UnitGroup::Enum unitGroup) : m_unitGroup(unitGroup) { CHECK_ENUM(unitGroup); }

UnitGroupInfo& UnitGroupInfo::setUnitGroup(UnitGroup::Enum unitGroup) {
    // Runs before the assignment, so a refused value leaves the record as it was.
    CHECK_ENUM(unitGroup);
    m_unitGroup = unitGroup;
    return *this;
}

UnitGroupInfo& UnitGroupInfo::setNameResId(const ResourceId& nameResId) {
    m_name = nameResId;
    return *this;
}
