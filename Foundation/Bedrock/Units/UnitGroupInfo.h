// The catalog of unit groups, the disciplines under which unit types are listed. It is filled on first use,
// may be read from any thread, and lasts as long as the process. Operations that take a group throw
// ArgumentOutOfRangeException if it has no name.
#pragma once

#include "Bedrock/Core/Containers/Arr.h"
#include "Bedrock/Core/Ownership/Owner.h"
#include "Bedrock/Core/Values/ResourceId.h"
#include "Bedrock/Interface/FormatEnums.h"

class UnitGroupInfo {
public:
    static const Arr<UnitGroupInfo>& getUnitGroupInfoArr();
    static const UnitGroupInfo* getUnitGroupInfo(UnitGroup::Enum unitGroup);
    // Returns null for a value without a name.
    static const UnitGroupInfo* getUnitGroupInfo_(UnitGroup::Enum unitGroup);

    UnitGroupInfo() = default;
    explicit UnitGroupInfo(UnitGroup::Enum unitGroup);
    Owner<UnitGroupInfo> copy() const { return makeOwner<UnitGroupInfo>(*this); }

    UnitGroup::Enum getUnitGroup() const { return m_unitGroup; }
    UnitGroupInfo& setUnitGroup(UnitGroup::Enum unitGroup);
    ResourceId getNameResId() const { return m_name; }
    UnitGroupInfo& setNameResId(const ResourceId& nameResId);

private:
    UnitGroup::Enum m_unitGroup = UnitGroup::Common;
    ResourceId m_name;
};
