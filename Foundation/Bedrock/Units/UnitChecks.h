// Checks for public operations that take units, beside those of PublicFrame.h. They follow CHECK_ENUM.
#pragma once

#include "Bedrock/Interface/PublicFrame.h"
#include "Bedrock/Units/DisplayUnitTypeInfo.h"
#include "Bedrock/Units/UnitTypeInfo.h"

// Each yields a reference to the parameter's catalog row, or throws ArgumentException if it has none.
#define CHECK_DISPLAY_UNIT(parameter)                                                                        \
    ::UnitChecks::required(                                                                                  \
        DisplayUnitTypeInfo::getDisplayUnitTypeInfo(parameter), PUBLIC_FRAME_SITE, #parameter,               \
        #parameter " is an invalid display unit.  See UnitUtils.IsValidDisplayUnit(DisplayUnitType) and "    \
                   "UnitUtils.GetValidDisplayUnits().")
#define CHECK_UNIT_TYPE(parameter)                                                                           \
    ::UnitChecks::required(                                                                                  \
        UnitTypeInfo::getUnitTypeInfo_(parameter), PUBLIC_FRAME_SITE, #parameter,                            \
        #parameter                                                                                           \
        " is an invalid unit type.  See UnitUtils.IsValidUnitType() and UnitUtils.GetValidUnitTypes().")

namespace UnitChecks {

template <class Record>
const Record& required(const Record* row, PublicFrame::Site site, const char* parameter,
                       const char* message) {
    if (!row) [[unlikely]]
        PublicFrame::raise<ArgumentException>(PublicFrame::Site(site), parameter, message);
    return *row;
}

} // namespace UnitChecks
